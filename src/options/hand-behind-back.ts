import type { Side } from '../skeleton/sides'
import type { AuthoredPose } from './character-library'
import { traitsOf } from './traits'

/**
 * Keeps her right hand from behind her lower back. A blocked pose stays in the library, but
 * nothing picks it by itself, no menu offers it and no look may choose it.
 */

/** Shared standing poses that put her right hand at her spine, blocked for every character. */
export const BLOCKED_POSES: ReadonlySet<string> = new Set(['Ps013.stand', 'Ps015.stand'])

/** Talking clips that swing a hand behind her back: nothing automatic plays them whole. */
export const NOT_WHOLE: ReadonlySet<string> = new Set(['talk-with-right-hand-open', 'discuss-while-moving'])

/** The space behind her lower back that a wrist must keep out of, in lengths of her arm from her pelvis. */
export const RULE = Object.freeze({ behind: -0.1, low: -0.15, high: 0.45, outward: 0.2 })

/** What the rule measures, each with the bones that may carry it, best first. */
export const RULE_BONES = Object.freeze({
  hips: ['root.x'],
  neck: ['neck.x'],
  thighL: ['c_thigh_twist.l', 'thigh_twist.l'],
  thighR: ['c_thigh_twist.r', 'thigh_twist.r'],
  shoulderL: ['c_arm_twist.l', 'arm_twist.l'],
  elbowL: ['c_forearm_stretch.l', 'forearm_stretch.l'],
  wristL: ['hand.l'],
  shoulderR: ['c_arm_twist.r', 'arm_twist.r'],
  elbowR: ['c_forearm_stretch.r', 'forearm_stretch.r'],
  wristR: ['hand.r'],
})

type Point = readonly [x: number, y: number, z: number]
export type RulePoint = keyof typeof RULE_BONES
/** Positions in any one space. */
export type RulePoints = Readonly<Record<RulePoint, Point>>

/** A wrist's place from her pelvis in lengths of its arm: forward, up, and out to its own side. */
export interface WristPlace {
  readonly f: number
  readonly u: number
  readonly o: number
}

/** Poses that every character of the shared library has are named like this. */
const SHARED_POSE = /^Ps\d+\./

/** The parts of an options library that tell whose poses these are. */
export interface PoseOwner {
  readonly avatar?: { readonly characterId?: string | null }
  readonly characterId?: string | null
  readonly data?: { readonly characterId?: string }
  readonly blocked?: ReadonlySet<string> | null
}

/** Whether a pose is blocked for this character; without an owner, for everybody. */
export function poseBlocked(id: string | undefined, owner?: PoseOwner | null): boolean {
  if (!id) return false
  const { blockedPoses, onlyPoses } = traitsOf(
    owner?.avatar?.characterId || owner?.characterId || owner?.data?.characterId,
  )
  if (BLOCKED_POSES.has(id) || blockedPoses?.includes(id) || owner?.blocked?.has(id)) return true
  return onlyPoses !== undefined && SHARED_POSE.test(id) && !onlyPoses.includes(id)
}

/** The body poses that a menu may offer. */
export function bodyPoses(
  options: PoseOwner & { readonly poses: ReadonlyMap<string, AuthoredPose> },
): AuthoredPose[] {
  return [...options.poses.values()].filter((pose) => pose.group === 'body' && !poseBlocked(pose.id, options))
}

/** Whether a talking clip may be played whole by anything automatic. */
export function wholeOk(clipId: string): boolean {
  return !NOT_WHOLE.has(clipId)
}

/** The rule's points of a pose, or null when a bone is missing. */
export function rulePoints(at: (bone: string) => readonly number[] | null | undefined): RulePoints | null {
  const points: Partial<Record<RulePoint, Point>> = {}
  for (const [point, bones] of Object.entries(RULE_BONES)) {
    const found = bones.map(at).find((place) => place && place.length >= 3 && place.every(Number.isFinite))
    if (!found) return null
    points[point as RulePoint] = [found[0], found[1], found[2]]
  }
  return points as RulePoints
}

/** Where a wrist is from her pelvis, or null when her body gives no direction or no arm. */
export function handPlace(
  points: Partial<RulePoints> | null | undefined,
  side: Side = 'r',
): WristPlace | null {
  const { hips, neck, thighL, thighR } = points ?? {}
  const shoulder = points?.[side === 'l' ? 'shoulderL' : 'shoulderR']
  const elbow = points?.[side === 'l' ? 'elbowL' : 'elbowR']
  const wrist = points?.[side === 'l' ? 'wristL' : 'wristR']
  if (!hips || !neck || !thighL || !thighR || !shoulder || !elbow || !wrist) return null
  const up = unit(minus(neck, hips))
  if (!up) return null
  const across = minus(thighL, thighR)
  const along = dot(across, up)
  const left = unit([across[0] - up[0] * along, across[1] - up[1] * along, across[2] - up[2] * along])
  if (!left) return null
  const forward: Point = [
    left[1] * up[2] - left[2] * up[1],
    left[2] * up[0] - left[0] * up[2],
    left[0] * up[1] - left[1] * up[0],
  ]
  const arm = Math.hypot(...minus(elbow, shoulder)) + Math.hypot(...minus(wrist, elbow))
  if (!(arm > 1e-6)) return null
  const reach = minus(wrist, hips)
  const outward = dot(reach, left) / arm
  return { f: dot(reach, forward) / arm, u: dot(reach, up) / arm, o: side === 'l' ? outward : -outward }
}

/** Whether a wrist in that place is at her spine, not merely at her hip. */
export function behindLowerBack(place: WristPlace | null | undefined): boolean {
  if (!place) return false
  return place.f < RULE.behind && place.u > RULE.low && place.u < RULE.high && place.o < RULE.outward
}

export function handBehindBack(points: Partial<RulePoints> | null | undefined, side: Side = 'r'): boolean {
  return behindLowerBack(handPlace(points, side))
}

export function rightHandBehindBack(points: Partial<RulePoints> | null | undefined): boolean {
  return handBehindBack(points, 'r')
}

/** When in a clip a hand of these sides is behind her lower back: [start, end] in seconds. */
export function behindBackStretches(
  frames: readonly (RulePoints | null)[],
  fps: number,
  sides: 'r' | 'lr' = 'r',
): [start: number, end: number][] {
  const stretches: [number, number][] = []
  let open: [number, number] | null = null
  frames.forEach((points, i) => {
    const behind = handBehindBack(points, 'r') || (sides === 'lr' && handBehindBack(points, 'l'))
    if (!behind) open = null
    else if (open) open[1] = i / fps
    else {
      open = [i / fps, i / fps]
      stretches.push(open)
    }
  })
  return stretches
}

function minus(a: Point, b: Point): Point {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
}

function dot(a: Point, b: Point): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}

function unit(v: Point): Point | null {
  const length = Math.hypot(...v)
  return length > 1e-9 ? [v[0] / length, v[1] / length, v[2] / length] : null
}
