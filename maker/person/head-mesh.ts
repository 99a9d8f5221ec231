import Delaunator from 'delaunator'
import { mix, smoothstep } from '../forms/curve'
import { type Field, gradient } from '../forms/field'
import { hash } from '../forms/noise'
import { add, cross, distance, dot, length, normalize, scale, sub, type Vec3 } from '../forms/vec3'
import { EYE_ROWS, FaceRings, LID_POINTS, LIP_POINTS, MOUTH_ROWS, POCKET_ROWS } from './face-rings'
import type { HeadField } from './head-field'

/** Where a vertex belongs; a face shape moves the rings' points exactly and fills in the rest. */
export interface HeadMark {
  readonly part: 'skin' | 'eye' | 'lidEdge' | 'mouth' | 'pocket' | 'neck'
  /** On a ring: the place along it and outwards (inwards for edges and pockets). */
  readonly column: number
  readonly row: number
  /** 1 on her left, -1 on her right, 0 on the middle line. */
  readonly side: -1 | 0 | 1
}

export interface HeadMesh {
  readonly rings: FaceRings
  /** Head millimetres. */
  readonly positions: Float64Array
  readonly triangles: Uint32Array
  readonly marks: readonly HeadMark[]
}

/** Every point of the skin can be seen from here, so that the head unfolds like a globe. */
const CENTRE: Vec3 = [0, -12, 0]
/** Down the neck: where the globe is open. */
const POLE = normalize([0, -1, -0.12])
const SEEDS = 100000

/**
 * The head's skin: rings round the eyes and the mouth, and evenly strewn points between, closer together where
 * the face is finer. Her left half is built and mirrored.
 */
export function headMesh(head: HeadField): HeadMesh {
  const rings = new FaceRings(head)
  const half = new HalfHead(head, rings)
  half.strew()
  half.join()
  half.addRings()
  return mirrored(half, rings)
}

/** Above 0 below the line at which the head's skin ends on the neck. */
export function belowNeckLine(x: number, y: number, z: number): number {
  const rise = neckRise(x, z)
  return -(y + 121 - rise) * 0.98 - (z + 12) * 0.2
}

/** How much higher the neck's line lies at the sides and behind, where the shoulders begin sooner. */
function neckRise(x: number, z: number): number {
  return 27 * smoothstep(14, 46, Math.abs(x)) + 16 * smoothstep(-20, -60, z)
}

class HalfHead {
  readonly points: Vec3[] = []
  readonly marks: Omit<HeadMark, 'side'>[] = []
  triangles: [number, number, number][] = []
  readonly #head: HeadField
  readonly #rings: FaceRings
  readonly #eye: number[][]
  readonly #mouth: number[][]
  readonly #firstFree: number
  readonly #fixed = new Set<number>()
  readonly #near = new Map<number, number[]>()

  constructor(head: HeadField, rings: FaceRings) {
    this.#head = head
    this.#rings = rings
    const ring = (part: 'eye' | 'mouth', rows: number, columns: number) =>
      Array.from({ length: rows }, (_, row) =>
        Array.from({ length: columns }, (_, column) =>
          this.#add(rings[part](column, row), { part, column, row }),
        ),
      )
    this.#eye = ring('eye', EYE_ROWS.length, 2 * LID_POINTS)
    this.#mouth = ring('mouth', MOUTH_ROWS.length, 2 * LIP_POINTS + 1)
    this.#firstFree = this.points.length
  }

  /** Lays the points between the rings: the middle line and the neck's edge first, then all others. */
  strew(): void {
    const skin = this.#head.skin
    const outer = [...this.#eye.at(-1)!, ...this.#mouth.at(-1)!]
    for (const vertex of outer) this.#remember(vertex)
    const [lipTop, lipBottom] = [
      this.points[this.#mouth.at(-1)![0]!]!,
      this.points[this.#mouth.at(-1)!.at(-1)!]!,
    ]

    for (const point of neckLine(skin)) this.#place(point, point[0] === 0 ? 0 : 5, 'neck')
    for (let i = 0; i < 4000; i++) {
      const angle = (i / 4000) * 2 * Math.PI
      const point = surfacePoint(skin, [0, Math.cos(angle), Math.sin(angle)])
      const inMouth = point[2] > 40 && point[1] < lipTop[1] + 1.2 && point[1] > lipBottom[1] - 1.2
      if (!inMouth && belowNeckLine(...point) < -2) this.#place(point, this.#spacing(point) * 0.92, 'skin')
    }
    for (let vertex = this.#firstFree; vertex < this.points.length; vertex++) this.#fixed.add(vertex)

    const eyeHole = this.#eye.at(-1)!.map((v) => unfold(this.points[v]!))
    const mouthHole = this.#mouth.at(-1)!.map((v) => unfold(this.points[v]!))
    const guards = this.#ringEdges().map(([a, b]) => {
      const [p, q] = [this.points[a]!, this.points[b]!]
      return { middle: scale(add(p, q), 0.5), radius: distance(p, q) * 0.62 + 0.15 }
    })
    const seeds = [...seedDirections()].map((direction) => surfacePoint(skin, direction))
    for (const tightness of [1, 0.86])
      for (const point of seeds) {
        const gap = this.#spacing(point) * tightness
        if (point[0] < gap * 0.62 || belowNeckLine(...point) > -2.5) continue
        if (this.#crowded(point, gap)) continue
        const flat = unfold(point)
        if (inside(eyeHole, flat) || inside(mouthHole, flat)) continue
        // A point inside the ball over a ring's edge would take that edge out of the triangulation.
        if (guards.some(({ middle, radius }) => distance(middle, point) < radius)) continue
        this.#place(point, 0, 'skin')
      }
  }

  /** Joins the strewn points and the rings' outer rows, and evens the net out over the skin. */
  join(): void {
    const used = [...this.#eye.at(-1)!, ...this.#mouth.at(-1)!]
    for (let v = this.#firstFree; v < this.points.length; v++) used.push(v)
    const flat = used.map((v) =>
      this.points[v]![0] === 0 ? [0, unfold(this.points[v]!)[1]] : unfold(this.points[v]!),
    )
    const eyeHole = this.#eye.at(-1)!.map((v) => unfold(this.points[v]!))
    const mouthHole = this.#mouth.at(-1)!.map((v) => unfold(this.points[v]!))
    const { triangles } = Delaunator.from(flat as [number, number][])
    for (let t = 0; t < triangles.length; t += 3) {
      const corners = [triangles[t]!, triangles[t + 1]!, triangles[t + 2]!]
      const middle = [0, 1].map((k) => corners.reduce((sum, c) => sum + flat[c]![k]!, 0) / 3) as [
        number,
        number,
      ]
      if (inside(eyeHole, middle) || inside(mouthHole, middle) || middle[0] < 1e-9) continue
      const [a, b, c] = corners.map((corner) => used[corner]!) as [number, number, number]
      if ([a, b, c].every((v) => this.marks[v]!.part === 'neck')) continue
      this.triangles.push(outwards(this.points, a, b, c))
    }
    for (let round = 0; round < 14; round++) {
      this.#flipEdges()
      this.#evenOut()
    }
    this.#flipEdges()
  }

  /** The rings themselves, the lids' edges and the mouth's lining. */
  addRings(): void {
    const edges = [0, 1].map((row) =>
      this.#eye[0]!.map((_, column) =>
        this.#add(this.#rings.lidEdge(column, row as 0 | 1), { part: 'lidEdge', column, row }),
      ),
    )
    const pocket = POCKET_ROWS.map((_, row) =>
      this.#mouth[0]!.map((vertex, column) => {
        const point = this.#rings.pocket(column, row, this.points[vertex]!)
        return this.#add(point, { part: 'pocket', column, row })
      }),
    )
    const eye = [...edges.reverse(), ...this.#eye]
    const mouth = [...pocket.reverse(), ...this.#mouth]
    for (const [rows, closed] of [
      [eye, true],
      [mouth, false],
    ] as const)
      for (let r = 0; r < rows.length - 1; r++)
        for (let i = 0; i < rows[r]!.length - (closed ? 0 : 1); i++) {
          const j = (i + 1) % rows[r]!.length
          const [a, b, c, d] = [rows[r]![i]!, rows[r + 1]![i]!, rows[r + 1]![j]!, rows[r]![j]!]
          this.triangles.push([a, c, b], [a, d, c])
        }
    // The throat: the deepest row's upper half joined to its lower half.
    const deepest = mouth[0]!
    for (let i = 0; i < LIP_POINTS; i++) {
      const [a, b, c, d] = [deepest[i]!, deepest[i + 1]!, deepest.at(-2 - i)!, deepest.at(-1 - i)!]
      this.triangles.push([a, d, b])
      if (b !== c) this.triangles.push([b, d, c])
    }
  }

  /**
   * How far apart the strewn points lie: closest at the nose, the eyes and the mouth, widest under her hair. Her neck's
   * outline is seen from all sides.
   */
  #spacing([x, y, z]: Vec3): number {
    const { eye } = this.#head.shape
    const face = smoothstep(10, 60, z) * smoothstep(70, 45, y) * smoothstep(-112, -100, y)
    const toEye = Math.hypot(x - eye.centre[0], (y - eye.centre[1]) * 1.2) - eye.radius
    const toMouth = Math.hypot(x * 0.8, y + 60) - 22
    const toNose = Math.hypot(x, (y + 34) * 0.8, (z - 97) * 0.8) - 13
    const elsewhere = 10 + 5 * smoothstep(10, 50, y) - 4 * smoothstep(-35, -60, y)
    return Math.min(
      mix(elsewhere, 4.1, face),
      2 + 0.075 * Math.max(0, toEye) + 6 * smoothstep(60, 30, z),
      2.1 + 0.085 * Math.max(0, toMouth) + 6 * smoothstep(50, 25, z),
      1.6 + 0.085 * Math.max(0, toNose) + 6 * smoothstep(50, 25, z),
    )
  }

  #add(point: Vec3, mark: Omit<HeadMark, 'side'>): number {
    this.points.push(point)
    this.marks.push(mark)
    return this.points.length - 1
  }

  /** Adds a point unless another lies within `gap`. */
  #place(point: Vec3, gap: number, part: 'skin' | 'neck'): void {
    if (gap && this.#crowded(point, gap)) return
    this.#remember(this.#add(point, { part, column: 0, row: 0 }))
  }

  #remember(vertex: number): void {
    const key = cellKey(...cellOf(this.points[vertex]!))
    const cell = this.#near.get(key)
    if (cell) cell.push(vertex)
    else this.#near.set(key, [vertex])
  }

  #crowded(point: Vec3, gap: number): boolean {
    const reach = Math.ceil(gap / CELL)
    const [x, y, z] = cellOf(point)
    for (let i = x - reach; i <= x + reach; i++)
      for (let j = y - reach; j <= y + reach; j++)
        for (let k = z - reach; k <= z + reach; k++)
          for (const vertex of this.#near.get(cellKey(i, j, k)) ?? [])
            if (distance(this.points[vertex]!, point) < gap) return true
    return false
  }

  #ringEdges(): [number, number][] {
    const eye = this.#eye.at(-1)!
    const mouth = this.#mouth.at(-1)!
    return [
      ...eye.map((v, i): [number, number] => [v, eye[(i + 1) % eye.length]!]),
      ...mouth.slice(1).map((v, i): [number, number] => [mouth[i]!, v]),
    ]
  }

  /** Turns the edge between two triangles wherever that makes both rounder, until nothing changes. */
  #flipEdges(): void {
    for (let round = 0; round < 12; round++) {
      const edges = new Map<number, number>()
      const key = (a: number, b: number) => a * 65536 + b
      this.triangles.forEach((t, i) => {
        for (let e = 0; e < 3; e++) edges.set(key(t[e]!, t[(e + 1) % 3]!), i)
      })
      const touched = new Set<number>()
      for (let i = 0; i < this.triangles.length; i++)
        for (let e = 0; e < 3 && !touched.has(i); e++) {
          const [a, b, c] = [0, 1, 2].map((k) => this.triangles[i]![(e + k) % 3]!) as [number, number, number]
          const j = edges.get(key(b, a))
          if (j === undefined || j <= i || touched.has(j)) continue
          const d = this.triangles[j]!.find((v) => v !== a && v !== b)!
          if (this.#angle(a, c, b) + this.#angle(a, d, b) <= Math.PI + 0.02) continue
          if (edges.has(key(c, d)) || edges.has(key(d, c))) continue
          const [one, two] = [
            [c, a, d],
            [c, d, b],
          ] as [[number, number, number], [number, number, number]]
          if (dot(this.#normal(one), this.#normal(two)) <= 0) continue
          this.triangles[i] = one
          this.triangles[j] = two
          touched.add(i).add(j)
        }
      if (!touched.size) return
    }
  }

  /** Moves every free point towards the middle of its neighbours, along the skin. */
  #evenOut(): void {
    const around = this.points.map(() => new Set<number>())
    for (const t of this.triangles) for (const a of t) for (const b of t) if (a !== b) around[a]!.add(b)
    const moved = this.points.map((point, v): Vec3 => {
      if (v < this.#firstFree || this.#fixed.has(v) || !around[v]!.size) return point
      let [pull, weight]: [Vec3, number] = [[0, 0, 0], 0]
      for (const n of around[v]!) {
        const way = sub(this.points[n]!, point)
        pull = add(pull, way, length(way))
        weight += length(way)
      }
      pull = scale(pull, 1 / weight)
      const normal = normalize(gradient(this.#head.skin, ...point, 0.4))
      const next = add(point, add(pull, normal, -dot(pull, normal)), 0.45)
      return laid(this.#head.skin, [Math.max(0.4, next[0]), next[1], next[2]])
    })
    moved.forEach((point, v) => {
      this.points[v] = point
    })
  }

  #angle(a: number, at: number, b: number): number {
    const p = this.points[at]!
    const cosine = dot(normalize(sub(this.points[a]!, p)), normalize(sub(this.points[b]!, p)))
    return Math.acos(Math.min(1, Math.max(-1, cosine)))
  }

  #normal([a, b, c]: readonly [number, number, number]): Vec3 {
    return cross(sub(this.points[b]!, this.points[a]!), sub(this.points[c]!, this.points[a]!))
  }
}

/**
 * Farther back than this the middle line is there twice, at 0 for her left half and at -0 for her right one: the skin's
 * map ends there on either side. Millimetres.
 */
export const SEAM = -10

function mirrored(half: HalfHead, rings: FaceRings): HeadMesh {
  const points = [...half.points]
  const marks: HeadMark[] = half.marks.map((mark, v) => ({ ...mark, side: points[v]![0] === 0 ? 0 : 1 }))
  const twin = half.points.map(([x, y, z], v) => {
    if (x === 0 && z > SEAM) return v
    points.push([-x, y, z])
    marks.push({ ...half.marks[v]!, side: x === 0 ? 0 : -1 })
    return points.length - 1
  })
  const triangles = half.triangles.flatMap(([a, b, c]) => [a, b, c, twin[a]!, twin[c]!, twin[b]!])
  return {
    rings,
    positions: Float64Array.from(points.flat()),
    triangles: Uint32Array.from(triangles),
    marks,
  }
}

const CELL = 4 // millimetres a side of the boxes in which near points are looked up
const cellKey = (i: number, j: number, k: number) => ((i + 128) * 256 + j + 128) * 256 + k + 128
const cellOf = (point: Vec3) => point.map((v) => Math.floor(v / CELL)) as [number, number, number]

/** Directions, two in five all round and the others towards the face, in an order without pattern. */
function* seedDirections(): Generator<Vec3> {
  for (let i = 0; i < SEEDS; i++) {
    const wide = i % 5 < 2
    const across = hash(i, 1, 0) * 2 * Math.PI
    const ahead = wide ? 2 * hash(i, 2, 0) - 1 : 1 - 0.5 * hash(i, 2, 0)
    const ring = Math.sqrt(1 - ahead * ahead)
    yield [Math.abs(ring * Math.cos(across)), ring * Math.sin(across), ahead]
  }
}

/** Where a ray from the head's centre leaves the skin. */
function surfacePoint(skin: Field, direction: Vec3): Vec3 {
  let reach = 30
  for (let i = 0; i < 60 && reach < 170; i++) {
    const d = skin(...add(CENTRE, direction, reach))
    if (Math.abs(d) < 0.004) break
    reach -= d * 0.8
  }
  const [x, y, z] = add(CENTRE, direction, reach)
  return [direction[0] === 0 ? 0 : x, y, z]
}

/** The line on the neck at which the head's skin ends, from the nape to the throat; both ends on the middle. */
function neckLine(skin: Field): Vec3[] {
  const steps = 2000
  const line = Array.from({ length: steps + 1 }, (_, i): Vec3 => {
    const angle = Math.PI * (i / steps - 0.5)
    let point: Vec3 = [0, 0, 0]
    let reach = 8
    for (let k = 0; k < 200; k++) {
      const [x, z] = [reach * Math.cos(angle), -12 + reach * Math.sin(angle)]
      const rise = neckRise(x, z)
      point = [x, -121 + rise - ((z + 12) * 0.2) / 0.98, z]
      const d = skin(...point)
      if (d > -0.004) break
      reach -= d * 0.6
    }
    return i === 0 || i === steps ? [0, point[1], point[2]] : point
  })
  return [line[0]!, line[steps]!, ...line.slice(1, -1)]
}

/** The skin as a flat map, seen from the centre with the neck at infinity. */
function unfold(point: Vec3): readonly [number, number] {
  const way = normalize(sub(point, CENTRE))
  const near = 1 / (1 - dot(way, POLE) + 1e-9)
  return [way[0] * near, (way[1] * POLE[2] - way[2] * POLE[1]) * near]
}

function inside(polygon: readonly (readonly [number, number])[], [x, y]: readonly [number, number]): boolean {
  let within = false
  polygon.forEach(([x1, y1], i) => {
    const [x0, y0] = polygon.at(i - 1)!
    if (y1 > y !== y0 > y && x < ((x0 - x1) * (y - y1)) / (y0 - y1) + x1) within = !within
  })
  return within
}

/** The triangle wound so that it faces away from the head's centre. */
function outwards(points: readonly Vec3[], a: number, b: number, c: number): [number, number, number] {
  const [p, q, r] = [points[a]!, points[b]!, points[c]!]
  const faces = dot(cross(sub(q, p), sub(r, p)), sub(p, CENTRE)) > 0
  return faces ? [a, b, c] : [a, c, b]
}

function laid(skin: Field, from: Vec3): Vec3 {
  let point = from
  for (let i = 0; i < 3; i++) {
    const slope = gradient(skin, ...point, 0.4)
    const steep = Math.max(0.35, length(slope))
    point = add(point, normalize(slope), -skin(...point) / steep)
  }
  return point
}
