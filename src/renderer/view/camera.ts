import { type Box3, type PerspectiveCamera, Vector3 } from 'three'
import { wrapAngle } from '../../skeleton/angles'
import type { Avatar3D } from '../avatar3d'

/** The camera's direction about the middle of her framing box. Radians. */
export interface Orbit {
  readonly yaw: number
  readonly pitch: number
}

/** A point of the whole logical image, in logical pixels from its top left. */
export interface ImagePoint {
  x: number
  y: number
}

/** A rectangle of the logical image. */
export interface ImageRect extends ImagePoint {
  w: number
  h: number
}

/**
 * The rectangle of the logical image to draw, and the device pixels to draw it at.
 * It may reach beyond the image. One without an area stands for the whole image.
 */
export interface ViewRect extends Readonly<ImageRect> {
  readonly pixelWidth?: number
  readonly pixelHeight?: number
  /** Screen pixels that her height stands for at this zoom: picks the texture level. */
  readonly projectedHeight?: number
  /** A picture taken between the stage's frames, whose height is not remembered. */
  readonly snapshot?: boolean
}

/** The rectangle drawn last. */
export type AppliedView = Readonly<ImageRect> & { readonly pixelWidth: number; readonly pixelHeight: number }

const MARGIN = Object.freeze({ height: 1.06, cornerHeight: 1.08, width: 1.12 })
const OVAL = 16 // points about an oval
const MAX_PITCH = 0.44 * Math.PI
const SMALLEST_IMAGE = 64 // logical pixels a side
const SMALLEST_DRAWING = 8 // device pixels a side

const centre = new Vector3()
const size = new Vector3()
const outward = new Vector3()
const right = new Vector3()
const up = new Vector3()
const corner = new Vector3()
const projected = new Vector3()

/** The box she is framed by: her standing box, so that no pose changes how large she is. */
export function framingBox(avatar: Avatar3D): Box3 {
  return avatar.restBounds ?? avatar.options?.restBounds ?? avatar.bounds
}

/** Sets `out` to one of a box's corners, 0 to 7. */
export function boxCorner(box: Box3, index: number, out: Vector3): Vector3 {
  const { min, max } = box
  return out.set(index & 1 ? max.x : min.x, index & 2 ? max.y : min.y, index & 4 ? max.z : min.z)
}

/** Places the camera on its orbit, as near as all of her framing box allows. */
export function frameCamera(avatar: Avatar3D): void {
  const { camera, orbit } = avatar
  const box = framingBox(avatar)
  box.getCenter(centre)
  box.getSize(size)
  const height = Math.max(1e-4, size.y)
  outward.set(
    Math.sin(orbit.yaw) * Math.cos(orbit.pitch),
    Math.sin(orbit.pitch),
    Math.cos(orbit.yaw) * Math.cos(orbit.pitch),
  )
  const distance = avatar.studioDistance > 0 ? avatar.studioDistance : fittingDistance(camera, box, orbit.yaw)
  camera.position.copy(centre).addScaledVector(outward, distance)
  camera.lookAt(centre)
  camera.near = Math.max(0.01, 0.1 * distance)
  camera.far = 6 * distance + 4 * height
  camera.updateProjectionMatrix()
  camera.updateMatrixWorld()
  avatar.layoutCamera = null
  avatar.layoutCache = null
}

/**
 * Reads `centre`, `size` and `outward`. Depth counts: seen from above, the top of her head stays in.
 * Across the picture she is as wide as an upright oval in her box. Nothing of her is in the box's corners,
 * and a long animal would shrink by a third when it is turned half to its side.
 */
function fittingDistance(camera: PerspectiveCamera, box: Box3, yaw: number): number {
  const tanV = Math.tan((camera.fov * Math.PI) / 360)
  const tanH = tanV * camera.aspect
  const upright = Math.max(
    (0.5 * Math.max(1e-4, size.y) * MARGIN.height) / tanV,
    (0.5 * Math.max(1e-4, size.x) * MARGIN.width) / tanH,
  )
  right.set(Math.cos(yaw), 0, -Math.sin(yaw))
  up.crossVectors(outward, right)
  let distance = Math.max(upright, box.max.z - centre.z + upright)
  for (let index = 0; index < 8; index++) {
    boxCorner(box, index, corner).sub(centre)
    distance = Math.max(
      distance,
      corner.dot(outward) + (Math.abs(corner.dot(up)) * MARGIN.cornerHeight) / tanV,
    )
  }
  for (let index = 0; index < OVAL; index++) {
    const angle = (2 * Math.PI * index) / OVAL
    corner.set(Math.cos(angle), 0, Math.sin(angle)).multiply(size).multiplyScalar(0.5)
    // The end nearer to the camera.
    corner.y = (Math.sign(outward.y) * size.y) / 2
    distance = Math.max(distance, corner.dot(outward) + (Math.abs(corner.dot(right)) * MARGIN.width) / tanH)
  }
  return distance
}

/** Turns the camera about her. What is not a finite number counts as 0. */
export function setOrbit(avatar: Avatar3D, { yaw = 0, pitch = 0 }: Partial<Orbit>): void {
  const turn = Number.isFinite(yaw) ? wrapAngle(yaw) : 0
  const tilt = Number.isFinite(pitch) ? Math.min(MAX_PITCH, Math.max(-MAX_PITCH, pitch)) : 0
  const { orbit } = avatar
  if (Math.abs(turn - orbit.yaw) < 1e-6 && Math.abs(tilt - orbit.pitch) < 1e-6) return
  avatar.orbit = { yaw: turn, pitch: tilt }
  frameCamera(avatar)
}

/** A side of the logical image: whole pixels, never too small to frame in. */
export const imageSide = (pixels: number): number => Math.max(SMALLEST_IMAGE, Math.round(pixels) || 0)

export function resize(avatar: Avatar3D, width: number, height: number): void {
  const wide = imageSide(width)
  const high = imageSide(height)
  if (wide === avatar.width && high === avatar.height) return
  avatar.width = wide
  avatar.height = high
  avatar.renderer.setSize(wide, high, false)
  avatar.camera.aspect = wide / high
  frameCamera(avatar)
}

/** The camera as it sees the whole image, whatever rectangle is drawn. Kept until the camera moves. */
export function fullLens(avatar: Avatar3D): PerspectiveCamera {
  avatar.layoutCamera ??= wholeLens(avatar.camera)
  return avatar.layoutCamera
}

/** A copy of a camera that draws its whole image. */
export function wholeLens(camera: PerspectiveCamera): PerspectiveCamera {
  const lens = camera.clone()
  lens.clearViewOffset()
  lens.updateMatrixWorld()
  return lens
}

/** Where a world point lies in the whole logical image. */
export function project(avatar: Avatar3D, point: Vector3): ImagePoint {
  const { x, y } = toImage(projected.copy(point), fullLens(avatar), avatar)
  return { x, y }
}

/** Turns a world point, in place, into logical pixels as this lens sees it. */
export function toImage(
  point: Vector3,
  lens: PerspectiveCamera,
  image: { width: number; height: number },
): Vector3 {
  point.project(lens)
  point.x = (point.x + 1) * 0.5 * image.width
  point.y = (1 - point.y) * 0.5 * image.height
  return point
}

/**
 * Draws from now on just this rectangle of what the full lens shows, at the pixels
 * asked for: zooming in costs no more than the whole figure and stays sharp.
 */
export function applyView(avatar: Avatar3D, view: ViewRect | null): AppliedView {
  const { width, height, camera, canvas, renderer } = avatar
  const asked = view && view.w > 0 && view.h > 0 ? view : { x: 0, y: 0, w: width, h: height }
  const { x, y, w, h } = asked
  const pixelWidth = drawingSide(asked.pixelWidth || w)
  const pixelHeight = drawingSide(asked.pixelHeight || h)
  if (canvas.width !== pixelWidth || canvas.height !== pixelHeight) {
    renderer.setSize(pixelWidth, pixelHeight, false)
  }
  camera.setViewOffset(width, height, x, y, w, h)
  avatar.currentView = { x, y, w, h, pixelWidth, pixelHeight }
  return avatar.currentView
}

const drawingSide = (pixels: number): number => Math.max(SMALLEST_DRAWING, Math.round(pixels))
