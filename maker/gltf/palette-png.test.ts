/*
 * Writes pictures with `palettePng` and reads them with another decoder, once with few enough
 * colours for an exact match and once with too many.
 */
import { PNG } from 'pngjs'
import { expect, test } from 'vitest'
import { palettePng } from './palette-png'

test('writes a picture that reads back as it was, transparency included, and close to it when colours run out', () => {
  const picture = (colours: number) => {
    const pixels = new Uint8Array(64 * 32 * 4)
    for (let i = 0; i < 64 * 32; i++) {
      // Values are multiples of 8, so no two colours share a cell and averaging changes none.
      const v = Math.floor(((i * 7) % colours) * (248 / colours)) & 0xf8
      pixels.set([v, 255 - v, 128, i % 2 ? 255 : v], i * 4)
    }
    return { width: 64, height: 32, pixels }
  }
  const few = picture(20)
  expect(Uint8Array.from(PNG.sync.read(Buffer.from(palettePng(few))).data)).toEqual(few.pixels)

  // These bytes make 251 different pixels, more than the palette's 192 entries.
  const many = {
    width: 64,
    height: 32,
    pixels: Uint8Array.from({ length: 64 * 32 * 4 }, (_, i) => (i * 37) % 251),
  }
  const read = PNG.sync.read(Buffer.from(palettePng(many))).data
  const off = many.pixels.map((v, i) => Math.abs(v - read[i]))
  expect(off.reduce((a, b) => a + b) / off.length).toBeLessThan(12)
})
