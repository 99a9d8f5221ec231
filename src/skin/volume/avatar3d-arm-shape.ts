import { type BufferAttribute, type Matrix4, SkinnedMesh, Vector3, Vector4 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { DrawLayer } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { deformMesh } from '../deform-mesh'
import type { MaterialHook } from '../material-hooks'
import type { SkinningQuery } from '../skinning-batch'
import { armShaftPoint, findShafts, holdByShafts, type Shaft } from './arm-shafts'
import { armShapeHook } from './arm-shape-shader'

/** The vertex attribute that tells the shader which shaft holds a vertex, and where. */
const HOLD = 'avatarArmShape'

const hold = new Vector4()
const point = new Vector3()

/**
 * Keeps upper arms and forearms as thick as they were modelled, skin and sleeve alike, where the bones along
 * them disagree about twist and length. Shoulder, elbow and wrist keep their own blend.
 */
export class AvatarArmShape implements DrawLayer {
  private readonly meshes = new Map<SkinnedMesh, Matrix4>()
  private readonly shafts: readonly Shaft[]
  private readonly starts: Vector3[]
  private readonly ends: Vector3[]
  private readonly hook: MaterialHook

  /** @param names Source names of the meshes that it is for. */
  constructor(avatar: Pick<Avatar3D, 'model' | 'bones' | 'boneGroups'>, names: readonly string[]) {
    avatar.model?.updateWorldMatrix(true, true)
    this.shafts = findShafts(avatar)
    this.starts = this.shafts.map(({ restStart }) => restStart.clone())
    this.ends = this.shafts.map(({ restEnd }) => restEnd.clone())
    this.hook = armShapeHook(this.starts, this.ends)
    if (!this.shafts.length) return
    avatar.model?.traverse((node) => {
      if (!(node instanceof SkinnedMesh) || !names.includes(nameOf(node))) return
      this.meshes.set(node, node.matrixWorld.clone())
      node.applyBoneTransform = this.twin(node.applyBoneTransform)
    })
    this.beforeRender()
  }

  beforeRender(): void {
    this.readJoints()
    for (const mesh of this.meshes.keys()) {
      this.prepareGeometry(mesh)
      deformMesh(mesh, 'arm-shape', this.hook)
    }
  }

  dispose(): void {
    for (const mesh of this.meshes.keys()) mesh.customDepthMaterial?.dispose()
  }

  private readJoints(): void {
    for (let i = 0; i < this.shafts.length; i++) {
      this.starts[i].setFromMatrixPosition(this.shafts[i].from.matrixWorld)
      this.ends[i].setFromMatrixPosition(this.shafts[i].to.matrixWorld)
    }
  }

  private prepareGeometry(mesh: SkinnedMesh): BufferAttribute {
    const { geometry } = mesh
    const known = geometry.attributes[HOLD]
    if (known) return known as BufferAttribute
    const holds = holdByShafts(mesh, this.shafts, this.meshes.get(mesh)!)
    geometry.setAttribute(HOLD, holds)
    return holds
  }

  /** The mesh's skinning query with the shader's pull after it. It moves vertices always, so it vouches for none. */
  private twin(wraps: SkinnedMesh['applyBoneTransform']): SkinnedMesh['applyBoneTransform'] {
    const { shafts } = this
    const prepare = (mesh: SkinnedMesh) => this.prepareGeometry(mesh)
    const readJoints = () => this.readJoints()
    const { starts, ends } = this
    const query: SkinningQuery = function (index, target) {
      ;(wraps as SkinningQuery).call(this, index, target)
      hold.fromBufferAttribute(prepare(this), index)
      // A direction, such as a normal, has no place to be pulled to.
      if (!shafts.length || hold.x === 0 || ('w' in target && target.w === 0)) return target
      readJoints()
      point.set(target.x, target.y, target.z).applyMatrix4(this.matrixWorld)
      armShaftPoint(point, hold, starts, ends).applyMatrix4(this.bindMatrixInverse)
      target.x = point.x
      target.y = point.y
      target.z = point.z
      return target
    }
    return query as SkinnedMesh['applyBoneTransform']
  }
}
