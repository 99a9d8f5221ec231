import { Matrix4, type Object3D, type SkinnedMesh, Vector3 } from 'three'
import type { BoneRecord } from '../../options/frames'
import { moveByBones } from './posed-vertices'

const point = new Vector3()

/** Where bones are at rest in the model's space, whatever pose they are in now. */
export class BoneRest {
  private readonly known: Map<Object3D, Matrix4>

  constructor(model: Object3D, bones: readonly BoneRecord[]) {
    this.known = new Map(bones.map(({ node, world }) => [node, world]))
    this.known.set(model, new Matrix4())
  }

  /** Bones without a rest of their own, such as the eyes, lie at their parent's as they do now. */
  of(node: Object3D): Matrix4 {
    const known = this.known.get(node)
    if (known) return known
    const rest = node.parent ? this.of(node.parent).clone().multiply(node.matrix) : node.matrix.clone()
    this.known.set(node, rest)
    return rest
  }
}

/**
 * Visits every `stride`th vertex of a mesh where it is on the resting body, in the model's space (metres).
 * The vector is the same one each time. Stored positions won't do: a compressed file has them in units of its own.
 */
export function forEachRestVertex(
  mesh: SkinnedMesh,
  rest: BoneRest,
  stride: number,
  visit: (at: Vector3, index: number) => void,
): void {
  const { geometry, skeleton, bindMatrix } = mesh
  const bones = skeleton.bones.map(
    (bone, i) => rest.of(bone).clone().multiply(skeleton.boneInverses[i]).multiply(bindMatrix).elements,
  )
  const positions = geometry.getAttribute('position')
  for (let i = 0; i < positions.count; i += stride)
    visit(moveByBones(point.fromBufferAttribute(positions, i), mesh, i, bones), i)
}
