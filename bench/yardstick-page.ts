import type { Page } from 'playwright-core'
import { startHost } from '../host/host'
import type { Lab } from '../test/browser/stage'
import { buildPage } from './build-page'
import type { Yardstick } from './yardstick/yardstick'

declare global {
  interface Window {
    yardstick: Yardstick
  }
}

/** As large as the phone shows her. */
const VIEWPORT = { width: 390, height: 700 }

/** Lends the page that she is measured against. `before` runs ahead of its script. */
export async function withYardstick<T>(
  lab: Lab,
  before: string,
  use: (page: Page) => Promise<T>,
): Promise<T> {
  const host = await startHost({ port: 0, page: await buildPage('yardstick') })
  const page = await lab.newPage({ viewport: VIEWPORT })
  try {
    await page.addInitScript(before)
    await page.goto(`${host.origin}/page/`)
    return await use(page)
  } finally {
    await page.close()
    await host.close()
  }
}
