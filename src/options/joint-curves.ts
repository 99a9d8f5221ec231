import { Matrix4, Quaternion, Vector3 } from 'three'

/**
 * A smooth value between `p1` (t = 0) and `p2` (t = 1), with the keys before and after them.
 * Beside a hold it starts or ends still, so nothing winds up into a pause or out of it.
 */
export function hermite(p0: number, p1: number, p2: number, p3: number, t: number): number {
  const rise = p2 - p1
  const m1 = tangent(p1 - p0, rise)
  const m2 = tangent(rise, p3 - p2)
  const t2 = t * t
  const t3 = t2 * t
  return p1 + m1 * (t3 - 2 * t2 + t) + rise * (3 * t2 - 2 * t3) + m2 * (t3 - t2)
}

/** The mean of two slopes, held to three times the smaller one where both run the same way. */
function tangent(before: number, after: number): number {
  const mean = (before + after) / 2
  if (before * after < 0) return mean
  return Math.sign(mean) * Math.min(Math.abs(mean), 3 * Math.abs(before), 3 * Math.abs(after))
}

/** `hermite` for positions. */
export function curveV(a0: Vector3, a: Vector3, b: Vector3, b1: Vector3, t: number): Vector3 {
  return new Vector3(
    hermite(a0.x, a.x, b.x, b1.x, t),
    hermite(a0.y, a.y, b.y, b1.y, t),
    hermite(a0.z, a.z, b.z, b1.z, t),
  )
}

/** `hermite` for unit rotations a few degrees apart, as neighbouring keyframes are. */
export function curveQ(a0: Quaternion, a: Quaternion, b: Quaternion, b1: Quaternion, t: number): Quaternion {
  // A rotation and its negation are the same turn: each is taken on the side of the one it follows.
  const s0 = a0.dot(a) < 0 ? -1 : 1
  const sb = a.dot(b) < 0 ? -1 : 1
  const s1 = b.dot(b1) * sb < 0 ? -1 : 1
  return new Quaternion(
    hermite(s0 * a0.x, a.x, sb * b.x, s1 * b1.x, t),
    hermite(s0 * a0.y, a.y, sb * b.y, s1 * b1.y, t),
    hermite(s0 * a0.z, a.z, sb * b.z, s1 * b1.z, t),
    hermite(s0 * a0.w, a.w, sb * b.w, s1 * b1.w, t),
  ).normalize()
}

/** The shortest turn that takes one direction onto another. */
export function swing(from: Vector3, to: Vector3): Quaternion {
  return new Quaternion().setFromUnitVectors(from.clone().normalize(), to.clone().normalize())
}

/** Splits a turn so that `q = swing × twist`, the twist being the part about the axis. */
export function swingTwist(
  q: Quaternion,
  axis: Vector3,
  swing = new Quaternion(),
  twist = new Quaternion(),
): { swing: Quaternion; twist: Quaternion } {
  unit.copy(axis).normalize()
  const along = q.x * unit.x + q.y * unit.y + q.z * unit.z
  twist.set(unit.x * along, unit.y * along, unit.z * along, q.w)
  // A half turn about an axis square to this one has no twist at all.
  if (twist.lengthSq() < 1e-12) twist.identity()
  else twist.normalize()
  swing.copy(twist).invert().premultiply(q)
  return { swing, twist }
}

const unit = new Vector3()

/** The axes of a body: x to her left, y up, z the way she faces. */
export function frameOf(left: Vector3, up: Vector3): Matrix4 {
  const x = left.clone().normalize()
  const z = x.clone().cross(up).normalize()
  return new Matrix4().makeBasis(x, z.clone().cross(x).normalize(), z)
}

export function frameRotation(left: Vector3, up: Vector3): Quaternion {
  return new Quaternion().setFromRotationMatrix(frameOf(left, up))
}
