/*
 * Draws balls of several roughnesses by the library's way and by the ready-made light, and
 * compares their pixels.
 */
import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'

it('surrounds her by ready-made light as the library would draw it', async () => {
  const script = resolve('test/browser/mirror-probe.ts')
  const character = 'character/sarah/appearance/sarah-original'
  const roughnesses = [0.1, 0.35, 0.6, 1]
  await withViewer({ character, script, ready: 'mirrorBalls' }, async (page) => {
    const balls = await page.evaluate((all) => window.mirrorBalls(all), roughnesses)
    for (const [i, { drawn, readyMade }] of balls.entries()) {
      const apart = drawn.map((value, at) => Math.abs(value - readyMade[at]))
      // Alpha is left out, as an opaque black picture would pass by it. Two dark pictures would
      // agree without proving anything.
      expect(Math.max(...drawn.filter((_, at) => at % 4 < 3)), `roughness ${roughnesses[i]}`).toBeGreaterThan(
        60,
      )
      // The mean difference per channel, so a few pixels at an edge may differ more.
      expect(
        apart.reduce((sum, one) => sum + one) / apart.length,
        `roughness ${roughnesses[i]}`,
      ).toBeLessThan(1.5)
    }
  })
})
