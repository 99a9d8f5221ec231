import { Quaternion } from 'three'
import { Spring, smoother } from '../../skeleton/talk-smooth'
import type { AvatarHands } from '../avatar3d-hands'
import { leaning } from '../leaning'
import { setLocal } from '../turns'
import type { HandModel, MovingJoint } from './hand-anatomy'
import {
  blendShapes,
  breathe,
  type DigitJoint,
  emptyShape,
  ensureCurl,
  type HandRequest,
  type ShapeAngles,
  shapeAngles,
} from './hand-shapes'
import { choosesHand, handSource } from './hand-source'
import { compose, constrainAll, jointParts, measureHand, measureJoint } from './joint-angles'
import { curlingFingers, palmGuard } from './palm-guard'
import { layThumbOver, type ThumbOver, thumbOver } from './thumb-over'

/** How long a hand takes into a clip's or a grip's own fingers, ms. */
const BLEND = 300
/** How fast a hand takes a shape, radians a second: there after 0.21 s, and a number after 0.12 s. */
const OMEGA = Object.freeze({ shape: 22, count: 40 })
/** How much a hand breathes while it shows a number. */
const STILL = 0.35
/** A finger joint this slow is at rest, degrees a second. */
const AT_REST = 0.5

/** One finger joint of the layer's. */
interface FingerJoint {
  readonly joint: MovingJoint
  /** The rotation last written. */
  readonly last: Quaternion
  /** Where a blend into the body's own fingers began. */
  readonly from: Quaternion
  /** A spring for each of the joint's angles, in the order of `partsOf`. */
  readonly springs: readonly Spring[]
}

/** What one hand's fingers do from frame to frame. */
export interface FingerState {
  readonly hand: HandModel
  readonly joints: readonly FingerJoint[]
  readonly curling: readonly (readonly MovingJoint[])[]
  /** How its thumb lies over curled fingers; null without a thumb. */
  readonly thumbOver: ThumbOver | null
  /** Sets one hand's breathing off from the other's. */
  readonly seed: number
  /** The fingers kept the body's own rotations; null when the layer hasn't had them yet. */
  own: boolean | null
  /** When that last changed, page time in ms. */
  changed: number
  /** A request was held. */
  asked: boolean
  /** The springs hold the hand's angles. */
  sprung: boolean
}

export function newFingers(hand: HandModel, index: number): FingerState {
  return {
    hand,
    joints: hand.joints.map((joint) => ({
      joint,
      last: joint.node.quaternion.clone(),
      from: new Quaternion(),
      springs: jointParts(joint).map(() => new Spring()),
    })),
    curling: curlingFingers(hand),
    thumbOver: thumbOver(hand),
    seed: (hand.side === 'l' ? 1.3 : 4.1) + index,
    own: null,
    changed: 0,
    asked: false,
    sprung: false,
  }
}

/** Takes the fingers as they are shown, so that the layer goes on from there when it has her again. */
export function forgetFingers(fingers: FingerState): void {
  for (const { joint, last } of fingers.joints) last.copy(joint.node.quaternion)
  fingers.sprung = false
  fingers.own = null
}

export interface FingerFrame {
  /** Page time, ms. */
  readonly now: number
  /** Since the last frame, seconds. */
  readonly dt: number
  /** She holds still. */
  readonly reduce: boolean
}

/** Gives one hand its fingers: the body's own, or a shape. Joints and palm keep what a hand can do. */
export function moveFingers(
  hands: AvatarHands,
  fingers: FingerState,
  request: HandRequest | null,
  frame: FingerFrame,
): void {
  const { avatar } = hands
  const source = leaning(fingers.hand) > 0 ? null : handSource(avatar, fingers.hand.side)
  const own = source === null && !request
  if (own !== fingers.own) {
    const beat = fingers.own !== null && fingers.asked !== (request !== null)
    avatar.inertia?.mark(beat ? 'staggered' : 'synchronized')
    fingers.own = own
    fingers.changed = frame.now
    for (const { last, from } of fingers.joints) from.copy(last)
  }
  fingers.asked = request !== null
  if (own) keepOwn(fingers, frame)
  else takeShape(fingers, source === 'relaxed' ? hands.restShape : source, request, frame)
  // Fingers that were laid round something, or chosen, stay as the artist has them.
  if (own && choosesHand(avatar, fingers.hand.side)) return
  constrainAll(fingers.hand)
  palmGuard(fingers.hand, fingers.curling)
}

const q = new Quaternion()

/** The body's own fingers, blended into from where the hand was. */
function keepOwn(fingers: FingerState, { now, reduce }: FingerFrame): void {
  const k = reduce ? 1 : smoother((now - fingers.changed) / BLEND)
  for (const { joint, from, last } of fingers.joints) {
    if (k < 1) setLocal(joint.node, q.slerpQuaternions(from, joint.node.quaternion, k))
    last.copy(joint.node.quaternion)
  }
  fingers.sprung = false
}

/** The angles that a hand is to take in this frame. */
const wanted = emptyShape()
const shown: DigitJoint = {}

/** `source` is the hand's own shape, or null for the fingers that the body has. */
function takeShape(
  fingers: FingerState,
  source: string | Readonly<ShapeAngles> | null,
  request: HandRequest | null,
  { now, dt, reduce }: FingerFrame,
): void {
  const own =
    source === null
      ? measureHand(fingers.hand, wanted)
      : typeof source === 'string'
        ? shapeAngles(source)
        : source
  const asked = request ? (request.angles ?? shapeAngles(request.shape)) : own
  blendShapes(own, asked, Math.min(1, request?.weight ?? 0), wanted)
  const still = request?.still === true
  if (!reduce) breathe(wanted, now / 1000, fingers.seed, still ? STILL : 1, wanted)
  if (!request?.straight) ensureCurl(wanted)
  layThumbOver(wanted, fingers.thumbOver)

  const omega = still ? OMEGA.count : OMEGA.shape
  for (const { joint, last, springs } of fingers.joints) {
    const target = wanted[joint.finger]?.[joint.kind]
    if (target?.flex === undefined) continue
    if (!fingers.sprung) measureJoint(joint, shown, last)
    const parts = jointParts(joint)
    for (let i = 0; i < parts.length; i++) {
      const part = parts[i]
      const spring = springs[i]
      if (!fingers.sprung) spring.reset(shown[part] ?? 0)
      spring.omega = omega
      shown[part] = reduce ? spring.reset(target[part] ?? 0) : spring.step(target[part] ?? 0, dt)
    }
    setLocal(joint.node, compose(joint, shown, last))
  }
  fingers.sprung = true
}

/** Lays the fingers of a stance that has none of its own, at once. */
export function relaxFingers({ joints }: FingerState): void {
  const relaxed = shapeAngles('relaxed')
  for (const { joint } of joints) {
    setLocal(joint.node, compose(joint, relaxed[joint.finger]?.[joint.kind] ?? {}, q))
  }
}

/** Whether a finger is still on its way. */
export function fingersMove(fingers: FingerState): boolean {
  if (!fingers.sprung) return false
  return fingers.joints.some(({ springs }) => springs.some(({ v }) => Math.abs(v) > AT_REST))
}
