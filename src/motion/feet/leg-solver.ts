import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import type { Frames } from '../../skeleton/frames'
import type { LegBones, LimbBones, TorsoRig } from '../torso-rig'

/**
 * Every bone's matrix in the armature's space (metres, y up), indexed like the bone list.
 * Written into `out`, whose matrices are used again.
 */
export function worldOf(
  { par, order }: Pick<TorsoRig, 'par' | 'order'>,
  frames: Frames,
  out: Matrix4[] = [],
): Matrix4[] {
  for (const i of order) {
    out[i] ??= new Matrix4()
    if (par[i] < 0) out[i].copy(frames[i].m)
    else out[i].multiplyMatrices(out[par[i]], frames[i].m)
  }
  return out
}

/** Thigh and shin, metres. */
export type LegLengths = readonly [thigh: number, shin: number]

/** The least distance of an ankle from its hip beyond what thigh and shin differ by, metres. */
const FOLDED = 1e-6
/** How much of its length a stretched leg uses. A straight one would lose the side its knee bends to. */
const STRETCHED = 1 - 1e-5

const hip = new Vector3()
const knee = new Vector3()
const ankle = new Vector3()
const along = new Vector3()
const bend = new Vector3()
const newKnee = new Vector3()
const move = new Matrix4()

/**
 * Turns a leg in place so that its ankle stands at `target`, and answers where the ankle came to.
 * The knee bends towards `pole`. The foot keeps its pitch and roll and turns by `turn` (radians)
 * about the vertical. A leg shorter than `lengths` is solved as if it had them.
 */
export function solveLeg(
  world: readonly Matrix4[],
  leg: LimbBones,
  target: Vector3,
  pole: Vector3,
  turn = 0,
  lengths: LegLengths = [0, 0],
): Vector3 {
  const distance = bendLeg(world, leg, target, pole, lengths)
  const reached = hip.clone().addScaledVector(along, distance)

  swingPlane()
  carrySegment(world, leg.thigh, hip, knee, hip, newKnee)
  carrySegment(world, leg.shin, knee, ankle, newKnee, reached)
  move.makeRotationY(turn)
  moveAbout(ankle, reached, move)
  for (const i of leg.foot) world[i].premultiply(move)
  return reached
}

/** Finds `newKnee`, with the leg's present joints in `hip`, `knee` and `ankle`. Answers how far the ankle gets from the hip. */
function bendLeg(
  world: readonly Matrix4[],
  leg: LimbBones,
  target: Vector3,
  pole: Vector3,
  lengths: LegLengths,
): number {
  hip.setFromMatrixPosition(world[leg.thigh[0]])
  knee.setFromMatrixPosition(world[leg.shin[0]])
  ankle.setFromMatrixPosition(world[leg.foot[0]])
  const thigh = Math.max(hip.distanceTo(knee), lengths[0])
  const shin = Math.max(knee.distanceTo(ankle), lengths[1])

  along.subVectors(target, hip)
  // Measured before a missing direction is replaced: a target at the hip folds the leg.
  const distance = MathUtils.clamp(
    along.length(),
    Math.abs(thigh - shin) + FOLDED,
    (thigh + shin) * STRETCHED,
  )
  if (along.lengthSq() < 1e-14) along.set(0, -1, 0)
  along.normalize()
  bendSide(pole)

  const forth = (thigh ** 2 - shin ** 2 + distance ** 2) / (2 * distance)
  const aside = Math.sqrt(Math.max(0, thigh ** 2 - forth ** 2))
  newKnee.copy(hip).addScaledVector(along, forth).addScaledVector(bend, aside)
  return distance
}

/** Sets `bend` square to `along`: towards the pole, else where the knee is now, else forwards. */
function bendSide(pole: Vector3): void {
  if (square(bend.copy(pole)) >= 1e-12) return
  if (square(bend.subVectors(knee, hip)) >= 1e-12) return
  square(bend.set(0, 0, 1))
}

/** Takes the part along `along` out of a vector and normalises it. Answers the squared length before that. */
function square(vector: Vector3): number {
  vector.addScaledVector(along, -vector.dot(along))
  const length = vector.lengthSq()
  vector.normalize()
  return length
}

/** A knee this far from the line between hip and ankle tells by itself where it bends to. Metres. */
export const BENT = 0.03

const before = new Vector3()
const after = new Vector3()
const arc = new Quaternion()
const swing = new Quaternion()

/**
 * Sets `swing` to the turn of the plane that the leg bends in. Knee and elbow are hinges: turned there by itself, each
 * segment would take the shortest way, and a knee that comes to point elsewhere would bend sideways.
 */
function swingPlane(): void {
  before.subVectors(ankle, hip).normalize()
  swing.setFromUnitVectors(before, along)
  after.subVectors(knee, hip)
  after.addScaledVector(before, -after.dot(before)).applyQuaternion(swing)
  // Squared: a knee as good as straight may point to either side of where it bends to, and the leg would spin.
  const bent = Math.min(1, after.length() / BENT) ** 2
  const angle = Math.atan2(before.crossVectors(after, bend).dot(along), after.dot(bend))
  swing.premultiply(arc.setFromAxisAngle(along, bent * angle))
}

/** Moves a segment's bones so that its ends come from `from` and `to` to `newFrom` and `newTo`, after the leg's `swing`. */
function carrySegment(
  world: readonly Matrix4[],
  segment: readonly number[],
  from: Vector3,
  to: Vector3,
  newFrom: Vector3,
  newTo: Vector3,
): void {
  before.subVectors(to, from).normalize().applyQuaternion(swing)
  after.subVectors(newTo, newFrom).normalize()
  move.makeRotationFromQuaternion(arc.setFromUnitVectors(before, after).multiply(swing))
  moveAbout(from, newFrom, move)
  for (const i of segment) world[i].premultiply(move)
}

/** Makes a turn about the origin one about `from` that also carries `from` to `to`. In place. */
export function moveAbout(from: Vector3, to: Vector3, turn: Matrix4): void {
  after.copy(from).applyMatrix4(turn)
  turn.setPosition(to.x - after.x, to.y - after.y, to.z - after.z)
}

/** The unit direction from the line between hip and ankle to the knee, or null for a straight leg. */
export function kneeSide(world: readonly Matrix4[], leg: LimbBones): Vector3 | null {
  hip.setFromMatrixPosition(world[leg.thigh[0]])
  along.setFromMatrixPosition(world[leg.foot[0]]).sub(hip)
  if (along.lengthSq() < 1e-12) return null
  along.normalize()
  const side = new Vector3().setFromMatrixPosition(world[leg.shin[0]]).sub(hip)
  return square(side) > 1e-10 ? side : null
}

/** Her level forward direction: square to the line between her hip joints. */
export function forwardOf(world: readonly Matrix4[], legs: Readonly<Record<'l' | 'r', LegBones>>): Vector3 {
  const left = new Vector3().setFromMatrixPosition(world[legs.l.thigh[0]])
  left.sub(hip.setFromMatrixPosition(world[legs.r.thigh[0]])).setY(0)
  if (left.lengthSq() < 1e-12) left.set(1, 0, 0)
  return new Vector3(-left.z, 0, left.x).normalize()
}
