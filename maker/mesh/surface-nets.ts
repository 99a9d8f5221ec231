import { type Field, gradient } from '../forms/field'
import type { Mesh } from './mesh'

/** A stretch of an axis that wants finer cells. */
export interface FineStretch {
  readonly from: number
  readonly to: number
  readonly cell: number
}

/** How much a cell may grow with each metre away from a fine stretch: gentle, so that triangles stay even. */
const GROWTH = 0.18

/** Grid lines from `from` to `to`, `cell` metres apart, closer together in and around the fine stretches. */
export function gridLines(
  from: number,
  to: number,
  cell: number,
  fine: readonly FineStretch[] = [],
): Float64Array {
  const lines = [from]
  for (let at = from; at < to; ) {
    const sizes = fine.map((s) => s.cell + Math.max(s.from - at, at - s.to, 0) * GROWTH)
    at += Math.min(cell, ...sizes)
    lines.push(at)
  }
  return Float64Array.from(lines)
}

export type Grid = readonly [Float64Array, Float64Array, Float64Array]

/** How often the finished net is evened out and laid back onto the surface. */
const EVENING_ROUNDS = 2

/**
 * The surface of a field as an even net of triangles, laid exactly onto it.
 * Details finer than two cells are lost; the body must not touch the grid's outer walls.
 */
export function meshField(field: Field, grid: Grid): Mesh {
  const { positions, quads } = surfaceNet(field, grid)
  for (let round = 0; round < EVENING_ROUNDS; round++) {
    evenOut(positions, quads)
    layOnSurface(field, positions)
  }
  return { positions, triangles: splitQuads(positions, quads) }
}

interface Net {
  readonly positions: Float64Array
  readonly quads: number[]
}

const BLOCK = 4 // cells a side that are skipped together when the surface is far away
const CORNERS = [0, 1, 2, 3, 4, 5, 6, 7].map((c) => [c & 1, (c >> 1) & 1, c >> 2] as const)
const EDGES = CORNERS.flatMap((_, a) =>
  [1, 2, 4].filter((bit) => !(a & bit)).map((bit) => [a, a | bit] as const),
)

function surfaceNet(field: Field, [xs, ys, zs]: Grid): Net {
  const [nx, ny] = [xs.length, ys.length]
  const id = (i: number, j: number, k: number) => i + nx * (j + ny * k)
  const { values, cells } = sampleNearSurface(field, [xs, ys, zs], id)
  const vertexOf = new Map<number, number>()
  const positions: number[] = []
  for (let n = 0; n < cells.length; n += 3) {
    const [i, j, k] = [cells[n], cells[n + 1], cells[n + 2]]
    const corner = CORNERS.map(([a, b, c]) => values[id(i + a, j + b, k + c)])
    let count = 0
    const sum = [0, 0, 0]
    for (const [a, b] of EDGES) {
      if (corner[a] < 0 === corner[b] < 0) continue
      const t = corner[a] / (corner[a] - corner[b])
      for (let q = 0; q < 3; q++) sum[q] += CORNERS[a][q] + t * (CORNERS[b][q] - CORNERS[a][q])
      count++
    }
    if (!count) continue
    vertexOf.set(id(i, j, k), positions.length / 3)
    const at = (line: Float64Array, cell: number, part: number) =>
      line[cell] + (part / count) * (line[cell + 1] - line[cell])
    positions.push(at(xs, i, sum[0]), at(ys, j, sum[1]), at(zs, k, sum[2]))
  }
  return { positions: Float64Array.from(positions), quads: joinCells(cells, values, vertexOf, id) }
}

/** Samples the field only in blocks that the surface can reach. */
function sampleNearSurface(
  field: Field,
  [xs, ys, zs]: Grid,
  id: (i: number, j: number, k: number) => number,
) {
  const values = new Float32Array(xs.length * ys.length * zs.length).fill(Number.NaN)
  const cells: number[] = []
  const [lastX, lastY, lastZ] = [xs.length - 1, ys.length - 1, zs.length - 1]
  for (let k = 0; k < lastZ; k += BLOCK)
    for (let j = 0; j < lastY; j += BLOCK)
      for (let i = 0; i < lastX; i += BLOCK) {
        const [i1, j1, k1] = [
          Math.min(i + BLOCK, lastX),
          Math.min(j + BLOCK, lastY),
          Math.min(k + BLOCK, lastZ),
        ]
        const radius = 0.5 * Math.hypot(xs[i1] - xs[i], ys[j1] - ys[j], zs[k1] - zs[k])
        const middle = field((xs[i] + xs[i1]) / 2, (ys[j] + ys[j1]) / 2, (zs[k] + zs[k1]) / 2)
        // Blended forms understate distances a little, hence the allowance.
        if (Math.abs(middle) > radius * 1.7 + 0.002) continue
        for (let c = k; c <= k1; c++)
          for (let b = j; b <= j1; b++)
            for (let a = i; a <= i1; a++) {
              const at = id(a, b, c)
              if (Number.isNaN(values[at])) values[at] = field(xs[a], ys[b], zs[c])
              if (a < i1 && b < j1 && c < k1) cells.push(a, b, c)
            }
      }
  return { values, cells }
}

/** One quad around every grid edge that the surface crosses. */
function joinCells(
  cells: number[],
  values: Float32Array,
  vertexOf: Map<number, number>,
  id: (i: number, j: number, k: number) => number,
): number[] {
  const quads: number[] = []
  const around = (inside: boolean, corners: (number | undefined)[]) => {
    if (corners.includes(undefined)) return
    const [a, b, c, d] = corners as [number, number, number, number]
    if (inside) quads.push(a, b, c, d)
    else quads.push(a, d, c, b)
  }
  for (let n = 0; n < cells.length; n += 3) {
    const [i, j, k] = [cells[n], cells[n + 1], cells[n + 2]]
    const v = (a: number, b: number, c: number) => vertexOf.get(id(i - a, j - b, k - c))
    const here = v(0, 0, 0)
    if (here === undefined) continue
    const inside = values[id(i, j, k)] < 0
    const crosses = (at: number) => values[at] < 0 !== inside
    if (j && k && crosses(id(i + 1, j, k))) around(inside, [here, v(0, 1, 0), v(0, 1, 1), v(0, 0, 1)])
    if (i && k && crosses(id(i, j + 1, k))) around(inside, [here, v(0, 0, 1), v(1, 0, 1), v(1, 0, 0)])
    if (i && j && crosses(id(i, j, k + 1))) around(inside, [here, v(1, 0, 0), v(1, 1, 0), v(0, 1, 0)])
  }
  return quads
}

/** Moves every vertex half way to the middle of its neighbours. */
function evenOut(positions: Float64Array, quads: number[]): void {
  const sum = new Float64Array(positions.length)
  const count = new Float64Array(positions.length / 3)
  for (let q = 0; q < quads.length; q += 4)
    for (let e = 0; e < 4; e++) {
      const [a, b] = [quads[q + e], quads[q + ((e + 1) % 4)]]
      for (let t = 0; t < 3; t++) {
        sum[a * 3 + t] += positions[b * 3 + t]
        sum[b * 3 + t] += positions[a * 3 + t]
      }
      count[a]++
      count[b]++
    }
  for (let i = 0; i < positions.length; i++)
    if (count[Math.floor(i / 3)]) positions[i] += 0.5 * (sum[i] / count[Math.floor(i / 3)] - positions[i])
}

const LARGEST_STEP = 0.002 // metres; a longer one could land on another part of the body

/** Walks every point along the field's slope until it lies on the surface. */
export function layOnSurface(field: Field, positions: Float64Array, rounds = 3): void {
  for (let n = 0; n < positions.length; n += 3)
    for (let round = 0; round < rounds; round++) {
      const [x, y, z] = [positions[n], positions[n + 1], positions[n + 2]]
      const d = field(x, y, z)
      if (Math.abs(d) < 1e-6) break
      const slope = gradient(field, x, y, z)
      const steepness = Math.hypot(...slope) + 1e-6
      const step = Math.sign(d) * Math.min(Math.abs(d) / steepness, LARGEST_STEP)
      for (let t = 0; t < 3; t++) positions[n + t] -= (slope[t] / steepness) * step
    }
}

/** Cuts each quad along its shorter diagonal. */
function splitQuads(positions: Float64Array, quads: number[]): Uint32Array {
  const triangles = new Uint32Array((quads.length / 4) * 6)
  const apart = (a: number, b: number) =>
    Math.hypot(
      positions[a * 3] - positions[b * 3],
      positions[a * 3 + 1] - positions[b * 3 + 1],
      positions[a * 3 + 2] - positions[b * 3 + 2],
    )
  for (let q = 0, t = 0; q < quads.length; q += 4, t += 6) {
    const [a, b, c, d] = [quads[q], quads[q + 1], quads[q + 2], quads[q + 3]]
    triangles.set(apart(a, c) <= apart(b, d) ? [a, b, c, a, c, d] : [a, b, d, b, c, d], t)
  }
  return triangles
}
