import type { Vec3 } from '../../forms/vec3'
import type { PatternPiece } from '../../person/cloth-map'
import { LANDMARKS } from '../skeleton'
import { downArm, downForearm, roundArm, UPPER_ARM_LENGTH } from './measures'

/*
 * How her clothes are cut: front and back pieces that meet at the sides, sleeves and trouser legs likewise.
 * Angles become lengths by one radius a piece, so that a pattern keeps its scale within it.
 */

const { hip } = LANDMARKS
const RADIUS = { trunk: 0.155, arm: 0.046, leg: 0.064 } // metres

const isArm = ([x, y, z]: Vec3) =>
  Math.abs(x) > 0.15 && downArm(x, y, z) > 0.015 && y > 0.86 + (0.42 - Math.abs(x)) * 1.1

/** Front and back of something round, seen from `angle` 0 in front of it. */
function halves(
  holds: PatternPiece['holds'],
  angle: (point: Vec3) => number,
  radius: number,
  along: (point: Vec3) => number,
): PatternPiece[] {
  return [
    {
      holds: (point) => holds(point) && Math.abs(angle(point)) <= Math.PI / 2,
      flat: (point) => [angle(point) * radius, along(point)],
    },
    {
      holds,
      flat: (point) => {
        const turn = angle(point)
        return [(Math.sign(turn) * Math.PI - turn) * radius, along(point)]
      },
    },
  ]
}

const SLEEVES = halves(
  isArm,
  ([x, y, z]) => roundArm(x, y, z) - Math.PI / 2,
  RADIUS.arm,
  ([x, y, z]) => {
    const down = downArm(x, y, z)
    return 1.4 - (down < UPPER_ARM_LENGTH ? down : UPPER_ARM_LENGTH + Math.max(0, downForearm(x, y, z)))
  },
)

const TRUNK = halves(
  () => true,
  ([x, , z]) => Math.atan2(x, z + 0.012),
  RADIUS.trunk,
  ([, y]) => y,
)

const LEGS = halves(
  ([, y]) => y < 0.86,
  ([x, , z]) => Math.atan2(x - Math.sign(x) * (hip[0] - 0.012), z),
  RADIUS.leg,
  ([, y]) => y,
)

/** Tops, dresses and coats. */
export const TOP: readonly PatternPiece[] = [...SLEEVES, ...TRUNK]
/** Trousers, swimwear and shoes. */
export const BOTTOM: readonly PatternPiece[] = [...LEGS, ...TRUNK]
