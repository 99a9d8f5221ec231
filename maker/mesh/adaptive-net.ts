import { type Field, gradient } from '../forms/field'
import { add, dot, normalize, pointAt, type Vec3 } from '../forms/vec3'
import { type Mesh, neighbours, vertexCount } from './mesh'
import { layOnSurface } from './surface-nets'

export interface AdaptiveOptions {
  /** The corner of the cube that is searched, and its edge; the body must lie well within. */
  readonly corner: Vec3
  readonly edge: number
  /** How often the cube may be halved. */
  readonly depth: number
  /** The cell wanted at a place, metres; sizes are the cube's edge halved again and again. */
  readonly cell: (x: number, y: number, z: number) => number
  /**
   * How many times its true value a distance may be understated by the field. Too little leaves holes where
   * sharp parts stand out.
   */
  readonly slack?: number
  readonly rounds?: number
}

interface Leaf {
  readonly at: readonly [number, number, number]
  readonly size: number
  vertex: number
  crossings: number
  sum: [number, number, number]
}

interface Branch {
  readonly children: readonly (Node | null)[]
}

type Node = Leaf | Branch

/**
 * The surface of a field as a net whose cells differ from place to place, without cracks between them: fingers
 * can be finer than the back. Where one size will do, `meshField` is quicker.
 */
export function adaptiveNet(field: Field, options: AdaptiveOptions): Mesh {
  const tree = new Octree(field, options)
  const mesh = tree.mesh()
  for (let round = 0; round < (options.rounds ?? 3); round++) slideEven(field, mesh)
  return mesh
}

class Octree {
  readonly #field: Field
  readonly #options: AdaptiveOptions
  readonly #units: number
  readonly #unit: number
  readonly #values = new Map<number, number>()
  readonly #leaves: Leaf[] = []
  readonly #root: Node | null

  constructor(field: Field, options: AdaptiveOptions) {
    this.#field = field
    this.#options = options
    this.#units = 2 ** options.depth
    this.#unit = options.edge / this.#units
    this.#root = this.#build(0, 0, 0, this.#units)
  }

  mesh(): Mesh {
    const faces = this.#faces()
    const positions: number[] = []
    for (const leaf of faces.flat()) {
      if (leaf.vertex >= 0) continue
      leaf.vertex = positions.length / 3
      for (let k = 0; k < 3; k++)
        positions.push(this.#options.corner[k] + (leaf.sum[k] / leaf.crossings) * this.#unit)
    }
    const points = Float64Array.from(positions)
    layOnSurface(this.#field, points, 6)
    const apart = (a: Leaf, b: Leaf) =>
      [0, 1, 2].reduce((sum, k) => sum + (points[a.vertex * 3 + k] - points[b.vertex * 3 + k]) ** 2, 0)
    const triangles = faces.flatMap(([a, b, c, d]) => {
      const corners = !d ? [a, b, c] : apart(a!, c!) <= apart(b!, d) ? [a, b, c, a, c, d] : [b, c, d, b, d, a]
      return corners.map((leaf) => leaf!.vertex)
    })
    return { positions: points, triangles: Uint32Array.from(triangles) }
  }

  #build(i: number, j: number, k: number, size: number): Node | null {
    const half = (size * this.#unit) / 2
    const [x, y, z] = [i, j, k].map((v, axis) => this.#options.corner[axis] + v * this.#unit + half) as [
      number,
      number,
      number,
    ]
    if (Math.abs(this.#field(x, y, z)) > half * Math.sqrt(3) * (this.#options.slack ?? 2)) return null
    if (size === 1 || size * this.#unit <= this.#options.cell(x, y, z) * 1.001) {
      const leaf: Leaf = { at: [i, j, k], size, vertex: -1, crossings: 0, sum: [0, 0, 0] }
      this.#leaves.push(leaf)
      return leaf
    }
    const next = size / 2
    return {
      children: Array.from({ length: 8 }, (_, c) =>
        this.#build(i + (c & 1 ? next : 0), j + (c & 2 ? next : 0), k + (c & 4 ? next : 0), next),
      ),
    }
  }

  /** For every cell edge that the surface crosses, the three or four cells around it, seen from outside. */
  #faces(): Leaf[][] {
    const faces: Leaf[][] = []
    const seen = new Set<number>()
    for (const { at, size } of this.#leaves)
      for (let axis = 0; axis < 3; axis++)
        for (let side = 0; side < 4; side++) {
          const [across, up] = [(axis + 1) % 3, (axis + 2) % 3]
          const from: [number, number, number] = [...at]
          if (side & 1) from[across] += size
          if (side & 2) from[up] += size
          const to: [number, number, number] = [...from]
          to[axis] += size
          const [start, end] = [this.#value(from), this.#value(to)]
          const key = this.#key(from) * 3 + axis
          if (start < 0 === end < 0 || seen.has(key)) continue
          const cells = this.#around(from, axis, size)
          if (!cells) continue
          seen.add(key)
          const cross: [number, number, number] = [...from]
          cross[axis] += (start / (start - end)) * size
          for (const cell of cells) {
            cell.crossings++
            for (let k = 0; k < 3; k++) cell.sum[k] += cross[k]
          }
          if (cells.length > 2) faces.push(start < 0 ? cells : cells.reverse())
        }
    return faces
  }

  /** The different cells that touch an edge; null when one of them is smaller: its own edge then counts. */
  #around(from: readonly [number, number, number], axis: number, size: number): Leaf[] | null {
    const cells: Leaf[] = []
    for (const [a, b] of [
      [-0.25, -0.25],
      [0.25, -0.25],
      [0.25, 0.25],
      [-0.25, 0.25],
    ] as const) {
      const point: [number, number, number] = [...from]
      point[axis] += size / 2
      point[(axis + 1) % 3] += a
      point[(axis + 2) % 3] += b
      const cell = this.#find(point)
      if (!cell || cell.size < size) return null
      if (!cells.includes(cell)) cells.push(cell)
    }
    return cells
  }

  #find(point: readonly [number, number, number]): Leaf | null {
    if (point.some((v) => v < 0 || v >= this.#units)) return null
    let node = this.#root
    let size = this.#units
    const corner = [0, 0, 0]
    while (node && 'children' in node) {
      size /= 2
      let child = 0
      for (let k = 0; k < 3; k++)
        if (point[k] >= corner[k] + size) {
          child |= 1 << k
          corner[k] += size
        }
      node = node.children[child]
    }
    return node
  }

  #key([i, j, k]: readonly [number, number, number]): number {
    return (i * (this.#units + 1) + j) * (this.#units + 1) + k
  }

  #value(at: readonly [number, number, number]): number {
    const key = this.#key(at)
    const known = this.#values.get(key)
    if (known !== undefined) return known
    const [x, y, z] = at.map((v, axis) => this.#options.corner[axis] + v * this.#unit) as [
      number,
      number,
      number,
    ]
    const value = this.#field(x, y, z) || 1e-12
    this.#values.set(key, value)
    return value
  }
}

/** Slides every vertex half way to the middle of its neighbours, along the surface. Those in `fixed` stay. */
export function slideEven(field: Field, mesh: Mesh, fixed?: ReadonlySet<number>): void {
  const around = neighbours(mesh)
  const moved = mesh.positions.slice()
  for (let v = 0; v < vertexCount(mesh); v++) {
    if (fixed?.has(v) || !around[v].length) continue
    const point = pointAt(mesh.positions, v)
    const middle = [0, 1, 2].map((k) => {
      const sum = around[v].reduce((total, n) => total + mesh.positions[n * 3 + k], 0)
      return sum / around[v].length - point[k]
    }) as unknown as Vec3
    const normal = normalize(gradient(field, ...point))
    const point2 = add(point, add(middle, normal, -dot(middle, normal)), 0.5)
    moved.set(point2, v * 3)
  }
  layOnSurface(field, moved, 2)
  for (let v = 0; v < vertexCount(mesh); v++)
    if (!fixed?.has(v)) mesh.positions.set(moved.subarray(v * 3, v * 3 + 3), v * 3)
}
