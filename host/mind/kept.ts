import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { deserialize, serialize } from 'node:v8'

const FOLDER = 'node_modules/.cache/mind'

const used = new Set<string>()

/** What takes long to work out, by all that it comes from. It outlasts the process. */
export async function kept<Value>(from: unknown, workOut: () => Value | Promise<Value>): Promise<Value> {
  const name = createHash('sha256').update(JSON.stringify(from)).digest('hex')
  used.add(name)
  const bytes = await readFile(`${FOLDER}/${name}`).catch(() => null)
  if (bytes) return deserialize(bytes)
  const value = await workOut()
  const copy = `${FOLDER}/${crypto.randomUUID()}`
  await mkdir(FOLDER, { recursive: true })
    .then(() => writeFile(copy, serialize(value)))
    .then(() => rename(copy, `${FOLDER}/${name}`))
    // Whoever can't write here works it out again at the next start.
    .catch((error: Error) => console.warn(`What was learned isn’t kept: ${error.message}`))
  return value
}

/** Lets go of all that this process had no use for: it was learned of other examples. */
export async function forgetOthers(): Promise<void> {
  const others = (await readdir(FOLDER)).filter((name) => !used.has(name))
  await Promise.all(others.map((name) => rm(`${FOLDER}/${name}`)))
}
