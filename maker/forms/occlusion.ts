import { clamp } from './curve'
import type { Field } from './field'
import { add, normalize, type Vec3 } from './vec3'

/** How far out to look (metres) and how much each distance counts. */
const SHELLS = [
  [0.006, 1],
  [0.014, 0.9],
  [0.03, 0.7],
  [0.055, 0.5],
] as const
const LEAN = 0.6
const LEANS: readonly Vec3[] = [
  [0, 0, 0],
  [LEAN, 0, 0],
  [-LEAN, 0, 0],
  [0, LEAN, 0],
  [0, 0, LEAN],
  [0, 0, -LEAN],
]

/** How much of the sky a point of the surface sees: 1 in the open, towards 0 in folds. */
export function openness(field: Field, point: Vec3, normal: Vec3): number {
  let hidden = 0
  let total = 0
  for (const [far, weight] of SHELLS)
    for (const lean of LEANS) {
      const [x, y, z] = add(point, normalize(add(normal, lean)), far)
      hidden += weight * clamp(1 - field(x, y, z) / (far * 0.8))
      total += weight
    }
  return clamp(1 - (1.15 * hidden) / total)
}
