import { Matrix4, Quaternion, Vector3 } from 'three'

/**
 * A smooth place between `a` (t = 0) and `b` (t = 1), with the keys before and after them.
 * Beside a hold it starts or ends still, so nothing winds up into a pause or out of it.
 */
export function curveV(
  a0: Vector3,
  a: Vector3,
  b: Vector3,
  b1: Vector3,
  t: number,
  out = new Vector3(),
): Vector3 {
  layPlace(a0, 0)
  layPlace(a, 4)
  layPlace(b, 8)
  layPlace(b1, 12)
  curveKeys(3, t)
  return out.set(keys[0], keys[1], keys[2])
}

/** The same for unit rotations a few degrees apart, as neighbouring keyframes are. */
export function curveQ(
  a0: Quaternion,
  a: Quaternion,
  b: Quaternion,
  b1: Quaternion,
  t: number,
  out = new Quaternion(),
): Quaternion {
  // A rotation and its negation are the same turn: each is taken on the side of the one it follows.
  const side = a.dot(b) < 0 ? -1 : 1
  layTurn(a0, a0.dot(a) < 0 ? -1 : 1, 0)
  layTurn(a, 1, 4)
  layTurn(b, side, 8)
  layTurn(b1, b.dot(b1) * side < 0 ? -1 : 1, 12)
  curveKeys(4, t)
  return out.set(keys[0], keys[1], keys[2], keys[3]).normalize()
}

function layPlace({ x, y, z }: Vector3, at: number): void {
  keys[at] = x
  keys[at + 1] = y
  keys[at + 2] = z
}

function layTurn({ x, y, z, w }: Quaternion, sign: 1 | -1, at: number): void {
  keys[at] = sign * x
  keys[at + 1] = sign * y
  keys[at + 2] = sign * z
  keys[at + 3] = sign * w
}

/** Four keys of up to four numbers each, of which the curve through them takes the first one's place. */
const keys = new Float64Array(16)

/** All numbers in one loop: handed from call to call, each of them would become an object. */
function curveKeys(size: number, t: number): void {
  const t2 = t * t
  const t3 = t2 * t
  for (let k = 0; k < size; k++) {
    const from = keys[k + 4]
    const rise = keys[k + 8] - from
    const m1 = tangent(from - keys[k], rise)
    const m2 = tangent(rise, keys[k + 12] - keys[k + 8])
    keys[k] = from + m1 * (t3 - 2 * t2 + t) + rise * (3 * t2 - 2 * t3) + m2 * (t3 - t2)
  }
}

/** The mean of two slopes, held to three times the smaller one where both run the same way. */
function tangent(before: number, after: number): number {
  const mean = (before + after) / 2
  if (before * after < 0) return mean
  return Math.sign(mean) * Math.min(Math.abs(mean), 3 * Math.abs(before), 3 * Math.abs(after))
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
