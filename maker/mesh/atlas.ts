import { add, cross, dot, length, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import type { Excerpt, Mesh } from './mesh'

/** A mesh laid flat on a picture. Vertices on a seam are doubled; `source` tells which vertex each one was. */
export interface FlatMesh extends Excerpt {
  /** Two numbers a vertex, 0..1 from the picture's top left. */
  readonly uvs: Float32Array
}

export interface FlatRequest {
  readonly mesh: Mesh
  /** How much finer than the rest its picture shall be. */
  readonly detail?: number
}

export interface AtlasOptions {
  /** The picture's edge in pixels. */
  readonly size: number
  /** Free pixels around every chart, so that smaller versions of the picture don't bleed. */
  readonly gutter: number
}

/** Triangles turned further than this from a chart's direction start a new one. */
const STEEPEST = Math.cos((56 * Math.PI) / 180)
/** Pressed flat, a triangle keeps at least this part of its area: with less its paint would be drawn out into stripes. */
const SQUEEZED = 0.25
/** Leftover charts smaller than this many triangles join a neighbour, however steep. */
const SMALLEST = 24

interface Chart {
  readonly request: number
  readonly triangles: number[]
  /** For each of the mesh's vertices in the chart its place in the chart's plane, in metres times detail. */
  readonly flat: Map<number, readonly [number, number]>
  /** What it was pressed flat along. */
  readonly direction: Vec3
  readonly width: number
  readonly height: number
}

/**
 * Lays meshes flat on one picture: cuts them into charts that face about one way, flattens each along its
 * direction, and packs them at one scale. Meant for paint that is worked out from the place on the body, which
 * runs on across seams.
 */
export function layFlat(requests: readonly FlatRequest[], { size, gutter }: AtlasOptions): FlatMesh[] {
  const charts = requests
    .flatMap(({ mesh, detail = 1 }, request) =>
      cut(mesh).flatMap((triangles) => flatCharts(mesh, triangles, request, detail)),
    )
    .sort((a, b) => b.height - a.height)
  const { places, pixels } = packTightly(charts, size, gutter)
  return requests.map(({ mesh }, request) => {
    const corners: number[] = []
    const seen = new Map<string, number>()
    const source: number[] = []
    const uvs: number[] = []
    charts.forEach((chart, c) => {
      if (chart.request !== request) return
      for (const vertex of chart.triangles) {
        const key = `${c} ${vertex}`
        let at = seen.get(key)
        if (at === undefined) {
          at = source.length
          seen.set(key, at)
          source.push(vertex)
          const [x, y] = chart.flat.get(vertex)!
          uvs.push((places[c][0] + x * pixels) / size, (places[c][1] + y * pixels) / size)
        }
        corners.push(at)
      }
    })
    const positions = new Float64Array(source.length * 3)
    source.forEach((vertex, i) => {
      positions.set(mesh.positions.subarray(vertex * 3, vertex * 3 + 3), i * 3)
    })
    return {
      mesh: { positions, triangles: Uint32Array.from(corners) },
      source: Uint32Array.from(source),
      uvs: Float32Array.from(uvs),
    }
  })
}

/** Groups triangles into charts: lists of corner vertices, three a triangle. */
function cut(mesh: Mesh): number[][] {
  const count = mesh.triangles.length / 3
  const normals = Array.from({ length: count }, (_, t) => faceNormal(mesh, mesh.triangles, t))
  const beside = trianglesBeside(mesh)
  const chartOf = new Int32Array(count).fill(-1)
  const charts: number[][] = []
  const order = normals.map((_, t) => t).sort((a, b) => length(normals[b]) - length(normals[a]) || a - b)
  for (const seed of order) {
    if (chartOf[seed] >= 0) continue
    let direction = normalize(normals[seed])
    // Twice: first to find the patch's own direction, then to fill it.
    for (const last of [false, true]) {
      const chart = grow(seed, direction, normals, beside, chartOf)
      direction = normalize(chart.reduce<Vec3>((sum, t) => add(sum, normals[t]), [0, 0, 0]))
      if (!last) continue
      for (const t of chart) chartOf[t] = charts.length
      charts.push(chart)
    }
  }
  absorbCrumbs(charts, chartOf, beside)
  return charts
    .filter((chart) => chart.length)
    .map((chart) => chart.flatMap((t) => [...mesh.triangles.subarray(t * 3, t * 3 + 3)]))
}

function grow(
  seed: number,
  direction: Vec3,
  normals: Vec3[],
  beside: number[][],
  chartOf: Int32Array,
): number[] {
  const chart = [seed]
  const reached = new Set(chart)
  for (const t of chart)
    for (const next of beside[t]) {
      if (reached.has(next) || chartOf[next] >= 0) continue
      if (dot(normals[next], direction) < STEEPEST * length(normals[next])) continue
      reached.add(next)
      chart.push(next)
    }
  return chart
}

/** Gives the triangles of tiny charts to the neighbour they share most edges with. */
function absorbCrumbs(charts: number[][], chartOf: Int32Array, beside: number[][]): void {
  charts.forEach((chart, c) => {
    if (chart.length >= SMALLEST) return
    const touching = new Map<number, number>()
    for (const t of chart)
      for (const next of beside[t]) {
        const other = chartOf[next]
        if (other !== c) touching.set(other, (touching.get(other) ?? 0) + 1)
      }
    const [best] = [...touching].sort((a, b) => b[1] - a[1] || a[0] - b[0])
    if (!best) return
    for (const t of chart) chartOf[t] = best[0]
    charts[best[0]].push(...chart)
    charts[c] = []
  })
}

function trianglesBeside({ triangles }: Mesh): number[][] {
  const edges = new Map<number, number[]>()
  const count = triangles.length
  for (let t = 0; t < count; t += 3)
    for (let k = 0; k < 3; k++) {
      const [a, b] = [triangles[t + k], triangles[t + ((k + 1) % 3)]]
      const key = Math.min(a, b) * count + Math.max(a, b)
      edges.set(key, [...(edges.get(key) ?? []), t / 3])
    }
  const beside: number[][] = Array.from({ length: count / 3 }, () => [])
  for (const around of edges.values())
    for (const t of around) beside[t].push(...around.filter((other) => other !== t))
  return beside
}

/** A triangle's direction, as long as twice its area. */
function faceNormal({ positions }: Mesh, triangles: ArrayLike<number>, t: number): Vec3 {
  const [a, b, c] = [0, 1, 2].map((k) => pointAt(positions, triangles[t * 3 + k])) as [Vec3, Vec3, Vec3]
  return cross(sub(b, a), sub(c, a))
}

/** Flattens a chart; triangles that come to lie over others, as on a fold, or on edge become charts of their own. */
function flatCharts(mesh: Mesh, triangles: number[], request: number, detail: number): Chart[] {
  const chart = flatten(mesh, triangles, request, detail)
  const over = folded(mesh, chart)
  if (!over.size) return [chart]
  const corners = (lying: boolean) => triangles.filter((_, i) => over.has(Math.floor(i / 3)) !== lying)
  const rest = cut({ positions: mesh.positions, triangles: Uint32Array.from(corners(false)) })
  return [corners(true), ...rest].flatMap((part) => flatCharts(mesh, part, request, detail))
}

/** Cells across the longer side of a chart when overlaps are looked for. */
const OVERLAP_GRID = 240

/** The triangles of a flattened chart that are turned over, stand on edge or cover one before them. */
function folded(mesh: Mesh, { triangles, flat, direction, width, height }: Chart): Set<number> {
  const cells = OVERLAP_GRID / Math.max(width, height)
  const taken = new Uint8Array((OVERLAP_GRID + 1) ** 2)
  const over = new Set<number>()
  for (let t = 0; t < triangles.length; t += 3) {
    const [a, b, c] = [flat.get(triangles[t])!, flat.get(triangles[t + 1])!, flat.get(triangles[t + 2])!]
    const [ax, ay, bx] = [a[0] * cells, a[1] * cells, b[0] * cells]
    const [by, cx, cy] = [b[1] * cells, c[0] * cells, c[1] * cells]
    const area = (bx - ax) * (cy - ay) - (cx - ax) * (by - ay)
    const covered: number[] = []
    for (let y = Math.ceil(Math.min(ay, by, cy)); y <= Math.max(ay, by, cy); y++)
      for (let x = Math.ceil(Math.min(ax, bx, cx)); x <= Math.max(ax, bx, cx); x++) {
        const second = ((x - ax) * (cy - ay) - (cx - ax) * (y - ay)) / area
        const third = ((bx - ax) * (y - ay) - (x - ax) * (by - ay)) / area
        if (Math.min(second, third, 1 - second - third) > 1e-3) covered.push(y * (OVERLAP_GRID + 1) + x)
      }
    const normal = faceNormal(mesh, triangles, t / 3)
    const onEdge = dot(normal, direction) < SQUEEZED * length(normal)
    if (onEdge || covered.some((cell) => taken[cell])) over.add(t / 3)
    else for (const cell of covered) taken[cell] = 1
  }
  // A chart of nothing but overturned triangles would be cut for ever.
  return over.size * 3 === triangles.length ? new Set() : over
}

/** Presses a chart flat along its mean direction, turned so that it needs the least room. */
function flatten(mesh: Mesh, triangles: number[], request: number, detail: number): Chart {
  let direction: Vec3 = [0, 0, 0]
  for (let t = 0; t < triangles.length / 3; t++) direction = add(direction, faceNormal(mesh, triangles, t))
  const up = normalize(direction)
  const right = normalize(cross(Math.abs(up[1]) < 0.9 ? [0, 1, 0] : [1, 0, 0], up))
  const ahead = cross(up, right)
  const vertices = [...new Set(triangles)]
  const flat = vertices.map((vertex) => {
    const point = scale(pointAt(mesh.positions, vertex), detail)
    return [dot(point, right), dot(point, ahead)] as const
  })
  const fits = Array.from({ length: 12 }, (_, i) => boxed(flat, (i * Math.PI) / 12))
  const best = fits.reduce((a, b) => (b.width * b.height < a.width * a.height ? b : a))
  const lying = best.height > best.width ? { ...best, ...swapped(best) } : best
  return {
    request,
    triangles,
    flat: new Map(vertices.map((vertex, i) => [vertex, lying.points[i]])),
    direction: up,
    width: lying.width,
    height: lying.height,
  }
}

interface Boxed {
  readonly points: readonly (readonly [number, number])[]
  readonly width: number
  readonly height: number
}

function boxed(flat: readonly (readonly [number, number])[], angle: number): Boxed {
  const [c, s] = [Math.cos(angle), Math.sin(angle)]
  const turned = flat.map(([x, y]) => [x * c - y * s, x * s + y * c] as const)
  const low = [0, 1].map((k) =>
    turned.reduce((least, point) => Math.min(least, point[k]), Number.POSITIVE_INFINITY),
  )
  const high = [0, 1].map((k) =>
    turned.reduce((most, point) => Math.max(most, point[k]), Number.NEGATIVE_INFINITY),
  )
  return {
    points: turned.map(([x, y]) => [x - low[0], y - low[1]] as const),
    width: high[0] - low[0],
    height: high[1] - low[1],
  }
}

const swapped = ({ points, width, height }: Boxed): Boxed => ({
  points: points.map(([x, y]) => [y, width - x] as const),
  width: height,
  height: width,
})

/** The largest scale (pixels a metre) at which all charts fit, and where they then lie. */
function packTightly(charts: readonly Chart[], size: number, gutter: number) {
  const area = charts.reduce((sum, chart) => sum + chart.width * chart.height, 0)
  let pixels = size / Math.sqrt(area)
  for (;;) {
    const places = pack(charts, pixels, size, gutter)
    if (places) return { places, pixels }
    pixels *= 0.985
  }
}

/** Sets charts one after the other where the skyline is lowest; nothing when they don't all fit. */
function pack(charts: readonly Chart[], pixels: number, size: number, gutter: number) {
  const skyline = new Int32Array(size)
  const places: (readonly [number, number])[] = []
  for (const chart of charts) {
    const width = Math.ceil(chart.width * pixels) + 2 * gutter
    const height = Math.ceil(chart.height * pixels) + 2 * gutter
    let [bestX, bestY] = [-1, size]
    for (let x = 0; x + width <= size; x += 4) {
      let top = 0
      for (let i = x; i < x + width && top < bestY; i++) top = Math.max(top, skyline[i])
      if (top < bestY) [bestX, bestY] = [x, top]
    }
    if (bestX < 0 || bestY + height > size) return undefined
    skyline.fill(bestY + height, bestX, bestX + width)
    places.push([bestX + gutter, bestY + gutter])
  }
  return places
}
