import { clamp } from '../forms/curve'
import { type Field, gradient } from '../forms/field'
import { cross, dot, normalize, pointAt, sub, type Vec3 } from '../forms/vec3'

/** Triangles over points: model space, metres, wound anticlockwise seen from outside. */
export interface Mesh {
  /** Three coordinates a vertex. */
  readonly positions: Float64Array
  /** Three vertices a triangle. */
  readonly triangles: Uint32Array
}

/** Whether every edge has triangles on both its sides: no hole shows anywhere. */
export function isClosed({ triangles }: Mesh): boolean {
  const edges = new Set<string>()
  triangles.forEach((from, t) => {
    edges.add(`${from},${triangles[t % 3 === 2 ? t - 2 : t + 1]}`)
  })
  return [...edges].every((edge) => edges.has(edge.split(',').reverse().join()))
}

export const vertexCount = (mesh: Mesh): number => mesh.positions.length / 3

/**
 * The mesh's own smooth normals, three numbers a vertex. Weighted by angle, so that slivers beside wide triangles don't
 * show: neither at their sharp corners nor at one that is nearly flat.
 */
export function smoothNormals({ positions, triangles }: Mesh): Float64Array {
  const normals = new Float64Array(positions.length)
  for (let t = 0; t < triangles.length; t += 3) {
    const corners = [triangles[t], triangles[t + 1], triangles[t + 2]]
    const [a, b, c] = corners.map((vertex) => pointAt(positions, vertex)) as [Vec3, Vec3, Vec3]
    const face = normalize(cross(sub(b, a), sub(c, a)))
    const sides = [normalize(sub(b, a)), normalize(sub(c, b)), normalize(sub(a, c))]
    corners.forEach((vertex, i) => {
      const angle = Math.acos(clamp(-dot(sides[i], sides[(i + 2) % 3]), -1, 1))
      for (let k = 0; k < 3; k++) normals[vertex * 3 + k] += face[k] * Math.min(angle, Math.PI - angle)
    })
  }
  return unitLengths(normals)
}

/** Normals taken from the field itself: free of the mesh's own unevenness. */
export function fieldNormals(field: Field, positions: Float64Array): Float64Array {
  const normals = new Float64Array(positions.length)
  for (let i = 0; i < positions.length; i += 3)
    normals.set(normalize(gradient(field, positions[i], positions[i + 1], positions[i + 2])), i)
  return normals
}

function unitLengths(vectors: Float64Array): Float64Array {
  for (let i = 0; i < vectors.length; i += 3) vectors.set(normalize(pointAt(vectors, i / 3)), i)
  return vectors
}

/** For each vertex the vertices it shares an edge with. */
export function neighbours({ positions, triangles }: Mesh): number[][] {
  const found = Array.from({ length: positions.length / 3 }, () => new Set<number>())
  for (let t = 0; t < triangles.length; t += 3)
    for (let k = 0; k < 3; k++) {
      const [a, b] = [triangles[t + k], triangles[t + ((k + 1) % 3)]]
      found[a].add(b)
      found[b].add(a)
    }
  return found.map((set) => [...set])
}

/** A mesh of some of the triangles, and for each of its vertices the one it was. */
export interface Excerpt {
  readonly mesh: Mesh
  readonly source: Uint32Array
}

/** Keeps the given triangles and only the vertices they use. */
export function excerpt(positions: Float64Array, triangles: ArrayLike<number>): Excerpt {
  const renamed = new Map<number, number>()
  const kept = Uint32Array.from(triangles, (vertex) => {
    const known = renamed.get(vertex)
    if (known !== undefined) return known
    renamed.set(vertex, renamed.size)
    return renamed.size - 1
  })
  const source = Uint32Array.from(renamed.keys())
  const points = new Float64Array(source.length * 3)
  source.forEach((vertex, i) => {
    points.set(positions.subarray(vertex * 3, vertex * 3 + 3), i * 3)
  })
  return { mesh: { positions: points, triangles: kept }, source }
}

/** Several meshes as one. */
export function joinMeshes(meshes: readonly Mesh[]): Mesh {
  const positions: number[] = []
  const triangles: number[] = []
  for (const mesh of meshes) {
    const first = positions.length / 3
    for (const v of mesh.positions) positions.push(v)
    for (const v of mesh.triangles) triangles.push(v + first)
  }
  return { positions: Float64Array.from(positions), triangles: Uint32Array.from(triangles) }
}

/** The same surface, seen from its other side. */
export function insideOut({ positions, triangles }: Mesh): Mesh {
  const flipped = triangles.slice()
  for (let t = 0; t < flipped.length; t += 3)
    [flipped[t + 1], flipped[t + 2]] = [flipped[t + 2], flipped[t + 1]]
  return { positions, triangles: flipped }
}

/** The same mesh on her other side. */
export const mirroredMesh = ({ positions, triangles }: Mesh): Mesh =>
  insideOut({ positions: positions.map((v, i) => (i % 3 ? v : -v)), triangles })

/** The triangles for which `keep` holds, given the three corners. */
export function trianglesWhere(mesh: Mesh, keep: (a: number, b: number, c: number) => boolean): Uint32Array {
  const kept: number[] = []
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const [a, b, c] = [mesh.triangles[t], mesh.triangles[t + 1], mesh.triangles[t + 2]]
    if (keep(a, b, c)) kept.push(a, b, c)
  }
  return Uint32Array.from(kept)
}

/** Calls `visit` with every vertex's point. */
export function eachPoint(mesh: Mesh, visit: (point: Vec3, vertex: number) => void): void {
  for (let i = 0; i < vertexCount(mesh); i++) visit(pointAt(mesh.positions, i), i)
}
