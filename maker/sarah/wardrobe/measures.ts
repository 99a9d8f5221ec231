import { clamp, knots, mix, smoothstep, tabled } from '../../forms/curve'
import { type Field, smoothMax, smoothMin } from '../../forms/field'
import { capsule, slice } from '../../forms/solids'
import { dot, length, normalize, sub, type Vec3 } from '../../forms/vec3'
import { LANDMARKS } from '../landmarks'

/** Her measures, as every garment asks them. Model space, metres; both sides alike. */

export type Knots = readonly (readonly [number, number])[]

const { shoulder, elbow, wrist, hip } = LANDMARKS
const ARM = normalize(sub(elbow, shoulder))
const FOREARM = normalize(sub(wrist, elbow))
export const UPPER_ARM_LENGTH = length(sub(elbow, shoulder))

export const byHeight = (points: Knots) => tabled(knots(points), 0, 1.5, 1e-3)

/** A soft bump: 1 at 0, gone at about three times `reach`. */
export const bump = (v: number, reach: number) => Math.exp(-0.5 * (v / reach) ** 2)

/** How far down her upper arm a point lies, from the shoulder. */
export const downArm = (x: number, y: number, z: number) => dot(sub([Math.abs(x), y, z], shoulder), ARM)

/** How far down her forearm a point lies, from the elbow. */
export const downForearm = (x: number, y: number, z: number) => dot(sub([Math.abs(x), y, z], elbow), FOREARM)

/** Where round the upper arm a point lies, radians; 0 is ahead of it. */
export const roundArm = (x: number, y: number, z: number) =>
  Math.atan2(z - shoulder[2], (y - shoulder[1]) * ARM[0] - (Math.abs(x) - shoulder[0]) * ARM[1])

/** Where round the leg a point lies, radians; 0 is ahead of it, a quarter turn its outer side. */
export const roundLeg = (x: number, z: number) => Math.atan2(Math.abs(x) - (hip[0] - 0.012), z)

/** A short sleeve: it lies on the bare arm from above, hangs off it beneath, and is gone a little below `end` metres down. */
export function shortSleeve(arm: Field, end: number): Field {
  const cloth = sleeve(0.0295, 0.0435, end)
  return (x0, y, z) => {
    const x = Math.abs(x0)
    const hung = SLACK * smoothstep(0, end, downArm(x, y, z))
    const close = smoothMax(arm(x, y, z) - 0.0058, downArm(x, y, z) - end - 0.03, 0.004)
    return smoothMin(cloth(x - ARM[1] * hung, y + ARM[0] * hung, z), close, 0.006)
  }
}

/** How far a short sleeve's opening hangs below the arm's middle, metres. */
const SLACK = 0.0045

/** How far down her arm a short sleeve ends: from before she sees its opening as a curve round the arm. */
export const cuff =
  (end: number): Field =>
  (x, y, z) =>
    downArm(x, y, z) - end - 0.005 * Math.cos(2 * roundArm(x, y, z))

/** The line from the neck to the shoulder, over which cloth lies smooth; `ease` metres above the skin. */
export const yoke = (ease: number): Field => {
  const [from, to]: [Vec3, Vec3] = [
    [0.06, 1.392, -0.016],
    [0.154, 1.367, -0.016],
  ]
  return (x, y, z) => capsule(Math.abs(x), y, z, from, to, 0.031 + ease, 0.028 + ease)
}

/** Room over the joint of the shoulder, metres: where the arm comes forward it rises through close cloth. */
export const shoulderRoom = (x: number, y: number): number =>
  0.003 * bump(Math.hypot(Math.abs(x) - 0.17, y - 1.372), 0.034)

/** Room where the arm meets the chest, metres: as it hangs, skin bulges there. */
export const armpitRoom = (x: number, y: number): number =>
  0.004 * bump(Math.hypot(Math.abs(x) - 0.138, y - 1.338), 0.026)

/** A place on a sleeve, near enough for shading: `turn` as a sleeve's tube of cloth has it. */
export function onArm(down: number, turn: number, radius: number): Vec3 {
  const [out, ahead] = [radius * Math.sin(turn), radius * Math.cos(turn)]
  return [
    shoulder[0] + ARM[0] * down - ARM[1] * out,
    shoulder[1] + ARM[1] * down + ARM[0] * out,
    shoulder[2] + ARM[2] * down + ahead,
  ]
}

/** A sleeve along the upper arm, from one radius at the shoulder to another at `to` metres down. */
export function sleeve(start: number, end: number, to: number): Field {
  return (x0, y, z) => {
    const x = Math.abs(x0)
    const down = downArm(x, y, z)
    const along = clamp(down, -0.01, Math.min(to + 0.08, UPPER_ARM_LENGTH))
    const away = Math.hypot(
      x - shoulder[0] - ARM[0] * along,
      y - shoulder[1] - ARM[1] * along + 0.002,
      z - shoulder[2] - ARM[2] * along,
    )
    return away - mix(start, end, clamp(down / to))
  }
}

/** A sleeve along the forearm. */
export const lowerSleeve =
  (start: number, end: number): Field =>
  (x0, y, z) => {
    const x = Math.abs(x0)
    const along = clamp(downForearm(x, y, z), -0.014, 0.32)
    const away = Math.hypot(
      x - elbow[0] - FOREARM[0] * along,
      y - elbow[1] - FOREARM[1] * along,
      z - elbow[2] - FOREARM[2] * along,
    )
    return away - mix(start, end, clamp(along / 0.28))
  }

/** Cloth that hangs round the trunk: half its width, its front and its back, by height. */
export function drape(width: Knots, front: Knots, back: Knots, exponent: number): Field {
  const [w, f, b] = [byHeight(width), byHeight(front), byHeight(back)]
  return (x, y, z) => slice(x, z - (f(y) + b(y)) / 2, w(y), (f(y) - b(y)) / 2, exponent)
}

/** A neckline: above 0 inside the opening, which reaches deeper into a V in front when `vee` names its lowest height. */
export function neckline(radii: Vec3, height: number, vee?: number): Field {
  return (x, y, z) => {
    const [a, b, c] = [x / radii[0], (y - height) / radii[1], (z + 0.004) / radii[2]]
    const round = (1 - Math.sqrt(a * a + b * b + c * c)) * Math.min(...radii)
    if (vee === undefined) return round
    const deep = (y - vee - 1.55 * Math.sqrt(x * x + 1e-5)) * 0.54 - 0.3 * smoothstep(0.02, -0.03, z)
    return smoothMax(round, deep, 0.024)
  }
}
