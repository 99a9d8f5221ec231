import { cross, dot, pointAt, sub, type Vec3 } from '../forms/vec3'
import type { Mesh } from './mesh'

export interface LoftOptions {
  /** Cells around (u) and along (v). */
  readonly around: number
  readonly along: number
  /** True when u = 1 is u = 0 again, as on a tube. */
  readonly closed?: boolean
  /** A point behind the sheet: an open sheet faces away from it. A closed one faces outwards by itself. */
  readonly behind?: Vec3
}

/** A loft's mesh, with each vertex's place on the sheet (u, v in 0..1) to evaluate more by. */
export interface Loft {
  readonly mesh: Mesh
  readonly places: readonly (readonly [number, number])[]
}

/** A sheet or tube swept by a function of two parameters: lips, lids, ears, tongues, straps. */
export function loft(surface: (u: number, v: number) => Vec3, options: LoftOptions): Loft {
  const { around, along, closed = false, behind } = options
  const columns = closed ? around : around + 1
  const places = Array.from({ length: columns * (along + 1) }, (_, i) => {
    return [(i % columns) / around, Math.floor(i / columns) / along] as const
  })
  const positions = Float64Array.from(places.flatMap(([u, v]) => [...surface(u, v)]))
  const triangles: number[] = []
  for (let j = 0; j < along; j++)
    for (let i = 0; i < around; i++) {
      const a = j * columns + i
      const b = j * columns + ((i + 1) % columns)
      triangles.push(a, b, a + columns, b, b + columns, a + columns)
    }
  if (facing(positions, triangles, behind) < 0)
    for (let t = 0; t < triangles.length; t += 3)
      [triangles[t + 1], triangles[t + 2]] = [triangles[t + 2], triangles[t + 1]]
  return { mesh: { positions, triangles: Uint32Array.from(triangles) }, places }
}

/** Above 0 when the triangles face away from the point behind them, or enclose a volume from outside. */
function facing(positions: Float64Array, triangles: readonly number[], behind: Vec3 = [0, 0, 0]): number {
  let sum = 0
  for (let t = 0; t < triangles.length; t += 3) {
    const [a, b, c] = [0, 1, 2].map((k) => sub(pointAt(positions, triangles[t + k]), behind)) as [
      Vec3,
      Vec3,
      Vec3,
    ]
    sum += dot(cross(a, b), c)
  }
  return sum
}
