import { Euler, Matrix4, Quaternion, Vector3 } from 'three'
import { swingTwist } from '../../skeleton/joint-curves'

/** Three unit axes a joint turns about, each carried along by the turns before it. */
export type JointAxes = readonly [first: Vector3, second: Vector3, third: Vector3]

const next = new Quaternion()

/** The turn about three axes by three angles (radians). */
export function compose3([e1, e2, e3]: JointAxes, a: number, b: number, c: number, out = new Quaternion()) {
  out.setFromAxisAngle(e1, a)
  if (b !== 0) out.multiply(next.setFromAxisAngle(e2, b))
  if (c !== 0) out.multiply(next.setFromAxisAngle(e3, c))
  return out
}

/** The three angles (radians) that `compose3` makes a turn from, the middle one within a quarter turn. */
export function decompose3(q: Quaternion, [e1, e2, e3]: JointAxes): [number, number, number] {
  const z = new Vector3().crossVectors(e2, e1)
  const basis = new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(e2, e1, z))
  const inBasis = basis.clone().invert().multiply(q).multiply(basis)
  const { x, y, z: last } = new Euler().setFromQuaternion(inBasis, 'YXZ')
  return [y, x, z.dot(e3) < 0 ? -last : last]
}

const towards = new Vector3()

/**
 * An arm turned about its own length by `twist` and then raised towards `plane` (radians).
 * The axes are where it hangs, her front and out to its side.
 */
export function ballQ(axes: JointAxes, raise: number, plane: number, twist: number, out = new Quaternion()) {
  return out
    .setFromAxisAngle(raiseAxis(axes, plane, towards), raise)
    .multiply(next.setFromAxisAngle(axes[0], twist))
}

/** The raise, plane and twist (radians) that `ballQ` makes a turn from. Hanging or straight up, the plane is 0. */
export function ballRead(q: Quaternion, axes: JointAxes): { raise: number; plane: number; twist: number } {
  const [down, front, out] = axes
  const arm = down.clone().applyQuaternion(q)
  const raise = down.angleTo(arm)
  const vertical = raise < 1e-7 || Math.PI - raise < 1e-4
  const plane = vertical ? 0 : Math.atan2(arm.dot(out), arm.dot(front))
  const swing = new Quaternion().setFromAxisAngle(raiseAxis(axes, plane, new Vector3()), raise)
  return { raise, plane, twist: twistAngle(swing.invert().multiply(q), down) }
}

function raiseAxis([down, front, out]: JointAxes, plane: number, into: Vector3): Vector3 {
  into.copy(front).multiplyScalar(Math.cos(plane)).addScaledVector(out, Math.sin(plane))
  return into.crossVectors(down, into).normalize()
}

/** How far a turn goes about an axis, from -π to π. */
export function twistAngle(q: Quaternion, axis: Vector3): number {
  const { twist } = swingTwist(q, axis)
  const angle = 2 * Math.atan2(twist.x * axis.x + twist.y * axis.y + twist.z * axis.z, twist.w)
  if (angle > Math.PI) return angle - 2 * Math.PI
  return angle < -Math.PI ? angle + 2 * Math.PI : angle
}

/** How far a turn goes in all (radians). */
export const angleOf = (q: Quaternion): number => 2 * Math.acos(Math.min(1, Math.abs(q.w)))
