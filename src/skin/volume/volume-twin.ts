/*
 * Answers where a vertex lands when a share of its skinning keeps volume. The query blends the
 * bones' rigid motions into one, applies it between the bind matrix and its inverse, and mixes the
 * result with linear skinning by the share. Without a share, or when a weighted bone stretches,
 * linear skinning alone decides. Calls share the scratch objects below, so a blended motion holds
 * only until the next blend.
 */
import { type BufferAttribute, Matrix4, type SkinnedMesh, Vector3, Vector4 } from 'three'
import { type SkinningQuery, type SkinningTwin, skinningBatch } from '../skinning-batch'
import { blendMotions, makeMotion, type RigidMotion, readMotion } from './dual-quaternions'

interface VolumeOf {
  /** How much of volume-preserving skinning each vertex takes, 0 to 1. */
  shares(mesh: SkinnedMesh): BufferAttribute
  linearFor(mesh: SkinnedMesh): boolean
}

/**
 * One for each slot, since the blend needs up to four motions at the same time.
 */
const read = [makeMotion(), makeMotion(), makeMotion(), makeMotion()]
const weights = [0, 0, 0, 0]
/**
 * A slot with weight 0 may hold an earlier vertex's motion; the blend skips it by its weight.
 */
const motions = [...read]
const blended = makeMotion()
const matrix = new Matrix4()
const kept = new Vector4()
const turned = new Vector3()

/** The skinning query of a mesh whose shader keeps volume: the same blend, in the same order. */
export function volumeTwin(
  wraps: SkinnedMesh['applyBoneTransform'],
  { shares, linearFor }: VolumeOf,
): SkinnedMesh['applyBoneTransform'] {
  const plain = wraps as SkinningQuery
  const query: SkinningQuery = function (index, target) {
    const share = shares(this).getX(index)
    const volume = share > 0 && blendAt(this, index)
    if (volume) {
      kept.set(target.x, target.y, target.z, 'w' in target ? target.w : 1).applyMatrix4(this.bindMatrix)
      turned.set(kept.x, kept.y, kept.z).applyQuaternion(volume.rotation)
      // Scaled by w, so that a direction with w 0 turns but doesn't shift.
      turned.addScaledVector(volume.translation, kept.w)
      kept.set(turned.x, turned.y, turned.z, kept.w).applyMatrix4(this.bindMatrixInverse)
      if (share === 1) return target.set(kept.x, kept.y, kept.z, kept.w)
    }
    // Only scratch was written so far, so linear skinning still starts from the untouched target.
    const batch = skinningBatch(this)
    const linear = batch ? batch.linear(index, target) : plain.call(this, index, target)
    if (!volume) return linear
    // With a share of 0.25, a linear x of 2 and a kept x of 6 give 3.
    linear.x += share * (kept.x - linear.x)
    linear.y += share * (kept.y - linear.y)
    linear.z += share * (kept.z - linear.z)
    return linear
  }
  const bends = (mesh: SkinnedMesh) => {
    const { array } = shares(mesh)
    return (vertex: number) => array[vertex] > 0
  }
  return Object.assign(query, {
    wraps: plain,
    linearFor,
    bends,
    shares: (mesh) => shares(mesh).array,
  } satisfies Partial<SkinningTwin>) as typeof wraps
}

/** The one motion of a vertex's bones; null when one of them stretches. */
function blendAt(mesh: SkinnedMesh, vertex: number): RigidMotion | null {
  const { skinIndex, skinWeight } = mesh.geometry.attributes
  if (!skinIndex || !skinWeight) return null
  for (let slot = 0; slot < 4; slot++) {
    weights[slot] = skinWeight.getComponent(vertex, slot)
    if (weights[slot] === 0) continue
    const motion = motionOf(mesh, skinIndex.getComponent(vertex, slot), slot)
    if (!motion) return null
    motions[slot] = motion
  }
  return blendMotions(weights, motions, blended)
}

function motionOf(mesh: SkinnedMesh, bone: number, slot: number): RigidMotion | null {
  const batch = skinningBatch(mesh)
  if (batch) return batch.bone(bone).motion
  const { bones, boneInverses } = mesh.skeleton
  matrix.multiplyMatrices(bones[bone].matrixWorld, boneInverses[bone])
  return readMotion(matrix, read[slot]) ? read[slot] : null
}
