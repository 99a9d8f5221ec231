import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  FrontSide,
  Matrix4,
  type Object3D,
  Ray,
  type SkinnedMesh,
  Vector3,
} from 'three'
import { MeshBVH } from 'three-mesh-bvh'
import { forEachVertex } from '../src/renderer/rig/posed-vertices'

/** One of her surfaces as she holds it now, in the model's space. */
export interface Posed {
  readonly mesh: SkinnedMesh
  readonly tree: MeshBVH
  /** For each vertex the garments that lie over it while she stands, a bit for each place in the list of surfaces. */
  readonly covers: Uint32Array
}

/** Cloth this far over skin still covers it, metres. */
const OVER = 0.3
/** What has no far side, a sleeve's end or cut skin, is taken to be this thick. Metres. */
const THICK = 0.06
/** In a folded hip cloth lies deeper than this under skin that it doesn't cover, metres. */
const THICKEST = 0.08
/** Rays leave from so far off the surface, metres. */
const OFF = 1e-4

const ray = new Ray()
const place = new Vector3()
const toModel = new Matrix4()

/** A surface that can be posed, of it the triangles whose corners are all wanted; `covers` is the caller's to fill. */
export function posable(mesh: SkinnedMesh, wanted: (vertex: number) => boolean = () => true): Posed {
  const geometry = new BufferGeometry()
  const { attributes, index, drawRange } = mesh.geometry
  const { position } = attributes
  geometry.setAttribute('position', new BufferAttribute(Float32Array.from(position!.array), 3))
  // What her clothes hide in any pose isn't drawn.
  const drawn = Uint32Array.from(index!.array).subarray(0, drawRange.count)
  const kept = drawn.filter((_, i) => [0, 1, 2].every((k) => wanted(drawn[i - (i % 3) + k]!)))
  geometry.setIndex(new BufferAttribute(kept, 1))
  return { mesh, tree: new MeshBVH(geometry), covers: new Uint32Array(position!.count) }
}

export function pose(surfaces: readonly Posed[], model: Object3D): void {
  toModel.copy(model.matrixWorld).invert()
  for (const { mesh, tree } of surfaces) {
    const { position } = tree.geometry.attributes
    forEachVertex(mesh, (at, i) => {
      place.copy(at).applyMatrix4(toModel)
      position!.setXYZ(i, place.x, place.y, place.z)
    })
    tree.refit()
  }
}

/**
 * Whether what is seen along a ray of the model's space comes through the clothes that lie over it while she stands.
 * Where a skirt has been lifted or a coat swings open, what was under it is rightly seen: then none of that cloth lies
 * beneath it. A close garment has to be where it was.
 * @param hangs The surfaces that may swing away, as bits.
 */
export function comesThrough(surfaces: readonly Posed[], sight: Ray, hangs: number): boolean {
  const seen = firstCovered(surfaces, sight)
  if (!seen) return false
  const { point, normal, covers, tree } = seen
  const worn = surfaces.filter((_, i) => covers & (1 << i))
  // The cloth's outside lies beneath the surface. Past the middle of her arm or leg it belongs to the other side.
  ray.direction.copy(normal).negate()
  ray.origin.copy(point).addScaledVector(ray.direction, OFF)
  const thick = Math.min(THICKEST, tree.raycastFirst(ray, DoubleSide)?.distance ?? THICK)
  if (worn.some((cloth) => facesAlong(normal, cloth, thick / 2))) return true
  ray.direction.copy(normal)
  ray.origin.copy(point).addScaledVector(ray.direction, OFF)
  return Boolean(covers & ~hangs) && !worn.some((cloth) => facesAlong(normal, cloth, OVER))
}

/** Whether the first cloth that the ray meets within so many metres has its outside towards where the normal leads. */
function facesAlong(normal: Vector3, { tree }: Posed, reach: number): boolean {
  const hit = tree.raycastFirst(ray, DoubleSide, 0, reach)
  return Boolean(hit && hit.face!.normal.dot(normal) > 0)
}

function firstCovered(surfaces: readonly Posed[], sight: Ray) {
  let nearest = Number.POSITIVE_INFINITY
  let seen: { point: Vector3; normal: Vector3; covers: number; tree: MeshBVH } | null = null
  for (const { tree, covers } of surfaces)
    for (const { distance, point, face } of tree.raycast(sight, FrontSide)) {
      const over = covers[face!.a]! & covers[face!.b]! & covers[face!.c]!
      if (!over || distance >= nearest) continue
      nearest = distance
      seen = { point, normal: face!.normal, covers: over, tree }
    }
  return seen
}
