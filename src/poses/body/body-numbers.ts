import { type Quaternion, Vector3 } from 'three'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'

import { outwards, SIDES, type Side } from '../../skeleton/sides'
import { DEG } from './joint-angles'
import { legOf, reach } from './reach'
import { about, type EditablePose, TurnedPose } from './turned-pose'

/** Numbers along her own axes: to her left, up and ahead. */
export type Triple = readonly [left: number, up: number, ahead: number]

/** Where a foot goes, in lengths of her leg. */
export interface FootPlace {
  /** Across her from her middle; up and ahead from where it stands by nature. */
  readonly position: Triple
  /** Toes down, degrees. */
  readonly pitch: number
  /** How far out her knee points. */
  readonly kneeOut: number
}

/** How her trunk and her feet are put, by numbers that fit anybody: lengths of her leg, and degrees. */
export interface BodyNumbers {
  /** How far her hips go. */
  readonly pelvis: Triple
  /** How her upper body turns, as one piece: forwards, to her left, and over to her right. */
  readonly torso: Triple
  /** What she leans against or sits on. */
  readonly support: 'none' | 'wall' | 'seat'
  readonly leftFoot: FootPlace
  readonly rightFoot: FootPlace
}

export const footPlaceOf = ({ leftFoot, rightFoot }: BodyNumbers, side: Side): FootPlace =>
  side === 'l' ? leftFoot : rightFoot

/** How far a leg folds and a thigh is raised from hanging, degrees. */
const MOST = Object.freeze({ knee: 145, hip: 115 })
/** A foot that comes nearer to its place than this is there, metres. */
const THERE = 0.004
/** A foot so much higher than it stands is held up, in legs. */
const LIFTED = 0.03

/** Puts her trunk and her feet where numbers have them, from her natural stance. Throws, in words for the user, for legs that can't. */
export function placeBody(skeleton: PoseSkeleton, natural: EditablePose, numbers: BodyNumbers): EditablePose {
  const { left, up, forward } = skeleton
  const leg = legLength(skeleton)
  const standing = new TurnedPose(skeleton, natural)
  const root = new Vector3(...natural.root).add(alongHer(skeleton, numbers.pelvis).multiplyScalar(leg))
  const body = new TurnedPose(skeleton, { ...natural, root: root.toArray() })
  body.rotate(['pelvis'], torsoTurn(skeleton, numbers.torso))
  const turned = new TurnedPose(skeleton, body.done())
  const feet: Partial<Record<Side, 'toes' | 'lifted'>> = {}
  for (const side of SIDES) {
    const { position, pitch, kneeOut } = footPlaceOf(numbers, side)
    const [across, rise, ahead] = position
    const limb = legOf(side)
    const ankle = standing.joint(limb.end)
    const turn = about(left, pitch * DEG)
    const toes = standing.direction(limb.end, turned.segment(limb.end).toes!)
    // A pitched foot rests on its toes.
    const heel = Math.max(0, toes.dot(up) - toes.clone().applyQuaternion(turn).dot(up))
    const goal = ankle
      .clone()
      .addScaledVector(left, across * leg - ankle.dot(left))
      .addScaledVector(up, rise * leg + heel)
      .addScaledVector(forward, ahead * leg)
    checkLeg(turned, side, goal)
    reach(turned, side, limb, goal, alongHer(skeleton, [outwards(side) * kneeOut, -0.5, 1]))
    turned.set(limb.end, turn.multiply(standing.turn(limb.end)))
    if (turned.along(limb.upper).angleTo(up) < (180 - MOST.hip) * DEG)
      throw new Error('This position exceeds the supported hip range.')
    if (rise > LIFTED) feet[side] = 'lifted'
    else if (pitch > 0) feet[side] = 'toes'
  }
  const placed = { ...turned.done(), feet }
  // Whoever raises her feet from the floor stays on the chair.
  return numbers.support === 'seat' ? { ...skeleton.grounded(placed), support: 'chair' } : placed
}

function checkLeg(pose: TurnedPose, side: Side, goal: Vector3): void {
  const { upper, lower, end } = legOf(side)
  const [hip, knee, ankle] = [upper, lower, end].map((name) => pose.segment(name).pivot)
  const [thigh, shin] = [hip.distanceTo(knee), knee.distanceTo(ankle)]
  const folded = Math.sqrt(thigh ** 2 + shin ** 2 + 2 * thigh * shin * Math.cos(MOST.knee * DEG))
  const distance = pose.joint(upper).distanceTo(goal)
  if (distance > thigh + shin + THERE || distance < folded - THERE) {
    throw new Error('The requested foot position is out of reach. Use a smaller step or bend the knees less.')
  }
}

export const torsoTurn = ({ left, up, forward }: PoseSkeleton, [pitch, yaw, roll]: Triple): Quaternion =>
  about(up, yaw * DEG)
    .multiply(about(left, pitch * DEG))
    .multiply(about(forward, roll * DEG))

/** Numbers along her axes as a vector of the skeleton's space. */
export const alongHer = ({ left, up, forward }: PoseSkeleton, [x, y, z]: Triple): Vector3 =>
  new Vector3().addScaledVector(left, x).addScaledVector(up, y).addScaledVector(forward, z)

/** A vector or a place of the skeleton's space as numbers along her axes. */
export const asTriple = ({ left, up, forward }: PoseSkeleton, v: Vector3): Triple => [
  v.dot(left),
  v.dot(up),
  v.dot(forward),
]

export function legLength(skeleton: PoseSkeleton): number {
  const [hip, knee, ankle] = ['thigh.l', 'shin.l', 'foot.l'].map((name) => skeleton.byName.get(name)!.pivot)
  return hip.distanceTo(knee) + knee.distanceTo(ankle)
}
