/*
 * Opens the character's stage at one quality level after the other, each on a stage of its own
 * that is closed before the next one opens, so that neither count includes the other. The script
 * passed as `before` has to be in place ahead of the page's own, as the figure comes from the
 * `gpuMemory()` that the page is asked for once she is shown.
 */
import { readFile } from 'node:fs/promises'
import type { Quality } from '../src/stage/quality'
import type { Lab } from '../test/browser/stage'
import type { Measurement } from './measurement'

/** As a phone of today has it. */
const PIXEL_RATIO = 3
const MEGABYTE = 1024 * 1024

/** What she takes on the graphics card at Minimal, against Best quality. */
export async function measureMemory(lab: Lab, character: string): Promise<Measurement> {
  const counter = await readFile('bench/gpu-memory.js', 'utf8')
  const taken = async (quality: Quality) => {
    const stage = await lab.stage({ character, query: { quality }, pixelRatio: PIXEL_RATIO, before: counter })
    try {
      await stage.until('ready', 120)
      await stage.call('visible', true)
      await stage.until('shown', 120)
      return await stage.page.evaluate(() => (window as unknown as { gpuMemory(): number }).gpuMemory())
    } finally {
      await stage.close()
    }
  }
  return {
    label: `graphics memory of ${character} at Minimal`,
    value: (await taken('minimal')) / MEGABYTE,
    against: (await taken('quality')) / MEGABYTE,
    unit: 'MB',
  }
}
