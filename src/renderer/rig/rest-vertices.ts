import { Matrix4, type Object3D, type SkinnedMesh, Vector3 } from 'three'
import type { BoneRecord } from '../../skeleton/frames'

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

/** Vertices between two rests of whoever visits them. */
const BATCH = 500

/**
 * Visits every `stride`th vertex of a mesh where it is on the resting body, in the model's space (metres), and
 * pauses now and then. The vector is the same one each time. Stored positions won't do: a compressed file has them
 * in units of its own.
 */
export function* eachRestVertex(
  mesh: SkinnedMesh,
  rest: BoneRest,
  stride: number,
  visit: (at: Vector3, index: number) => void,
): Generator<void, void> {
  const { geometry, skeleton, bindMatrix } = mesh
  const bones = skeleton.bones.map(
    (bone, i) => rest.of(bone).clone().multiply(skeleton.boneInverses[i]).multiply(bindMatrix).elements,
  )
  const positions = geometry.getAttribute('position')
  let visited = 0
  for (let i = 0; i < positions.count; i += stride) {
    visit(moveByBones(point.fromBufferAttribute(positions, i), mesh, i, bones), i)
    if (++visited % BATCH === 0) yield
  }
}

/** Moves a vertex as the skin does, given the matrix elements that each bone of the skeleton moves its skin by. */
function moveByBones(
  at: Vector3,
  { geometry }: SkinnedMesh,
  index: number,
  bones: readonly (readonly number[])[],
): Vector3 {
  const { skinIndex, skinWeight } = geometry.attributes
  const { x, y, z } = at
  at.set(0, 0, 0)
  for (let slot = 0; slot < 4; slot++) {
    const weight = skinWeight.getComponent(index, slot)
    if (weight === 0) continue
    const e = bones[skinIndex.getComponent(index, slot)]
    at.x += weight * (e[0] * x + e[4] * y + e[8] * z + e[12])
    at.y += weight * (e[1] * x + e[5] * y + e[9] * z + e[13])
    at.z += weight * (e[2] * x + e[6] * y + e[10] * z + e[14])
  }
  return at
}
