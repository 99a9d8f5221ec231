import { excerpt, joinMeshes, type Mesh } from '../mesh/mesh'
import type { Offsets } from './face-shapes'

/** A piece of the head beside its skin, in head millimetres; lists hold one entry a vertex. */
export interface HeadPart {
  readonly mesh: Mesh
  readonly uvs?: readonly number[]
  /** Linear light; three or four numbers a vertex. */
  readonly colours?: readonly number[]
  readonly shapes?: ReadonlyMap<string, Offsets>
}

/** Some triangles of a part, with what belongs to their vertices. */
export function partOf({ mesh, uvs, colours, shapes }: HeadPart, triangles: Uint32Array): HeadPart {
  const { mesh: kept, source } = excerpt(mesh.positions, triangles)
  const pick = (list: ArrayLike<number>) => {
    const each = (list.length * 3) / mesh.positions.length
    return Float64Array.from({ length: source.length * each }, (_, i) => {
      return list[source[Math.floor(i / each)]! * each + (i % each)]!
    })
  }
  return {
    mesh: kept,
    uvs: uvs && [...pick(uvs)],
    colours: colours && [...pick(colours)],
    shapes: new Map([...(shapes ?? [])].map(([name, offsets]) => [name, pick(offsets)])),
  }
}

/** Two coloured parts as one. Where a shape moves only one of them, the other stays. */
export function joinedParts(first: HeadPart, second: HeadPart): HeadPart {
  const still = ({ mesh }: HeadPart) => new Float64Array(mesh.positions.length)
  const names = new Set([first, second].flatMap(({ shapes }) => [...(shapes?.keys() ?? [])]))
  return {
    mesh: joinMeshes([first.mesh, second.mesh]),
    colours: [...first.colours!, ...second.colours!],
    shapes: new Map(
      [...names].map((name) => {
        const [a, b] = [first, second].map((part) => part.shapes?.get(name) ?? still(part))
        return [name, Float64Array.from([...a!, ...b!])]
      }),
    ),
  }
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
