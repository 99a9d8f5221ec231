import {
  Box3,
  BufferAttribute,
  type BufferGeometry,
  InterleavedBufferAttribute,
  Matrix4,
  type Mesh,
  type Object3D,
  SkinnedMesh,
  Vector3,
} from 'three'
import { measured as fromLastVisit } from '../renderer/kept-measures'
import { skinNumbers } from '../renderer/rig/posed-vertices'

/** What one bone moves of a mesh, in that bone's space; for a rigid mesh all of it, in its own. */
export interface Influence {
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
}

/** The weight from which a vertex belongs to a bone's core. */
const CORE = 0.25

const measured = new WeakMap<Mesh, Measured>()
/** Of each morph target that ever showed, its largest displacement (metres). */
const radii = new WeakMap<BufferAttribute | InterleavedBufferAttribute, number>()

/** Ways out of a shape towards its sides, edges and corners. */
export const WAYS_OUT = [-1, 0, 1]
  .flatMap((x) => [-1, 0, 1].flatMap((y) => [-1, 0, 1].map((z) => new Vector3(x, y, z))))
  .filter((way) => way.lengthSq() > 0)

const place = new Matrix4()
const corner = new Vector3()

/** A mesh's boxes, measured again whenever its geometry changed. */
export function boneBoxes(mesh: Mesh): Measured {
  const known = measured.get(mesh)
  const { geometry } = mesh
  const isCurrent =
    known?.geometry === geometry &&
    known.positions === geometry.getAttribute('position') &&
    known.version === versionOf(geometry)
  return isCurrent ? known : note(mesh, isCarried(mesh) ? influencesOf(mesh, reachesOf(mesh)) : [boxOf(mesh)])
}

/**
 * Measures the boxes of what shows of her ahead, or takes them from the visit before: her first picture is framed by them.
 * To be called while she stands as she was loaded.
 */
export function boxShown(model: Object3D): void {
  const meshes: SkinnedMesh[] = []
  model.traverseVisible((node) => {
    if (node instanceof SkinnedMesh && isCarried(node)) meshes.push(node)
  })
  const reaches = fromLastVisit(model, 'boxes', () => meshes.map(reachesOf))
  for (const [i, mesh] of meshes.entries()) note(mesh, influencesOf(mesh, reaches[i]))
}

function note(mesh: Mesh, influences: Influence[]): Measured {
  const { geometry } = mesh
  const positions = geometry.getAttribute('position')
  const fresh = { geometry, positions, version: versionOf(geometry), influences }
  measured.set(mesh, fresh)
  return fresh
}

function versionOf(geometry: BufferGeometry): number {
  const positions = geometry.getAttribute('position')
  return positions instanceof InterleavedBufferAttribute ? positions.data.version : positions.version
}

const isCarried = (mesh: Mesh): mesh is SkinnedMesh =>
  mesh instanceof SkinnedMesh &&
  mesh.geometry.hasAttribute('skinWeight') &&
  mesh.geometry.hasAttribute('skinIndex')

/** The one box of a rigid mesh. */
function boxOf({ geometry }: Mesh): Influence {
  const positions = geometry.getAttribute('position')
  const all = new Box3()
  for (let i = 0; i < positions.count; i++) all.expandByPoint(corner.fromBufferAttribute(positions, i))
  return { bind: new Matrix4(), scale: Math.sqrt(3), all, core: all.clone() }
}

const bindOf = ({ skeleton, bindMatrix }: SkinnedMesh, bone: number): Matrix4 =>
  skeleton.boneInverses[bone].clone().multiply(bindMatrix)

/** For each bone of a mesh the corners of the two boxes of what it moves. */
function reachesOf(mesh: SkinnedMesh): Float64Array<ArrayBuffer> {
  const positions = mesh.geometry.getAttribute('position')
  const { length } = mesh.skeleton.bones
  const carried = skinNumbers(mesh.geometry)
  const binds: (Matrix4 | undefined)[] = Array(length)
  const reaches = new Float64Array(length * REACH.length)
  for (let bone = 0; bone < length; bone++) reaches.set(REACH, bone * REACH.length)
  for (let i = 0; i < positions.count; i++) {
    const x = positions.getX(i)
    const y = positions.getY(i)
    const z = positions.getZ(i)
    for (let slot = 4 * i; slot < 4 * i + 4; slot++) {
      const weight = carried.weights[slot]
      const bone = carried.indices[slot]
      if (!(weight > 0) || bone >= length) continue
      binds[bone] ??= bindOf(mesh, bone)
      const e = binds[bone].elements
      const at = bone * REACH.length
      const bx = e[0] * x + e[4] * y + e[8] * z + e[12]
      const by = e[1] * x + e[5] * y + e[9] * z + e[13]
      const bz = e[2] * x + e[6] * y + e[10] * z + e[14]
      include(reaches, at, bx, by, bz)
      if (weight >= CORE) include(reaches, at + 6, bx, by, bz)
    }
  }
  return reaches
}

function influencesOf(mesh: SkinnedMesh, reaches: Float64Array): Influence[] {
  const box = (at: number) =>
    new Box3(new Vector3().fromArray(reaches, at), new Vector3().fromArray(reaches, at + 3))
  return mesh.skeleton.bones.flatMap((_, bone) => {
    const at = bone * REACH.length
    const all = box(at)
    if (all.isEmpty()) return []
    const bind = bindOf(mesh, bone)
    return { bone, bind, scale: lengthening(bind), all, core: box(at + 6) }
  })
}

/** An influence's two boxes before anything is in them, each its least and its greatest corner. */
const REACH = [1, -1, 1, -1].flatMap((sign) => Array<number>(3).fill(sign * Number.POSITIVE_INFINITY))

/** In plain numbers: all her vertices pass here before her first picture, and boxes left 30 MB behind. */
function include(reaches: Float64Array, at: number, x: number, y: number, z: number): void {
  if (x < reaches[at]) reaches[at] = x
  if (y < reaches[at + 1]) reaches[at + 1] = y
  if (z < reaches[at + 2]) reaches[at + 2] = z
  if (x > reaches[at + 3]) reaches[at + 3] = x
  if (y > reaches[at + 4]) reaches[at + 4] = y
  if (z > reaches[at + 5]) reaches[at + 5] = z
}

/** An upper bound of how much a matrix lengthens a vector: the root of its squared 3 × 3 elements. */
function lengthening({ elements: e }: Matrix4): number {
  return Math.hypot(e[0], e[1], e[2], e[4], e[5], e[6], e[8], e[9], e[10])
}

/** The largest displacement of a morph target. */
function farthest(geometry: BufferGeometry, target: BufferAttribute | InterleavedBufferAttribute): number {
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

/** From where a mesh's bones put its skin, or from a rigid mesh's own space, to the world. */
export function leadOut(mesh: Mesh, out: Matrix4): void {
  out.copy(mesh.matrixWorld)
  if (mesh instanceof SkinnedMesh) out.multiply(mesh.bindMatrixInverse)
}

/** Where an influence's box is now, carried on by `map`. The answer is the same matrix each time. */
export function placeInfluence(mesh: Mesh, { bone }: Influence, map: Matrix4): Matrix4 {
  if (bone === undefined || !(mesh instanceof SkinnedMesh)) return place.copy(map)
  return place.multiplyMatrices(map, mesh.skeleton.bones[bone].matrixWorld)
}

/** A face has dozens of shapes, each with all its vertices: measured at once, they would hold up her first picture. */
export function morphGrowth({ geometry, morphTargetInfluences = [] }: Mesh): number {
  let growth = 0
  for (let i = 0; i < morphTargetInfluences.length; i++) {
    const influence = morphTargetInfluences[i]
    const target = influence ? geometry.morphAttributes.position?.[i] : undefined
    if (!target) continue
    let radius = radii.get(target)
    if (radius === undefined) {
      radius = farthest(geometry, target)
      radii.set(target, radius)
    }
    growth += radius * Math.abs(influence)
  }
  return growth
}

/** Which of these bones takes an influence along: its own, or the next one above it. */
export function carrierOf(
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
 * The outermost vertices of what a bone moves for the most part, in that bone's space. None for clothes that were put
 * away since the influence was measured: their geometry is empty then.
 */
export function tipsOf(mesh: Mesh, influence: Influence): readonly Vector3[] {
  if (influence.tips) return influence.tips
  if (mesh.geometry.getAttribute('position').count === 0) return []
  findTips(mesh)
  const now = boneBoxes(mesh).influences.find(({ bone }) => bone === influence.bone)
  return now?.tips ?? []
}

/** For all bones of a mesh at once: each has to go over all vertices. */
function findTips(mesh: Mesh): void {
  const positions = mesh.geometry.getAttribute('position')
  const { influences } = boneBoxes(mesh)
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

/** The vertices of a bone that a shape moves, where it takes them. */
export function shapedPoints({ geometry }: Mesh, shape: number, { bone = 0 }: Influence): Vector3[] {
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
