import { Matrix4, Quaternion, Vector3 } from 'three'
import { FINGERS } from '../../hands/fingers/hand-shapes'
import { framer, modelMatrices } from '../../options/authored-pose'
import type { Avatar3DOptions } from '../../options/avatar3d-options'
import type { AuthoredPose } from '../../options/character-library'
import { type FrameSource, type Frames, LASTING, parts } from '../../skeleton/frames'
import { swing } from '../../skeleton/joint-curves'
import type { Side } from '../../skeleton/sides'
import type { FingerCurls } from './pose-edit'

/** Shorter than this (metres) a joint's offset has no direction. */
const NO_OFFSET = 1e-4

type Rig = Pick<Avatar3DOptions, 'bones' | 'poses' | 'targetFor'>

/** A finger joint against the one before it, from her flat hand to her fist. */
interface FingerJoint {
  /** Indices in the bone list. */
  readonly i: number
  readonly parent: number
  readonly digit: number
  readonly offset: Vector3
  readonly scale: Vector3
  readonly flat: Quaternion
  readonly fist: Quaternion
  /** How the offset itself turns on the way to the fist. */
  readonly bend: Quaternion
}

/**
 * The frames with one hand's fingers curled, between the flat hand and the fist that her artist made. Fingers
 * follow the hand wherever the pose has it, and no bone changes length. Throws for a rig without those two hands.
 */
export function generatedFingers(
  rig: Rig,
  frames: Frames,
  side: Side,
  curls: FingerCurls,
  source: FrameSource = LASTING,
): Frames {
  const joints = handOf(rig, side)
  while (model.length < rig.bones.length) model.push(new Matrix4())
  modelMatrices(rig.bones, frames, model)
  const { 5: parted = 0 } = curls
  const across = parted ? outOfPalm(joints) : null
  for (const { i, parent, digit, offset, scale, flat, fist, bend } of joints) {
    const curl = Math.min(1, Math.max(0, curls[digit]!))
    turn.slerpQuaternions(NO_TURN, bend, curl)
    place.copy(offset).applyQuaternion(turn)
    turn.slerpQuaternions(flat, fist, curl)
    if (across && bend === NO_TURN) turn.premultiply(aside.setFromAxisAngle(across, parted * PARTED[digit]))
    model[i].compose(place, turn, scale).premultiply(model[parent])
  }
  const frameAt = framer(rig.bones, model, source)
  const curled = [...frames]
  for (const { i } of joints) curled[i] = frameAt(i)
  return curled
}

/** How far each finger leans from a gap in the middle of them, radians: the outer two lean out by themselves. */
const PARTED = [0, 0.11, 0.25, -0.25, -0.11]

/** The axis that turns fingers towards the thumb's side, in the hand's own frame. */
function outOfPalm(joints: readonly FingerJoint[]): Vector3 {
  const knuckle = (digit: number) => joints.find((joint) => joint.digit === digit)!.offset
  return knuckle(3)
    .clone()
    .cross(knuckle(1).clone().sub(knuckle(4)))
    .normalize()
}

const aside = new Quaternion()
const NO_TURN = Object.freeze(new Quaternion())
const model: Matrix4[] = []
const turn = new Quaternion()
const place = new Vector3()

const hands = new WeakMap<Rig, Partial<Record<Side, readonly FingerJoint[]>>>()

function handOf(rig: Rig, side: Side): readonly FingerJoint[] {
  const known = hands.get(rig) ?? {}
  hands.set(rig, known)
  known[side] ??= readHand(rig, side)
  return known[side]
}

function readHand(rig: Rig, side: Side): FingerJoint[] {
  const group = side === 'l' ? 'leftHand' : 'rightHand'
  const authored = [...rig.poses.values()].filter((pose) => pose.group === group)
  const named = (word: RegExp) => authored.find(({ label, id }: AuthoredPose) => word.test(label || id))
  const [flat, fist] = [named(/flat/i), named(/fist/i)]
  const places = new Map(rig.bones.map(({ name }, i) => [name, i]))
  const hand = places.get(`hand.${side}`)
  if (!flat || !fist || hand === undefined) {
    throw new Error('This avatar needs calibrated open and closed hand controls for generated finger poses.')
  }
  const [open, closed] = [flat, fist].map((pose) => modelMatrices(rig.bones, rig.targetFor(pose)))
  return FINGERS.flatMap((finger, digit) => {
    const joints: FingerJoint[] = []
    for (const n of [1, 2, 3]) {
      const name = `${finger}${n}.${side}`
      const i = places.get(name) ?? places.get(`c_${name}`)
      if (i === undefined) continue
      const parent = joints.at(-1)?.i ?? hand
      const a = parts(open[parent].clone().invert().multiply(open[i]))
      const b = parts(closed[parent].clone().invert().multiply(closed[i]))
      // The knuckles stay where the flat hand has them.
      const bends = n > 1 && Math.min(a.p.length(), b.p.length()) > NO_OFFSET
      joints.push({
        i,
        parent,
        digit,
        offset: a.p,
        scale: a.s,
        flat: a.q,
        fist: b.q,
        bend: bends ? swing(a.p, b.p) : NO_TURN,
      })
    }
    return joints
  })
}
