import { type Field, gradient } from '../forms/field'
import { add, cross, distance, dot, mix3, normalize, pointAt, scale, sub, type Vec3 } from '../forms/vec3'
import { excerpt, insideOut, type Mesh, vertexCount } from './mesh'
import { layOnSurface } from './surface-nets'

/**
 * Cuts away the part of a field's surface where `away` is above 0. The new edge lies exactly on its line:
 * vertices near it slide there, others are added. `cell` is about how far apart vertices are, metres.
 */
export function cutMesh(field: Field, mesh: Mesh, away: Field, cell: number): Mesh {
  const points = Array.from({ length: vertexCount(mesh) }, (_, v) => pointAt(mesh.positions, v))
  const side = points.map((point, v) => {
    const value = away(...point)
    if (Math.abs(value) > cell * 0.8) return value
    const slid = ontoLine(field, away, point)
    if (!slid || distance(slid, point) > cell * 0.42) return value
    points[v] = slid
    return 0
  })
  const added = new Map<string, number>()
  const between = (a: number, b: number): number => {
    if (side[a] === 0) return a
    if (side[b] === 0) return b
    const key = a < b ? `${a},${b}` : `${b},${a}`
    const known = added.get(key)
    if (known !== undefined) return known
    const start = mix3(points[a], points[b], side[a] / (side[a] - side[b]))
    points.push(ontoLine(field, away, start) ?? start)
    side.push(0)
    added.set(key, points.length - 1)
    return points.length - 1
  }
  const triangles: number[] = []
  const keep = (a: number, b: number, c: number) => {
    if (a !== b && b !== c && a !== c) triangles.push(a, b, c)
  }
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const corners = [0, 1, 2].map((k) => mesh.triangles[t + k])
    const gone = corners.map((v) => side[v] > 0)
    const count = gone.filter(Boolean).length
    if (count === 3 || corners.every((v) => side[v] >= 0)) continue
    if (count === 0) {
      keep(corners[0], corners[1], corners[2])
      continue
    }
    const lone = count === 1 ? gone.indexOf(true) : gone.indexOf(false)
    const [a, b, c] = [0, 1, 2].map((k) => corners[(lone + k) % 3]) as [number, number, number]
    const [p, q] = [between(a, b), between(a, c)]
    if (count === 1) {
      keep(p, b, c)
      keep(p, c, q)
    } else keep(a, p, q)
  }
  return excerpt(Float64Array.from(points.flat()), triangles).mesh
}

/** The nearest point on both the surface and the cut's line; null where they run side by side. */
function ontoLine(field: Field, away: Field, from: Vec3): Vec3 | null {
  let point = from
  for (let round = 0; round < 5; round++) {
    const normal = normalize(gradient(field, ...point, 1e-3))
    const slope = gradient(away, ...point, 1e-3)
    const along = add(slope, normal, -dot(slope, normal))
    const steep = dot(along, along)
    if (steep < 0.02 * dot(slope, slope) || steep < 1e-8) return null
    point = add(point, along, -away(...point) / steep)
    point = onSurface(field, point)
  }
  return point
}

export function onSurface(field: Field, point: Vec3): Vec3 {
  const list = Float64Array.from(point)
  layOnSurface(field, list, 6)
  return pointAt(list, 0)
}

/** The mesh's open edges, each as a closed list of vertices. */
export function borders(mesh: Mesh): number[][] {
  const next = new Map<number, number>()
  const edges = new Set<string>()
  const each = (visit: (a: number, b: number) => void) => {
    for (let t = 0; t < mesh.triangles.length; t++)
      visit(mesh.triangles[t], mesh.triangles[t % 3 === 2 ? t - 2 : t + 1])
  }
  each((a, b) => edges.add(`${a},${b}`))
  each((a, b) => {
    if (!edges.has(`${b},${a}`)) next.set(a, b)
  })
  const loops: number[][] = []
  while (next.size) {
    const loop: number[] = []
    let at = next.keys().next().value
    while (at !== undefined && next.has(at)) {
      loop.push(at)
      const following = next.get(at)
      next.delete(at)
      at = following
    }
    if (loop.length > 6) loops.push(loop)
  }
  return loops
}

/** A border as evenly spaced points, smoothed between its corners and laid back on the surface and on the cuts' lines. */
export function borderLine(
  mesh: Mesh,
  loop: readonly number[],
  field: Field,
  cuts: readonly Field[],
  step: number,
): Vec3[] {
  const away: Field = (x, y, z) => Math.max(...cuts.map((cut) => cut(x, y, z)))
  const border = loop.map((v) => pointAt(mesh.positions, v))
  const corners = cornersOf(border, field, cuts, step)
  const starts = corners.size ? [...corners.keys()] : [0]
  let line = starts.flatMap((start, k) => {
    const end = starts[k + 1] ?? starts[0] + border.length
    const path = Array.from({ length: end - start + 1 }, (_, i) => {
      const at = (start + i) % border.length
      return corners.get(at) ?? border[at]
    })
    return [path[0], ...evenly(path, step, corners.size ? 1 : 8).slice(1, -1)]
  })
  const fixed = new Set(corners.values())
  for (let round = 0; round < 5; round++)
    line = line.map((point, i) => {
      if (fixed.has(point)) return point
      const middle = mix3(line.at(i - 1)!, line[(i + 1) % line.length], 0.5)
      const smooth = mix3(point, middle, 0.5)
      return ontoLine(field, away, smooth) ?? onSurface(field, smooth)
    })
  return line
}

/** Where a border passes from one cut's line to another's, each by the first vertex on the new one. */
function cornersOf(
  border: readonly Vec3[],
  field: Field,
  cuts: readonly Field[],
  step: number,
): ReadonlyMap<number, Vec3> {
  const cutAt = border.map((point) => {
    const off = cuts.map((cut) => cut(...point))
    return cuts[off.indexOf(Math.max(...off))]
  })
  const corners = new Map<number, Vec3>()
  border.forEach((point, i) => {
    if (cutAt[i] === cutAt.at(i - 1)) return
    let corner = point
    for (let round = 0; round < 6; round++)
      for (const cut of [cutAt.at(i - 1)!, cutAt[i]]) corner = ontoLine(field, cut, corner) ?? corner
    // Lines that run nearly side by side have none.
    if (distance(corner, point) < step) corners.set(i, corner)
  })
  return corners
}

/** Points about `step` apart along a path, its ends included. */
export function evenly(path: readonly Vec3[], step: number, least = 8): Vec3[] {
  const gone = [0]
  for (let i = 1; i < path.length; i++) gone.push(gone[i - 1] + distance(path[i], path[i - 1]))
  const count = Math.max(least, Math.round(gone.at(-1)! / step))
  let at = 0
  return Array.from({ length: count + 1 }, (_, i) => {
    const far = (i / count) * gone.at(-1)!
    while (at < gone.length - 2 && gone[at + 1] < far) at++
    return mix3(path[at], path[at + 1], (far - gone[at]) / (gone[at + 1] - gone[at] || 1))
  })
}

export interface BandOptions {
  /** The band's cross-section: across the line (above 0 is off the cloth's edge), and height off the surface. */
  readonly profile: readonly (readonly [across: number, height: number])[]
  readonly closed?: boolean
}

/** Where it turns on by more than this (cosine) a line has a corner. */
const SHARP = 0.9

/** A band that follows a line on a surface: hems, cuffs, seams, belts. */
export function band(field: Field, line: readonly Vec3[], { profile, closed = true }: BandOptions): Mesh {
  const frames = line.map((point, i) => {
    const before = closed ? line.at(i - 1)! : line[Math.max(0, i - 1)]
    const after = closed ? line[(i + 1) % line.length] : line[Math.min(line.length - 1, i + 1)]
    const normal = normalize(gradient(field, ...point, 1e-3))
    const along = normalize(sub(after, before))
    // Round a corner it stays as wide as beside it.
    const turn = dot(along, normalize(after === point ? sub(point, before) : sub(after, point)))
    const wide = turn < SHARP ? 1 / Math.max(turn, 0.5) : 1
    return { point, normal, across: scale(cross(along, normal), wide) }
  })
  const positions = frames.flatMap(({ point, normal, across }) =>
    profile.flatMap(([side, height]) => {
      const place = add(point, across, side)
      if (side >= 0) return [...add(place, normal, height)]
      const laid = onSurface(field, place)
      return [...add(laid, normalize(gradient(field, ...laid, 1e-3)), height)]
    }),
  )
  const triangles: number[] = []
  const width = profile.length
  for (let i = 0; i < line.length - (closed ? 0 : 1); i++)
    for (let k = 0; k < width - 1; k++) {
      const a = i * width + k
      const b = ((i + 1) % line.length) * width + k
      triangles.push(a, b, a + 1, b, b + 1, a + 1)
    }
  const mesh = { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) }
  return facesOut(mesh, frames, profile) ? mesh : insideOut(mesh)
}

interface Frame {
  readonly point: Vec3
  readonly normal: Vec3
}

function facesOut(mesh: Mesh, frames: readonly Frame[], profile: BandOptions['profile']): boolean {
  let sum = 0
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const first = mesh.triangles[t]
    if (profile[first % profile.length][1] <= 0) continue
    const [a, b, c] = [0, 1, 2].map((k) => pointAt(mesh.positions, mesh.triangles[t + k])) as [
      Vec3,
      Vec3,
      Vec3,
    ]
    sum += dot(cross(sub(b, a), sub(c, a)), frames[Math.floor(first / profile.length)].normal)
  }
  return sum >= 0
}

/** A folded hem round the cloth's edge, seen from inside for a little way: `width` wide, `thick` high. Metres. */
export function hem(width: number, thick: number): BandOptions {
  return {
    profile: [
      [-width, -0.0016],
      [-width + 0.0008, thick],
      [-0.0008, thick],
      [0.0004, -0.0021],
      [-width * 0.7, -0.0036],
    ],
  }
}
