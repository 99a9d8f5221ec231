import type { Quaternion, Vector3 } from 'three'
import { swing } from '../../skeleton/joint-curves'
import { outwards, type Side } from '../../skeleton/sides'
import { about, squarePart, type TurnedPose } from './turned-pose'

/** A limb of two bones by its segments, and which way it folds: forwards or backwards. */
export interface Limb {
  readonly upper: string
  readonly lower: string
  readonly end: string
  readonly fold: 1 | -1
}

export const armOf = (side: Side): Limb => ({
  upper: `upperArm.${side}`,
  lower: `forearm.${side}`,
  end: `hand.${side}`,
  fold: 1,
})

export const legOf = (side: Side): Limb => ({
  upper: `thigh.${side}`,
  lower: `shin.${side}`,
  end: `foot.${side}`,
  fold: -1,
})

/** A limb is never quite straight, nor folded onto itself (metres). */
const PLAY = 0.002
/** From the first bend on (radians) a fold turns the upper bone, fully from the second on. */
const FOLDS = Object.freeze({ from: 0.12, over: 0.35 })
/** A rest limb whose two directions have a smaller cross product is straight. */
const STRAIGHT = 0.09

/**
 * Turns the two bones of a limb so that its end comes to a target, or as near as it reaches. The middle joint
 * goes to the side of `pole`, a direction. The end segment keeps its own turn. Lengths in metres.
 */
export function reach(pose: TurnedPose, side: Side, limb: Limb, target: Vector3, pole: Vector3): void {
  const { skeleton } = pose
  const root = pose.joint(limb.upper)
  const [upper, lower, end] = [limb.upper, limb.lower, limb.end].map((name) => pose.segment(name).pivot)
  const l1 = upper.distanceTo(lower)
  const l2 = lower.distanceTo(end)
  const way = target.clone().sub(root)
  const distance = Math.min(l1 + l2 - PLAY, Math.max(Math.abs(l1 - l2) + PLAY, way.length()))
  const along = way.normalize()
  const a = (l1 * l1 - l2 * l2 + distance * distance) / (2 * distance)
  const h = Math.sqrt(Math.max(0, l1 * l1 - a * a))
  let bend = squarePart(pole, along)
  if (bend.length() < 1e-3) bend = squarePart(skeleton.left.clone().multiplyScalar(outwards(side)), along)
  const middle = along.clone().multiplyScalar(a).addScaledVector(bend.normalize(), h)
  aimLimb(
    pose,
    limb,
    middle.clone().normalize(),
    along.clone().multiplyScalar(distance).sub(middle).normalize(),
  )
}

/** Lays both bones along their directions, and turns the fold the way it is at rest. */
function aimLimb(pose: TurnedPose, { upper, lower, fold }: Limb, first: Vector3, second: Vector3): void {
  const { axis, parent } = pose.segment(upper)
  const own = pose.segment(lower).axis!
  const base = pose.turn(parent!.name)
  const turn = swing(axis!.clone().applyQuaternion(base), first).multiply(base)
  const bend = first.angleTo(second)
  if (bend > FOLDS.from) {
    const weight = Math.min(1, (bend - FOLDS.from) / FOLDS.over)
    const hinge = hingeOf(axis!, own, pose.skeleton.forward, fold).applyQuaternion(turn)
    const wanted = first.clone().cross(second)
    turn.premultiply(about(first, weight * angleAbout(first, hinge, wanted)))
  }
  pose.set(upper, turn)
  pose.set(lower, lay(turn, own, second))
}

function lay(parent: Quaternion, axis: Vector3, direction: Vector3): Quaternion {
  return swing(axis.clone().applyQuaternion(parent), direction).multiply(parent)
}

/** The axis that a limb folds about, as its upper bone rests. */
export function hingeOf(upper: Vector3, lower: Vector3, forward: Vector3, fold: 1 | -1): Vector3 {
  const hinge = upper.clone().cross(lower)
  if (hinge.length() < STRAIGHT) hinge.copy(upper).cross(forward).multiplyScalar(fold)
  return hinge.normalize()
}

/** The angle about an axis from one direction to another (radians); 0 for one that lies along it. */
export function angleAbout(axis: Vector3, from: Vector3, to: Vector3): number {
  const [a, b] = [squarePart(from, axis), squarePart(to, axis)]
  if (a.length() < 1e-4 || b.length() < 1e-4) return 0
  return Math.atan2(axis.dot(a.clone().cross(b)), a.dot(b))
}
