import { spawnSync } from 'node:child_process'

/** Gets Debian packages that aren't there yet. Throws with their names where they can't be had. */
export function getPackages(...packages: string[]): void {
  const installed = (name: string) => run('dpkg', ['--status', name])
  const missing = packages.filter((name) => !installed(name))
  if (missing.length === 0) return
  console.log(`Getting ${missing.join(', ')}`)
  run('apt-get', ['update'])
  if (!run('apt-get', ['install', '-y', '--no-install-recommends', ...missing]))
    throw new Error(`Install these first: ${missing.join(', ')}`)
}

const run = (command: string, args: string[]): boolean =>
  spawnSync(command, args, { stdio: 'ignore' }).status === 0
