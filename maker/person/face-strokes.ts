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
    // The last of the lip goes with its corner, or one would fold over the other.
    const c = Math.sin((Math.PI / 2) * share ** (1.35 * late))
    const m = Math.max(0, 1 - share * share) ** point
    return [corner[0] * share ** 1.1, corner[1] * c + middle[1] * m, corner[2] * c + middle[2] * m]
  }
}

/**
 * A smile lifts the cheek towards the eye and folds it softly from the nose to the corner of the mouth. A broad one is
 * several shapes in one, whose cheeks add up: any rounder, the far one stands out of her face as a ball.
 */
export const cheek = (by: number) =>
  [
    { at: [40, -25], reach: [17, 13], move: [1 * by, 4.2 * by, 3.2 * by] },
    { at: [21, -37], reach: [5, 8], move: [0.4 * by, 0.6 * by, -1.7 * by] },
    { at: [30, -46], reach: [7, 10], move: [0.8 * by, 0.8 * by, -1.5 * by] },
  ] as const satisfies readonly Push[]
