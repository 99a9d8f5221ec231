import type { BufferGeometry } from 'three'
import type { MaskBox } from '../options/character-library'
import { KEPT } from './body-mask'

/**
 * Draws a geometry without the triangles that lie whole in one of these boxes: a mask cuts away all of them in every
 * pose. They stay at the end of the index, for whoever measures her, and come back with the next outfit.
 */
export function drawUncovered(geometry: BufferGeometry, boxes: readonly MaskBox[]): void {
  const { index, attributes, groups, drawRange } = geometry
  // Parts of several materials have to stay where they are.
  if (!index || !attributes.position || groups.length > 0) return
  if (boxes.length === 0 && drawRange.count >= index.count) return
  const hidden = boxes.map((box) => verticesIn(geometry, box))
  const triangles = index.array
  const covered: number[] = []
  let drawn = 0
  for (let at = 0; at + 2 < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at], triangles[at + 1], triangles[at + 2]]
    if (hidden.some((inside) => inside[a] && inside[b] && inside[c])) covered.push(a, b, c)
    else {
      triangles[drawn++] = a
      triangles[drawn++] = b
      triangles[drawn++] = c
    }
  }
  triangles.set(covered, drawn)
  geometry.setDrawRange(0, drawn)
  index.needsUpdate = true
}

/** By vertex, whether a box cuts it at rest and no hand keeps it. */
function verticesIn({ attributes }: BufferGeometry, { min, max }: MaskBox): Uint8Array {
  const { position, avatarMaskKeep: keep } = attributes
  const inside = new Uint8Array(position.count)
  for (let i = 0; i < inside.length; i++) {
    const within = (axis: number) => {
      const at = position.getComponent(i, axis)
      return at >= min[axis] && at <= max[axis]
    }
    inside[i] = Number(within(0) && within(1) && within(2) && !(keep && keep.getX(i) >= KEPT))
  }
  return inside
}
