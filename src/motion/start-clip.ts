import { Box3, type Object3D, Vector3 } from 'three'
import { isChosen } from '../options/artist-gate'
import { createPoseTransition, keptOnFloor, type PoseTransition } from '../options/avatar3d-pose-transition'
import { HAND_KEYS, type LookSelection } from '../options/look-selection'
import { footingFor, ONE_STEP } from '../options/stance'
import { leaderOf, wayBetween } from '../options/way'
import { clamp } from '../skeleton/easing'
import { type Frame, type Frames, kept } from '../skeleton/frames'
import { PACES } from '../skeleton/paces'
import { type ArmGesture, armSpec } from './arm-gesture'
import type { Avatar3DMotion, Greeting, MotionAction, PlayOptions } from './avatar3d-motion'
import { type ClipGesture, clipSeconds, type PreparedClip } from './clip'
import { seatedMove } from './in-seat'
import { keyframe, overlay } from './keyframes'
import type { ClipEntry } from './motion-library'
import { isFinger } from './prepare-clip'
import { BLEND } from './show-clip'

/** Radians: a lap that ends turned further from its start than this goes back by a blend of its own. */
const TURNED_AWAY = Math.PI / 2
/** No clip begins later than this share of it. */
const LATEST_START = 0.9

/** The relaxed hands that a clip without fingers plays with. */
const RELAXED = Object.freeze({ leftHand: 'Hnd.l.pose1', rightHand: 'Hnd.r.pose1' })

/**
 * What plays from here on, taking over from the frames she is in. Null when this rig cannot do the
 * one-arm gesture asked for, or she would have to get up and isn't to. Reads the rig, and leaves it in her current frames.
 */
export function makeAction(
  player: Avatar3DMotion,
  entry: ClipEntry,
  clip: PreparedClip,
  options: PlayOptions,
  start: number,
): MotionAction | null {
  const { options: library } = player
  const { avatar } = library
  const talk = options.talk ?? false
  const untouched = options.untouched ?? false

  const isOver = talk || untouched || options.base || options.arm || clip.gesture
  const seat = isOver ? null : seatedMove(player, entry, clip)
  if (!seat && options.stays) return null
  if (!seat) options.takesOver?.()

  let arm: ArmGesture | null = null
  if (options.arm && !talk && !clip.gesture) {
    arm = armSpec(player, options.arm, clip)
    if (!arm) return null
  }

  const gesture = clip.gesture ? placeGreeting(player, clip, clip.gesture) : null
  const loop = !arm && (options.loop ?? clip.loop)
  const reverse = !arm && (options.reverse ?? false)
  const length = clipSeconds(clip)
  const until = Number.isFinite(options.until) ? clamp(options.until!, 0, length) : null
  const offset = clamp(options.offset || 0, 0, until ?? length * LATEST_START)
  const before = talk && player.active?.talk ? player.active : null
  const base = !untouched && options.base?.length === library.bones.length ? options.base : null
  const whole = !arm && !gesture && !talk && !base && !untouched && !seat
  const authored = clip.animatesFingers || untouched ? null : authoredHands(player, entry)
  const { span, wait, goal, way } = whole
    ? approach(player, clip, reverse ? length - offset : offset, authored, start)
    : { span: null, wait: 0, goal: null, way: null }
  return {
    prev: before && { ...before, prev: null },
    id: entry.id,
    clip,
    loop,
    loopReturn: loop && !gesture ? wayBack(player, clip, reverse) : null,
    reverse,
    start,
    clockAt: start + wait,
    setsOff: wait > 0 ? start + wait : null,
    seconds: arm?.from ?? offset,
    rate: 1,
    until,
    blend: options.blend && options.blend > 0 && options.blend < Infinity ? options.blend : null,
    span,
    from: library.current,
    midway: library.transition !== null || player.active !== null,
    hands: heldFingers(player),
    weight: Number.isFinite(options.weight) ? clamp(options.weight!, 0, 1) : 1,
    talk,
    base,
    legs: clamp(options.legs || 0, 0, 1),
    bend: before?.bend ?? { lean: 0, turn: 0, bow: 0 },
    untouched,
    rest: untouched ? null : (options.rest ?? null),
    restShare: before?.restShare ?? null,
    fromBounds: avatar.bounds.clone(),
    bounds: arm || seat ? null : sweptBounds(player, clip),
    framed: false,
    authoredHands: authored,
    gesture,
    arm,
    seat,
    goal,
    way,
    swing: null,
    wantedAt: null,
    ends: false,
  }
}

/**
 * How she comes to where the clip begins, ms. Her body takes its time from far away (lying down,
 * turned round), a limb half as much. The clip waits on its first pose when a joint is much more than
 * a right angle from it: one half a turn away would change its way round if its goal moved on.
 */
function approach(
  player: Avatar3DMotion,
  clip: PreparedClip,
  seconds: number,
  fingers: MotionAction['authoredHands'],
  start: number,
): Pick<MotionAction, 'goal' | 'way'> & { span: number; wait: number } {
  const { avatar, bones, current } = player.options
  const nodes = new Set<Object3D | null>(bones.map(({ node }) => node))
  const first = kept(keyframe(player, clip, Math.round(seconds * clip.fps)))
  let span: number = BLEND.in
  let farthest = 0
  bones.forEach(({ name, node }, i) => {
    if (isFinger(name)) return
    const halfTurns = current[i].q.angleTo(first[i].q) / Math.PI
    farthest = Math.max(farthest, halfTurns)
    span = Math.max(
      span,
      halfTurns * (nodes.has(node.parent) ? PACES.blend.limbHalfTurn : PACES.blend.halfTurn),
    )
  })
  const footing = footingFor(player.options)
  // Without feet that can be read nothing leads her up from the floor, and she would jump.
  const rises = footing ? 0 : Math.abs(current[0].p.y - first[0].p.y)
  span = Math.max(span, rises * PACES.blend.rise)
  const wait = span * clamp(4 * farthest - 2, 0, 1)
  const steps = footing?.stepsTime(current, first) ?? 0
  // A walk takes her first step itself, unless she stands elsewhere, is turned, or the clip waits for her arms: the
  // floor would pass under a foot that stands.
  const goes = clip.forwardSpeed > 0 && wait === 0 && footing?.isAt(current, first)
  if (footing && (!footing.stands(current) || footing.sits(first) || (steps >= ONE_STEP && !goes))) {
    // Her feet find their places while she gets there, before the clip moves them on.
    const target = kept(player.straightened(clip, overlay(first, fingers), seconds * clip.fps))
    const rigs = [avatar, ...avatar.secondaryBoneRigs]
    const { duration, lifts, sample } = wayBetween(bones, rigs, footing, current, target, player.scratch)
    // Nobody sees a dance before she stands.
    const share = footing.stands(current) ? 1 : PACES.way.toClip
    span = Math.max(span, share * duration + (footing.busy() ? ONE_STEP : 0))
    const leads = leaderOf(player.options, current, target, 'clip')
    const guided = leads === 'joints' ? avatar.poseDirector?.wayTo(target, start, span, share) : null
    span = guided?.duration ?? span
    const goal = { id: {}, target, from: current, start, duration: span, lifts, drawn: true }
    return { span, wait: span, goal, way: guided ?? { sample } }
  }
  return { span, wait, goal: null, way: null }
}

/** The fingers that hold something or keep a pose the user chose. */
function heldFingers({ options }: Avatar3DMotion): (Frame | null)[] {
  const { prop, hands, leftHand, rightHand }: LookSelection = options.selection
  const both = isChosen(prop) || isChosen(hands)
  return options.bones.map(({ name }, i) => {
    const held =
      both || (isChosen(leftHand) && name.endsWith('.l')) || (isChosen(rightHand) && name.endsWith('.r'))
    return held && isFinger(name) ? options.current[i] : null
  })
}

/** The fingers of the hand poses that the library names for a clip, else relaxed ones. */
function authoredHands({ options }: Avatar3DMotion, entry: ClipEntry): (Frame | null)[] {
  const fingers: (Frame | null)[] = options.bones.map(() => null)
  const both = options.poses.has(entry.hands ?? '')
  for (const group of HAND_KEYS) {
    const relaxed = both || group === 'hands' ? undefined : RELAXED[group]
    const pose = options.poses.get(entry[group] ?? '') ?? options.poses.get(relaxed ?? '')
    if (pose?.group !== group) continue
    const target = options.targetFor(pose)
    options.bones.forEach(({ name }, i) => {
      if (isFinger(name) && Object.hasOwn(pose.deltas, name)) fingers[i] = target[i]
    })
  }
  return fingers
}

/**
 * Where a greeting's arm goes on her: it moves relative to the anchor as in the clip, while the
 * anchor stays where she has it. Measured on the rig.
 */
function placeGreeting(player: Avatar3DMotion, clip: PreparedClip, gesture: ClipGesture): Greeting {
  const { options } = player
  const { upperArm, lowerArm, hand, finger } = options.avatar.boneGroups
  const arm = new Set([upperArm, lowerArm, hand, finger].flatMap((group) => group[gesture.side]))
  const mask = options.bones.map(({ node }) => arm.has(node))
  const anchor = options.bones.find(({ name }) => name === gesture.anchor)?.node
  if (!anchor || !mask.includes(true)) throw new Error('Greeting does not match this avatar')

  const roots = options.bones.map(({ node }, i) => (mask[i] && !arm.has(node.parent!) ? node.parent : null))
  const measure = (pose: Frames) => {
    options.write(pose)
    const toAnchor = anchor.matrixWorld.clone().invert()
    return roots.map((parent) => parent && toAnchor.clone().multiply(parent.matrixWorld))
  }
  try {
    const hers = measure(options.current)
    const clips = measure(keyframe(player, clip, 0))
    const corrections = hers.map((matrix, i) => matrix?.clone().invert().multiply(clips[i]!) ?? null)
    return { mask, corrections }
  } finally {
    options.write(options.current)
  }
}

/** The blend from a lap's end back to its start, for a clip that ends turned away from it. */
function wayBack(player: Avatar3DMotion, clip: PreparedClip, reverse: boolean): PoseTransition | null {
  if (clip.forwardSpeed > 0 || clip.loopBlendSeconds === 0) return null
  const { avatar, bones } = player.options
  const ends = [clip.frames.length - 1, 0].map((index) => kept(keyframe(player, clip, index)))
  const [from, to] = reverse ? [ends[1], ends[0]] : ends
  const transition = createPoseTransition(bones, from, to, [avatar, ...avatar.secondaryBoneRigs])
  return transition.turnAngle > TURNED_AWAY ? keptOnFloor(bones, transition) : null
}

/** The space that the clip sweeps, in the world, with the space she stands in. */
function sweptBounds({ options }: Avatar3DMotion, clip: PreparedClip): Box3 | null {
  const { model } = options.avatar
  if (!clip.bounds || !model) return null
  const [min, max] = clip.bounds
  const box = new Box3(new Vector3(...min), new Vector3(...max)).applyMatrix4(model.matrixWorld)
  return options.restBounds ? box.union(options.restBounds) : box
}
