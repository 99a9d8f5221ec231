/*
 * Checks how saved values become quality levels, and how level, character and machine decide
 * stance times, picture sizes, texture edges and the reuse of render surfaces.
 */
import { expect, it } from 'vitest'
import { renderDimensions, textureBudget } from './desktop-quality'
import { characterRenderProfile, qualityOf, renderingQuality, renderProfileOf } from './quality'
import { AvatarRenderBuffer, reachWeight, surfaceSize } from './render-surface'

// `constructor` stands for names that every object inherits: looked up as a key, it would be
// found, but `renderingQuality` compares with the listed levels.
it.each([
  ['eco', 'minimal'],
  ['Best', 'minimal'],
  [7, 'minimal'],
  ['constructor', 'minimal'],
  ['quality', 'quality'],
])('reads %o as the level %s', (value, level) => {
  expect(renderingQuality(value)).toBe(level)
})

it('lets dense rigs change their stance less often at Minimal only', () => {
  const idle = (quality: 'minimal' | 'balanced', id: string | null) =>
    characterRenderProfile(renderProfileOf(qualityOf(quality)), quality, id).idlePoses
  expect([idle('minimal', 'hugh'), idle('balanced', 'hugh'), idle('minimal', null)]).toEqual([8, 1, 2.5])
})

it('sizes desktop pictures and textures by what the machine has', () => {
  const size = renderDimensions(4000, 3000, { pixelRatio: 2 })
  // 1264 by 948 is 1,198,272 pixels, just under 1,200,000, with the 4:3 shape kept.
  expect([size.width, size.height]).toEqual([1264, 948])
  expect([textureBudget(3, 32), textureBudget(1, 8), textureBudget(3, 8)]).toEqual([2048, 2048, 1024])
})

it('keeps a surface through small changes, and never beyond its cap', () => {
  const buffer = new AvatarRenderBuffer()
  const first = buffer.select(600, 800, 0)
  // `toBe` compares identity: the very same surface must come back, not an equal one.
  expect(buffer.select(560, 790, 500)).toBe(first)
  expect(buffer.select(300, 400, 5000).width).toBe(320)
  const large = buffer.select(3000, 4000, 10_000)
  expect(large.width * large.height).toBeLessThanOrEqual(1_200_000)
  const surface = surfaceSize(600, 800, 1_200_000, null, 0)
  expect(surfaceSize(500, 700, 1_200_000, surface, 5000)).toBe(surface)
  expect(surfaceSize(200, 300, 1_200_000, surface, 5000).width).toBe(256)
  expect(reachWeight(0, 1, 0.1)).toBeCloseTo(0.5)
  // The weight rises faster than it falls: the same 0.1 brings 0 halfway to 1, but leaves 1 above
  // 0.9.
  expect(reachWeight(1, 0, 0.1)).toBeGreaterThan(0.9)
})
