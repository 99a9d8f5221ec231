import { Matrix4, type Mesh, SkinnedMesh, type Vector3, Vector4 } from 'three'
import { makeMotion, type RigidMotion, readMotion } from './volume/dual-quaternions'

/** Moves a vertex, given in the mesh's space, by the bones of the mesh it is called on. */
export type SkinningQuery = (this: SkinnedMesh, index: number, target: Vector3 | Vector4) => Vector3 | Vector4

/**
 * What stands in place of a mesh's own skinning query where the graphics card moves its skin otherwise,
 * so that whoever measures her finds the skin that is drawn.
 */
export interface SkinningTwin extends SkinningQuery {
  /** The query that this one took the place of. */
  readonly wraps?: SkinningQuery
  /** Whether every vertex of the mesh stays where plain skinning puts it. Without it, none is sure to. */
  readonly linearFor?: (mesh: SkinnedMesh) => boolean
  /** Where it isn't so: whether a vertex goes elsewhere. Without it, any may. */
  readonly bends?: (mesh: SkinnedMesh) => VertexTest
  /** Where it keeps the volume of what it bends and does nothing else: how much of that each vertex takes, 0 to 1. */
  readonly shares?: (mesh: SkinnedMesh) => ArrayLike<number>
}

export type VertexTest = (vertex: number) => boolean

/** A bone as it stands during one sweep. */
export interface BatchBone {
  /** From where its skin lay when it was bound to where it is now, in the world. */
  readonly matrix: Matrix4
  /** The same as a rotation and a shift; null for a bone that stretches. */
  readonly motion: RigidMotion | null
}

const own = SkinnedMesh.prototype.applyBoneTransform as SkinningQuery
const open = new WeakMap<Mesh, SkinningBatch>()
const base = new Vector4()
const moved = new Vector4()

/** Works out each bone once for all vertices of a sweep. Lives no longer than that: bones move between frames. */
export class SkinningBatch {
  private readonly bones: BatchBone[] = []

  constructor(private readonly mesh: SkinnedMesh) {}

  bone(index: number): BatchBone {
    this.bones[index] ??= this.read(index)
    return this.bones[index]
  }

  /** Plain skinning, with the result of the mesh's own query. */
  linear<T extends Vector3 | Vector4>(index: number, target: T): T {
    const { geometry, bindMatrix, bindMatrixInverse } = this.mesh
    const { skinIndex, skinWeight } = geometry.attributes
    base.set(target.x, target.y, target.z, 'w' in target ? target.w : 1).applyMatrix4(bindMatrix)
    const { w } = base
    target.set(0, 0, 0, 0)
    for (let slot = 0; slot < 4; slot++) {
      const weight = skinWeight.getComponent(index, slot)
      if (weight === 0) continue
      moved.copy(base).applyMatrix4(this.bone(skinIndex.getComponent(index, slot)).matrix)
      target.x += weight * moved.x
      target.y += weight * moved.y
      target.z += weight * moved.z
    }
    if ('w' in target) target.w = w
    return target.applyMatrix4(bindMatrixInverse) as T
  }

  private read(index: number): BatchBone {
    const { bones, boneInverses } = this.mesh.skeleton
    const matrix = new Matrix4().multiplyMatrices(bones[index].matrixWorld, boneInverses[index])
    const motion = makeMotion()
    return { matrix, motion: readMotion(matrix, motion) ? motion : null }
  }
}

/** The batch of the sweep that is going over a mesh, if one is. */
export const skinningBatch = (mesh: Mesh): SkinningBatch | undefined => open.get(mesh)

/** Runs `visit`, in which any number of a mesh's vertices may be asked for cheaply. The bones must not move in it. */
export function withSkinningBatch<T>(mesh: Mesh, visit: () => T): T {
  if (!(mesh instanceof SkinnedMesh) || open.has(mesh)) return visit()
  const batch = new SkinningBatch(mesh)
  const isPlain = mesh.applyBoneTransform === own
  open.set(mesh, batch)
  if (isPlain) mesh.applyBoneTransform = batch.linear.bind(batch) as SkinnedMesh['applyBoneTransform']
  try {
    return visit()
  } finally {
    if (isPlain) Reflect.deleteProperty(mesh, 'applyBoneTransform')
    open.delete(mesh)
  }
}

/** Those that put some of a mesh's vertices elsewhere than plain skinning does. Null when it can't be told. */
export function bendingTwins(mesh: SkinnedMesh): SkinningTwin[] | null {
  const twins: SkinningTwin[] = []
  let query: SkinningTwin | undefined = mesh.applyBoneTransform as SkinningTwin
  while (query && query !== own) {
    if (!query.linearFor?.(mesh)) {
      if (!query.bends) return null
      twins.push(query)
    }
    query = query.wraps
  }
  return query === own ? twins : null
}
