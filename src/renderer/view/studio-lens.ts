import { type Box3, Plane, Raycaster, Vector2, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'
import { fullLens, type ImagePoint, wholeLens } from './camera'

/** Where the floor under her lies on the picture, for a stage that places her on a desktop. */
export interface GroundProjection {
  readonly ground: ImagePoint
  /** Logical pixels per metre at the framing distance. */
  readonly pixelsPerUnit: number
  /** The framing centre's height above the floor over the camera's distance. */
  readonly groundDepth: number
}

/** How far before her head the plane lies that a cursor is looked at on. */
const GAZE_PLANE = Object.freeze({ heights: 0.18, distances: 0.65 })

const centre = new Vector3()

const standingBox = ({ restBounds, bounds }: Avatar3D): Box3 => restBounds ?? bounds

/** Keeps the camera's distance from now on, whatever her box does. */
export function lockStudioLens(avatar: Avatar3D): void {
  avatar.studioDistance = avatar.camera.position.distanceTo(standingBox(avatar).getCenter(centre))
}

/** Assumes a level camera. */
export function studioProjection(avatar: Avatar3D): GroundProjection {
  const box = standingBox(avatar)
  box.getCenter(centre)
  const distance = avatar.studioDistance || avatar.camera.position.distanceTo(centre)
  const focal = avatar.height / (2 * Math.tan((avatar.camera.fov * Math.PI) / 360))
  const groundDepth = (centre.y - box.min.y) / distance
  return {
    ground: { x: avatar.width / 2, y: avatar.height / 2 + focal * groundDepth },
    pixelsPerUnit: focal / distance,
    groundDepth,
  }
}

/** The world point under a point of the picture, on a plane before her face. */
export function gazePoint(avatar: Avatar3D, at: ImagePoint | null): Vector3 | null {
  const { headCenter, cameraApproach, width, height, bounds } = avatar
  if (!at || !Number.isFinite(at.x) || !Number.isFinite(at.y) || !headCenter) return null
  if (cameraApproach) avatar.layoutCamera = wholeLens(cameraApproach.camera)
  const lens = fullLens(avatar)
  const ray = new Raycaster()
  ray.setFromCamera(new Vector2((at.x / width) * 2 - 1, 1 - (at.y / height) * 2), lens)
  const normal = new Vector3().subVectors(lens.position, headCenter)
  const before = Math.min(
    GAZE_PLANE.heights * (bounds.max.y - bounds.min.y),
    GAZE_PLANE.distances * normal.length(),
  )
  normal.normalize()
  const plane = new Plane().setFromNormalAndCoplanarPoint(
    normal,
    headCenter.clone().addScaledVector(normal, before),
  )
  return ray.ray.intersectPlane(plane, new Vector3())
}
