/*
 * Checks `statsOf` on white pixels that differ only in alpha.
 */
import { expect, it } from 'vitest'
import { statsOf } from './render-stats'

it('tells a blank picture and a flat one from a good one', () => {
  const pixels = (...alphas: number[]) =>
    new Uint8ClampedArray(alphas.flatMap((alpha) => [255, 255, 255, alpha]))
  // Alpha 10 is under the 24 that counts as seen, so nothing is covered.
  expect(statsOf(pixels(0, 0, 10))).toEqual({ coverage: 0, luminance: 0, deviation: 0 })
  const flat = statsOf(pixels(0, 255, 255, 0))
  expect(flat.coverage).toBe(0.5)
  expect(flat.luminance).toBeCloseTo(255)
  expect(flat.deviation).toBeCloseTo(0)
})
