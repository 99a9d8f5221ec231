import type { BufferAttribute, InterleavedBufferAttribute, Mesh } from 'three'
import type { Avatar3D } from '../avatar3d'
import type { ChannelTarget, ChannelWeights } from './face-channels'

/** What moves by no more than a pixel of a phone from one picture to the next seems to glide; points of the window. */
const UNSEEN = 1 / 3
/** A shape is smooth: every so manieth vertex tells how far it goes. */
const SPARSE = 8

type Host = Pick<Avatar3D, 'camera' | 'channels' | 'headCenter'>

type Offsets = BufferAttribute | InterleavedBufferAttribute

const reaches = new WeakMap<Offsets, number>()
/** How far each mesh goes. Kept for the next frame to fill, empty between two. */
const ways = new Map<Mesh, number>()
const NONE: readonly ChannelTarget[] = []

/**
 * How many pictures a second show a slow change of her face and body without a step that anybody sees. A breath takes a
 * third of what a lively face does, and she breathes all day.
 * @param seconds Between the two.
 * @param height That of the window, points.
 */
export function gestureRate(
  { camera, channels, headCenter }: Host,
  from: ChannelWeights,
  to: ChannelWeights,
  seconds: number,
  height: number,
): number {
  if (!headCenter) return Number.POSITIVE_INFINITY
  let farthest = 0
  for (const channel in to) {
    const change = Math.abs(to[channel] - (from[channel] ?? 0))
    for (const target of channels.get(channel) ?? NONE) {
      // Of one mesh several shapes may go the same way: her head turns and tilts.
      const way = (ways.get(target.mesh) ?? 0) + change * reachOf(target)
      ways.set(target.mesh, way)
      farthest = Math.max(farthest, way)
    }
  }
  ways.clear()
  const metre = (camera.projectionMatrix.elements[5] * height) / 2 / camera.position.distanceTo(headCenter)
  return (farthest * metre) / (seconds * UNSEEN)
}

/** The farthest that a shape takes anything, metres. */
function reachOf({ mesh, index }: ChannelTarget): number {
  const offsets = mesh.geometry.morphAttributes.position?.[index]
  if (!offsets) return 0
  let reach = reaches.get(offsets)
  if (reach === undefined) {
    reach = measure(offsets)
    reaches.set(offsets, reach)
  }
  return reach * mesh.matrixWorld.getMaxScaleOnAxis()
}

function measure(offsets: Offsets): number {
  let most = 0
  for (let i = 0; i < offsets.count; i += SPARSE)
    most = Math.max(most, Math.hypot(offsets.getX(i), offsets.getY(i), offsets.getZ(i)))
  return most
}
