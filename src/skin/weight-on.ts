import type { SkinnedMesh } from 'three'
import { skinNumbers } from '../renderer/rig/posed-vertices'
import { nameOf } from '../skeleton/frames'

/** How much of a vertex the bones of these names carry, 0 to 1. */
export function weightOn(
  { geometry, skeleton }: SkinnedMesh,
  isCounted: (name: string) => boolean,
): (vertex: number) => number {
  const { indices, weights } = skinNumbers(geometry)
  const counts = skeleton.bones.map((bone) => isCounted(nameOf(bone)))
  return (vertex) => {
    let sum = 0
    for (let slot = 4 * vertex; slot < 4 * vertex + 4; slot++) if (counts[indices[slot]]) sum += weights[slot]
    return sum
  }
}
