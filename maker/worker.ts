/** Makes one part of a character: the module that makes it, the folder it goes to, and which piece, if any. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { WorkerMessage } from './make'
import type { MakePart } from './recipe'
import { writeFiles } from './write-files'

const tell = (message: WorkerMessage) => process.send?.(message)
const [module, folder, piece] = process.argv.slice(2) as [string, string, string?]
const { make }: { make: MakePart } = await import(pathToFileURL(module).href)
const files = await make(
  (step) => tell({ step }),
  (path) => readFile(join(folder, path)),
  piece,
)
await writeFiles(folder, files)
tell({ files: files.map(({ path }) => path) })
