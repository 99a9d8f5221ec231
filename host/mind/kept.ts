import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'

const FOLDER = 'node_modules/.cache/mind'

const used = new Set<string>()

/** Numbers that took long to work out, by all that they come from. They outlast the process. */
export async function recall(from: unknown): Promise<Float32Array | undefined> {
  const bytes = await readFile(fileOf(from)).catch(() => null)
  return bytes ? new Float32Array(Uint8Array.from(bytes).buffer) : undefined
}

/** Whoever can't write here works them out again at the next start. */
export async function keep(from: unknown, numbers: Float32Array): Promise<void> {
  const file = fileOf(from)
  const copy = `${file}.${crypto.randomUUID()}`
  await mkdir(FOLDER, { recursive: true })
    .then(() => writeFile(copy, numbers))
    .then(() => rename(copy, file))
    .catch((error: Error) => console.warn(`What was learned isn’t kept: ${error.message}`))
}

/** Lets go of all that this process had no use for: it was learned of other examples. */
export async function forgetOthers(): Promise<void> {
  const others = (await readdir(FOLDER)).filter((name) => !used.has(`${FOLDER}/${name}`))
  await Promise.all(others.map((name) => rm(`${FOLDER}/${name}`)))
}

function fileOf(from: unknown): string {
  const file = `${FOLDER}/${createHash('sha256').update(JSON.stringify(from)).digest('hex')}`
  used.add(file)
  return file
}
