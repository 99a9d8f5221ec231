/*
 * Checks `footprint` on small pictures drawn as text, and the studio's light levels at a few
 * points.
 */
import { expect, it } from 'vitest'
import { footprint } from './footprint'
import { coveLevel, lensLevel } from './studio-light'

/** A picture of rows of text: "#" is white, "." is empty. */
function picture(...rows: string[]): [pixels: Uint8ClampedArray, width: number, height: number] {
  // Each mark fills all four channels, so "." is transparent as well as black.
  const pixels = new Uint8ClampedArray(
    rows
      .join('')
      .split('')
      .flatMap((mark) => Array(4).fill(mark === '#' ? 255 : 0)),
  )
  return [pixels, rows[0].length, rows.length]
}

it('measures where a figure stands, by its feet and not by its arms', () => {
  // The feet span columns 2 to 5 of 8, so their edges are 2/8 and 6/8; the arms reach both sides.
  const feet = { left: 0.25, right: 0.75, figureLeft: 0, figureRight: 1 }
  const standing = [
    '........',
    '...##...',
    '########',
    '...##...',
    '..#..#..',
    '..#..#..',
    '........',
    '........',
  ]
  expect(footprint(...picture(...standing))).toEqual({ top: 1 / 8, bottom: 6 / 8, cut: false, ...feet })
  // Without the two empty rows below, the feet touch the picture's edge.
  expect(footprint(...picture(...standing.slice(0, 6)))?.cut).toBe(true)
  expect(footprint(...picture('....', '....'))).toBeNull()
})

it('lights a studio without a line between wall and floor', () => {
  expect(coveLevel(0.001)).toBeCloseTo(coveLevel(-0.001), 4)
  expect(coveLevel(-1)).toBeLessThan(coveLevel(0))
  expect(lensLevel(0.5, 0.47)).toBe(1)
  expect(lensLevel(0, 0)).toBeLessThan(0.95)
})
