/*
 * Checks that `drawUncovered` leaves out a triangle only when one box hides all its corners, and
 * brings it back later.
 */
import { BufferAttribute, BufferGeometry } from 'three'
import { expect, it } from 'vitest'
import { drawUncovered } from './uncovered-triangles'

it('draws what no single box covers whole, and all of it again without boxes', () => {
  const strip = [0, 1, 2, 3, 4, 5, 6].flatMap((x) => [x, 0, 0])
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(strip), 3))
    .setAttribute('avatarMaskKeep', new BufferAttribute(new Float32Array([0, 0, 0, 0, 0, 0, 1]), 1))
    .setIndex([0, 1, 2, 1, 2, 3, 2, 3, 4, 4, 5, 6])
  const box = (from: number, to: number) => ({ min: [from, -1, -1], max: [to, 1, 1] }) as const
  const drawn = () => Array.from(geometry.index!.array.slice(0, geometry.drawRange.count)).join()

  // The first box hides vertices 0 to 2, the second 3 to 5, as 6 is kept. Triangle 1, 2, 3 is
  // hidden only by both together, so it stays.
  drawUncovered([box(0, 2), box(2.5, 9)], geometry)
  expect(drawn()).toBe('1,2,3,2,3,4,4,5,6')
  expect(geometry.index!.count).toBe(12)
  // Only 9 of 12 indices are drawn by now, which is why an empty list still does work.
  drawUncovered([], geometry)
  expect(geometry.drawRange.count).toBe(12)
  expect(drawn()).toContain('0,1,2')
})
