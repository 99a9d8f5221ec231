import { MathUtils, type Object3D, type Quaternion, type Vector3 } from 'three'
import { turnOf } from '../skeleton/frames'

/** Half-angle sines below this are no turn. */
const NO_TURN = 1e-9

/** A turn as its axis times its angle (radians, at most half a turn). */
export function rotvec(q: Quaternion, out: Vector3): Vector3 {
  // Math.hypot would leave objects behind for its numbers, and joints ask for this in every frame.
  const s = Math.sqrt(q.x * q.x + q.y * q.y + q.z * q.z)
  if (s < NO_TURN) return out.set(0, 0, 0)
  let angle = 2 * Math.atan2(s, q.w)
  if (angle > Math.PI) angle -= 2 * Math.PI
  return out.set(q.x, q.y, q.z).multiplyScalar(angle / s)
}

/** The turn that a rotation vector describes. */
export function fromRotvec(v: Vector3, out: Quaternion): Quaternion {
  const angle = v.length()
  if (angle < NO_TURN) return out.identity()
  const s = Math.sin(angle / 2) / angle
  return out.set(v.x * s, v.y * s, v.z * s, Math.cos(angle / 2))
}

/** How far a turn goes about a unit axis, degrees, -180 to 180. */
export function rollAbout(q: Quaternion, axis: Vector3): number {
  const along = q.x * axis.x + q.y * axis.y + q.z * axis.z
  return wrapDegrees(2 * Math.atan2(along, q.w) * MathUtils.RAD2DEG)
}

/** The same turn within half a turn either way, degrees; just half a turn is -180. */
export function wrapDegrees(degrees: number): number {
  return degrees - 360 * Math.floor((degrees + 180) / 360)
}

/** What of `v` stands square to a unit direction, in place and of unit length where there is any. */
export function squareTo(v: Vector3, unit: Vector3): Vector3 {
  return makeUnit(v.addScaledVector(unit, -v.dot(unit)))
}

/** Unit length, in place. Next to nothing stays as it is. */
export function makeUnit(v: Vector3): Vector3 {
  const length = v.length()
  return length > 1e-9 ? v.divideScalar(length) : v
}

/** Writes a bone's own turn. Its world matrices are for the caller to bring up. */
export function setLocal(bone: Object3D, q: Quaternion): void {
  bone.quaternion.copy(q)
  bone.matrix.compose(bone.position, bone.quaternion, bone.scale)
  bone.matrixWorldNeedsUpdate = true
}

/** A node's rotation in the world. Its world matrix must be up to date. */
export function worldTurn({ matrixWorld }: Object3D, out: Quaternion): Quaternion {
  return turnOf(matrixWorld, out)
}

/** Where a node is in the world. Its world matrix must be up to date. */
export function worldPlace({ matrixWorld }: Object3D, out: Vector3): Vector3 {
  return out.setFromMatrixPosition(matrixWorld)
}
