import {
  BufferAttribute,
  type BufferGeometry,
  type InterleavedBufferAttribute,
  Matrix4,
  type Mesh,
  SkinnedMesh,
  Vector3,
} from 'three'
import { bendingTwins, type VertexTest, withSkinningBatch } from './skinning-batch'
import { keepVolume } from './volume/keep-volume'

/** What a caller keeps between its sweeps of one mesh; empty before the first. */
export interface SweepCache {
  skinIndex?: SkinAttribute
  skinWeight?: SkinAttribute
  indexVersion?: number
  weightVersion?: number
  /** Four a vertex each. */
  indices?: Uint16Array
  weights?: Float32Array
  /** Sixteen a bone, column by column. */
  bones?: Float64Array
}

/** Moves a vertex on, given where its skin has it in the mesh's space. */
export type PlaceShift = (index: number, place: Vector3) => Vector3

/** What stands in place of a mesh's own query where a layer moves vertices after their skin, and only there. */
export interface PlaceTwin {
  (index: number, target: Vector3): Vector3
  readonly shift?: PlaceShift
}

/** Has every query of a mesh's vertices go through a shift. A sweep goes as fast as before if this is the only one. */
export function shiftPlaces(mesh: Mesh, shift: PlaceShift): void {
  const skinned = mesh.getVertexPosition
  const query = (index: number, target: Vector3) => shift(index, skinned.call(mesh, index, target))
  mesh.getVertexPosition = Object.hasOwn(mesh, 'getVertexPosition') ? query : Object.assign(query, { shift })
}

type SkinAttribute = BufferAttribute | InterleavedBufferAttribute

const product = new Matrix4()
const point = new Vector3()
const UNMOVED = Object.freeze(new Matrix4())

/**
 * Writes where every vertex of a mesh is, after `matrix`, into `out`: three floats each. Far quicker than
 * asking vertex by vertex, and never a guess: where a layer or a layout keeps it from the exact result,
 * it answers false and leaves `out` alone.
 * @param wanted The vertices that count. Others may stay where plain skinning puts them.
 */
export function sweepVertices(
  mesh: Mesh,
  matrix: Matrix4,
  out: Float32Array,
  cache: SweepCache = {},
  wanted: VertexTest = () => true,
): boolean {
  const { geometry } = mesh
  const position = flatPositions(geometry.attributes.position)
  if (!position || out.length < position.length) return false
  const { shift }: PlaceTwin = mesh.getVertexPosition
  if (Object.hasOwn(mesh, 'getVertexPosition') && !shift) return false
  if (Object.hasOwn(mesh, 'getVertexAttribute')) return false
  const skinned = mesh instanceof SkinnedMesh ? mesh : null
  const { skinIndex, skinWeight } = geometry.attributes
  const twins = skinned ? skinIndex && skinWeight && bendingTwins(skinned) : []
  if (!twins) return false
  const morphs = activeMorphs(mesh, position.length)
  if (!morphs) return false

  morph(position, morphs, geometry.morphTargetsRelative, out)
  let bent = twins
  if (skinned) {
    const [twin] = twins
    // Nearly always it is only the volume of her limbs, and asking for those vertices would take most of the time.
    const shares = twins.length === 1 && skinned.bindMatrix.equals(UNMOVED) && twin.shares?.(skinned)
    const atRest = shares && out.slice(0, position.length)
    readSkin(geometry, cache)
    readBones(skinned, cache)
    skin(position.length / 3, cache as Required<SweepCache>, out)
    if (atRest) {
      keepVolume(atRest, shares, cache as Required<SweepCache>, out)
      bent = []
    }
  }
  const toMesh = skinned?.bindMatrixInverse ?? UNMOVED
  if (shift) {
    transform(toMesh.elements, position.length, out)
    for (let vertex = 0; 3 * vertex < position.length; vertex++)
      if (wanted(vertex)) shift(vertex, point.fromArray(out, 3 * vertex)).toArray(out, 3 * vertex)
    transform(matrix.elements, position.length, out)
  } else transform(product.multiplyMatrices(matrix, toMesh).elements, position.length, out)
  if (skinned && bent.length) {
    const tests = bent.map((twin) => twin.bends!(skinned))
    askFor(mesh, (vertex) => tests.some((isBent) => isBent(vertex)) && wanted(vertex), matrix, out)
  }
  return true
}

function askFor(mesh: Mesh, which: VertexTest, matrix: Matrix4, out: Float32Array): void {
  const { count } = mesh.geometry.attributes.position
  withSkinningBatch(mesh, () => {
    for (let vertex = 0; vertex < count; vertex++) {
      if (which(vertex))
        mesh
          .getVertexPosition(vertex, point)
          .applyMatrix4(matrix)
          .toArray(out, vertex * 3)
    }
  })
}

function flatPositions(attribute: SkinAttribute | undefined): Float32Array | null {
  if (!(attribute instanceof BufferAttribute) || attribute.normalized || attribute.itemSize !== 3) return null
  return attribute.array instanceof Float32Array ? attribute.array : null
}

interface Morph {
  readonly offsets: Float32Array
  readonly influence: number
}

/** Null when one that shows can't be read flat. */
function activeMorphs({ geometry, morphTargetInfluences = [] }: Mesh, length: number): Morph[] | null {
  const morphs: Morph[] = []
  for (const [i, target] of (geometry.morphAttributes.position ?? []).entries()) {
    const influence = morphTargetInfluences[i]
    if (!influence) continue
    const offsets = flatPositions(target)
    if (!offsets || offsets.length < length) return null
    morphs.push({ offsets, influence })
  }
  return morphs
}

function morph(position: Float32Array, morphs: readonly Morph[], relative: boolean, out: Float32Array): void {
  out.set(position)
  for (const { offsets, influence } of morphs) {
    for (let i = 0; i < position.length; i++)
      out[i] += influence * (relative ? offsets[i] : offsets[i] - position[i])
  }
}

/** Brings the bones and weights of a geometry's vertices up to date, as plain numbers. */
export function readSkin({ attributes }: BufferGeometry, cache: SweepCache): void {
  const { skinIndex, skinWeight } = attributes
  const [indexVersion, weightVersion] = [versionOf(skinIndex), versionOf(skinWeight)]
  const isKnown =
    cache.skinIndex === skinIndex &&
    cache.skinWeight === skinWeight &&
    cache.indexVersion === indexVersion &&
    cache.weightVersion === weightVersion
  if (isKnown) return
  const indices = read(skinIndex, new Uint16Array(skinIndex.count * 4))
  const weights = read(skinWeight, new Float32Array(skinIndex.count * 4))
  Object.assign(cache, { skinIndex, skinWeight, indexVersion, weightVersion, indices, weights })
}

/** Asked number by number, an attribute takes five times as long. */
function read<T extends Uint16Array | Float32Array>(attribute: SkinAttribute, out: T): T {
  const { array } = attribute
  const isFlat = attribute instanceof BufferAttribute && attribute.itemSize === 4
  if (isFlat && !attribute.normalized) out.set(array.subarray(0, out.length))
  else if (isFlat && array instanceof Uint16Array)
    for (let i = 0; i < out.length; i++) out[i] = array[i] / 65535
  else for (let i = 0; i < out.length; i++) out[i] = attribute.getComponent(i >> 2, i & 3)
  return out
}

const versionOf = (attribute: SkinAttribute): number =>
  attribute instanceof BufferAttribute ? attribute.version : attribute.data.version

function readBones({ skeleton, bindMatrix }: SkinnedMesh, cache: SweepCache): void {
  const { bones, boneInverses } = skeleton
  if (!cache.bones || cache.bones.length < bones.length * 16)
    cache.bones = new Float64Array(bones.length * 16)
  for (const [i, bone] of bones.entries()) {
    product
      .multiplyMatrices(bone.matrixWorld, boneInverses[i])
      .multiply(bindMatrix)
      .toArray(cache.bones, i * 16)
  }
}

/** In plain numbers: a row of them would be an object for every vertex until the browser has compiled this for speed. */
function skin(count: number, { indices, weights, bones: e }: Required<SweepCache>, out: Float32Array): void {
  for (let vertex = 0; vertex < count; vertex++) {
    const at = vertex * 3
    const px = out[at]
    const py = out[at + 1]
    const pz = out[at + 2]
    let x = 0
    let y = 0
    let z = 0
    for (let slot = vertex * 4; slot < vertex * 4 + 4; slot++) {
      const weight = weights[slot]
      if (weight === 0) continue
      const b = indices[slot] * 16
      x += weight * (e[b] * px + e[b + 4] * py + e[b + 8] * pz + e[b + 12])
      y += weight * (e[b + 1] * px + e[b + 5] * py + e[b + 9] * pz + e[b + 13])
      z += weight * (e[b + 2] * px + e[b + 6] * py + e[b + 10] * pz + e[b + 14])
    }
    out[at] = x
    out[at + 1] = y
    out[at + 2] = z
  }
}

function transform(e: readonly number[], length: number, out: Float32Array): void {
  for (let at = 0; at < length; at += 3) {
    const x = out[at]
    const y = out[at + 1]
    const z = out[at + 2]
    out[at] = e[0] * x + e[4] * y + e[8] * z + e[12]
    out[at + 1] = e[1] * x + e[5] * y + e[9] * z + e[13]
    out[at + 2] = e[2] * x + e[6] * y + e[10] * z + e[14]
  }
}
