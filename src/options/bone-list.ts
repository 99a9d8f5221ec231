import type { Bone, Object3D } from 'three'
import type { Avatar3D } from '../renderer/avatar3d'
import { type BoneRecord, type Frame, type Frames, nameOf, parts, putInto } from '../skeleton/frames'

/** Authored name to every node that bears it, in the model's order. */
export function collectNodes(model: Object3D): Map<string, Object3D[]> {
  const nodes = new Map<string, Object3D[]>()
  model.traverse((node) => {
    const name = nameOf(node)
    const namesakes = nodes.get(name)
    if (namesakes) namesakes.push(node)
    else nodes.set(name, [node])
  })
  return nodes
}

/** The model's bones whose names are keys of `rest`, parents first, as they stand now. */
export function listBones(
  model: Object3D,
  rest: Readonly<Record<string, unknown>> | null | undefined,
): BoneRecord[] {
  model.updateWorldMatrix(true, true)
  const toModel = model.matrixWorld.clone().invert()
  const bones: BoneRecord[] = []
  model.traverse((node) => {
    const name = nameOf(node)
    if (!isBone(node) || !rest || !Object.hasOwn(rest, name)) return
    bones.push({ node, name, world: toModel.clone().multiply(node.matrixWorld), rest: parts(node.matrix) })
  })
  return bones
}

/** The frames that the bones are in now. */
export function readBones(avatar: Avatar3D, bones: readonly BoneRecord[]): Frame[] {
  avatar.model?.updateWorldMatrix(true, true)
  return bones.map(({ node }) => parts(node.matrix))
}

/** Puts frames on the bones and brings every world matrix up to them. */
export function writeBones(avatar: Avatar3D, bones: readonly BoneRecord[], frames: Frames): void {
  avatar.headAttachments?.restore()
  bones.forEach(({ node }, i) => {
    putInto(node, frames[i])
    const base = avatar.baseQuaternions.get(node)
    // Head, neck, chest and eyes are turned further each frame, so their matrices must follow their parts.
    // Every other bone keeps its exact matrix, with the stretch and shear that parts can't hold.
    node.matrixAutoUpdate = base !== undefined
    base?.copy(node.quaternion)
  })
  avatar.root.updateMatrixWorld(true)
  avatar.hipCorrective?.update()
}

function isBone(node: Object3D): node is Bone {
  return (node as Partial<Bone>).isBone === true
}
