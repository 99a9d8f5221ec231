import type { SkinnedMesh } from 'three'
import { skinNumbers } from '../renderer/rig/posed-vertices'

/** Tells the place in a mesh's skeleton of the bone that carries most of a vertex, or -1. */
export function heaviestBone({ geometry }: SkinnedMesh): (vertex: number) => number {
  const { indices, weights } = skinNumbers(geometry)
  return (vertex) => {
    let most = 0
    let heaviest = -1
    for (let slot = 4 * vertex; slot < 4 * vertex + 4; slot++) {
      if (weights[slot] <= most) continue
      most = weights[slot]
      heaviest = indices[slot]
    }
    return heaviest
  }
}
