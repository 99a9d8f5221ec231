import { spawnSync } from 'node:child_process'
import { findChromium } from './browser/chromium'
import { hasWebKit } from './browser/webkit'

/** Runs every test: finds or gets the browsers, builds the page and the characters, then tests. */
if (!findChromium()) getChromium()
if (!hasWebKit()) getWebKit()
run('npm', ['run', 'build'])
run('npx', ['vitest', 'run', ...process.argv.slice(2)])

function getChromium(): void {
  console.log('No Chromium or Chrome found; getting one for the browser tests.')
  if (works('npx', 'playwright-core', 'install', 'chromium') && findChromium()) return
  if (getPackages('chromium') && findChromium()) return
  console.error('The browser tests need Chromium or Chrome: install one, or set CHROMIUM to its path.')
  process.exit(1)
}

/** Only some systems have it, and one short test needs it. */
function getWebKit(): void {
  console.log('No WebKit found; getting one for its smoke test.')
  getPackages('webkit2gtk-driver', 'xvfb', 'libgl1-mesa-dri')
  if (!hasWebKit()) console.log('There is none to be had here: its smoke test is left out.')
}

/** From the system's own packages, as far as it has such and lets this user install them. */
function getPackages(...names: string[]): boolean {
  works('apt-get', 'update')
  return works('apt-get', 'install', '-y', '--no-install-recommends', ...names)
}

function works(command: string, ...args: string[]): boolean {
  return spawnSync(command, args, { stdio: 'ignore' }).status === 0
}

function run(command: string, args: string[]): void {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
