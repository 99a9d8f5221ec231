import type { Vec3 } from '../forms/vec3'
import type { Push } from './face-shapes'

/**
 * Lips by the way of the corner and of the middle of each lip; the arch between them is filled in.
 * Millimetres: out, up, forward. `late` keeps the corner's way near the corner, `point` makes the arch slimmer
 * towards it: 0.5 is round, 1 the sickle of a grin.
 */
export function lips(corner: Vec3, upper: Vec3, lower: Vec3, late = 1.6, point = 0.5) {
  return (share: number, isUpper: boolean): Vec3 => {
    const middle = isUpper ? upper : lower
    const [c, m] = [share ** late, Math.max(0, 1 - share * share) ** point]
    return [corner[0] * share ** 1.1, corner[1] * c + middle[1] * m, corner[2] * c + middle[2] * m]
  }
}

/** A smile lifts the cheek towards the eye and folds it from the nose to the corner of the mouth. */
export const cheek = (by: number) =>
  [
    { at: [41, -25], reach: [15, 11], move: [0.8 * by, 3.6 * by, 3.6 * by] },
    { at: [20, -38], reach: [3.6, 6.5], move: [0.4 * by, 0.4 * by, -2 * by] },
    { at: [28, -47], reach: [4.2, 7], move: [0.6 * by, 0.4 * by, -2.6 * by] },
  ] as const satisfies readonly Push[]
