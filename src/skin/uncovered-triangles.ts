import type { BufferGeometry } from 'three'
import type { MaskBox } from '../options/character-library'
import { numbersOf } from './attribute-numbers'
import { KEPT } from './body-mask'

/**
 * Draws geometries of the same vertices without the triangles that lie whole in one of these boxes: a mask cuts away all
 * of them in every pose. They stay at the end of the index, for whoever measures her, and come back with the next outfit.
 */
export function drawUncovered(boxes: readonly MaskBox[], ...geometries: readonly BufferGeometry[]): void {
  const changed = geometries.filter(
    // Parts of several materials have to stay where they are.
    ({ index, attributes, groups, drawRange }) =>
      index &&
      attributes.position &&
      groups.length === 0 &&
      (boxes.length > 0 || drawRange.count < index.count),
  )
  if (changed.length === 0) return
  const hidden = hiddenIn(changed[0], boxes)
  for (const geometry of changed) putLast(geometry, hidden)
}

/** Draws only triangles of which no one box hides all corners. */
function putLast(geometry: BufferGeometry, hidden: Uint8Array): void {
  const index = geometry.index!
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
function hiddenIn({ attributes }: BufferGeometry, boxes: readonly MaskBox[]): Uint8Array {
  const { position, avatarMaskKeep: keep } = attributes
  const { values, start, stride, scale } = numbersOf(position)
  const hidden = new Uint8Array(position.count)
  for (const [k, { min, max }] of boxes.entries()) {
    const [left, low, back] = min
    const [right, high, front] = max
    for (let i = 0, at = start; i < hidden.length; i++, at += stride) {
      const y = values[at + 1] * scale
      if (y < low || y > high) continue
      const x = values[at] * scale
      const z = values[at + 2] * scale
      if (x < left || x > right || z < back || z > front) continue
      if (!(keep && keep.getX(i) >= KEPT)) hidden[i] |= 1 << k
    }
  }
  return hidden
}
