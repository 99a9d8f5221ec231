import { spawnSync } from 'node:child_process'
import { findChromium } from './browser/chromium'

/** Runs every test: finds or gets a browser, builds the page and the characters, then tests. */
if (!findChromium()) getChromium()
run('npm', ['run', 'build'])
run('npx', ['vitest', 'run', ...process.argv.slice(2)])

function getChromium(): void {
  console.log('No Chromium or Chrome found; getting one for the browser tests.')
  const tries: [string, string[]][] = [
    ['npx', ['playwright-core', 'install', 'chromium']],
    ['apt-get', ['update']],
    ['apt-get', ['install', '-y', '--no-install-recommends', 'chromium']],
  ]
  for (const [command, args] of tries) {
    const done = spawnSync(command, args, { stdio: ['ignore', 'ignore', 'ignore'] })
    if (done.status === 0 && findChromium()) return
  }
  console.error('The browser tests need Chromium or Chrome: install one, or set CHROMIUM to its path.')
  process.exit(1)
}

function run(command: string, args: string[]): void {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
