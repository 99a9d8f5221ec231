import { type Bone, type BufferAttribute, Matrix4, type Object3D, SkinnedMesh, type Vector3 } from 'three'
import { localName } from '../skeleton/bone-names'
import { nameOf } from '../skeleton/frames'

/**
 * A mesh's skin in the pose it was bound in, whatever she is posed in now. Places are in the space of
 * binding, metres.
 */
export interface BoundSkin {
  /** Without its rig's prefix. */
  readonly name: string
  readonly vertices: number
  /** Corners, three to a triangle; null for a mesh without a list of them. */
  readonly triangles: ArrayLike<number> | null
  placeOf(vertex: number, out: Vector3): Vector3
  /** How much of a vertex the given bones carry, 0 to 1. */
  weightOn(bones: Iterable<Object3D>): (vertex: number) => number
  /** Where a bone was, or null when the mesh doesn't hang on it. */
  boneAt(bone: Object3D): Matrix4 | null
}

/** Meshes that say nothing about how a limb's skin moves. */
const ASIDE = /hair|eye|teeth|tongue|lash|brow|tear/i

/** Every skin and garment that shows now, and whose geometry is there. */
export function boundSkins(model: Object3D): BoundSkin[] {
  const skins: BoundSkin[] = []
  model.traverseVisible((node) => {
    if (!(node instanceof SkinnedMesh)) return
    const name = localName(nameOf(node))
    const { position, skinIndex, skinWeight } = node.geometry.attributes
    if (!ASIDE.test(name) && position && skinIndex && skinWeight) skins.push(bound(node, name))
  })
  return skins
}

function bound({ geometry, skeleton, bindMatrix }: SkinnedMesh, name: string): BoundSkin {
  const { position, skinIndex, skinWeight } = geometry.attributes as Record<string, BufferAttribute>
  return {
    name,
    vertices: position.count,
    triangles: geometry.index?.array ?? null,
    placeOf: (vertex, out) => out.fromBufferAttribute(position, vertex).applyMatrix4(bindMatrix),
    weightOn(bones) {
      const wanted = new Set(bones)
      const counts = skeleton.bones.map((bone) => wanted.has(bone))
      return (vertex) => {
        let sum = 0
        for (let slot = 0; slot < 4; slot++) {
          if (counts[skinIndex.getComponent(vertex, slot)]) sum += skinWeight.getComponent(vertex, slot)
        }
        return sum
      }
    },
    boneAt(bone) {
      const index = skeleton.bones.indexOf(bone as Bone)
      return index < 0 ? null : new Matrix4().copy(skeleton.boneInverses[index]).invert()
    },
  }
}
