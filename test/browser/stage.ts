import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Browser, BrowserContextOptions, Page } from 'playwright-core'
import { type Host, startHost } from '../../host/host'
import { openChromium } from './chromium'

export type Message = { type: string } & Record<string, unknown>

export interface StageOptions {
  character?: string
  /** More address parameters: `quality`, `look`, `hz`, `frames`. */
  query?: Record<string, string>
  width?: number
  height?: number
  /** Device pixels per point. */
  pixelRatio?: number
  /** Runs in the page before its own script. */
  before?: string
}

/** The real page in a real browser, driven as the app drives it. */
export interface Stage {
  page: Page
  /** Calls a member of the page's command object. */
  call<T = unknown>(member: string, ...args: unknown[]): Promise<T>
  messages(): Promise<Message[]>
  /** Waits for a message of this type and gives the first one. */
  until(type: string, seconds?: number): Promise<Message>
  close(): Promise<void>
}

/** Ends a wait of the browser tool before the test's own time is up, so that one hears what it waited for. */
const PATIENCE = 100_000 // ms

/** One host and one browser for a test file, with stores of their own. */
export class Lab {
  private constructor(
    readonly host: Host,
    readonly browser: Browser,
    /** Holds the phone's stores in `data/`, and the test's own characters in `characters/`. */
    readonly folder: string,
  ) {}

  /** With the characters that the maker made, or with those that `write` puts into a folder. */
  static async open(write?: (characters: string) => Promise<void>): Promise<Lab> {
    const { STAGE_OUT: page, PHONE_OUT: phone, DESKTOP_OUT: desktop } = process.env
    const folder = await mkdtemp(join(tmpdir(), 'lab-'))
    const characters = write && join(folder, 'characters')
    if (characters) {
      await mkdir(characters)
      await write(characters)
    }
    const host = await startHost({ port: 0, page, phone, desktop, characters, data: join(folder, 'data') })
    return new Lab(host, await openChromium(), folder)
  }

  /** An empty page. A busy machine may take long for anything in it. */
  async newPage(options: BrowserContextOptions): Promise<Page> {
    const page = await this.browser.newPage(options)
    await page.addInitScript({ path: 'test/browser/oldest-engine.js' })
    page.setDefaultTimeout(PATIENCE)
    return page
  }

  async stage({
    character = 'puppy',
    query = {},
    width = 390,
    height = 700,
    pixelRatio = 1,
    before,
  }: StageOptions = {}): Promise<Stage> {
    const page = await this.newPage({ viewport: { width, height }, deviceScaleFactor: pixelRatio })
    if (before) await page.addInitScript(before)
    await page.goto(`${this.host.origin}/page/?${new URLSearchParams({ character, ...query })}`)
    const messages = () =>
      page.evaluate(() => (window as unknown as { hostMessages: Message[] }).hostMessages)
    return {
      page,
      messages,
      call: <T>(member: string, ...args: unknown[]) =>
        page.evaluate(
          ([name, values]) => {
            const { puppy } = window as unknown as { puppy: Record<string, (...args: unknown[]) => unknown> }
            return puppy[name](...values)
          },
          [member, args] as const,
        ) as Promise<T>,
      // The page's content policy forbids the browser tool's own waiting, which runs code from strings.
      async until(type, seconds = 60) {
        for (const end = Date.now() + seconds * 1000; Date.now() < end; await wait(50)) {
          const found = (await messages()).find((message) => message.type === type)
          if (found) return found
        }
        throw new Error(
          `No "${type}" in ${seconds} s, only ${JSON.stringify(await messages()).slice(0, 2000)}`,
        )
      },
      close: () => page.close(),
    }
  }

  async close(): Promise<void> {
    await this.browser.close()
    await this.host.close()
    // The host may still be saving what the last page sent.
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
