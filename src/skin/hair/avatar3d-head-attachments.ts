import { Matrix4, type Object3D, SkinnedMesh } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { AvatarHeadAttachments as HeadAttachments } from '../../renderer/slots'
import { nameOf } from '../../skeleton/frames'

/** Weights up to this are left over from an export and move nothing. */
const NO_WEIGHT = 1e-5

interface Root {
  readonly node: Object3D
  readonly local: Matrix4
  readonly world: Matrix4
  auto: boolean
}

const turn = new Matrix4()

/**
 * Carries hair along with what the renderer turns the head by, on top of the hair's own movement in the clip.
 * The clip has already laid the hair round the head that it knows.
 */
export class AvatarHeadAttachments implements HeadAttachments {
  private readonly held: Root[]
  private readonly headBefore = new Matrix4()
  private applied = false

  constructor(private readonly avatar: Pick<Avatar3D, 'model' | 'bones' | 'root'>) {
    const { model, bones } = avatar
    this.held = [...looseRoots(model!, bones.head!)].map((node) => ({
      node,
      local: new Matrix4(),
      world: new Matrix4(),
      auto: node.matrixAutoUpdate,
    }))
  }

  get roots(): readonly Object3D[] {
    return this.held.map(({ node }) => node)
  }

  capture(): void {
    if (!this.held.length) return
    this.headBefore.copy(this.avatar.bones.head!.matrixWorld)
    for (const root of this.held) {
      root.local.copy(root.node.matrix)
      root.world.copy(root.node.matrixWorld)
      root.auto = root.node.matrixAutoUpdate
    }
  }

  apply(): void {
    if (!this.held.length) return
    turn.copy(this.headBefore).invert().premultiply(this.avatar.bones.head!.matrixWorld)
    for (const { node, world } of this.held) {
      node.matrix.copy(node.parent!.matrixWorld).invert().multiply(turn).multiply(world)
      node.matrixAutoUpdate = false
      node.matrixWorldNeedsUpdate = true
    }
    this.applied = true
    this.avatar.root.updateMatrixWorld(true)
  }

  restore(): void {
    if (!this.applied) return
    for (const { node, local, auto } of this.held) {
      node.matrix.copy(local)
      node.matrixAutoUpdate = auto
      node.matrixWorldNeedsUpdate = true
    }
    this.applied = false
  }

  dispose(): void {
    this.restore()
    this.held.length = 0
  }
}

/** The layer for a character who needs it. For any other, bringing it up to date each frame would be for nothing. */
export function headAttachments(avatar: Avatar3D): AvatarHeadAttachments | null {
  if (!avatar.traits.looseHair || !avatar.bones.head) return null
  const layer = new AvatarHeadAttachments(avatar)
  return layer.roots.length > 0 ? layer : null
}

/** The topmost bones of the hair's chains, less those that follow the head by themselves. */
function looseRoots(model: Object3D, head: Object3D): Set<Object3D> {
  const roots = new Set<Object3D>()
  model.traverse((node) => {
    if (!(node instanceof SkinnedMesh) || !/hair/i.test(nameOf(node))) return
    for (const bone of movingBones(node)) {
      if (isOfChain(bone) && !isUnder(bone, head)) roots.add(topOf(bone))
    }
  })
  return roots
}

function movingBones({ geometry, skeleton }: SkinnedMesh): Set<Object3D> {
  const { skinIndex, skinWeight } = geometry.attributes
  const bones = new Set<Object3D>()
  if (!skinIndex || !skinWeight) return bones
  for (let at = 0; at < skinIndex.count * 4; at++) {
    if (skinWeight.getComponent(at >> 2, at & 3) <= NO_WEIGHT) continue
    bones.add(skeleton.bones[skinIndex.getComponent(at >> 2, at & 3)])
  }
  return bones
}

const isOfChain = (node: Object3D): boolean => /^spline_/i.test(nameOf(node))

function isUnder(node: Object3D, head: Object3D): boolean {
  for (let above: Object3D | null = node; above; above = above.parent) if (above === head) return true
  return false
}

function topOf(bone: Object3D): Object3D {
  let top = bone
  while (top.parent && isOfChain(top.parent)) top = top.parent
  return top
}
