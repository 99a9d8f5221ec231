import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { withViewer } from '../maker/viewer'
import { heldCharacter } from './browser/simulation'
import { Lab } from './browser/stage'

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

/** Hides the pack of her portrait from the page. */
const WITHOUT_PORTRAIT = `{
  const { fetch } = window
  window.fetch = async (address, ...rest) => {
    const response = await fetch(address, ...rest)
    if (!String(address).endsWith('/appearance/library.json')) return response
    const library = await response.json()
    for (const pack of library.packs) delete pack.portrait
    return Response.json(library)
  }
}`

/** What a frame of hers is made of on a weak phone, and all that was loaded for it. */
async function frameOf(lab: Lab, before: string) {
  const stage = await lab.stage({
    character: 'sarah',
    query: { quality: 'minimal' },
    before: before + (await heldCharacter()),
  })
  await stage.until('ready')
  const frame = await stage.page.evaluate(() => {
    const { renderer } = window.character
    const { setRenderTarget } = renderer
    let targets = 0
    renderer.setRenderTarget = (target, ...rest) => {
      if (target) targets++
      setRenderTarget.call(renderer, target, ...rest)
    }
    window.character.render(performance.now(), { reduce: true, gaze: { x: 0, y: 0 } })
    const { render, programs } = renderer.info
    return {
      draws: render.calls,
      triangles: render.triangles,
      targets,
      // What was added to the library's shader. Film takes the place of its own answer to light.
      programs: programs!.map(({ cacheKey }) => cacheKey.split('onBeforeCompile')[1]).sort(),
      files: performance
        .getEntriesByType('resource')
        .map(({ name }) => new URL(name).pathname)
        .filter((path) => /^.(character|page|vendor)/.test(path))
        .sort(),
    }
  })
  await stage.close()
  return frame
}

it('costs a weak phone neither a pass, a download nor a line of shader more', async () => {
  const lab = await Lab.open()
  try {
    const { files, ...portrait } = await frameOf(lab, '')
    // What else arrives by now, such as her ear for speech, is chance.
    const { files: _others, ...plain } = await frameOf(lab, WITHOUT_PORTRAIT)
    expect(portrait).toEqual(plain)
    expect(portrait.targets).toBe(0)
    expect(files.filter((file) => /vendor|RectArea|skin-(creases|scatter)/.test(file))).toEqual([])
  } finally {
    await lab.close()
  }
})
