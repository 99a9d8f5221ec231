import { type Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { modelMatrices } from '../../options/authored-pose'
import type { Frames } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'
import { carriedHead } from '../face/seat-eyes'
import { measured } from '../kept-measures'
import { forEachVertex } from '../rig/posed-vertices'
import { boxCorner, framingBox, type ImagePoint } from './camera'

/** A box on the logical image in logical pixels: x, y, width, height. */
export type PixelBox = readonly [x: number, y: number, w: number, h: number]

/** Where she lies on the logical image. */
export interface LayoutBoxes {
  readonly bounds: PixelBox
  /** A square about her head; null for a figure without a head. */
  readonly faceBounds: PixelBox | null
}

interface HeadDisc extends ImagePoint {
  readonly radius: number
}

const point = new Vector3()
const edge = new Vector3()
const ORIGIN = new Vector3()

/** Her boxes on the image, inside it and never thinner than a pixel. Kept until the camera moves. */
export function layout(avatar: Avatar3D): LayoutBoxes {
  if (avatar.layoutCache) return avatar.layoutCache
  const box = framingBox(avatar)
  const corners = Array.from({ length: 8 }, (_, index) => avatar.project(boxCorner(box, index, point)))
  const head = avatar.restHeadCenter ?? avatar.headCenter
  avatar.layoutCache = {
    bounds: clampedBox(avatar, corners),
    faceBounds: head ? clampedBox(avatar, squareAbout(avatar, head)) : null,
  }
  return avatar.layoutCache
}

function squareAbout(avatar: Avatar3D, centre: Vector3): ImagePoint[] {
  const r = avatar.headRadius
  const corners = [
    [-r, -r],
    [r, -r],
    [-r, r],
    [r, r],
  ] as const
  return corners.map(([x, y]) => avatar.project(point.set(centre.x + x, centre.y + y, centre.z)))
}

function clampedBox({ width, height }: Avatar3D, points: readonly ImagePoint[]): PixelBox {
  const within = (value: number, end: number): number => Math.min(end, Math.max(0, value))
  const x0 = within(Math.min(...points.map(({ x }) => x)), width)
  const x1 = within(Math.max(...points.map(({ x }) => x)), width)
  const y0 = within(Math.min(...points.map(({ y }) => y)), height)
  const y1 = within(Math.max(...points.map(({ y }) => y)), height)
  return [x0, y0, Math.max(1, x1 - x0), Math.max(1, y1 - y0)]
}

/**
 * Keeps the top of her visible head, hair included, in the head bone's space. Measured
 * once, on the vertices as they are drawn: no box has its empty space above the hair.
 */
export function captureCrown(avatar: Avatar3D): void {
  const { model, headCenter, bones } = avatar
  if (!model || !headCenter || !bones.head) return
  // Which point is topmost is for the camera to say.
  const place = measured(model, `crown ${avatar.width}x${avatar.height}`, () => topOf(avatar, headCenter))
  if (place.length) avatar.crownReferencePoint = bones.head.worldToLocal(new Vector3(...place))
}

/** The point above the middle of her head that is topmost on the image, world metres; empty where there is none. */
function topOf(avatar: Avatar3D, headCenter: Vector3): number[] {
  const crown = new Vector3()
  let top = Number.POSITIVE_INFINITY
  forEachVisibleMesh(avatar.model!, (mesh) => {
    forEachVertex(mesh, (at) => {
      if (at.y < headCenter.y) return
      const { y } = avatar.project(at)
      if (y >= top) return
      top = y
      crown.copy(at)
    })
  })
  return Number.isFinite(top) ? crown.toArray() : []
}

/** Where the top of her head is on the image now. */
export function crownProjection(avatar: Avatar3D): ImagePoint | null {
  const { crownReferencePoint, bones } = avatar
  if (!crownReferencePoint || !bones.head) return null
  point.copy(crownReferencePoint).add(carriedHead(bones)).applyMatrix4(bones.head.matrixWorld)
  const crown = avatar.project(point)
  return Number.isFinite(crown.x) && Number.isFinite(crown.y) ? crown : null
}

/** Where her head is on the image now, and its radius there, in logical pixels. Null for a figure without a head. */
export function headProjection(avatar: Avatar3D): HeadDisc | null {
  const { headReferencePoint, headRadius, bones } = avatar
  if (!headReferencePoint || !bones.head) return null
  bones.head.updateWorldMatrix(true, false)
  point.copy(headReferencePoint).add(carriedHead(bones)).applyMatrix4(bones.head.matrixWorld)
  const { x, y } = avatar.project(point)
  const beside = edge.setFromMatrixColumn(avatar.camera.matrixWorld, 0).multiplyScalar(headRadius).add(point)
  const radius = avatar.project(beside).x - x
  return Number.isFinite(x + y + radius) ? { x, y, radius } : null
}

/** A square about her face where it is seen on the image now, not where it is while she stands. */
export function faceBox(avatar: Avatar3D): PixelBox | null {
  const head = headProjection(avatar)
  if (!head) return null
  const { x, y, radius } = head
  return [x - radius, y - radius, 2 * radius, 2 * radius]
}

/** Points that run through her body, on the image as she stands now: her joints, the middle of her head and its top. */
export function bodyPoints(avatar: Avatar3D): ImagePoint[] {
  avatar.root.updateMatrixWorld()
  const joints = avatar.options?.bones ?? []
  const points = joints.map(({ node }) => avatar.project(point.setFromMatrixPosition(node.matrixWorld)))
  for (const end of [headProjection(avatar), crownProjection(avatar)]) if (end) points.push(end)
  return points
}

/**
 * How far to the right of where she stands at rest her middle is in a pose, in logical pixels. Her forearms don't
 * count: the picture would go along with every gesture.
 */
export function asideIn(avatar: Avatar3D, frames: Frames): number {
  const { idle, bones } = avatar.options!
  const { lowerArm, hand, finger } = avatar.boneGroups
  const forearms = new Set([lowerArm, hand, finger].flatMap(({ l, r }) => [...l, ...r]))
  const middleIn = (pose: Frames): number => {
    const places = modelMatrices(bones, pose)
    const joints = places.filter((_, bone) => !forearms.has(bones[bone].node))
    const xs = joints.map((matrix) => projectIn(avatar, matrix, ORIGIN).x)
    const head = headAmong(avatar, places)
    if (head) xs.push(head.x)
    return (Math.min(...xs) + Math.max(...xs)) / 2
  }
  return middleIn(frames) - middleIn(idle)
}

/** Where the middle of her head will be on the image in such a pose. Null for a figure without a head. */
export const headIn = (avatar: Avatar3D, frames: Frames): ImagePoint | null =>
  headAmong(avatar, modelMatrices(avatar.options!.bones, frames))

function headAmong(avatar: Avatar3D, places: readonly Matrix4[]): ImagePoint | null {
  const { bones, headReferencePoint, options } = avatar
  const head = places[options!.bones.findIndex(({ node }) => node === bones.head)]
  return head && headReferencePoint ? projectIn(avatar, head, headReferencePoint) : null
}

/** `matrix` is a bone's in the model's space, `local` a point in the bone's. */
const projectIn = (avatar: Avatar3D, matrix: Matrix4, local: Vector3): ImagePoint =>
  avatar.project(point.copy(local).applyMatrix4(matrix).applyMatrix4(avatar.model!.matrixWorld))

/** Visits the meshes that show: a hidden node hides what is under it. */
export function forEachVisibleMesh(root: Object3D, visit: (mesh: Mesh) => void): void {
  root.traverseVisible((node) => {
    if ('isMesh' in node) visit(node as Mesh)
  })
}
