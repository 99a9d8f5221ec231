import { MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import { talkingStance } from '../options/artist-gate'
import { footingFor, ONE_STEP } from '../options/stance'
import type { Bearing } from '../skeleton/bearing'
import { ramp, smoothstep, unit } from '../skeleton/easing'
import { type Frames, kept } from '../skeleton/frames'
import { SIDES } from '../skeleton/sides'
import { type ArmGesture, armSpec, showArm } from './arm-gesture'
import type { Avatar3DMotion, MotionAction } from './avatar3d-motion'
import { clipSeconds, type PreparedClip } from './clip'
import { worldOf } from './feet/leg-solver'
import { keyframe, readBone } from './keyframes'
import type { ClipEntry } from './motion-library'
import type { Moment } from './show-clip'
import type { LimbBones, TorsoRig } from './torso-rig'

/**
 * What she does of a clip where she sits, kneels or stands with her feet elsewhere: her head and trunk move as the
 * clip's do from its start, and an arm is the clip's while that holds it up. Between its gestures it rests as in her
 * stance.
 */
export interface SeatedMove {
  readonly start: Frames
  readonly arms: readonly SeatedArm[]
}

interface SeatedArm extends ArmGesture {
  readonly joints: LimbBones
  /** How far it is up in each keyframe, 0 to 1. */
  readonly up: readonly number[]
}

/** A clip that moves her hips or legs further than this is done on her feet: degrees and metres from its start. */
const PUT = Object.freeze({ hips: 16, shift: 0.12, legs: 32 })
/** So many keyframes tell how far it moves. */
const SAMPLES = 40
/** An arm that is turned by so much from its start begins to be the clip's, and is all the clip's: degrees. */
const RAISED = Object.freeze([8, 50] as const)
/** An arm that never turns further than this takes no part, degrees. */
const IDLE = 25
/** It leaves her stance and comes back in this time, however fast the clip lifts it: from the floor behind her it flew. */
const LIFTS = 0.8 // seconds
/** Her trunk takes this share of the clip's: her hands rest on her legs or on the floor. */
const TRUNK = 0.4
const ENDS = 0.35 // seconds
/** A wrist no higher above the lowest joint of her legs than this is on a hand that bears her, metres. */
const ON_FLOOR = 0.12
/** A trunk that stands less steeply is bent over: the height of a unit along it. */
const UPRIGHT = 0.8

/** Null where she stands as the clip does, and for what she gets up or takes a step for. */
export function seatedMove(player: Avatar3DMotion, entry: ClipEntry, clip: PreparedClip): SeatedMove | null {
  const { options } = player
  const rig = player.torsoRig()
  const isOnHerWay = options.transition !== null || options.avatar.poseDirector?.transition != null
  if (!rig || isOnHerWay) return null
  const isLow = isSeated(player)
  // A hand needn't wait for her feet, which took over a second. What is already moving her leads on by itself.
  if (!isLow && player.active && !player.active.seat) return null
  // Nobody dances on a chair, however little the dance moves the feet.
  if (clip.forwardSpeed > 0 || /danc/i.test(entry.category ?? '') || !staysPut(clip, rig)) return null
  const start = kept(keyframe(player, clip, 0))
  if (!isLow && !standsElsewhere(player, start)) return null
  const arms = SIDES.flatMap((side) => {
    const joints = rig.reaches.find(({ thigh }) => rig.arms[side].has(thigh[0]))
    const arm = armSpec(player, { side }, clip)
    if (!joints || !arm) return []
    const turned = clip.frames.map((_, k) => raised(clip, k, joints))
    const up = turned.map((degrees) => ramp(degrees, RAISED))
    return Math.max(...turned) > IDLE ? [{ ...arm, start, joints, up }] : []
  })
  if (arms.length === 0 || hasRoom(rig, options.current, arms)) return { start, arms }
  const [arm] = arms
  const isFree = arms.length === 1 && isOnAllFours(rig, options.current, arm)
  return isFree ? { start, arms: [{ ...arm, raisedAt: arm.joints.thigh[0] }] } : null
}

/** Whether she sits, kneels or lies. As low on her feet in the middle of a clip, she only lands from a jump. */
function isSeated({ active, options }: Avatar3DMotion): boolean {
  const footing = footingFor(options)
  if (!footing?.sits(options.current)) return false
  const passes = active !== null && active.seat === null
  return !passes || !ON_FEET.includes(footing.bearing(options.current))
}

/** Whether she would have to take a step to where a clip begins, out of a stance that leaves her hands free. */
function standsElsewhere({ options }: Avatar3DMotion, start: Frames): boolean {
  const footing = talkingStance(options) ? footingFor(options) : null
  return footing?.stands(options.current) === true && footing.stepsTime(options.current, start) >= ONE_STEP
}

const ON_FEET: readonly Bearing[] = ['stance', 'chair', 'squat']

/** Shows a moment of the clip over the stance that she sits in. */
export function showSeated(
  player: Avatar3DMotion,
  { from, clip, loop }: MotionAction,
  { start, arms }: SeatedMove,
  { now, pose, seconds }: Moment,
): Frames {
  const rig = player.torsoRig()!
  const out = loop ? 1 : smoothstep((clipSeconds(clip) - seconds) / ENDS)
  // Only the first lap begins in her stance.
  const share = smoothstep(player.elapsed(now) / ENDS) * out
  const shown = [...from]
  for (const i of rig.chain) {
    const isTrunk = rig.chain.indexOf(i) <= rig.chain.indexOf(rig.chest)
    moved.copy(start[i].q).invert().multiply(pose[i].q)
    turn.copy(from[i].q).multiply(still.identity().slerp(moved, share * (isTrunk ? TRUNK : 1)))
    shown[i] = player.scratch.next().setParts(from[i].p, turn, from[i].s, from[i].residual)
  }
  return arms.reduce<Frames>(
    (body, arm) => showArm(player, body, pose, arm, share * liftAt(clip, arm.up, seconds)),
    shown,
  )
}

const moved = new Quaternion()
const still = new Quaternion()
const turn = new Quaternion()

/** How far an arm is turned in a keyframe from where the clip begins, degrees. */
function raised(clip: PreparedClip, index: number, { thigh, shin }: LimbBones): number {
  const turns = [thigh[0], shin[0]].map((bone) => {
    readBone(clip, 0, bone, at, first)
    readBone(clip, index, bone, at, turn)
    return first.angleTo(turn)
  })
  return MathUtils.RAD2DEG * Math.max(...turns)
}

/** How much of an arm is the clip's: the mean of how far it is up around that time. */
function liftAt({ fps }: PreparedClip, up: readonly number[], seconds: number): number {
  const middle = seconds * fps
  const half = (LIFTS * fps) / 2
  let sum = 0
  for (let k = 0; k < up.length; k++) sum += up[k] * unit(half + 0.5 - Math.abs(k - middle))
  return smoothstep(sum / (2 * half))
}

const measured = new WeakMap<PreparedClip, boolean>()

/** Whether a clip leaves her hips and her legs where they are. */
function staysPut(clip: PreparedClip, { hips, legs }: TorsoRig): boolean {
  let stays = measured.get(clip)
  if (stays === undefined) {
    const [turned, shift] = hips === undefined ? [0, 0] : farthest(clip, hips)
    const joints = SIDES.flatMap((side) => legs[side] ?? []).flatMap(({ thigh, shin }) => [thigh[0], shin[0]])
    stays = turned < PUT.hips && shift < PUT.shift && joints.every((i) => farthest(clip, i)[0] < PUT.legs)
    measured.set(clip, stays)
  }
  return stays
}

/** How far a bone gets from where the clip begins: turned (degrees) and moved (metres). */
function farthest(clip: PreparedClip, bone: number): readonly [turned: number, moved: number] {
  const last = clip.frames.length - 1
  readBone(clip, 0, bone, place, first)
  let [turned, shift] = [0, 0]
  for (let k = 0; k <= SAMPLES; k++) {
    readBone(clip, Math.round((k * last) / SAMPLES), bone, at, turn)
    turned = Math.max(turned, first.angleTo(turn))
    shift = Math.max(shift, place.distanceTo(at))
  }
  return [turned * MathUtils.RAD2DEG, shift]
}

const place = new Vector3()
const at = new Vector3()
const first = new Quaternion()

/**
 * Whether she can raise these arms as the clip does: she sits up, faces the viewer, and leans on no hand that she
 * would take off the floor. Turned aside she would wave across her own face.
 */
function hasRoom(rig: TorsoRig, frames: Frames, arms: readonly SeatedArm[]): boolean {
  const world = worldOf(rig, frames)
  const placeOf = (bone: number, out: Vector3) => out.setFromMatrixPosition(world[bone])
  const trunk = placeOf(rig.chest, place).sub(placeOf(rig.hips ?? rig.chain[0], at))
  if (trunk.normalize().y < UPRIGHT) return false
  const [one, other] = rig.reaches.map(({ thigh }) => thigh[0])
  const shoulders = placeOf(one, place).sub(placeOf(other, at))
  if (Math.abs(shoulders.z) > Math.abs(shoulders.x)) return false

  return arms.every(({ joints }) => !isOnFloor(rig, world, joints))
}

/** Whether she faces the viewer over both hands: she lifts one off the floor, and the other bears her. */
function isOnAllFours(rig: TorsoRig, frames: Frames, { joints }: SeatedArm): boolean {
  const world = worldOf(rig, frames)
  const other = rig.reaches.find((arm) => arm !== joints)
  const hips = at.setFromMatrixPosition(world[rig.hips ?? rig.chain[0]])
  const trunk = place.setFromMatrixPosition(world[rig.chest]).sub(hips).normalize()
  return trunk.z > UPRIGHT && other !== undefined && isOnFloor(rig, world, other)
}

function isOnFloor(rig: TorsoRig, world: readonly Matrix4[], { foot: [wrist] }: LimbBones): boolean {
  const height = (bone: number) => at.setFromMatrixPosition(world[bone]).y
  const legs = SIDES.flatMap((side) => rig.legs[side] ?? [])
  const lowest = Math.min(...legs.flatMap(({ shin, foot }) => [shin[0], foot[0]]).map(height))
  return height(wrist) - lowest <= ON_FLOOR
}
