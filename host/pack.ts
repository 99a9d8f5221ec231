import { mkdir, readdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants } from 'node:zlib'
import { isPacked, packedCopy } from './files'

/** What a first visitor waits for. Moves and other clothes come later, and are packed as they are asked for. */
const AWAITED = /^dist\/page\/(?!vendor\/)|^character\/[^/]+\/(model|speech|shapes)\.\w+$/

/** A twelfth smaller than what the host packs as it goes, for twenty times the work. */
const EFFORT = { params: { [constants.BROTLI_PARAM_QUALITY]: constants.BROTLI_MAX_QUALITY } }
const compress = promisify(brotliCompress)

/** Packs a file as small as it gets, unless that is done. */
async function pack(file: string): Promise<void> {
  const copy = packedCopy(file)
  const [source, packed] = await Promise.all([stat(file), stat(copy).catch(() => null)])
  if (!source.isFile() || (packed && packed.mtimeMs >= source.mtimeMs)) return
  await mkdir(dirname(copy), { recursive: true })
  // Whole or not at all: half a copy would be sent as long as the file stays as it is.
  await writeFile(`${copy}.new`, await compress(await readFile(file), EFFORT))
  await rename(`${copy}.new`, copy)
}

const found = await Promise.all(
  ['dist/page', 'character'].map(async (folder) =>
    (await readdir(folder, { recursive: true })).map((name) => join(folder, name)),
  ),
)
await Promise.all(
  found
    .flat()
    .filter((file) => AWAITED.test(file) && !isPacked(file))
    .map(pack),
)
