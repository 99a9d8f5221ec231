import type { SkinnedMesh } from 'three'

/** The place in its skeleton of the bone that carries most of a vertex, or -1. */
export function heaviestBone({ geometry }: SkinnedMesh, vertex: number): number {
  const { skinIndex, skinWeight } = geometry.attributes
  let most = 0
  let heaviest = -1
  for (let slot = 0; slot < 4; slot++) {
    const weight = skinWeight.getComponent(vertex, slot)
    if (weight <= most) continue
    most = weight
    heaviest = skinIndex.getComponent(vertex, slot)
  }
  return heaviest
}
