import type { Vector3 } from 'three'
import { unit } from '../../skeleton/easing'

/** A squared length below this is a point. */
const POINT = 1e-12

export interface NearestPoints {
  /** The distance. */
  d: number
  /** Where the nearest points lie along the first and the second segment, 0 to 1. */
  s: number
  t: number
}

/** How close the segment from `p1` to `q1` comes to the one from `p2` to `q2`. */
export function segmentDistance(p1: Vector3, q1: Vector3, p2: Vector3, q2: Vector3): NearestPoints {
  // Written out in numbers: the solver asks for every pair of her parts in every pose it tries.
  const x1 = q1.x - p1.x
  const y1 = q1.y - p1.y
  const z1 = q1.z - p1.z
  const x2 = q2.x - p2.x
  const y2 = q2.y - p2.y
  const z2 = q2.z - p2.z
  const wx = p1.x - p2.x
  const wy = p1.y - p2.y
  const wz = p1.z - p2.z
  const a = x1 * x1 + y1 * y1 + z1 * z1
  const e = x2 * x2 + y2 * y2 + z2 * z2
  const f = x2 * wx + y2 * wy + z2 * wz
  const c = x1 * wx + y1 * wy + z1 * wz
  let s = 0
  let t = 0
  if (a <= POINT) {
    if (e > POINT) t = unit(f / e)
  } else if (e <= POINT) {
    s = unit(-c / a)
  } else {
    const b = x1 * x2 + y1 * y2 + z1 * z2
    const across = a * e - b * b
    if (across > POINT) s = unit((b * f - c * e) / across)
    t = (b * s + f) / e
    if (t < 0) {
      t = 0
      s = unit(-c / a)
    } else if (t > 1) {
      t = 1
      s = unit((b - c) / a)
    }
  }
  const x = wx + s * x1 - t * x2
  const y = wy + s * y1 - t * y2
  const z = wz + s * z1 - t * z2
  return { d: Math.sqrt(x * x + y * y + z * z), s, t }
}
