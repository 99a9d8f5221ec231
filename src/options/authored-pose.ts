import { Matrix4 } from 'three'
import { type BoneRecord, type Frame, type Frames, LASTING, matrix, parentSpace } from '../skeleton/frames'
import type { AuthoredPose } from './character-library'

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
export function framer(
  bones: readonly BoneRecord[],
  matrices: readonly Matrix4[],
  source = LASTING,
): (i: number) => Frame {
  const sockets = socketsOf(bones)
  return (i) => {
    const { above, space } = sockets[i]
    if (above < 0) socket.copy(space)
    else socket.multiplyMatrices(matrices[above], space)
    return source.next().set(socket.invert().multiply(matrices[i]))
  }
}

const socket = new Matrix4()

/**
 * Where a set of frames has every bone in the model's space, by bone index.
 * @param out Matrices to write them into, for whoever asks in every frame.
 */
export function modelMatrices(
  bones: readonly BoneRecord[],
  frames: Frames,
  out: Matrix4[] = bones.map(() => new Matrix4()),
): Matrix4[] {
  const sockets = socketsOf(bones)
  // A parent comes before its children, so its matrix is there when theirs are made.
  for (let i = 0; i < sockets.length; i++) {
    const { above, space } = sockets[i]
    if (above < 0) out[i].multiplyMatrices(space, frames[i].m)
    else out[i].multiplyMatrices(out[above], space).multiply(frames[i].m)
  }
  return out
}

/** The same for one bone, by way of those above it alone. */
export function modelMatrix(bones: readonly BoneRecord[], frames: Frames, bone: number): Matrix4 {
  const { above, space } = socketsOf(bones)[bone]
  const place = space.clone().multiply(frames[bone].m)
  return above < 0 ? place : place.premultiply(modelMatrix(bones, frames, above))
}

/** The space that a bone's frame is relative to, within the next controlled bone above it, or the model's for -1. */
interface Socket {
  readonly above: number
  readonly space: Matrix4
}

const known = new WeakMap<readonly BoneRecord[], readonly Socket[]>()

/** By bone index. Nodes between a bone and the next controlled one above it stay as they are at rest. */
function socketsOf(bones: readonly BoneRecord[]): readonly Socket[] {
  const sockets = known.get(bones) ?? findSockets(bones)
  known.set(bones, sockets)
  return sockets
}

function findSockets(bones: readonly BoneRecord[]): Socket[] {
  const places = new Map(bones.map(({ node }, i) => [node as object, i]))
  return bones.map((bone) => {
    const space = parentSpace(bone)
    for (let node = bone.node.parent; node; node = node.parent) {
      const above = places.get(node)
      if (above !== undefined) return { above, space: space.premultiply(bones[above].world.clone().invert()) }
    }
    return { above: -1, space }
  })
}
