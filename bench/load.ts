/*
 * Times how long a character's stage takes to get ready and how long a bare page takes to draw the
 * same model, and gives the median of each. Both are tried once in every round, one after the
 * other, so a machine that grows slower or faster during the run touches both alike. The stage
 * tells that it is done through `until('ready')`, the bare page through its title.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { type Host, startHost } from '../host/host'
import type { Lab } from '../test/browser/stage'
import { buildPage } from './build-page'
import { type Measurement, median } from './measurement'

const TRIES = 5

/** From opening the page to `ready`, against a bare page that loads and draws the same model. */
export async function measureLoad(lab: Lab, character: string): Promise<Measurement> {
  const bare = await startHost({ port: 0, page: await buildPage('bare') })
  const ours: number[] = []
  const theirs: number[] = []
  try {
    for (let at = 0; at < TRIES; at++) {
      theirs.push(await timed(lab, (page) => openBare(page, bare, character)))
      const from = performance.now()
      const stage = await lab.stage({ character })
      await stage.until('ready')
      ours.push(performance.now() - from)
      await stage.close()
    }
  } finally {
    await bare.close()
  }
  return { label: `load ${character} to ready`, value: median(ours), against: median(theirs), unit: 'ms' }
}

async function timed(lab: Lab, open: (page: Page) => Promise<void>): Promise<number> {
  const from = performance.now()
  const page = await lab.browser.newPage()
  await open(page)
  await page.close()
  return performance.now() - from
}

async function openBare(page: Page, host: Host, character: string): Promise<void> {
  await page.goto(`${host.origin}/page/?model=/character/${character}/model.gltf`)
  // The title is asked for every 20 ms, so the bare page's time can come out about that much
  // longer than its drawing took.
  while ((await page.title()) !== 'drawn') await wait(20)
}
