import { Euler, MathUtils, type PerspectiveCamera, Quaternion, Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import type { Avatar3D } from '../avatar3d'
import { boxCorner, type ImageRect, type Orbit, toImage, wholeLens } from './camera'
import type { LayoutBoxes, PixelBox } from './framing'

/** A camera that comes nearer to her face, or steps back, by levels. Nothing of her changes. */
export interface CameraApproach {
  /** The camera and the rectangle before the first step. */
  readonly origin: { readonly camera: PerspectiveCamera; readonly view: ImageRect }
  /** The world point that it approaches. */
  readonly focus: Vector3
  /** -3 (farthest back) to 4 (nearest). */
  readonly level: number
  fromCamera: PerspectiveCamera
  targetCamera: PerspectiveCamera
  fromView: ImageRect
  targetView: ImageRect
  readonly started: number
  readonly duration: number
  moving: boolean
  /** The orbit when the step began. */
  baseOrbit: Orbit
  /** What was last shown. */
  camera: PerspectiveCamera
  view: ImageRect
}

export interface ApproachFrame {
  readonly camera: PerspectiveCamera
  readonly view: ImageRect
  readonly moving: boolean
  readonly level: number
}

export interface ApproachOptions {
  /** The surface's width over its height. */
  aspect?: number
  zoom?: number
  panX?: number
  panY?: number
  reduce?: boolean
}

const FARTHEST = -3
const NEAREST = 4
/** How much of the picture the head fills at each level from 1 on. */
const FILL = [0.82, 0.96, 1.08, 1.18] as const
/** Each step back multiplies the distance by this. */
const STEP_BACK = 1.45
const DURATION = Object.freeze({ least: 1400, most: 6500, perTwelveRadii: 1500 }) // milliseconds

/** Starts a step nearer, or back. False when there is no further step that way. */
export function approachCamera(
  avatar: Avatar3D,
  action: string,
  now: number,
  shown: ImageRect | null,
): boolean {
  const { headCenter } = avatar
  if (!headCenter || !shown || !(shown.w > 0) || !(shown.h > 0)) return false
  const last = avatar.cameraApproach
  if (last) approachFrame(avatar, now)
  const level = nextLevel(last?.level ?? 0, action)
  if (level === (last?.level ?? 0) && !last?.moving) return false

  const fromCamera = wholeLens(last?.camera ?? avatar.camera)
  const fromView = { x: shown.x, y: shown.y, w: shown.w, h: shown.h }
  const origin = last?.origin ?? { camera: fromCamera.clone(), view: { ...fromView } }
  const focus = last?.focus ?? (avatar.restFaceCenter ?? avatar.restHeadCenter ?? headCenter).clone()
  const target = targetOf(avatar, origin, focus, level, shown.w / shown.h)
  const travel = fromCamera.position.distanceTo(target.camera.position)
  const radii = travel / Math.max(12 * avatar.headRadius, 0.01)
  avatar.cameraApproach = {
    origin,
    focus,
    level,
    fromCamera,
    fromView,
    targetCamera: target.camera,
    targetView: target.view,
    started: now,
    duration: MathUtils.clamp(radii * DURATION.perTwelveRadii, DURATION.least, DURATION.most),
    moving: true,
    baseOrbit: avatar.orbit,
    camera: fromCamera,
    view: fromView,
  }
  return true
}

const nextLevel = (level: number, action: string): number =>
  action === 'back' ? Math.max(FARTHEST, level - 1) : Math.min(NEAREST, level + 1)

function targetOf(
  avatar: Avatar3D,
  origin: CameraApproach['origin'],
  focus: Vector3,
  level: number,
  aspect: number,
): { camera: PerspectiveCamera; view: ImageRect } {
  const camera = origin.camera.clone()
  if (level > 0) {
    const view = fullWidth(avatar, aspect)
    placeBefore(avatar, camera, focus, view, FILL[level - 1])
    return { camera, view }
  }
  if (level < 0) {
    const away = camera.getWorldDirection(new Vector3()).negate()
    const distance = camera.position.distanceTo(focus)
    camera.position.addScaledVector(away, distance * (STEP_BACK ** -level - 1))
    camera.far = Math.max(camera.far, 3 * camera.position.distanceTo(focus))
    refresh(camera)
  }
  return { camera, view: origin.view }
}

function fullWidth({ width, height }: Avatar3D, aspect: number): ImageRect {
  const h = width / aspect
  return { x: 0, y: (height - h) / 2, w: width, h }
}

/** Level and straight before her face, at the distance where her head fills so much of the view. */
function placeBefore(
  { headRadius: r, width, height }: Avatar3D,
  camera: PerspectiveCamera,
  focus: Vector3,
  view: ImageRect,
  fill: number,
): void {
  const tanV = Math.tan((camera.fov * Math.PI) / 360)
  const tanH = (tanV * width) / height
  const distance = Math.max(
    2.5 * r,
    (r * width) / (tanH * view.w * fill),
    (r * height) / (tanV * view.h * fill),
  )
  camera.position.copy(focus).setZ(focus.z + distance)
  camera.quaternion.identity()
  camera.near = Math.max(0.005, 0.08 * r)
  camera.far = Math.max(camera.far, distance + 10)
  refresh(camera)
}

/** The approach's camera and rectangle for this time, which the avatar then draws through. */
export function approachFrame(
  avatar: Avatar3D,
  now: number,
  options: ApproachOptions = {},
): ApproachFrame | null {
  const approach = avatar.cameraApproach
  if (!approach) return null
  if (options.reduce) stopCameraApproach(avatar, now)
  const t = approach.moving ? MathUtils.clamp((now - approach.started) / approach.duration, 0, 1) : 1
  const u = smoothstep(t)
  const camera = between(approach.fromCamera, approach.targetCamera, u)
  camera.aspect = avatar.width / avatar.height // the window may have changed since the step began
  orbitAbout(camera, approach.focus, avatar.orbit, approach.baseOrbit)
  refresh(camera)
  approach.camera = camera
  approach.view = onSurface(blend(approach.fromView, approach.targetView, u), options)
  if (t === 1) approach.moving = false
  avatar.camera = camera
  avatar.layoutCamera = null
  return { camera, view: approach.view, moving: approach.moving, level: approach.level }
}

function between(from: PerspectiveCamera, to: PerspectiveCamera, u: number): PerspectiveCamera {
  const camera = to.clone()
  camera.clearViewOffset()
  camera.position.lerpVectors(from.position, to.position, u)
  camera.quaternion.slerpQuaternions(from.quaternion, to.quaternion, u)
  camera.near = Math.min(from.near, to.near)
  camera.far = Math.max(from.far, to.far)
  return camera
}

const blend = (from: ImageRect, to: ImageRect, u: number): ImageRect => ({
  x: MathUtils.lerp(from.x, to.x, u),
  y: MathUtils.lerp(from.y, to.y, u),
  w: MathUtils.lerp(from.w, to.w, u),
  h: MathUtils.lerp(from.h, to.h, u),
})

/** Widened to the surface's shape, zoomed about its middle and panned. */
function onSurface(
  view: ImageRect,
  { aspect = 0, zoom = 1, panX = 0, panY = 0 }: ApproachOptions,
): ImageRect {
  const shaped = Number.isFinite(aspect) && aspect > 0
  const factor = MathUtils.clamp(Number.isFinite(zoom) ? zoom : 1, 0.2, 5)
  const wide = shaped ? Math.max(view.w, view.h * aspect) : view.w
  const w = wide / factor
  const h = (shaped ? wide / aspect : view.h) / factor
  return {
    x: view.x + (view.w - w) / 2 + (Number.isFinite(panX) ? panX : 0),
    y: view.y + (view.h - h) / 2 + (Number.isFinite(panY) ? panY : 0),
    w,
    h,
  }
}

/** Turns the camera about her by as much as the user turned the view since the step began. */
function orbitAbout(camera: PerspectiveCamera, focus: Vector3, orbit: Orbit, base: Orbit): void {
  const yaw = orbit.yaw - base.yaw
  const pitch = orbit.pitch - base.pitch
  if (Math.abs(yaw) + Math.abs(pitch) <= 1e-6) return
  const turn = new Quaternion().setFromEuler(new Euler(-pitch, yaw, 0, 'YXZ'))
  camera.position.sub(focus).applyQuaternion(turn).add(focus)
  camera.quaternion.premultiply(turn)
}

function refresh(camera: PerspectiveCamera): void {
  camera.updateProjectionMatrix()
  camera.updateMatrixWorld()
}

/** Freezes a moving approach where it is. */
export function stopCameraApproach(avatar: Avatar3D, now: number): void {
  const approach = avatar.cameraApproach
  if (!approach?.moving) return
  const { camera, view } = approachFrame(avatar, now)!
  approach.fromCamera = camera
  approach.targetCamera = camera
  approach.fromView = view
  approach.targetView = view
  approach.baseOrbit = avatar.orbit
  approach.moving = false
}

export function resetCameraApproach(avatar: Avatar3D): void {
  avatar.cameraApproach = null
  avatar.frame()
}

/** Her boxes as the approach's camera sees them, neither kept nor cut to the image. */
export function approachLayout(avatar: Avatar3D): LayoutBoxes {
  const approach = avatar.cameraApproach
  if (!approach) return avatar.layout()
  const lens = wholeLens(approach.camera)
  const box = avatar.restBounds ?? avatar.bounds
  const corners = Array.from({ length: 8 }, (_, index) => boxCorner(box, index, new Vector3()))
  const r = avatar.headRadius
  const face = [-r, r].flatMap((x) => [-r, r].map((y) => new Vector3(x, y, 0).add(approach.focus)))
  const seen = (points: readonly Vector3[]): PixelBox => {
    const placed = points.map((point) => toImage(point, lens, avatar))
    const xs = placed.map(({ x }) => x)
    const ys = placed.map(({ y }) => y)
    const [x, y] = [Math.min(...xs), Math.min(...ys)]
    return [x, y, Math.max(...xs) - x, Math.max(...ys) - y]
  }
  return { bounds: seen(corners), faceBounds: seen(face) }
}
