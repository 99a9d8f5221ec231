import type { Mesh } from '../mesh/mesh'
import type { Offsets } from './face-shapes'

/** A piece of the head beside its skin, in head millimetres; lists hold one entry a vertex. */
export interface HeadPart {
  readonly mesh: Mesh
  readonly uvs?: readonly number[]
  /** Linear light; three or four numbers a vertex. */
  readonly colours?: readonly number[]
  readonly shapes?: ReadonlyMap<string, Offsets>
}

/** Points and triangles that grow sheet by sheet. */
export class Sheets {
  readonly points: number[] = []
  readonly colours: number[] = []
  readonly uvs: number[] = []
  readonly #triangles: number[] = []

  get mesh(): Mesh {
    return { positions: Float64Array.from(this.points), triangles: Uint32Array.from(this.#triangles) }
  }

  /** Joins the last `rows` × `columns` points into a sheet; `closed` ties each row into a ring. */
  sheet(rows: number, columns: number, { closed = false, flip = false } = {}): void {
    const first = this.points.length / 3 - rows * columns
    for (let r = 0; r < rows - 1; r++)
      for (let c = 0; c < columns - (closed ? 0 : 1); c++) {
        const a = first + r * columns + c
        const b = first + r * columns + ((c + 1) % columns)
        const [p, q] = flip ? [a, b] : [b, a]
        this.#triangles.push(q, p, p + columns, q, p + columns, q + columns)
      }
  }
}
