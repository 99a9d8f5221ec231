import type { SkinnedMesh } from 'three'
import { nameOf } from '../options/frames'

/** How much of a vertex the bones of these names carry, 0 to 1. */
export function weightOn(
  { geometry, skeleton }: SkinnedMesh,
  isCounted: (name: string) => boolean,
): (vertex: number) => number {
  const { skinIndex, skinWeight } = geometry.attributes
  const counts = skeleton.bones.map((bone) => isCounted(nameOf(bone)))
  return (vertex) => {
    let sum = 0
    for (let slot = 0; slot < 4; slot++)
      if (counts[skinIndex.getComponent(vertex, slot)]) sum += skinWeight.getComponent(vertex, slot)
    return sum
  }
}
