/** Where her stage ends and how large she is there, against her size at rest. */
const FAR = 3 // times her resting distance
const REST = 0.5 // her resting place in the depth of the stage

/**
 * How far she is at a depth of 0 (far) to 1 (near), against her resting distance. `nearScale` is her size at
 * the near end. One law for standing, walking and dancing.
 */
export function distanceAt(depth: number, nearScale: number): number {
  const t = Math.min(1, Math.max(0, depth || 0))
  return t <= REST ? FAR - 4 * t : 1 - 2 * (t - REST) * (1 - 1 / nearScale)
}

/** Her size at a depth, against her resting size. */
export const depthScale = (depth: number, nearScale: number): number => 1 / distanceAt(depth, nearScale)

/** The depth at which she has a size. */
export function depthForScale(size: number, nearScale: number): number {
  const distance = 1 / Math.min(nearScale, Math.max(1 / FAR, size))
  return distance >= 1 ? (FAR - distance) / 4 : REST + (1 - distance) / (2 * (1 - 1 / nearScale))
}
