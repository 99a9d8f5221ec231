import { Box3, Matrix4, Mesh, Vector3 } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ChannelTarget } from '../renderer/face/face-channels'
import { takeTurnsOff } from '../renderer/rig/world-turn'
import type { Frames } from '../skeleton/frames'
import { Picture, type ScreenRect, Span } from '../skeleton/picture-span'
import { hangsFree } from '../skin/cloth/hanging-garment'
import { modelMatrices } from './authored-pose'
import type { Avatar3DOptions } from './avatar3d-options'
import {
  boneBoxes,
  carrierOf,
  leadOut,
  morphGrowth,
  placeInfluence,
  shapedPoints,
  tipsOf,
} from './bone-boxes'

interface ScreenPoint {
  readonly x: number
  readonly y: number
}

/** What she fills in a pose, and how high the top of her head lies there. */
export interface PoseSpan extends ScreenRect {
  readonly crown: number
}

/**
 * Points of the picture, in logical pixels, whose hull holds every visible vertex. `tight` fits her
 * closely, without the empty corners of a combined box, and is what she is placed by.
 */
export type ScreenPoints = readonly ScreenPoint[] & { readonly tight?: ScreenRect }

export function visiblePoints(
  { avatar }: Avatar3DOptions,
  ignoreFaceMorphs: boolean,
  tightOnly: boolean,
): ScreenPoints {
  takeTurnsOff(avatar)
  return meshPoints(avatar, shownMeshes(avatar), ignoreFaceMorphs, tightOnly)
}

function shownMeshes(avatar: Avatar3D): Mesh[] {
  const meshes: Mesh[] = []
  // The shade under her reaches far beyond her when her feet are apart.
  const shade = avatar.floorShade?.mesh
  avatar.model?.traverseVisible((node) => {
    if (node instanceof Mesh && node !== shade && node.layers.test(avatar.camera.layers)) meshes.push(node)
  })
  return meshes
}

export function propPoints({ avatar, nodes, props, selection }: Avatar3DOptions): ScreenPoints {
  const prop = props.find(({ id }) => id === selection.prop)
  if (!prop) return []
  const meshes = new Set<Mesh>()
  for (const node of prop.nodes.flatMap((name) => nodes.get(name) ?? [])) {
    node.traverseVisible((child) => {
      if (child instanceof Mesh) meshes.add(child)
    })
  }
  return meshPoints(avatar, meshes, false, false)
}

const world = new Matrix4()
const onScreen = new Matrix4()
const reach = new Vector3()
const corner = new Vector3()
const edge = new Vector3()
const box = new Box3()

/** Measures per bone, from boxes made once a geometry. What hangs free is measured by its folds. */
export function meshPoints(
  avatar: Avatar3D,
  meshes: Iterable<Mesh>,
  ignoreFaceMorphs: boolean,
  tightOnly: boolean,
): ScreenPoints {
  if (avatar.resources && !avatar.resources.ready) return []
  avatar.root.updateMatrixWorld(true)
  avatar.hipCorrective?.update()
  avatar.project(corner.set(0, 0, 0)) // makes the layout camera
  const camera = avatar.layoutCamera
  const screen = camera?.projectionMatrix.clone().multiply(camera.matrixWorldInverse)
  const space = new Box3()
  const picture = new Picture(avatar.width, avatar.height)
  let hangs = false

  for (const mesh of meshes) {
    const positions = mesh.geometry.getAttribute('position')
    if (!positions?.count) continue
    if (hangsFree(mesh)) {
      hangs = true
      continue
    }
    const { influences } = boneBoxes(mesh)
    const growth = ignoreFaceMorphs ? 0 : morphGrowth(mesh)
    leadOut(mesh, world)
    if (screen) onScreen.multiplyMatrices(screen, world)
    for (const influence of influences) {
      if (influence.all.isEmpty()) continue
      const grow = growth * influence.scale
      const tight = screen !== undefined && !influence.core.isEmpty()
      if (!tight || !tightOnly) widen(space, influence.all, grow, placeInfluence(mesh, influence, world))
      if (tight) picture.add(influence.core, grow, placeInfluence(mesh, influence, onScreen))
    }
  }
  if (hangs) {
    avatar.clearance?.forEachFold((at) => {
      space.expandByPoint(at)
      if (screen) picture.addPoint(at, screen)
    })
  }

  const tight = picture.rect()
  if (tight && tightOnly) {
    const ends = [
      { x: tight.left, y: tight.top },
      { x: tight.right, y: tight.bottom },
    ]
    return Object.assign(ends, { tight })
  }
  if (space.isEmpty()) return []
  const points = corners(space).map((point) => avatar.project(point))
  return tight ? Object.assign(points, { tight }) : points
}

/**
 * Tells which part of the picture she will fill in a pose that she isn't in yet, in logical pixels. Null while nothing of
 * her shows.
 */
export interface Outline {
  /** By the boxes of `visiblePoints`. */
  boxIn(frames: Frames): ScreenRect | null
  /** By her outermost vertices, as `spanOf` does. */
  spanIn(frames: Frames): PoseSpan | null
}

/**
 * Measures her in what she wears, and with what she brings out by these shapes. What hangs free isn't counted: only its
 * cloth finds out where it comes to lie.
 */
export function outlineOf(avatar: Avatar3D, broughtOut: readonly ChannelTarget[] = []): Outline {
  const { bones } = avatar.options!
  avatar.root.updateMatrixWorld(true)
  const toBones = bones.map(({ node }) => node.matrixWorld.clone().invert())
  const boxes = bones.map(() => new Box3())
  const tips = bones.map((): (() => readonly Vector3[])[] => [])
  const places = new Map(bones.map(({ node }, i) => [node, i]))
  for (const mesh of shownMeshes(avatar)) {
    if (!mesh.geometry.getAttribute('position')?.count || hangsFree(mesh)) continue
    leadOut(mesh, world)
    for (const influence of boneBoxes(mesh).influences) {
      const bone = carrierOf(mesh, influence, places)
      if (bone === undefined || influence.core.isEmpty()) continue
      const toBone = placeInfluence(mesh, influence, world).premultiply(toBones[bone])
      boxes[bone].union(box.copy(influence.core).applyMatrix4(toBone))
      const carry = toBone.clone()
      tips[bone].push(() => tipsOf(mesh, influence).map((tip) => tip.clone().applyMatrix4(carry)))
    }
  }
  for (const { mesh, index } of broughtOut) {
    leadOut(mesh, world)
    for (const influence of boneBoxes(mesh).influences) {
      const bone = carrierOf(mesh, influence, places)
      if (bone === undefined) continue
      const toBone = placeInfluence(mesh, influence, world)
        .premultiply(toBones[bone])
        .multiply(influence.bind)
      const grown = shapedPoints(mesh, index, influence).map((point) => point.applyMatrix4(toBone))
      for (const point of grown) boxes[bone].expandByPoint(point)
      tips[bone].push(() => grown)
    }
  }
  const known: (readonly Vector3[])[] = []
  const head = bones.findIndex(({ node }) => node === avatar.bones.head)
  const shown = bones.map(() => new Matrix4())
  /** Good until the next pose is asked for. */
  const placesIn = (frames: Frames) => {
    const fromModel = lensOf(avatar).multiply(avatar.model!.matrixWorld)
    for (const place of modelMatrices(bones, frames, shown)) place.premultiply(fromModel)
    return shown
  }
  return {
    boxIn(frames) {
      const picture = new Picture(avatar.width, avatar.height)
      for (const [i, place] of placesIn(frames).entries()) {
        if (!boxes[i].isEmpty()) picture.add(boxes[i], 0, place)
      }
      return picture.rect()
    },
    spanIn(frames) {
      const span = new Span(avatar.width, avatar.height)
      const places = placesIn(frames)
      for (const place of places) span.addPoint(corner.set(0, 0, 0), place)
      for (const [i, place] of places.entries()) {
        if (boxes[i].isEmpty()) continue
        span.addShape(boxes[i], place, () => (known[i] ??= tips[i].flatMap((tell) => tell())))
      }
      const rect = span.rect()
      const crown = head < 0 ? null : avatar.crownReferencePoint
      return rect && { ...rect, crown: crown ? heightOf(crown, places[head], avatar) : rect.top }
    },
  }
}

/** How far below the picture's upper edge a point lies that `map` carries into clip coordinates, in logical pixels. */
const heightOf = (at: Vector3, map: Matrix4, { height }: Avatar3D): number =>
  ((1 - corner.copy(at).applyMatrix4(map).y) / 2) * height

/** From the world to clip coordinates of the whole picture. */
function lensOf(avatar: Avatar3D): Matrix4 {
  avatar.project(corner.set(0, 0, 0)) // makes the layout camera
  const { projectionMatrix, matrixWorldInverse } = avatar.layoutCamera!
  return projectionMatrix.clone().multiply(matrixWorldInverse)
}

/**
 * The part of the picture that she fills, by her outermost vertices: the boxes of `visiblePoints` reach far beyond a
 * round head that is tilted. In logical pixels; null while nothing of her shows.
 */
export function spanOf(avatar: Avatar3D): ScreenRect | null {
  if (avatar.resources && !avatar.resources.ready) return null
  takeTurnsOff(avatar)
  avatar.root.updateMatrixWorld(true)
  avatar.hipCorrective?.update()
  const screen = lensOf(avatar)
  const span = new Span(avatar.width, avatar.height)
  for (const { node } of avatar.options!.bones) {
    span.addPoint(corner.setFromMatrixPosition(node.matrixWorld), screen)
  }
  for (const mesh of shownMeshes(avatar)) {
    if (!mesh.geometry.getAttribute('position')?.count || hangsFree(mesh)) continue
    leadOut(mesh, world)
    onScreen.multiplyMatrices(screen, world)
    for (const influence of boneBoxes(mesh).influences) {
      if (influence.core.isEmpty()) continue
      span.addShape(influence.core, placeInfluence(mesh, influence, onScreen), () => tipsOf(mesh, influence))
    }
  }
  avatar.clearance?.forEachFold((at) => span.addPoint(at, screen))
  return span.rect()
}

/** The box about a mapped box, each side pushed out by `grow` first: its middle is mapped, its half sizes add up. */
function widen(space: Box3, box: Box3, grow: number, map: Matrix4): void {
  const e = map.elements
  box.getCenter(corner)
  box.getSize(reach).multiplyScalar(0.5).addScalar(grow)
  const { x, y, z } = reach
  reach.set(
    Math.abs(e[0]) * x + Math.abs(e[4]) * y + Math.abs(e[8]) * z,
    Math.abs(e[1]) * x + Math.abs(e[5]) * y + Math.abs(e[9]) * z,
    Math.abs(e[2]) * x + Math.abs(e[6]) * y + Math.abs(e[10]) * z,
  )
  corner.applyMatrix4(map)
  space.min.min(edge.subVectors(corner, reach))
  space.max.max(edge.addVectors(corner, reach))
}

function corners({ min, max }: Box3): Vector3[] {
  return [0, 1, 2, 3, 4, 5, 6, 7].map(
    (i) => new Vector3(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z),
  )
}
