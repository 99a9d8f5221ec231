import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'

it('develops light alike by every way to the screen, and lets it wander in skin', async () => {
  const script = resolve('test/browser/film-probe.ts')
  await withViewer({ character: 'dist/page', script, ready: 'shadowEdge' }, async (page) => {
    for (const way of ['direct', 'composite', 'full'] as const) {
      const { pixels, error } = await page.evaluate((by) => window.greyCard(by), way)
      const [card, nothing] = pixels
      for (const channel of card!.slice(0, 3)) expect(Math.abs(channel - 128), way).toBeLessThanOrEqual(2)
      expect(nothing, way).toEqual([0, 0, 0, 0])
      expect(error, way).toBe(0)
    }
    const sharp = await page.evaluate(() => window.shadowEdge('composite'))
    const soft = await page.evaluate(() => window.shadowEdge('full'))
    expect(soft.error).toBe(0)
    // One pixel into the dark.
    const [red, green, blue] = soft.pixels[1]!.map((value, channel) => value - sharp.pixels[1]![channel]!)
    // Red light gets farther than the others.
    expect(red).toBeGreaterThan(10)
    expect(red).toBeGreaterThan(green! + 5)
    expect(red).toBeGreaterThan(blue! + 5)
  })
})
