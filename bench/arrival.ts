import type { Page } from 'playwright-core'
import { startHost } from '../host/host'
import { unseenCharacter } from '../test/browser/simulation'
import type { Lab } from '../test/browser/stage'
import { buildPage } from './build-page'
import { type Measurement, median } from './measurement'

const TRIES = 3

/** A phone on the road. */
const NETWORK = { offline: false, latency: 60, downloadThroughput: 10e6 / 8, uploadThroughput: 10e6 / 8 }
const SLOWER = 4 // than this machine's processor
/** How long a visitor stays before the next visit. What is kept for that is kept once she is there. */
const STAYS = 4000 // ms

/**
 * From opening the page to her first picture, on a phone's network and processor: the first time, and
 * again with what the browser kept. Each against a bare page that loads the same model and draws it once.
 * All but the pixels: a phone's graphics card takes milliseconds for what software takes seconds for, and would still
 * be drawing the first visit's picture during the next.
 */
export async function measureArrival(lab: Lab, character: string): Promise<Measurement[]> {
  const bare = await startHost({ port: 0, page: await buildPage('bare') })
  const ours: number[][] = []
  const theirs: number[][] = []
  try {
    for (let at = 0; at < TRIES; at++) {
      ours.push(await visits(lab, `${lab.host.origin}/page/?character=${character}`))
      theirs.push(await visits(lab, `${bare.origin}/page/?model=/character/${character}/model.gltf`))
    }
  } finally {
    await bare.close()
  }
  return ['first', 'next'].map((visit, i) => ({
    label: `${visit} visit to ${character}`,
    value: median(ours.map((times) => times[i])),
    against: median(theirs.map((times) => times[i])),
    unit: 's',
  }))
}

/** Seconds to the first picture of a new visitor, and of the same one once more. */
async function visits(lab: Lab, address: string): Promise<number[]> {
  const page = await lab.newPage({ viewport: { width: 390, height: 700 }, deviceScaleFactor: 3 })
  try {
    await page.addInitScript(await unseenCharacter())
    await page.addInitScript(noteFirstPicture)
    const session = await page.context().newCDPSession(page)
    await session.send('Network.enable')
    await session.send('Network.emulateNetworkConditions', NETWORK)
    await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
    const first = await firstPicture(page, address)
    await page.waitForTimeout(STAYS)
    return [first, await firstPicture(page, address)]
  } finally {
    await page.close()
  }
}

async function firstPicture(page: Page, address: string): Promise<number> {
  await page.goto(address)
  return page.evaluate(() => window.firstPicture)
}

declare global {
  interface Window {
    /** Seconds since the page was opened. */
    firstPicture: Promise<number>
  }
}

/**
 * Runs ahead of the page's script, and shows her as soon as she can be shown, as the app does. It asks for no frames
 * meanwhile: on a slow phone they would take a quarter of the time.
 */
function noteFirstPicture(): void {
  let commands: Window['puppy']
  Object.defineProperty(window, 'puppy', {
    get() {
      return commands
    },
    set(value: Window['puppy']) {
      commands = value
      commands.visible(true)
    },
  })
  window.firstPicture = new Promise((resolve) => {
    new MutationObserver((_, watch) => {
      if (!document.querySelector('canvas.shown')) return
      watch.disconnect()
      requestAnimationFrame((now) => resolve(now / 1000))
    }).observe(document, { subtree: true, childList: true, attributeFilter: ['class'] })
  })
}
