/** Makes one part of a character: the module that makes it, the folder it goes to, and which piece, if any. */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { WorkerMessage } from './make'
import type { MakePart } from './recipe'

const tell = (message: WorkerMessage) => process.send?.(message)
const [module, folder, piece] = process.argv.slice(2) as [string, string, string?]
const { make }: { make: MakePart } = await import(pathToFileURL(module).href)
const files = await make(
  (step) => tell({ step }),
  (path) => readFile(join(folder, path)),
  piece,
)
for (const { path, bytes } of files) {
  await mkdir(dirname(join(folder, path)), { recursive: true })
  await writeFile(join(folder, path), bytes)
}
tell({ files: files.map(({ path }) => path) })
