import { Matrix4 } from 'three'
import type { AuthoredPose } from './character-library'
import { type BoneRecord, type Frame, type Frames, matrix, parentSpace, parts } from './frames'

/**
 * The frames of an artist's pose. Each bone stands where the pose has it in the model's space;
 * one that the pose doesn't name stays at its rest place, even where its parent moved.
 */
export function authoredFrames(bones: readonly BoneRecord[], pose: AuthoredPose): Frame[] {
  const targets = bones.map(({ name, world }) => {
    const delta = Object.hasOwn(pose.deltas, name) ? pose.deltas[name] : undefined
    return delta ? matrix(delta).multiply(world) : world
  })
  return framesAt(bones, targets)
}

/** The frames that have every bone at its matrix in the model's space, by bone index. */
export function framesAt(bones: readonly BoneRecord[], matrices: readonly Matrix4[]): Frame[] {
  const frameAt = framer(bones, matrices)
  return bones.map((_, i) => frameAt(i))
}

/** The same for single bones. */
export function framer(bones: readonly BoneRecord[], matrices: readonly Matrix4[]): (i: number) => Frame {
  const spaces = parentSpaces(bones, matrices)
  return (i) => parts(spaces(i).invert().multiply(matrices[i]))
}

/** Where a set of frames has every bone in the model's space, by bone index. */
export function modelMatrices(bones: readonly BoneRecord[], frames: Frames): Matrix4[] {
  const matrices: Matrix4[] = []
  const spaces = parentSpaces(bones, matrices)
  // A parent comes before its children, so its matrix is there when theirs are made.
  bones.forEach((_, i) => {
    matrices.push(spaces(i).multiply(frames[i].m))
  })
  return matrices
}

/**
 * Gives, for a bone's index, the space its frame is relative to, when the bones stand at `matrices`.
 * Nodes between a bone and the next controlled one above it stay as they are at rest.
 */
function parentSpaces(bones: readonly BoneRecord[], matrices: readonly Matrix4[]): (i: number) => Matrix4 {
  const places = new Map(bones.map((bone, i) => [bone.node as object, i]))
  return (i) => {
    const space = parentSpace(bones[i])
    for (let node = bones[i].node.parent; node; node = node.parent) {
      const above = places.get(node)
      if (above !== undefined) {
        return space.premultiply(new Matrix4().copy(bones[above].world).invert()).premultiply(matrices[above])
      }
    }
    return space
  }
}
