import { pointAt, type Vec3 } from '../forms/vec3'
import type { Mesh } from './mesh'

/** A line on a surface along which it is to come apart, such as the line between closed lips. */
export interface SlitLine {
  /** How far a point lies above the line (below: negative), or nothing where the line doesn't reach. */
  readonly height: (point: Vec3) => number | undefined
  /** The nearest point on the line itself. */
  readonly onLine: (point: Vec3) => Vec3
  /** Vertices nearer to the line than this (metres) are moved onto it instead of leaving slivers. */
  readonly snap: number
}

export interface SlitMesh {
  readonly mesh: Mesh
  /** For each vertex: 1 on the upper lip of the slit, -1 on the lower lip, 0 everywhere else. */
  readonly side: Int8Array
}

/** Opens a closed mesh along a line: every vertex on the line is doubled, so that both lips can part. */
export function slit(mesh: Mesh, line: SlitLine): SlitMesh {
  const positions = Array.from(mesh.positions)
  const heights: number[] = []
  const onLine = new Set<number>()
  const put = (vertex: number, point: Vec3) => {
    line.onLine(point).forEach((v, k) => {
      positions[vertex * 3 + k] = v
    })
    heights[vertex] = 0
    onLine.add(vertex)
  }
  for (let i = 0; i < positions.length / 3; i++) {
    heights[i] = line.height(pointAt(positions, i)) ?? Number.NaN
    if (Math.abs(heights[i]) < line.snap) put(i, pointAt(positions, i))
  }
  const triangles = splitAcross(mesh.triangles, heights, positions, put)
  const side = partLips(triangles, heights, positions, onLine)
  return { mesh: { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) }, side }
}

/** Cuts every triangle that the line runs through, so that the line becomes a chain of edges. */
function splitAcross(
  triangles: Uint32Array,
  heights: number[],
  positions: number[],
  put: (vertex: number, point: Vec3) => void,
): number[] {
  const middles = new Map<string, number>()
  const split = (a: number, b: number): number | undefined => {
    if (!(heights[a] * heights[b] < 0)) return undefined
    const key = a < b ? `${a} ${b}` : `${b} ${a}`
    const known = middles.get(key)
    if (known !== undefined) return known
    const t = heights[a] / (heights[a] - heights[b])
    const vertex = positions.length / 3
    const [p, q] = [pointAt(positions, a), pointAt(positions, b)]
    positions.push(0, 0, 0)
    put(vertex, [p[0] + (q[0] - p[0]) * t, p[1] + (q[1] - p[1]) * t, p[2] + (q[2] - p[2]) * t])
    middles.set(key, vertex)
    return vertex
  }
  const result: number[] = []
  for (let t = 0; t < triangles.length; t += 3) {
    const corner = [triangles[t], triangles[t + 1], triangles[t + 2]]
    const cut = corner.map((vertex, k) => split(vertex, corner[(k + 1) % 3]))
    const whole = cut.indexOf(undefined)
    const crossings = cut.filter((vertex) => vertex !== undefined).length
    if (crossings === 0) result.push(...corner)
    else if (crossings === 1) {
      const k = cut.findIndex((vertex) => vertex !== undefined)
      const [a, b, c, m] = [corner[k], corner[(k + 1) % 3], corner[(k + 2) % 3], cut[k]!]
      result.push(a, m, c, m, b, c)
    } else {
      const [a, b, c] = [corner[whole], corner[(whole + 1) % 3], corner[(whole + 2) % 3]]
      const [m, n] = [cut[(whole + 1) % 3]!, cut[(whole + 2) % 3]!]
      result.push(c, n, m, a, b, m, a, m, n)
    }
  }
  return result
}

/** Gives the triangles below the line vertices of their own. The line's two ends stay joined. */
function partLips(
  triangles: number[],
  heights: number[],
  positions: number[],
  onLine: Set<number>,
): Int8Array {
  const fans = new Map<number, number[]>([...onLine].map((vertex) => [vertex, []]))
  for (let t = 0; t < triangles.length; t += 3)
    for (let k = 0; k < 3; k++) fans.get(triangles[t + k])?.push(t)
  const corners = (t: number) => [triangles[t], triangles[t + 1], triangles[t + 2]]
  const lower: [number, number[]][] = []
  for (const [vertex, fan] of fans) {
    if (pieces(vertex, fan, corners, onLine) < 2) continue
    const below = fan.filter((t) => corners(t).reduce((sum, corner) => sum + (heights[corner] || 0), 0) < 0)
    lower.push([vertex, below])
  }
  const side: number[] = new Array(positions.length / 3).fill(0)
  for (const [vertex, below] of lower) {
    const twin = positions.length / 3
    positions.push(...pointAt(positions, vertex))
    side[vertex] = 1
    side[twin] = -1
    for (const t of below)
      for (let k = 0; k < 3; k++) if (triangles[t + k] === vertex) triangles[t + k] = twin
  }
  return Int8Array.from(side)
}

/** Into how many pieces the line cuts the triangles around one of its vertices. */
function pieces(
  vertex: number,
  fan: number[],
  corners: (t: number) => number[],
  onLine: Set<number>,
): number {
  const waiting = new Set(fan)
  let count = 0
  while (waiting.size) {
    count++
    const open = [waiting.values().next().value!]
    for (const t of open) {
      if (!waiting.delete(t)) continue
      const bridges = corners(t).filter((corner) => corner !== vertex && !onLine.has(corner))
      open.push(...[...waiting].filter((other) => corners(other).some((corner) => bridges.includes(corner))))
    }
  }
  return count
}
