import type { Mesh } from './mesh'

/**
 * Spreads values given at some vertices over the rest of a mesh as smoothly as a bent sheet of steel would.
 * The work lies in the constructor: the same vertices can then be given other values at hardly any cost.
 */
export class SurfaceFill {
  readonly #free: Int32Array
  /** Rows of the smoothing matrix: for each vertex the neighbours and their shares, which sum to 1. */
  readonly #rows: readonly (readonly (readonly [number, number])[])[]
  /** The lower triangle of the factored system, row after row. */
  readonly #factor: Float64Array[]
  readonly #place: Int32Array

  /** `given` holds 1 for each vertex whose value will be given. */
  constructor(mesh: Mesh, given: Uint8Array) {
    this.#rows = smoothingRows(mesh)
    this.#place = new Int32Array(given.length).fill(-1)
    // From the lowest up, so that neighbours stay close together in the system and it stays narrow.
    const height = (vertex: number) => mesh.positions[vertex * 3 + 1]
    const free = [...given.keys()].filter((v) => !given[v] && this.#rows[v].length)
    this.#free = Int32Array.from(free.sort((a, b) => height(a) - height(b)))
    this.#free.forEach((vertex, i) => {
      this.#place[vertex] = i
    })
    this.#factor = Array.from(this.#free, (_, i) => new Float64Array(i + 1))
    for (const [vertex, row] of this.#rows.entries()) {
      const terms = [[vertex, -1] as const, ...row].filter(([v]) => this.#place[v] >= 0)
      for (const [v, a] of terms)
        for (const [w, b] of terms) {
          const [i, j] = [this.#place[v], this.#place[w]]
          if (j <= i) this.#factor[i][j] += a * b
        }
    }
    factorise(this.#factor)
  }

  /** `size` numbers a vertex; those of vertices that weren't given are overwritten. Returns `values`. */
  spread(values: Float64Array, size: number): Float64Array {
    for (let axis = 0; axis < size; axis++) {
      for (const vertex of this.#free) values[vertex * size + axis] = 0
      const wanted = new Float64Array(this.#free.length)
      for (const [vertex, row] of this.#rows.entries()) {
        if (!row.length) continue
        let bend = -values[vertex * size + axis]
        for (const [v, share] of row) bend += share * values[v * size + axis]
        if (!bend) continue
        if (this.#place[vertex] >= 0) wanted[this.#place[vertex]] += bend
        for (const [v, share] of row) if (this.#place[v] >= 0) wanted[this.#place[v]] -= share * bend
      }
      solve(this.#factor, wanted)
      this.#free.forEach((vertex, i) => {
        values[vertex * size + axis] = wanted[i]
      })
    }
    return values
  }
}

function smoothingRows({ positions, triangles }: Mesh): [number, number][][] {
  const rows = Array.from({ length: positions.length / 3 }, () => new Map<number, number>())
  for (let t = 0; t < triangles.length; t++) {
    const a = triangles[t]
    const b = triangles[t % 3 === 2 ? t - 2 : t + 1]
    const apart = Math.hypot(...[0, 1, 2].map((k) => positions[a * 3 + k] - positions[b * 3 + k]))
    rows[a].set(b, 1 / Math.max(apart, 1e-9))
    rows[b].set(a, 1 / Math.max(apart, 1e-9))
  }
  return rows.map((row) => {
    const sum = [...row.values()].reduce((total, share) => total + share, 0)
    return [...row].map(([v, share]) => [v, share / sum])
  })
}

/** Cholesky's method, in place; rows start at their first entry that isn't 0. */
function factorise(rows: Float64Array[]): void {
  const first = rows.map((row) => row.findIndex((v) => v !== 0))
  for (const [i, row] of rows.entries())
    for (let j = first[i]; j <= i; j++) {
      const other = rows[j]
      let sum = row[j]
      for (let k = Math.max(first[i], first[j]); k < j; k++) sum -= row[k] * other[k]
      row[j] = i === j ? Math.sqrt(Math.max(sum, 1e-12)) : sum / other[j]
    }
}

function solve(rows: readonly Float64Array[], values: Float64Array): void {
  rows.forEach((row, i) => {
    let sum = values[i]
    for (let k = 0; k < i; k++) sum -= row[k] * values[k]
    values[i] = sum / row[i]
  })
  for (let i = rows.length - 1; i >= 0; i--) {
    const row = rows[i]
    values[i] /= row[i]
    for (let k = 0; k < i; k++) values[k] -= row[k] * values[i]
  }
}
