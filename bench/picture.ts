import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { heldCharacter } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import { type Measurement, median } from './measurement'
import { withYardstick } from './yardstick-page'

const ROUNDS = 5
const PICTURES = 5
/**
 * By then her textures are packed and all that she may put on is made ready, ms: she is drawn for hours after that, and
 * until then a picture took a third more.
 */
const SETTLED = 15_000

/** The time that her picture takes to be drawn to its last pixel, against a plain figure's. */
export async function measurePicture(lab: Lab, character: string): Promise<Measurement> {
  const stage = await lab.stage({ character, query: { quality: 'balanced' }, before: await heldCharacter() })
  await stage.until('ready')
  await stage.call('visible', true)
  await stage.until('shown')
  await wait(SETTLED)
  await stage.call('visible', false)
  const rounds = await withYardstick(lab, '', async (yardstick) => {
    const times: { her: number; plain: number }[] = []
    for (let at = 0; at < ROUNDS; at++) {
      times.push({
        her: await drawn(stage.page, 'character'),
        plain: await drawn(yardstick, 'yardstick'),
      })
    }
    return times
  })
  await stage.close()
  return {
    label: `picture of ${character}`,
    value: median(rounds.map(({ her }) => her)),
    against: median(rounds.map(({ plain }) => plain)),
    unit: 'ms',
  }
}

/** Milliseconds for a picture. Reading a pixel waits until all before it is drawn. */
export function drawn(page: Page, which: 'character' | 'yardstick'): Promise<number> {
  return page.evaluate(
    ([name, count]) => {
      const { renderer } = window[name]
      const gl = renderer.getContext()
      const from = performance.now()
      for (let i = 0; i < count; i++) {
        if (name === 'character') window.character.render(performance.now())
        else window.yardstick.draw()
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
      }
      return (performance.now() - from) / count
    },
    [which, PICTURES] as const,
  )
}
