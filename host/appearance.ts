import { createWriteStream } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { isFileName, LARGEST_FILE, MOST_PACKS, readPacks } from '../src/options/appearance-packs'
import { Archive, Refusal } from './archive'

/** An appearance pack as its index lists it. */
interface Pack {
  id: string
  label: string
  directory: string
  files: Record<string, { bytes: number }>
}

/** What the user installed for one character. The packs that she came with stay in her own folder. */
interface Kept {
  version: 1
  packs: Pack[]
}

const MB = 1024 * 1024
const LARGEST_ARCHIVE = 256 * MB
const LARGEST_PACKS = 512 * MB
const LARGEST_INDEX = 1 * MB
const INDEX = 'index.json'
const DAMAGED = 'index-damaged-'

/**
 * The appearance packs of a desktop's characters, those that came with them and those that the user
 * installs. A pack is on the shelf once the index names its folder; until then nothing of it counts,
 * so that an import that fails at any point has changed nothing.
 */
export class AppearanceShelf {
  /** Changes come one after another. */
  private changing: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly folder: string,
    private readonly characters: string,
  ) {}

  /** Clears away what an import left that was cut off by the end of the process. Before any other call. */
  async sweep(): Promise<void> {
    const entries = await readdir(this.folder, { withFileTypes: true }).catch(() => [])
    for (const { name: slug } of entries.filter((entry) => entry.isDirectory())) {
      const names = await readdir(join(this.folder, slug))
      // With its list mended all of it counts again.
      if (names.some((name) => name.startsWith(DAMAGED)) || !(await this.isSound(slug))) continue
      const { packs } = await this.kept(slug)
      const kept = new Set([INDEX, ...packs.map(({ directory }) => directory)])
      for (const name of names) {
        if (!kept.has(name)) await rm(join(this.folder, slug, name), { recursive: true })
      }
    }
  }

  /** Whether the list of what was installed can be read. One that can't is kept aside, and she goes on without. */
  private async isSound(slug: string): Promise<boolean> {
    const kept = await this.kept(slug).catch(() => null)
    if (Array.isArray(kept?.packs)) return true
    const aside = join(this.folder, slug, `${DAMAGED}${Date.now()}.json`)
    await rename(join(this.folder, slug, INDEX), aside)
    console.error(`The list of packs installed for ${slug} can't be read. It is still in ${aside}`)
    return false
  }

  /** The index of all packs of a character; `address` is where their folders are served. */
  async index(slug: string, address: string) {
    const { packs } = await this.kept(slug)
    const installed = new Set(packs.map(({ id }) => id))
    const own = (await this.own(slug)).packs.filter(({ id }) => !installed.has(id))
    return {
      version: 1,
      baseURL: address,
      packs: [...own.map((pack) => ({ ...pack, isHers: true })), ...packs],
    }
  }

  /** Where a file of a pack lies, or nothing for one that no pack lists. */
  async file(slug: string, directory: string, name: string): Promise<string | undefined> {
    const listed = ({ directory: its, files }: Pack) => its === directory && Object.hasOwn(files, name)
    if ((await this.kept(slug)).packs.some(listed)) return join(this.folder, slug, directory, name)
    const own = await this.own(slug)
    return own.packs.some(listed) ? join(own.folder, directory, name) : undefined
  }

  /** Installs the packs of an archive in place of those of the same name, and answers what they are called. */
  async install(slug: string, archive: AsyncIterable<Uint8Array>): Promise<string> {
    const place = join(this.folder, slug)
    await mkdir(place, { recursive: true })
    const file = join(place, `${crypto.randomUUID()}.new`)
    const made: string[] = []
    try {
      await pipeline(Readable.from(bounded(archive)), createWriteStream(file))
      const packs = await unpack(file, () => {
        const directory = crypto.randomUUID()
        made.push(directory)
        return { directory, path: join(place, directory) }
      })
      const own = (await this.own(slug)).packs
      await this.change(slug, (kept) => add(kept, packs, own))
      return packs.map(({ label }) => label).join(', ')
    } catch (error) {
      for (const directory of made) await rm(join(place, directory), { recursive: true, force: true })
      throw error
    } finally {
      await rm(file, { force: true })
    }
  }

  /** False when the user installed no such pack. One that she came with stays: nobody could bring it back. */
  remove(slug: string, id: string): Promise<boolean> {
    return this.change(slug, (kept) => {
      const packs = kept.packs.filter((pack) => pack.id !== id)
      return packs.length < kept.packs.length ? { ...kept, packs } : null
    })
  }

  /** Writes a new index, and frees the folders that it names no more. Null changes nothing. */
  private change(slug: string, next: (kept: Kept) => Kept | null): Promise<boolean> {
    const change = this.changing.then(async () => {
      const kept = await this.kept(slug)
      const changed = next(kept)
      if (!changed) return false
      const place = join(this.folder, slug)
      await mkdir(place, { recursive: true })
      await writeFile(join(place, `${INDEX}.new`), JSON.stringify(changed))
      await rename(join(place, `${INDEX}.new`), join(place, INDEX))
      const left = kept.packs.filter(
        ({ directory }) => !changed.packs.some((pack) => pack.directory === directory),
      )
      // The change holds whatever becomes of the old folders; the next start clears them away.
      for (const { directory } of left) await rm(join(place, directory), { recursive: true }).catch(() => {})
      return true
    })
    this.changing = change.catch(() => {})
    return change
  }

  private async kept(slug: string): Promise<Kept> {
    const kept = await readJson(join(this.folder, slug, INDEX))
    return (kept as Kept | undefined) ?? { version: 1, packs: [] }
  }

  /** The packs in her own folder. */
  private async own(slug: string): Promise<{ folder: string; packs: Pack[] }> {
    const info = (await readJson(join(this.characters, slug, 'info.json'))) as
      | { appearance?: string }
      | undefined
    if (!info?.appearance) return { folder: '', packs: [] }
    const index = join(this.characters, slug, info.appearance)
    const { packs = [] } = ((await readJson(index)) ?? {}) as { packs?: Pack[] }
    return { folder: dirname(index), packs }
  }
}

function add(kept: Kept, packs: readonly Pack[], own: readonly Pack[]): Kept {
  const ids = new Set(packs.map(({ id }) => id))
  const all = [...kept.packs.filter(({ id }) => !ids.has(id)), ...packs]
  const listed = new Set([...own, ...all].map(({ id }) => id))
  if (listed.size > MOST_PACKS) throw new Refusal(`There is room for ${MOST_PACKS} packs. Remove one first.`)
  return { ...kept, packs: all }
}

async function* bounded(archive: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let bytes = 0
  for await (const chunk of archive) {
    bytes += chunk.length
    if (bytes > LARGEST_ARCHIVE) throw new Refusal(`The archive is larger than ${LARGEST_ARCHIVE / MB} MB.`)
    yield chunk
  }
}

/** Writes the listed files of every pack into a folder of its own, which `place` names, and nothing else. */
async function unpack(file: string, place: () => { directory: string; path: string }): Promise<Pack[]> {
  const archive = await Archive.open(file, LARGEST_PACKS)
  try {
    const index = archive.names
      .filter((name) => posix.basename(name) === INDEX && !name.startsWith('__MACOSX/'))
      .sort((a, b) => a.split('/').length - b.split('/').length)[0]
    if (!index) throw new Refusal('This is no appearance pack: it has no index.json.')
    const packs = readIndex(await archive.text(index, LARGEST_INDEX))
    const sizes = packs.flatMap(({ files }) => Object.values(files)).map(({ bytes }) => bytes)
    if (sizes.reduce((sum, bytes) => sum + bytes, 0) > LARGEST_PACKS) {
      throw new Refusal(`The packs are larger than ${LARGEST_PACKS / MB} MB.`)
    }
    const installed: Pack[] = []
    for (const pack of packs) {
      const { directory, path } = place()
      await mkdir(path)
      for (const [name, { bytes }] of Object.entries(pack.files)) {
        const from = posix.join(posix.dirname(index), pack.directory, name)
        await archive.save(from, bytes, join(path, name))
      }
      installed.push({ ...pack, directory })
    }
    return installed
  } finally {
    archive.close()
  }
}

/** The packs that an archive's index lists, by the same rules as the page reads them with. */
function readIndex(text: string): Pack[] {
  try {
    const index = JSON.parse(text) as { packs: Pack[] }
    const read = readPacks({ ...index, baseURL: './' }, new URL('http://localhost/'))
    const ids = new Set(read.map(({ id }) => id))
    if (read.length === 0 || ids.size < read.length) throw new Error('Invalid appearance library.')
    for (const { files } of index.packs) {
      for (const [name, file] of Object.entries(files)) {
        const sound = isFileName(name) && Number.isInteger(file?.bytes) && file.bytes >= 0
        if (!sound || file.bytes > LARGEST_FILE) throw new Error('Invalid appearance resource.')
      }
    }
    return index.packs.map((pack, at) => ({ ...pack, label: read[at].label }))
  } catch (error) {
    throw new Refusal(error instanceof SyntaxError ? 'Invalid appearance library.' : (error as Error).message)
  }
}

async function readJson(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
