import { type Matrix4, Quaternion, Vector3 } from 'three'

/** How far a squared axis length or the product of two axes may stray before a bone counts as stretched. */
const TOLERANCE = 0.002
/** Rotations are turned to the heaviest one's side only when they clearly lie on the other. */
export const OPPOSITE = -1e-6

/** What a bone that neither stretches nor mirrors does to its skin. */
export interface RigidMotion {
  /** Unit. */
  readonly rotation: Quaternion
  readonly translation: Vector3
}

export const makeMotion = (): RigidMotion => ({ rotation: new Quaternion(), translation: new Vector3() })

const [x, y, z] = [new Vector3(), new Vector3(), new Vector3()]

/** Whether a matrix only turns and moves: no scale, no shear, no mirror. */
export function rigid(matrix: Matrix4): boolean {
  matrix.extractBasis(x, y, z)
  return (
    isUnit(x) &&
    isUnit(y) &&
    isUnit(z) &&
    Math.abs(x.dot(y)) < TOLERANCE &&
    Math.abs(y.dot(z)) < TOLERANCE &&
    Math.abs(z.dot(x)) < TOLERANCE &&
    x.cross(y).dot(z) > 0
  )
}

const isUnit = (axis: Vector3): boolean => Math.abs(axis.lengthSq() - 1) <= TOLERANCE

/** Reads a rigid matrix into `motion`, or tells that it is none. */
export function readMotion(matrix: Matrix4, motion: RigidMotion): boolean {
  if (!rigid(matrix)) return false
  motion.rotation.setFromRotationMatrix(matrix).normalize()
  motion.translation.setFromMatrixPosition(matrix)
  return true
}

/** The translation's half of a motion's dual quaternion. Its other half is the rotation. */
function dualPart({ rotation: q, translation: t }: RigidMotion, out: Quaternion): Quaternion {
  return out.set(
    0.5 * (q.w * t.x + t.y * q.z - t.z * q.y),
    0.5 * (q.w * t.y + t.z * q.x - t.x * q.z),
    0.5 * (q.w * t.z + t.x * q.y - t.y * q.x),
    -0.5 * (t.x * q.x + t.y * q.y + t.z * q.z),
  )
}

/**
 * Writes a bone's rotation and the half of its dual quaternion that shifts, four numbers each, and tells whether it has
 * any: one that stretches doesn't. In plain numbers, because every bone needs it in every frame: vectors of the
 * library, and numbers that are taken out of an array together, leave objects behind.
 */
export function writeDual(
  matrices: ArrayLike<number>,
  at: number,
  out: Float32Array | Float64Array,
  to: number,
): boolean {
  const ax = matrices[at]
  const ay = matrices[at + 1]
  const az = matrices[at + 2]
  const bx = matrices[at + 4]
  const by = matrices[at + 5]
  const bz = matrices[at + 6]
  const cx = matrices[at + 8]
  const cy = matrices[at + 9]
  const cz = matrices[at + 10]
  const isRigid =
    Math.abs(ax * ax + ay * ay + az * az - 1) <= TOLERANCE &&
    Math.abs(bx * bx + by * by + bz * bz - 1) <= TOLERANCE &&
    Math.abs(cx * cx + cy * cy + cz * cz - 1) <= TOLERANCE &&
    Math.abs(ax * bx + ay * by + az * bz) < TOLERANCE &&
    Math.abs(bx * cx + by * cy + bz * cz) < TOLERANCE &&
    Math.abs(cx * ax + cy * ay + cz * az) < TOLERANCE &&
    (ay * bz - az * by) * cx + (az * bx - ax * bz) * cy + (ax * by - ay * bx) * cz > 0
  if (!isRigid) return false
  // From whichever of the four is large enough to divide by.
  let x = bz - cy
  let y = cx - az
  let z = ay - bx
  let w = 1 + ax + by + cz
  if (ax + by + cz <= 0) {
    if (ax > by && ax > cz) {
      w = x
      x = 1 + ax - by - cz
      y = bx + ay
      z = cx + az
    } else if (by > cz) {
      w = y
      x = bx + ay
      y = 1 + by - ax - cz
      z = cy + bz
    } else {
      w = z
      x = cx + az
      y = cy + bz
      z = 1 + cz - ax - by
    }
  }
  const scale = 1 / Math.sqrt(x * x + y * y + z * z + w * w)
  x *= scale
  y *= scale
  z *= scale
  w *= scale
  const tx = matrices[at + 12]
  const ty = matrices[at + 13]
  const tz = matrices[at + 14]
  out[to] = x
  out[to + 1] = y
  out[to + 2] = z
  out[to + 3] = w
  out[to + 4] = 0.5 * (w * tx + ty * z - tz * y)
  out[to + 5] = 0.5 * (w * ty + tz * x - tx * z)
  out[to + 6] = 0.5 * (w * tz + tx * y - ty * x)
  out[to + 7] = -0.5 * (tx * x + ty * y + tz * z)
  return true
}

const real = new Quaternion()
const dual = new Quaternion()
const part = new Quaternion()

/**
 * The weighted middle of a vertex's bones as one rigid motion, so that what they twist keeps its thickness.
 * Weights and motions go in pairs; the shader blends in the same way.
 */
export function blendMotions(
  weights: readonly number[],
  motions: readonly RigidMotion[],
  out: RigidMotion,
): RigidMotion {
  let heaviest = 0
  for (let i = 1; i < weights.length; i++) if (weights[i] > weights[heaviest]) heaviest = i
  const reference = motions[heaviest].rotation
  real.set(0, 0, 0, 0)
  dual.set(0, 0, 0, 0)
  for (let i = 0; i < weights.length; i++) {
    if (weights[i] === 0) continue
    const { rotation } = motions[i]
    const weight = rotation.dot(reference) < OPPOSITE ? -weights[i] : weights[i]
    addScaled(real, rotation, weight)
    addScaled(dual, dualPart(motions[i], part), weight)
  }
  const scale = 1 / Math.max(real.length(), 1e-6)
  real.set(real.x * scale, real.y * scale, real.z * scale, real.w * scale)
  dual.set(dual.x * scale, dual.y * scale, dual.z * scale, dual.w * scale)
  addScaled(dual, real, -real.dot(dual))
  out.rotation.copy(real)
  out.translation.set(
    2 * (real.w * dual.x - dual.w * real.x + real.y * dual.z - real.z * dual.y),
    2 * (real.w * dual.y - dual.w * real.y + real.z * dual.x - real.x * dual.z),
    2 * (real.w * dual.z - dual.w * real.z + real.x * dual.y - real.y * dual.x),
  )
  return out
}

function addScaled(sum: Quaternion, q: Quaternion, scale: number): void {
  sum.set(sum.x + scale * q.x, sum.y + scale * q.y, sum.z + scale * q.z, sum.w + scale * q.w)
}
