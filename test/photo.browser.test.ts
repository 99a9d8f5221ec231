/*
 * Measures pictures by their pixels: a saved photo must hold the whole figure in each listed pose,
 * and taking it must leave her on the stage. The test moves the page's simulated time on by hand
 * and waits in real time only for the file. Photos are judged by colour, since they have a
 * backdrop, and screenshots by alpha.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { simulatedTime } from './browser/simulation'
import { Lab, type Stage } from './browser/stage'

let lab: Lab
beforeAll(async () => {
  lab = await Lab.open()
})
afterAll(() => lab?.close())

/** The box of everything colourful: the studio is nearly grey, and nobody who stands in it is. */
function figure({ width, height, data: pixels }: PNG): { top: number; bottom: number; sides: number[] } {
  // The spread between the strongest and the weakest channel decides: (200, 150, 120) gives 80 and
  // counts, (130, 128, 125) gives 5 and does not.
  const colourful = (x: number, y: number) => {
    const [r, g, b] = pixels.subarray(4 * (y * width + x))
    return Math.max(r!, g!, b!) - Math.min(r!, g!, b!) > 40
  }
  const columns = Array.from({ length: width }, (_, x) => x)
  const rows = Array.from({ length: height }, (_, y) => y)
  // Both lists ascend, so their ends are the box. With nothing colourful they are empty, the
  // fractions become NaN, and the bounds set on them below fail.
  const seen = rows.filter((y) => columns.some((x) => colourful(x, y)))
  const across = columns.filter((x) => rows.some((y) => colourful(x, y)))
  return {
    top: seen[0] / height,
    bottom: seen.at(-1)! / height,
    sides: [across[0] / width, across.at(-1)! / width],
  }
}

/** How much of the stage's picture she covers. */
async function coverage({ page }: Stage): Promise<number> {
  const shot = PNG.sync.read(await page.screenshot({ omitBackground: true }))
  let covered = 0
  for (let at = 3; at < shot.data.length; at += 4) if (shot.data[at] > 128) covered++
  return covered / (shot.width * shot.height)
}

it.each([
  ['sarah', ['natural', 'Ps004.sit', 'Ps009.crawl']],
  ['puppy', ['sit', 'rear-up']],
])(
  'a photo of %s shows all of her in every pose, and leaves her on the stage',
  async (character, poses) => {
    const stage = await lab.stage({ character, width: 240, height: 420, before: await simulatedTime() })
    await stage.page.emulateMedia({ reducedMotion: 'reduce' })
    await stage.until('ready')
    await stage.call('visible', true)
    const live = (ms: number) => stage.page.evaluate((time) => window.simulation.run(time), ms)
    // Her programs are compiled first, and then she fades in.
    const shown = async () => {
      await live(100)
      return coverage(stage)
    }
    await expect.poll(shown, { timeout: 60_000 }).toBeGreaterThan(0.05)
    for (const pose of poses) {
      await stage.call('look', 'body', pose)
      await live(500)
      const before = await coverage(stage)
      let id: string | undefined
      // Not awaited yet, because the loop below has to run frames while the photo is pending;
      // setting `id` ends that loop.
      const taken = stage.call<string>('photo').then((photo) => {
        id = photo
      })
      // It takes a frame or two, and then real time to be packed.
      for (; id === undefined; await wait(50)) await live(1)
      await taken
      const after = await coverage(stage)
      const photo = PNG.sync.read(await readFile(join(lab.folder, `data/photos/${id}.png`)))
      expect([photo.width, photo.height]).toEqual([1080, 1350])
      const { top, bottom, sides } = figure(photo)
      expect(top, pose).toBeGreaterThan(0.02)
      expect(bottom, pose).toBeLessThan(0.98)
      expect(bottom - top, pose).toBeGreaterThan(0.5)
      expect(sides[0], pose).toBeGreaterThan(0.01)
      expect(sides[1], pose).toBeLessThan(0.99)
      // Zero digits allow a difference below 0.5, so this catches a gross change only. The floor
      // after it catches her being nearly gone both times.
      expect(after / before, pose).toBeCloseTo(1, 0)
      expect(after, pose).toBeGreaterThan(0.05)
    }
    // A size of 10 must be raised to 64, 5000 cut to 1024, and 0 gives 384. Forty base64
    // characters decode to 30 bytes, which reach past the big-endian width in bytes 16 to 19: 0,
    // 0, 1, 128 make 256 + 128 = 384.
    const cards = await stage.page.evaluate(() =>
      [0, 10, 5000].map((size) => {
        const card = window.puppy.snapshot(size)!
        // The width stands in the file's first chunk.
        return [...atob(card.split(',')[1].slice(0, 40))]
          .slice(16, 20)
          .reduce((n, c) => n * 256 + c.charCodeAt(0), 0)
      }),
    )
    expect(cards).toEqual([384, 64, 1024])
    expect(await coverage(stage)).toBeGreaterThan(0.05)
    await stage.close()
  },
  300_000,
)
