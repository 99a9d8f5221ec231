import { clamp, curveThrough, smoothstep } from '../forms/curve'
import { type Field, rayToSurface, sculpt, smoothMax } from '../forms/field'
import { add, type Vec3 } from '../forms/vec3'
import type { SlitLine } from '../mesh/slit'
import { BODY } from './forms'

/** Her body without the fine lines of her mouth. */
export const PLAIN_BODY = sculpt(BODY)

/** Lips are measured by the angle around an upright axis inside the muzzle: 0 in front, this at the corners. */
export const CORNER_ANGLE = (76 * Math.PI) / 180
const AXIS_Z = 0.15
const FRONT_HEIGHT = 0.2425
/** How far the lip line rises from the front (first) to the corner (last), evenly spaced by angle. */
const RISE = [0, -0.0062, -0.0045, 0.003, 0.01]
/** What the curve would pass before the front: it gives the middle its small peak under the nose. */
const PEAK = 0.0037

/** The angle around the muzzle at which a point lies; above 0 on her left. */
export const muzzleAngle = (x: number, z: number): number => Math.atan2(x, z - AXIS_Z)

/** How high the line between her lips runs at an angle around the muzzle. */
export const lipLineHeight = (angle: number): number => {
  const t = Math.abs(angle) / CORNER_ANGLE
  const past = Math.max(0, t - 1) * 4 * (RISE[4] - RISE[3]) // the line runs on straight behind the corner
  return FRONT_HEIGHT + curveThrough([PEAK, ...RISE], (Math.min(t, 1) * 4 + 1) / 5) + past
}

/** How far a point lies above the line between her lips; below it the value is negative. */
export const aboveLips = ([x, y, z]: Vec3): number => y - lipLineHeight(muzzleAngle(x, z))

/** How low her paws' soles are cut flat. */
const SOLE = 0.0014

/** Her body with the grooves of her mouth, and with flat soles. */
export const BODY_FIELD: Field = (x, y, z) => {
  let d = PLAIN_BODY.field(x, y, z)
  if (y < 0.02) d = smoothMax(d, SOLE - y, 0.006)
  if (z < 0.13 || y > 0.29 || y < 0.2 || Math.abs(d) > 0.02) return d
  const reach = 1 - smoothstep(CORNER_ANGLE * 0.92, CORNER_ANGLE * 1.12, Math.abs(muzzleAngle(x, z)))
  d += 0.0022 * Math.exp(-((aboveLips([x, y, z]) / 0.0026) ** 2)) * reach
  const cleft = smoothstep(0.2405, 0.246, y) * (1 - smoothstep(0.262, 0.268, y))
  return z > 0.18 ? d + 0.0016 * Math.exp(-((x / 0.0022) ** 2)) * cleft : d
}

/** The point of the lip line at an angle, `raise` metres higher or lower on the muzzle. */
export function lipPoint(angle: number, raise = 0): Vec3 {
  const from: Vec3 = [0, lipLineHeight(angle) + raise, AXIS_Z]
  const ahead: Vec3 = [Math.sin(angle), 0, Math.cos(angle)]
  return add(from, ahead, rayToSurface(BODY_FIELD, from, ahead, 0.12))
}

/** The left corner of her mouth: the jaw turns about the line through both corners. */
export const MOUTH_CORNER = lipPoint(CORNER_ANGLE)

/** A point on the muzzle straight ahead of the upright axis, at any height. */
export function muzzleFront(height: number): Vec3 {
  return [0, height, AXIS_Z + rayToSurface(BODY_FIELD, [0, height, AXIS_Z], [0, 0, 1], 0.12)]
}

/** The plain muzzle's surface at an angle and height: free of the lip groove. */
export function muzzleSurface(angle: number, height: number): Vec3 {
  const ahead: Vec3 = [Math.sin(angle), 0, Math.cos(angle)]
  const from: Vec3 = [0, height, AXIS_Z]
  return add(from, ahead, rayToSurface(PLAIN_BODY.field, from, ahead, 0.12))
}

/** Along this line the finished face comes apart, so that a closed mouth is perfect. */
export const LIP_SLIT: SlitLine = {
  snap: 0.0007,
  height: (point) => {
    const [x, y, z] = point
    const near = z > MOUTH_CORNER[2] - 0.012 && y > 0.2 && y < 0.28
    return near && Math.abs(muzzleAngle(x, z)) < CORNER_ANGLE ? aboveLips(point) : undefined
  },
  onLine: ([x, , z]) => lipPoint(clamp(muzzleAngle(x, z), -CORNER_ANGLE, CORNER_ANGLE)),
}
