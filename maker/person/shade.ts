import { BufferAttribute, BufferGeometry, DoubleSide, Ray, Vector3 } from 'three'
import { MeshBVH } from 'three-mesh-bvh'
import { clamp } from '../forms/curve'
import { cross, normalize, pointAt, type Vec3 } from '../forms/vec3'
import { joinMeshes, type Mesh, neighbours, vertexCount } from '../mesh/mesh'

export interface ShadeOptions {
  /** How far away something still darkens, metres. */
  readonly reach: number
  /** Where rays start off the surface, metres: more where layers lie close on each other. */
  readonly lift: number
  /** What reaches even the deepest fold, 0..1: one that opens when she moves would show its dark. */
  readonly least?: number
}

/** Directions over the half globe above a surface, more of them near its middle. */
const RAYS: readonly Vec3[] = Array.from({ length: 64 }, (_, i) => {
  const height = (i + 0.5) / 64
  const turn = i * 2.399963
  return [Math.sqrt(height) * Math.cos(turn), Math.sqrt(height) * Math.sin(turn), Math.sqrt(1 - height)]
})

/** More light comes from above and ahead than from elsewhere: what stands in its way throws a soft shadow. */
const LAMP = { from: new Vector3(-0.15, 0.8, 0.58), strength: 2 } as const

/**
 * What stands around her when light is worked out. The page draws no shadows: without this, hair, chin and
 * sleeves would throw none and she would look pasted together.
 */
export class Surroundings {
  readonly #tree: MeshBVH

  constructor(meshes: readonly Mesh[]) {
    const all = joinMeshes(meshes)
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new BufferAttribute(Float32Array.from(all.positions), 3))
    geometry.setIndex(new BufferAttribute(all.triangles, 1))
    this.#tree = new MeshBVH(geometry)
  }

  /** For each vertex how much of the sky it sees, 0..1, evened out over the surface. */
  openness(mesh: Mesh, normals: ArrayLike<number>, { reach, lift, least = 0 }: ShadeOptions): Float32Array {
    const ray = new Ray()
    const open = Float32Array.from({ length: vertexCount(mesh) }, (_, v) => {
      const normal = normalize(pointAt(normals, v))
      const side = normalize(cross(Math.abs(normal[1]) < 0.9 ? [0, 1, 0] : [1, 0, 0], normal))
      const up = cross(normal, side)
      const point = pointAt(mesh.positions, v)
      let [sum, all] = [0, 0]
      for (const [a, b, c] of RAYS) {
        ray.origin.set(...(point.map((p, k) => p + normal[k]! * lift) as [number, number, number]))
        ray.direction.set(
          ...(point.map((_, k) => side[k]! * a + up[k]! * b + normal[k]! * c) as [number, number, number]),
        )
        const light = 1 + LAMP.strength * Math.max(0, ray.direction.dot(LAMP.from))
        const hit = this.#tree.raycastFirst(ray, DoubleSide, 0, reach)
        sum += light * (hit ? Math.min(1, (hit.distance / reach) ** 0.7) : 1)
        all += light
      }
      return Math.max(least, sum / all)
    })
    return evened(mesh, open)
  }
}

function evened(mesh: Mesh, values: Float32Array): Float32Array {
  const around = neighbours(mesh)
  let now = values
  for (let round = 0; round < 6; round++) {
    const last = now
    now = last.map((own, v) => {
      const near = around[v]!
      if (!near.length) return own
      return 0.4 * own + (0.6 * near.reduce((sum, n) => sum + last[n]!, 0)) / near.length
    })
  }
  return now
}

/**
 * Colours darkened where little light comes; `tint` says how strongly each of red, green and blue fades. What else
 * a vertex has, how much it covers, stays.
 */
export function shaded(open: Float32Array, colours: ArrayLike<number> | undefined, tint: Vec3): Float32Array {
  const size = colours ? colours.length / open.length : 3
  return Float32Array.from({ length: open.length * size }, (_, i) => {
    const light = i % size < 3 ? clamp(open[Math.floor(i / size)]! * 1.12 + 0.03) ** tint[i % size]! : 1
    return light * (colours?.[i] ?? 1)
  })
}
