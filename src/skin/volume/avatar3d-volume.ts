import { BufferAttribute, type Object3D, SkinnedMesh } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { VolumeSkinOptions } from '../../renderer/layer-makers'
import type { AvatarVolumeSkin as VolumeSkin } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'
import { deformMesh } from '../deform-mesh'
import { armSets, armShares, readArmBlend } from './arm-shares'
import { addPalette } from './bone-palette'
import { VOLUME_SKIN } from './volume-shader'
import { volumeTwin } from './volume-twin'

/** The vertex attribute that tells the shader a vertex's share. */
const SHARE = 'avatarVolumeWeight'

/**
 * Keeps the thickness of what twists and bends: a forearm turned over, an arm raised. Plain skinning
 * averages its bones' matrices, and the average of two rotations is thinner than either.
 */
export class AvatarVolumeSkin implements VolumeSkin {
  private readonly meshes = new Set<SkinnedMesh>()
  private readonly armedBy = new WeakMap<object, boolean>()
  private readonly armOnly: boolean
  private readonly armBlend: ReturnType<typeof readArmBlend>
  private readonly limbs: readonly ReadonlySet<Object3D>[]

  /** @param names Source names of the meshes that it is for. */
  constructor(
    { model, boneGroups }: Pick<Avatar3D, 'model' | 'boneGroups'>,
    names: readonly string[],
    { armOnly = false, armBlend, segmentBlend = false, bones = [] }: VolumeSkinOptions = {},
  ) {
    this.armOnly = armOnly
    this.armBlend = readArmBlend(armBlend)
    const named = new Set<Object3D>()
    model?.traverse((node) => {
      if (bones.includes(nameOf(node))) named.add(node)
    })
    this.limbs = [...armSets(boneGroups, segmentBlend), named]
    model?.traverse((node) => {
      if (node instanceof SkinnedMesh && names.includes(nameOf(node))) this.bind(node)
    })
  }

  /** Takes on one more mesh. */
  bind(mesh: SkinnedMesh): void {
    if (this.meshes.has(mesh)) return
    this.meshes.add(mesh)
    mesh.applyBoneTransform = volumeTwin(mesh.applyBoneTransform, {
      shares: (of) => this.prepareGeometry(of),
      linearFor: (of) => !this.armed(of),
    })
    this.prepare(mesh)
  }

  /** Takes in what has come since the last frame: geometry, materials, a skeleton. */
  beforeRender(): void {
    for (const mesh of this.meshes) this.prepare(mesh)
  }

  dispose(): void {
    for (const mesh of this.meshes) mesh.customDepthMaterial?.dispose()
  }

  private prepare(mesh: SkinnedMesh): void {
    this.prepareGeometry(mesh)
    addPalette(mesh.skeleton)
    deformMesh(mesh, 'volume-skin', VOLUME_SKIN)
  }

  /** The shares of a mesh's vertices, worked out when its geometry is new. */
  private prepareGeometry(mesh: SkinnedMesh): BufferAttribute {
    const { geometry } = mesh
    const known = geometry.attributes[SHARE]
    if (known) return known as BufferAttribute
    const shares = this.armOnly
      ? armShares(mesh, this.limbs, this.armBlend)
      : all(geometry.attributes.position.count)
    geometry.setAttribute(SHARE, shares)
    return shares
  }

  private armed(mesh: SkinnedMesh): boolean {
    const shares = this.prepareGeometry(mesh)
    const known = this.armedBy.get(shares)
    if (known !== undefined) return known
    const isArmed = shares.array.some((share) => share > 0)
    this.armedBy.set(shares, isArmed)
    return isArmed
  }
}

const all = (count: number): BufferAttribute => new BufferAttribute(new Float32Array(count).fill(1), 1)
