import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { openChromium } from '../test/browser/chromium'

export interface Viewing {
  /** The character's folder; its files stand at the page's root. */
  readonly character: string
  /** The script that draws, beside this file. */
  readonly script: string
  /** The function that the script puts on the window when it is ready. */
  readonly ready: string
}

/** Opens a page of the maker's own in which a script draws a character, and closes it after `use`. */
export async function withViewer(viewing: Viewing, use: (page: Page) => Promise<void>): Promise<void> {
  const browser = await openChromium()
  try {
    const page = await browser.newPage()
    page.on('pageerror', (error) => console.error(error.message))
    const [{ code: content }, ...rest] = await bundled(viewing.script)
    const workers = new Map(rest.map(({ fileName, code }) => [`/${fileName}`, code]))
    await page.route('**/*', async (route) => {
      const path = decodeURIComponent(new URL(route.request().url()).pathname)
      if (path === '/')
        return route.fulfill({ contentType: 'text/html', body: '<link rel="icon" href="data:,">' })
      if (path.includes('..')) return route.abort()
      const worker = workers.get(path)
      if (worker) return route.fulfill({ contentType: 'text/javascript', body: worker })
      // Compressed textures are decoded by a worker that is built with the stage page.
      const file = path.startsWith('/page/') ? join('dist', path) : join(viewing.character, path)
      const contentType = path.endsWith('.js') ? 'text/javascript' : undefined
      return route.fulfill({ contentType, body: await readFile(file) })
    })
    await page.goto('http://viewer.test/')
    await page.addScriptTag({ content, type: 'module' })
    await page.waitForFunction((name) => name in window, viewing.ready)
    await use(page)
  } finally {
    await browser.close()
  }
}

/** The bytes of a picture that a page gives as a data address. */
export const pictureBytes = (address: string): Buffer => Buffer.from(address.split(',')[1], 'base64')

/** The script, and the workers that it starts. */
async function bundled(script: string): Promise<[Script, ...Script[]]> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      minify: false,
      lib: { entry: resolve(import.meta.dirname, script), formats: ['es'] },
      rolldownOptions: { output: { codeSplitting: false } },
    },
  })
  const [bundle] = built as Rolldown.RolldownOutput[]
  const [main, ...rest] = bundle.output
  const workers = rest.map((file) => ({
    fileName: file.fileName,
    code: file.type === 'chunk' ? file.code : String(file.source),
  }))
  return [main, ...workers]
}

interface Script {
  readonly fileName: string
  readonly code: string
}
