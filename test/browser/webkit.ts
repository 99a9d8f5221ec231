import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const TOOLS = ['WebKitWebDriver', 'Xvfb']
const PATIENCE = 100_000 // ms, on a machine that has much else to do
const SCREEN = { width: 360, height: 560 } // pixels: drawn without a graphics card, each of them takes its time
const ENTER = '\uE007'

/** Whether the engine of half of all phones is installed, with a driver and a screen for it. */
export function hasWebKit(): boolean {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return TOOLS.every((tool) => folders.some((folder) => existsSync(join(folder, tool))))
}

/** A window of it on a screen that nobody sees, with keys that count as a user's. */
export class WebKit {
  private session = ''

  private constructor(
    private readonly started: readonly ChildProcess[],
    private readonly home: string,
  ) {}

  static async open(): Promise<WebKit> {
    const screen = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    const display = await new Promise((done) => screen.stdio[3]!.once('data', done))
    const home = await mkdtemp(join(tmpdir(), 'webkit-'))
    const port = await freePort()
    const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
      stdio: 'ignore',
      env: {
        ...process.env,
        DISPLAY: `:${String(display).trim()}`,
        LIBGL_ALWAYS_SOFTWARE: '1',
        HOME: home,
        XDG_RUNTIME_DIR: home,
      },
    })
    const webkit = new WebKit([driver, screen], home)
    try {
      await webkit.begin(`http://127.0.0.1:${port}`)
      return webkit
    } catch (error) {
      await webkit.close()
      throw error
    }
  }

  private async begin(driver: string): Promise<void> {
    await until(async () => (await fetch(`${driver}/status`)).ok)
    const { sessionId } = await command<{ sessionId: string }>(`${driver}/session`, { capabilities: {} })
    this.session = `${driver}/session/${sessionId}`
    await this.ask('/window/rect', SCREEN)
  }

  async goto(url: string): Promise<void> {
    await this.ask('/url', { url })
  }

  /** Runs a function's body in the page. */
  run<T>(script: string): Promise<T> {
    return this.ask('/execute/sync', { script, args: [] })
  }

  /** Waits until a function's body gives something. */
  until<T>(script: string): Promise<T> {
    return until(() => this.run<T>(script))
  }

  /** Writes a line into a field and sends it, key by key: what a script sets is no tap. */
  async type(selector: string, line: string): Promise<void> {
    const found = await this.ask<object>('/element', { using: 'css selector', value: selector })
    await this.ask(`/element/${Object.values(found)[0]}/value`, { text: line + ENTER })
  }

  /** A session that is left open would keep its browser for good. */
  async close(): Promise<void> {
    if (this.session) await fetch(this.session, { method: 'DELETE' }).catch(() => {})
    for (const child of this.started) child.kill()
    await rm(this.home, { recursive: true, force: true, maxRetries: 5 })
  }

  private ask<T>(path: string, body: object): Promise<T> {
    return command(this.session + path, body)
  }
}

async function command<T>(address: string, body: object): Promise<T> {
  const response = await fetch(address, { method: 'POST', body: JSON.stringify(body) })
  const { value } = (await response.json()) as { value: T }
  if (!response.ok) throw new Error(JSON.stringify(value))
  return value
}

async function until<T>(ask: () => Promise<T>): Promise<NonNullable<T>> {
  let trouble: unknown
  for (const end = Date.now() + PATIENCE; Date.now() < end; await wait(100)) {
    try {
      const answer = await ask()
      if (answer) return answer
    } catch (error) {
      trouble = error
    }
  }
  throw new Error('It never happened', { cause: trouble })
}

function freePort(): Promise<number> {
  return new Promise((done) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => done(port))
    })
  })
}
