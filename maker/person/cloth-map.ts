import { along, cross, dot, length, normalize, pointAt, sub, type Vec3 } from '../forms/vec3'
import { vertexCount } from '../mesh/mesh'
import type { Draft } from './draft'

/** How many metres of cloth a garment's whole map stands for. A fabric's picture repeats on it. */
export const MAP_SPAN = 2

/** A piece of cloth as it lay flat before it was sewn. */
export interface PatternPiece {
  /** Whether a place on her belongs to it; the first piece that says so has it. */
  readonly holds: (point: Vec3) => boolean
  /** Where the place lies on the flat cloth: to her left and up along the thread, metres. */
  readonly flat: (point: Vec3) => readonly [across: number, up: number]
}

/** Gives a garment its map. Pieces meet at seams, as sewn ones do: vertices there become two. */
export function laidFlat(draft: Draft, pieces: readonly PatternPiece[]): Draft {
  const { mesh, normals, colours, weights } = draft
  const points = Array.from({ length: vertexCount(mesh) }, (_, v) => pointAt(mesh.positions, v))
  const places = new Map<string, number>()
  const [sources, uvs, triangles]: [number[], number[], number[]] = [[], [], []]
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const corners = [0, 1, 2].map((k) => mesh.triangles[t + k]!)
    const middle = [0, 1, 2].map((k) => corners.reduce((sum, v) => sum + points[v]![k]! / 3, 0))
    const piece = pieces.findIndex(({ holds }) => holds(middle as unknown as Vec3))
    for (const v of corners) {
      const key = `${v},${piece}`
      if (!places.has(key)) {
        places.set(key, sources.length)
        sources.push(v)
        const [across, up] = pieces[piece]!.flat(points[v]!)
        uvs.push(0.5 + across / MAP_SPAN, 1 - up / MAP_SPAN)
      }
      triangles.push(places.get(key)!)
    }
  }
  const picked = (values: ArrayLike<number>, size: number) =>
    sources.flatMap((v) => Array.from({ length: size }, (_, k) => values[v * size + k]!))
  return {
    ...draft,
    mesh: { positions: Float64Array.from(picked(mesh.positions, 3)), triangles: Uint32Array.from(triangles) },
    normals: Float64Array.from(picked(normals, 3)),
    colours: colours && picked(colours, 3),
    uvs,
    weights: {
      joints: Uint16Array.from(picked(weights.joints, 4)),
      shares: Float32Array.from(picked(weights.shares, 4)),
    },
  }
}

/** Which way the map's first axis runs over the surface, and on which side its second lies; four numbers a vertex. */
export function tangents({ mesh, normals, uvs = [] }: Draft): Float32Array {
  const count = vertexCount(mesh)
  const [first, second] = [new Float64Array(count * 3), new Float64Array(count * 3)]
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const [a, b, c] = [mesh.triangles[t]!, mesh.triangles[t + 1]!, mesh.triangles[t + 2]!]
    const [p, q] = [b, c].map((v) => sub(pointAt(mesh.positions, v), pointAt(mesh.positions, a))) as [
      Vec3,
      Vec3,
    ]
    const [u1, v1] = [uvs[b * 2]! - uvs[a * 2]!, uvs[b * 2 + 1]! - uvs[a * 2 + 1]!]
    const [u2, v2] = [uvs[c * 2]! - uvs[a * 2]!, uvs[c * 2 + 1]! - uvs[a * 2 + 1]!]
    const side = Math.sign(u1 * v2 - u2 * v1)
    for (const v of [a, b, c])
      for (let k = 0; k < 3; k++) {
        first[v * 3 + k]! += (p[k]! * v2 - q[k]! * v1) * side
        second[v * 3 + k]! += (q[k]! * u1 - p[k]! * u2) * side
      }
  }
  return Float32Array.from(
    Array.from({ length: count }, (_, v) => {
      const normal = normalize(pointAt(normals, v))
      const spread = along(pointAt(first, v), normal)
      // Where the map says nothing, any direction in the surface will do.
      const tangent = normalize(length(spread) > 1e-12 ? spread : along([0.577, 0.577, 0.577], normal))
      return [...tangent, dot(cross(normal, tangent), pointAt(second, v)) < 0 ? -1 : 1]
    }).flat(),
  )
}
