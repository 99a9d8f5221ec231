import { type Object3D, type Ray, Raycaster, SkinnedMesh, Vector2, Vector3 } from 'three'
import { nameOf } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import { fullLens, type ImagePoint, wholeLens } from '../view/camera'
import { forEachVisibleMesh } from '../view/framing'
import { forEachVertex } from './posed-vertices'

type Point = [x: number, y: number, z: number]

/** A point of her skin, in world metres, and the bones that move it. */
export interface BodyHit {
  readonly point: Point
  /** At most four, as the model weights them. */
  readonly influences: readonly { readonly name: string; readonly weight: number }[]
  /** The mesh as the model's author named it. */
  readonly mesh: string
}

export interface BonePlace {
  readonly name: string
  readonly position: Point
}

/** How far beside the ray skin still counts: a finger is about so many screen pixels sure. */
const FINGER = 3
/** And at least this part of her height. */
const THICKNESS = 0.004
/** So many times as far counts for a tap just beside her. */
const WIDER = 3

const ray = new Raycaster()
const point = new Vector3()
const offset = new Vector3()
const size = new Vector3()

/**
 * Her skin under a point of the whole logical image, as she stands now; null beside her. `cssScale` is how
 * many screen points one logical pixel covers.
 */
export function bodyHitAt(avatar: Avatar3D, at: ImagePoint, cssScale = 1): BodyHit | null {
  const { model, cameraApproach, width, height, bounds } = avatar
  if (!model || !Number.isFinite(at.x) || !Number.isFinite(at.y)) return null
  const lens = cameraApproach ? wholeLens(cameraApproach.camera) : fullLens(avatar)
  const focus = avatar.headCenter ?? bounds.getCenter(point)
  const pixel = (2 * lens.position.distanceTo(focus) * Math.tan((lens.fov * Math.PI) / 360)) / height
  const finger = (FINGER * pixel) / Math.max(0.05, cssScale)
  const tolerance = Math.max(finger, THICKNESS * bounds.getSize(size).y)
  ray.setFromCamera(new Vector2((at.x / width) * 2 - 1, 1 - (at.y / height) * 2), lens)
  return bodyHit(model, ray.ray, tolerance)
}

/**
 * Of the vertices within `tolerance` metres of a ray the one nearest to its origin, or of those a little
 * farther beside it where there is none. Vertices lie close enough for a finger, and a test of her triangles
 * would keep the user waiting.
 */
function bodyHit(root: Object3D, { origin, direction }: Ray, tolerance: number): BodyHit | null {
  root.updateWorldMatrix(true, true)
  const close = tolerance ** 2
  const wide = (WIDER * tolerance) ** 2
  let found: { mesh: SkinnedMesh; vertex: number; point: Point } | null = null
  let nearest = Number.POSITIVE_INFINITY
  let isClose = false
  forEachVisibleMesh(root, (mesh) => {
    if (!(mesh instanceof SkinnedMesh)) return
    forEachVertex(mesh, (at, vertex) => {
      offset.subVectors(at, origin)
      const along = offset.dot(direction)
      const beside = offset.lengthSq() - along * along
      if (along <= 0 || beside > (isClose ? close : wide)) return
      const closer = !isClose && beside <= close
      if (!closer && along >= nearest) return
      isClose ||= closer
      nearest = along
      found = { mesh, vertex, point: at.toArray() }
    })
  })
  return found && hitOf(found)
}

function hitOf({ mesh, vertex, point }: { mesh: SkinnedMesh; vertex: number; point: Point }): BodyHit {
  const { skinIndex, skinWeight } = mesh.geometry.attributes
  const influences = [0, 1, 2, 3].flatMap((slot) => {
    const weight = skinWeight.getComponent(vertex, slot)
    const bone = mesh.skeleton.bones[skinIndex.getComponent(vertex, slot)]
    return weight > 0 && bone ? [{ name: nameOf(bone), weight }] : []
  })
  return { point, influences, mesh: nameOf(mesh) }
}

/** Every bone of her model where it is now, in world metres. */
export function bonePositions({ model }: Avatar3D): BonePlace[] {
  const places: BonePlace[] = []
  model?.updateWorldMatrix(true, true)
  model?.traverse((node) => {
    if (!('isBone' in node)) return
    places.push({ name: nameOf(node), position: point.setFromMatrixPosition(node.matrixWorld).toArray() })
  })
  return places
}
