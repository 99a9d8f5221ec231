import type { Object3D } from 'three'
import { putInto } from '../../skeleton/frames'
import type { Avatar3D } from '../avatar3d'

/**
 * Puts bones back into the frame that her body's step wrote where a layer has left them without a number: a single one
 * would take her off the picture, for as long as some layer goes on from it.
 */
export function keepSound({ options, inertia, smooth }: Avatar3D): void {
  if (!options) return
  const { bones, drawn } = options
  let isLost = false
  for (let i = 0; i < bones.length; i++) {
    if (isPlaced(bones[i].node)) continue
    isLost = true
    putInto(bones[i].node, drawn[i])
  }
  if (!isLost) return
  inertia?.reset()
  for (const key of ['gazeYaw', 'gazePitch', 'headYaw', 'headPitch', 'headRoll', 'intensity'] as const)
    if (!Number.isFinite(smooth[key])) smooth[key] = 0
  options.avatar.root.updateMatrixWorld(true)
}

/** A sum is a number only when all its parts are. */
const isPlaced = ({ position: p, quaternion: q, scale: s }: Object3D): boolean =>
  Number.isFinite(p.x + p.y + p.z + q.x + q.y + q.z + q.w + s.x + s.y + s.z)
