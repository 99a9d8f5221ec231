import {
  Box3,
  BufferAttribute,
  type BufferGeometry,
  InterleavedBufferAttribute,
  Matrix4,
  Mesh,
  type Object3D,
  SkinnedMesh,
  Vector3,
} from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import type { ChannelTarget } from '../renderer/face/face-channels'
import { skinNumbers } from '../renderer/rig/posed-vertices'
import { takeTurnsOff } from '../renderer/rig/world-turn'
import { hangsFree } from '../skin/cloth/hanging-garment'
import { modelMatrices } from './authored-pose'
import type { Avatar3DOptions } from './avatar3d-options'
import type { Frames } from './frames'

interface ScreenPoint {
  readonly x: number
  readonly y: number
}

export interface ScreenRect {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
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

/** What one bone moves of a mesh, in that bone's space; for a rigid mesh all of it, in its own. */
interface Influence {
  /** Index in the mesh's skeleton; absent for a rigid mesh. */
  readonly bone?: number
  readonly bind: Matrix4
  /** How much the bind map may lengthen a displacement. */
  readonly scale: number
  readonly all: Box3
  /** Only what the bone moves for the most part. */
  readonly core: Box3
  /** The outermost vertices of that, once somebody has asked for them. */
  tips?: readonly Vector3[]
}

interface Measured {
  readonly geometry: BufferGeometry
  readonly positions: unknown
  readonly version: number
  readonly influences: readonly Influence[]
  /** Per morph target that ever showed, its largest displacement (metres). */
  readonly radii: (number | undefined)[]
}

/** The weight from which a vertex belongs to a bone's core. */
const CORE = 0.25

const measured = new WeakMap<Mesh, Measured>()

/** Ways out of a shape towards its sides, edges and corners. */
const WAYS_OUT = [-1, 0, 1]
  .flatMap((x) => [-1, 0, 1].flatMap((y) => [-1, 0, 1].map((z) => new Vector3(x, y, z))))
  .filter((way) => way.lengthSq() > 0)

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
const place = new Matrix4()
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
    const { influences, radii } = measure(mesh)
    const growth = ignoreFaceMorphs ? 0 : morphGrowth(mesh, radii)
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
    for (const influence of measure(mesh).influences) {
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
    for (const influence of measure(mesh).influences) {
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
  const placesIn = (frames: Frames) => {
    const fromModel = lensOf(avatar).multiply(avatar.model!.matrixWorld)
    return modelMatrices(bones, frames).map((place) => place.premultiply(fromModel))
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

/** The vertices of a bone that a shape moves, where it takes them. */
function shapedPoints({ geometry }: Mesh, shape: number, { bone = 0 }: Influence): Vector3[] {
  const positions = geometry.getAttribute('position')
  const target = geometry.morphAttributes.position![shape]
  const skin = skinNumbers(geometry)
  const points: Vector3[] = []
  for (let i = 0; i < positions.count; i++) {
    if (skin.indices[4 * i] !== bone) continue
    const moved = new Vector3().fromBufferAttribute(target, i)
    if (moved.lengthSq() > 0) points.push(moved.add(corner.fromBufferAttribute(positions, i)))
  }
  return points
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

/** Which of these bones takes an influence along: its own, or the next one above it. */
function carrierOf(
  mesh: Mesh,
  { bone }: Influence,
  places: ReadonlyMap<Object3D, number>,
): number | undefined {
  let node: Object3D | null =
    bone !== undefined && mesh instanceof SkinnedMesh ? mesh.skeleton.bones[bone] : mesh
  while (node && !places.has(node)) node = node.parent
  return node ? places.get(node) : undefined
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
    for (const influence of measure(mesh).influences) {
      if (influence.core.isEmpty()) continue
      span.addShape(influence.core, placeInfluence(mesh, influence, onScreen), () => tipsOf(mesh, influence))
    }
  }
  avatar.clearance?.forEachFold((at) => span.addPoint(at, screen))
  return span.rect()
}

/** The outermost vertices of what a bone moves for the most part, in that bone's space. */
function tipsOf(mesh: Mesh, influence: Influence): readonly Vector3[] {
  if (!influence.tips) findTips(mesh)
  return influence.tips!
}

/** For all bones of a mesh at once: each has to go over all vertices. */
function findTips(mesh: Mesh): void {
  const positions = mesh.geometry.getAttribute('position')
  const { influences } = measure(mesh)
  const skin = influences[0].bone === undefined ? null : skinNumbers(mesh.geometry)
  const ways = WAYS_OUT.length
  /** By bone and way out: how far its outermost vertex lies, and which one that is. */
  const places = new Map(influences.map(({ bone = 0 }, i) => [bone, i * ways]))
  const reaches = new Float32Array(influences.length * ways).fill(Number.NEGATIVE_INFINITY)
  const outermost = new Uint32Array(reaches.length)
  for (let i = 0; i < positions.count; i++) {
    corner.fromBufferAttribute(positions, i)
    for (let slot = 4 * i; slot < 4 * i + (skin ? 4 : 1); slot++) {
      if (skin && skin.weights[slot] < CORE) continue
      const place = places.get(skin ? skin.indices[slot] : 0)
      if (place === undefined) continue
      for (let k = 0; k < ways; k++) {
        const reach = corner.dot(WAYS_OUT[k])
        if (reach <= reaches[place + k]) continue
        reaches[place + k] = reach
        outermost[place + k] = i
      }
    }
  }
  for (const [n, influence] of influences.entries()) {
    influence.tips = WAYS_OUT.map((_, k) =>
      new Vector3().fromBufferAttribute(positions, outermost[n * ways + k]).applyMatrix4(influence.bind),
    )
  }
}

/** The rectangle of the picture that boxes and points cover, in logical pixels. */
class Picture {
  private left = Number.POSITIVE_INFINITY
  private top = Number.POSITIVE_INFINITY
  private right = Number.NEGATIVE_INFINITY
  private bottom = Number.NEGATIVE_INFINITY

  constructor(
    protected readonly width: number,
    protected readonly height: number,
  ) {}

  /** Adds a box, each side pushed out by `grow`, that `map` carries into clip coordinates. */
  add(box: Box3, grow: number, map: Matrix4): void {
    const e = map.elements
    const { min, max } = box
    const x = min.x - grow
    const y = min.y - grow
    const z = min.z - grow
    const dx = max.x + grow - x
    const dy = max.y + grow - y
    const dz = max.z + grow - z
    let { left, top, right, bottom } = this
    // Clip coordinates are affine in the corner: one mapped corner and three mapped edges give all eight.
    const cx = e[0] * x + e[4] * y + e[8] * z + e[12]
    const cy = e[1] * x + e[5] * y + e[9] * z + e[13]
    const cw = e[3] * x + e[7] * y + e[11] * z + e[15]
    for (let i = 0; i < 8; i++) {
      const ex = i & 1 ? dx : 0
      const ey = i & 2 ? dy : 0
      const ez = i & 4 ? dz : 0
      const w = cw + e[3] * ex + e[7] * ey + e[11] * ez
      const px = (((cx + e[0] * ex + e[4] * ey + e[8] * ez) / w + 1) / 2) * this.width
      const py = ((1 - (cy + e[1] * ex + e[5] * ey + e[9] * ez) / w) / 2) * this.height
      if (px < left) left = px
      if (px > right) right = px
      if (py < top) top = py
      if (py > bottom) bottom = py
    }
    this.left = left
    this.top = top
    this.right = right
    this.bottom = bottom
  }

  clear(): void {
    this.left = this.top = Number.POSITIVE_INFINITY
    this.right = this.bottom = Number.NEGATIVE_INFINITY
  }

  /** Whether it reaches as far to every side as another one. */
  holds({ left, top, right, bottom }: Picture): boolean {
    return this.left <= left && this.top <= top && this.right >= right && this.bottom >= bottom
  }

  /** Adds a point that `map` carries into clip coordinates. */
  addPoint({ x, y, z }: Vector3, { elements: e }: Matrix4): void {
    const w = e[3] * x + e[7] * y + e[11] * z + e[15]
    const px = (((e[0] * x + e[4] * y + e[8] * z + e[12]) / w + 1) / 2) * this.width
    const py = ((1 - (e[1] * x + e[5] * y + e[9] * z + e[13]) / w) / 2) * this.height
    this.left = Math.min(this.left, px)
    this.right = Math.max(this.right, px)
    this.top = Math.min(this.top, py)
    this.bottom = Math.max(this.bottom, py)
  }

  rect(): ScreenRect | null {
    const { left, top, right, bottom } = this
    return [left, top, right, bottom].every(Number.isFinite) ? { left, top, right, bottom } : null
  }
}

/**
 * The same by her outermost vertices. Her joints come first: they lie inside of her, few boxes reach out of what they
 * span, and only those are looked at closely.
 */
class Span extends Picture {
  private readonly rough = new Picture(this.width, this.height)

  /** Adds what lies in a box. `map` carries both into clip coordinates. */
  addShape(box: Box3, map: Matrix4, tips: () => readonly Vector3[]): void {
    this.rough.clear()
    this.rough.add(box, 0, map)
    if (this.holds(this.rough)) return
    for (const tip of tips()) this.addPoint(tip, map)
  }
}

/** From where a mesh's bones put its skin, or from a rigid mesh's own space, to the world. */
function leadOut(mesh: Mesh, out: Matrix4): void {
  out.copy(mesh.matrixWorld)
  if (mesh instanceof SkinnedMesh) out.multiply(mesh.bindMatrixInverse)
}

/** Where an influence's box is now, carried on by `map`. The answer is the same matrix each time. */
function placeInfluence(mesh: Mesh, { bone }: Influence, map: Matrix4): Matrix4 {
  if (bone === undefined || !(mesh instanceof SkinnedMesh)) return place.copy(map)
  return place.multiplyMatrices(map, mesh.skeleton.bones[bone].matrixWorld)
}

/** A face has dozens of shapes, each with all its vertices: measured at once, they would hold up her first picture. */
function morphGrowth({ geometry, morphTargetInfluences = [] }: Mesh, radii: Measured['radii']): number {
  let growth = 0
  for (let i = 0; i < morphTargetInfluences.length; i++) {
    const influence = morphTargetInfluences[i]
    if (influence === 0) continue
    radii[i] ??= farthest(geometry, i)
    growth += radii[i]! * Math.abs(influence)
  }
  return growth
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

/** A mesh's boxes and radii, measured again whenever its geometry changed. */
function measure(mesh: Mesh): Measured {
  const { geometry } = mesh
  const positions = geometry.getAttribute('position')
  const { version } = positions instanceof InterleavedBufferAttribute ? positions.data : positions
  const known = measured.get(mesh)
  if (known?.geometry === geometry && known.positions === positions && known.version === version) return known
  // A sculpted expression moves a few vertices many times over; her morphs stay as long as they were.
  const sameMorphs = known?.geometry === geometry && geometry.morphTargetsRelative
  const radii = sameMorphs ? known.radii : []
  const fresh = { geometry, positions, version, influences: measureInfluences(mesh), radii }
  measured.set(mesh, fresh)
  return fresh
}

function measureInfluences(mesh: Mesh): Influence[] {
  const positions = mesh.geometry.getAttribute('position')
  const weights = mesh.geometry.getAttribute('skinWeight')
  const indices = mesh.geometry.getAttribute('skinIndex')
  const point = new Vector3()
  if (!(mesh instanceof SkinnedMesh) || !weights || !indices) {
    const all = new Box3()
    for (let i = 0; i < positions.count; i++) all.expandByPoint(point.fromBufferAttribute(positions, i))
    return [{ bind: new Matrix4(), scale: Math.sqrt(3), all, core: all.clone() }]
  }
  const influences = new Map<number, Influence>()
  const carried = skinNumbers(mesh.geometry)
  for (let i = 0; i < positions.count; i++) {
    point.fromBufferAttribute(positions, i)
    const { x, y, z } = point
    for (let slot = 4 * i; slot < 4 * i + 4; slot++) {
      const weight = carried.weights[slot]
      const bone = carried.indices[slot]
      if (!(weight > 0) || !mesh.skeleton.bones[bone]) continue
      let influence = influences.get(bone)
      if (!influence) {
        const bind = mesh.skeleton.boneInverses[bone].clone().multiply(mesh.bindMatrix)
        influence = { bone, bind, scale: lengthening(bind), all: new Box3(), core: new Box3() }
        influences.set(bone, influence)
      }
      const e = influence.bind.elements
      const bx = e[0] * x + e[4] * y + e[8] * z + e[12]
      const by = e[1] * x + e[5] * y + e[9] * z + e[13]
      const bz = e[2] * x + e[6] * y + e[10] * z + e[14]
      include(influence.all, bx, by, bz)
      if (weight >= CORE) include(influence.core, bx, by, bz)
    }
  }
  return [...influences.values()]
}

/** Widens a box only where it has to: all her vertices pass here before her first picture, and few lie outside. */
function include({ min, max }: Box3, x: number, y: number, z: number): void {
  if (x < min.x) min.x = x
  if (y < min.y) min.y = y
  if (z < min.z) min.z = z
  if (x > max.x) max.x = x
  if (y > max.y) max.y = y
  if (z > max.z) max.z = z
}

/** An upper bound of how much a matrix lengthens a vector: the root of its squared 3 × 3 elements. */
function lengthening({ elements: e }: Matrix4): number {
  return Math.hypot(e[0], e[1], e[2], e[4], e[5], e[6], e[8], e[9], e[10])
}

/** The largest displacement of a morph target. */
function farthest(geometry: BufferGeometry, morph: number): number {
  const target = geometry.morphAttributes.position?.[morph]
  if (!target) return 0
  if (geometry.morphTargetsRelative && isFlat(target)) return longest(target.array)
  const positions = geometry.getAttribute('position')
  const moved = new Vector3()
  const base = new Vector3()
  let squared = 0
  for (let i = 0; i < target.count; i++) {
    moved.fromBufferAttribute(target, i)
    if (!geometry.morphTargetsRelative) moved.sub(base.fromBufferAttribute(positions, i))
    squared = Math.max(squared, moved.lengthSq())
  }
  return Math.sqrt(squared)
}

const isFlat = (attribute: BufferAttribute | InterleavedBufferAttribute): attribute is BufferAttribute =>
  attribute instanceof BufferAttribute && !attribute.normalized && attribute.itemSize === 3

/** Asked vector by vector, an attribute takes ten times as long. */
function longest(vectors: ArrayLike<number>): number {
  let most = 0
  for (let i = 0; i < vectors.length; i += 3) {
    const squared =
      vectors[i] * vectors[i] + vectors[i + 1] * vectors[i + 1] + vectors[i + 2] * vectors[i + 2]
    if (squared > most) most = squared
  }
  return Math.sqrt(most)
}
