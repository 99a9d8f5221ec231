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
  const hidden = hiddenIn(geometry, boxes)
  const triangles = index.array
  const covered = new Uint32Array(triangles.length)
  let left = 0
  let drawn = 0
  for (let at = 0; at + 2 < triangles.length; at += 3) {
    const a = triangles[at]
    const b = triangles[at + 1]
    const c = triangles[at + 2]
    if (hidden[a] & hidden[b] & hidden[c]) {
      covered[left++] = a
      covered[left++] = b
      covered[left++] = c
    } else {
      triangles[drawn++] = a
      triangles[drawn++] = b
      triangles[drawn++] = c
    }
  }
  triangles.set(covered.subarray(0, left), drawn)
  geometry.setDrawRange(0, drawn)
  index.needsUpdate = true
}

/** By vertex, a bit for each box that cuts it at rest, unless a hand keeps it. */
function hiddenIn({ attributes }: BufferGeometry, boxes: readonly MaskBox[]): Uint32Array {
  const { position, avatarMaskKeep: keep } = attributes
  const hidden = new Uint32Array(position.count)
  for (let i = 0; i < hidden.length; i++) {
    const x = position.getX(i)
    const y = position.getY(i)
    const z = position.getZ(i)
    for (let k = 0; k < boxes.length; k++) {
      const { min, max } = boxes[k]
      if (x < min[0] || x > max[0] || y < min[1] || y > max[1] || z < min[2] || z > max[2]) continue
      if (!(keep && keep.getX(i) >= KEPT)) hidden[i] |= 1 << k
    }
  }
  return hidden
}
