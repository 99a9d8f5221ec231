/*
 * Shifts the skin of hips and thighs by sampled offsets, more strongly the closer the thighs are
 * to a reference pose. Registering a surface finds the bones and fixes the reference; before that
 * nothing is touched. Each render then works out one strength and one root motion, measures
 * geometry it hasn't seen, and hands both values to the shader. Vertex queries on the CPU go
 * through a wrapper that reads the same two values and the same offsets, so that picking or
 * measuring agrees with what is drawn.
 */
import {
  BufferAttribute,
  type BufferGeometry,
  type IUniform,
  MathUtils,
  Matrix4,
  type Object3D,
  Quaternion,
  SkinnedMesh,
  Vector3,
  Vector4,
} from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { AvatarHipCorrective as HipCorrective } from '../../renderer/slots'
import { smoothstep } from '../../skeleton/easing'
import { nameOf } from '../../skeleton/frames'
import { deformMesh } from '../deform-mesh'
import type { SkinningQuery, SkinningTwin } from '../skinning-batch'
import { hipHook } from './hip-shader'
import { type HipChange, HipSamples, readHipSurface } from './hip-surface'

/** How far the thighs may be from the reference pose: up to the first all of it shows, from the second nothing. */
const NEAR = 15 * MathUtils.DEG2RAD
const FAR = 50 * MathUtils.DEG2RAD
/** The resting skin that it is for: heights in metres, and the least weight on hips and thighs. */
const BAND = Object.freeze({ from: 0.76, to: 1.27, weight: 0.1 })

/**
 * The reference and the bones it is compared with. Thighs and their reference rotations are paired
 * by index, left before right, and those rotations are relative to the root.
 */
interface Hips {
  readonly root: Object3D
  readonly thighs: readonly Object3D[]
  readonly referenceInverse: Matrix4
  readonly referenceThighs: readonly Quaternion[]
  readonly samples: HipSamples
}

/** The vertices of one geometry that it moves. */
interface HipField {
  /**
   * Kept to notice when the mesh has been given another geometry.
   */
  readonly geometry: BufferGeometry
  readonly offset: BufferAttribute | null
  readonly count: number
}

/**
 * Scratch objects shared by all instances: a value in them holds only until the next call that
 * uses them.
 */
const toRoot = new Quaternion()
const thigh = new Quaternion()
const moved = new Vector4()
const point = new Vector3()
const change: HipChange = { offset: new Vector3(), rotation: new Quaternion() }

/**
 * Keeps her hips full where the thighs fold far against them: a motion clip brings how a real body lies there,
 * and skin and clothes follow it as she comes near that pose. Without such a clip it does nothing.
 */
export class AvatarHipCorrective implements HipCorrective {
  private readonly meshes: SkinnedMesh[] = []
  private readonly fields = new WeakMap<SkinnedMesh, HipField>()
  /**
   * Meshes whose query is already wrapped. Wrapping one twice would add the offset twice.
   */
  private readonly bound = new Set<SkinnedMesh>()
  /**
   * The shader hook and the wrapped queries hold on to these two objects, so their values are
   * changed in place. They must also be set up before the hook below, which takes them.
   */
  private readonly gain: IUniform<number> = { value: 0 }
  private readonly frame: IUniform<Matrix4> = { value: new Matrix4() }
  private readonly hook = hipHook(this.gain, this.frame)
  private hips: Hips | null = null

  constructor(private readonly avatar: Pick<Avatar3D, 'model' | 'options'>) {
    avatar.model?.traverse((node) => {
      if (node instanceof SkinnedMesh) this.meshes.push(node)
    })
  }

  /** The first valid surface is hers for good. */
  register(surface: unknown): void {
    if (!surface || this.hips) return
    const { root, hips, samples } = readHipSurface(surface)
    const find = (name: string) => this.avatar.options?.bones.find((bone) => bone.name === name)?.node
    const [hip, left, right] = ['root.x', 'c_thigh_twist.l', 'c_thigh_twist.r'].map(find)
    // Thrown before anything is stored, so that a later surface can still be taken.
    if (!hip || !left || !right) throw new Error('Hip corrective does not match the rig')
    this.hips = {
      root: hip,
      thighs: [left, right],
      referenceInverse: new Matrix4().fromArray(root).invert(),
      referenceThighs: hips.map((rotation) => new Quaternion().fromArray(rotation).normalize()),
      samples: new HipSamples(samples),
    }
    this.update()
  }

  update(): void {
    if (!this.hips) return
    const { root, thighs, referenceInverse, referenceThighs } = this.hips
    // This also refreshes the root's world matrix, which the last line of this method reads.
    root.getWorldQuaternion(toRoot).invert()
    let farthest = 0
    for (let i = 0; i < thighs.length; i++) {
      // Taken relative to the root, so the way she faces or leans as a whole makes no difference.
      thighs[i].getWorldQuaternion(thigh).premultiply(toRoot)
      // The worse thigh decides: with one in the reference pose and the other 50 degrees off,
      // nothing shows.
      farthest = Math.max(farthest, thigh.angleTo(referenceThighs[i]))
    }
    // At 32.5 degrees, for example, (32.5 - 15) / 35 is 0.5, and half of the offset shows.
    this.gain.value = 1 - smoothstep((farthest - NEAR) / (FAR - NEAR))
    // Undoes the root's reference pose and applies the present one, which carries an offset along
    // as she turns. From an unturned reference, a quarter turn about y takes (0.02, 0, 0) to (0,
    // 0, -0.02).
    this.frame.value.multiplyMatrices(root.matrixWorld, referenceInverse)
  }

  beforeRender(): void {
    if (!this.hips) return
    this.update()
    for (const mesh of this.meshes) {
      // Measuring comes first: a mesh without a vertex to move keeps its own query and materials.
      if (!this.prepareGeometry(mesh).count) continue
      if (!this.bound.has(mesh)) {
        this.bound.add(mesh)
        mesh.applyBoneTransform = this.twin(mesh.applyBoneTransform)
      }
      deformMesh(mesh, 'hip-corrective', this.hook)
    }
  }

  dispose(): void {
    for (const mesh of this.bound) mesh.customDepthMaterial?.dispose()
    this.meshes.length = 0
    this.hips = null
  }

  private prepareGeometry(mesh: SkinnedMesh): HipField {
    const known = this.fields.get(mesh)
    // A swapped geometry fails this test and is measured anew, whether a render or a vertex query
    // comes first.
    if (known?.geometry === mesh.geometry) return known
    const field = this.hips
      ? measure(mesh, this.hips.samples)
      : { geometry: mesh.geometry, offset: null, count: 0 }
    this.fields.set(mesh, field)
    return field
  }

  private twin(wraps: SkinnedMesh['applyBoneTransform']): SkinnedMesh['applyBoneTransform'] {
    const plain = wraps as SkinningQuery
    const { gain, frame } = this
    const fieldOf = (mesh: SkinnedMesh) => this.prepareGeometry(mesh)
    const query: SkinningQuery = function (index, target) {
      plain.call(this, index, target)
      const { offset } = gain.value > 0 ? fieldOf(this) : { offset: null }
      // A direction, such as a normal, isn't shifted.
      if (!offset || ('w' in target && target.w === 0)) return target
      // The fourth component is 0, so the matrices turn the offset but don't add their
      // translation. The second one brings it from world space into that of the mesh, where the
      // target is.
      moved.set(offset.getX(index), offset.getY(index), offset.getZ(index), 0)
      moved.applyMatrix4(frame.value).applyMatrix4(this.bindMatrixInverse)
      target.x += gain.value * moved.x
      target.y += gain.value * moved.y
      target.z += gain.value * moved.z
      return target
    }
    // Tells callers when the result equals that of the wrapped query: at no strength, or with no
    // vertex to move.
    const linearFor = (mesh: SkinnedMesh) => gain.value === 0 || fieldOf(mesh).count === 0
    return Object.assign(query, { wraps: plain, linearFor } satisfies Partial<SkinningTwin>) as typeof wraps
  }
}

/** Works out a mesh's offsets and puts them on its geometry, zeros too: others may share its material. */
function measure({ geometry, skeleton, bindMatrix }: SkinnedMesh, samples: HipSamples): HipField {
  const { position, skinIndex, skinWeight } = geometry.attributes
  if (!position || !skinIndex || !skinWeight) return { geometry, offset: null, count: 0 }
  // Indexed like the skeleton's bones, because that is what the skin indices point into.
  const carries = skeleton.bones.map((bone) => /^(root\.x$|c_thigh)/.test(nameOf(bone)))
  const offset = new BufferAttribute(new Float32Array(position.count * 3), 3)
  const rotation = new BufferAttribute(new Float32Array(position.count * 4), 4)
  let count = 0
  for (let vertex = 0; vertex < position.count; vertex++) {
    // Vertices that are skipped below keep this identity rotation; all zeros would be no rotation
    // at all.
    rotation.setW(vertex, 1)
    let weight = 0
    for (let slot = 0; slot < 4; slot++) {
      // The slots count together: 0.06 on the root and 0.05 on a thigh make 0.11 and pass the
      // limit of 0.1.
      if (carries[skinIndex.getComponent(vertex, slot)]) weight += skinWeight.getComponent(vertex, slot)
    }
    // Heights and samples are compared in the space of the bind pose, not in the geometry's own.
    point.fromBufferAttribute(position, vertex).applyMatrix4(bindMatrix)
    if (weight < BAND.weight || point.y < BAND.from || point.y > BAND.to) continue
    if (!samples.at(point, change)) continue
    // Copied out at once, since the next vertex overwrites the shared result.
    offset.setXYZ(vertex, ...change.offset.toArray())
    rotation.setXYZW(vertex, ...change.rotation.toArray())
    count++
  }
  geometry.setAttribute('avatarHipOffset', offset)
  geometry.setAttribute('avatarHipRotation', rotation)
  return { geometry, offset, count }
}
