import { bell, clamp, smoothstep } from '../forms/curve'
import { distance, type Vec3 } from '../forms/vec3'

/** How far a point of her resting body moves at full weight, metres. */
type BodyShape = (point: Vec3) => Vec3

const RIBS: Vec3 = [0, 0.15, -0.01]

/** Her ribs widen and her chest comes forward; her legs stay where they stand. */
const breath: BodyShape = (point) => {
  const [x, y, z] = point
  const share = bell(distance(point, RIBS), 0.1) * smoothstep(0.07, 0.125, y) * smoothstep(0.185, 0.155, y)
  return [0.022 * share * clamp(x / 0.05, -1, 1), 0.006 * share, 0.014 * share * smoothstep(0, 0.07, z)]
}

/** How far up her tail a point lies: 0 at its root and on the rest of her, 1 at its tip. */
const alongTail = ([, y, z]: Vec3): number => clamp((y - 0.185) / 0.115) * smoothstep(-0.125, -0.15, z)

/** Her tail bends to one side. */
const tail =
  (side: 1 | -1): BodyShape =>
  (point) => {
    const share = alongTail(point)
    return [side * 0.085 * share ** 1.4, -0.03 * share ** 2.4, 0]
  }

/**
 * Shapes that keep her body alive where no clip moves it. They are played like her face's: weights between 0 and 1,
 * so a tail that wags is held to one side and pulled to the other.
 */
export const BODY_SHAPES: ReadonlyMap<string, BodyShape> = new Map([
  ['bodyBreath', breath],
  ['tailLeft', tail(1)],
  ['tailRight', tail(-1)],
])
