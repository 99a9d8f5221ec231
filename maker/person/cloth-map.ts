import { along, cross, dot, length, normalize, pointAt, sub, type Vec3 } from '../forms/vec3'
import { vertexCount } from '../mesh/mesh'
import type { Draft } from './draft'

/**
 * A tube of cloth as it lay flat before it was sewn: a trunk, a sleeve, a trouser leg. It is cut open a quarter
 * turn to the right of its front, so that front and back lie side by side.
 */
export interface ClothTube {
  readonly name: string
  /** Whether a place on her belongs to it; the first tube that says so has it. */
  readonly holds: (point: Vec3) => boolean
  /** Where round it a place lies, radians: 0 is in front, a quarter turn is her left, or a limb's outer side. */
  readonly turn: (point: Vec3) => number
  /** How far up it a place lies, metres. */
  readonly up: (point: Vec3) => number
  /** Angles become lengths by one radius, so that a fabric keeps its scale. */
  readonly radius: number
  /** Where its front lies on the picture at `up` 0, metres from the lower left corner. */
  readonly front: readonly [across: number, up: number]
  /** The lowest and the highest `up` that the picture shows of it. */
  readonly shown: readonly [number, number]
}

/** How a garment is cut: all its cloth on one square picture. */
export interface Pattern {
  /** Metres of cloth that the picture shows from edge to edge. */
  readonly span: number
  readonly tubes: readonly ClothTube[]
}

/** A place on a tube of cloth. */
export interface ClothPlace {
  readonly tube: string
  readonly turn: number
  readonly up: number
}

/** What lies at a place of the picture, 0..1 to the right and down. */
export function placeOn({ span, tubes }: Pattern, x: number, y: number): ClothPlace {
  const [across, height] = [x * span, (1 - y) * span]
  const turnOn = ({ front, radius }: ClothTube) => (across - front[0]) / radius
  const tube =
    tubes.find((one) => {
      const [up, turn] = [height - one.front[1], turnOn(one)]
      return up >= one.shown[0] && up <= one.shown[1] && turn > -SEEN_ROUND && turn < Math.PI + SEEN_ROUND
    }) ?? tubes.at(-1)!
  return { tube: tube.name, turn: turnOn(tube), up: height - tube.front[1] }
}

/** A little more than a quarter turn: triangles reach over the edge where a tube is cut open. */
const SEEN_ROUND = Math.PI / 2 + 0.3

/** Gives a garment its map. Where a tube is cut open, vertices become two. */
export function laidFlat(draft: Draft, { span, tubes }: Pattern): Draft {
  const { mesh, normals, colours, weights } = draft
  const points = Array.from({ length: vertexCount(mesh) }, (_, v) => pointAt(mesh.positions, v))
  const places = new Map<string, number>()
  const [sources, uvs, triangles]: [number[], number[], number[]] = [[], [], []]
  for (let t = 0; t < mesh.triangles.length; t += 3) {
    const corners = [0, 1, 2].map((k) => mesh.triangles[t + k]!)
    const middle = [0, 1, 2].map((k) =>
      corners.reduce((sum, v) => sum + points[v]![k]! / 3, 0),
    ) as unknown as Vec3
    const tube = tubes.find(({ holds }) => holds(middle))!
    const behind = Math.abs(tube.turn(middle)) > Math.PI / 2
    for (const v of corners) {
      const turn = tube.turn(points[v]!)
      const across = tube.front[0] + tube.radius * (behind && turn < 0 ? turn + 2 * Math.PI : turn)
      const place = [across / span, 1 - (tube.front[1] + tube.up(points[v]!)) / span]
      const key = [v, ...place].join()
      if (!places.has(key)) {
        places.set(key, sources.length)
        sources.push(v)
        uvs.push(...place)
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

/**
 * Which way the map's first axis runs over the surface, and on which side its second lies, which a relief counts
 * upwards; four numbers a vertex.
 */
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
      return [...tangent, dot(cross(normal, tangent), pointAt(second, v)) < 0 ? 1 : -1]
    }).flat(),
  )
}
