import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'

/** Every copy of the project on this machine learns from it. */
const FOLDER = join(homedir(), '.cache/avatar-stage/mind')
/** How long it's kept without use. */
const OLD = 24 * 60 * 60 * 1000 // ms

/** What takes long to work out, by all that it comes from. It outlasts the process. */
export async function kept<Value>(from: unknown, workOut: () => Promise<Value>): Promise<Value> {
  const file = join(
    FOLDER,
    createHash('sha256')
      .update(JSON.stringify([process.versions.v8, from]))
      .digest('hex'),
  )
  const bytes = await readFile(file).catch(() => null)
  if (bytes) {
    const now = new Date()
    await utimes(file, now, now).catch(() => {})
    return deserialize(bytes)
  }
  const value = await workOut()
  const copy = join(FOLDER, crypto.randomUUID())
  await mkdir(FOLDER, { recursive: true })
    .then(() => writeFile(copy, serialize(value)))
    .then(() => rename(copy, file))
    // Whoever can't write here works it out again at the next start.
    .catch((error: Error) => console.warn(`What was learned isn’t kept: ${error.message}`))
  return value
}

/** Lets go of all that nobody has had use for lately: it was learned of other examples. */
export async function forgetOld(): Promise<void> {
  for (const name of await readdir(FOLDER).catch(() => [])) {
    const { mtimeMs } = await stat(join(FOLDER, name)).catch(() => ({ mtimeMs: Date.now() }))
    if (Date.now() - mtimeMs > OLD) await rm(join(FOLDER, name), { force: true })
  }
}
