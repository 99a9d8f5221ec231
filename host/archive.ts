import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { crc32 } from 'node:zlib'
import { type Entry, getFileNameLowLevel, openPromise, validateFileName, type ZipFile } from 'yauzl'

/** Why something from outside wasn't taken, in words for the user. */
export class Refusal extends Error {}

const MOST_ENTRIES = 10_000

/** A zip file from outside. Nothing of it is believed: names, sizes and contents are checked as they are read. */
export class Archive {
  private constructor(
    private readonly zip: ZipFile,
    private readonly entries: ReadonlyMap<string, Entry>,
  ) {}

  /** Refuses one that is broken, reaches out of its own folder or says itself that it holds more than `most` bytes. */
  static async open(path: string, most: number): Promise<Archive> {
    const broken = () => new Refusal('The archive is broken or incomplete.')
    const zip = await openPromise(path, { autoClose: false, decodeStrings: false }).catch(() => null)
    if (!zip) throw broken()
    try {
      if (zip.entryCount > MOST_ENTRIES) throw new Refusal('The archive holds too many files.')
      return new Archive(zip, await readEntries(zip, most))
    } catch (error) {
      zip.close()
      throw error instanceof Refusal ? error : broken()
    }
  }

  get names(): readonly string[] {
    return [...this.entries.keys()]
  }

  /** The text of a file of at most `most` bytes. */
  async text(name: string, most: number): Promise<string> {
    const chunks: Buffer[] = []
    for await (const chunk of this.read(name, most)) chunks.push(chunk)
    return Buffer.concat(chunks).toString('utf8')
  }

  /** Writes a file of exactly that many bytes to a new place. */
  async save(name: string, bytes: number, path: string): Promise<void> {
    if (this.entries.get(name)?.uncompressedSize !== bytes) {
      throw new Refusal(`${name} is missing or has another size than the pack says.`)
    }
    await pipeline(Readable.from(this.read(name, bytes)), createWriteStream(path, { flags: 'wx' }))
  }

  close(): void {
    this.zip.close()
  }

  private async *read(name: string, most: number): AsyncGenerator<Buffer> {
    const entry = this.entries.get(name)
    if (!entry) throw new Refusal(`${name} is missing.`)
    if (entry.uncompressedSize > most) throw new Refusal(`${name} is too large.`)
    let bytes = 0
    let sum = 0
    try {
      const stream: AsyncIterable<Buffer> = await this.zip.openReadStreamPromise(entry)
      for await (const chunk of stream) {
        // A size in the archive is a claim: a few bytes may unpack to any number.
        bytes += chunk.length
        if (bytes > most) throw new Refusal(`${name} is too large.`)
        sum = crc32(chunk, sum)
        yield chunk
      }
    } catch (error) {
      throw error instanceof Refusal ? error : new Refusal(`${name} is broken.`)
    }
    if (sum !== entry.crc32) throw new Refusal(`${name} is broken.`)
  }
}

async function readEntries(zip: ZipFile, most: number): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>()
  let bytes = 0
  for await (const entry of zip.eachEntry()) {
    const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry
    const name = getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false)
    if (validateFileName(name)) throw new Refusal(`The archive reaches out of its own folder: ${name}`)
    bytes += entry.uncompressedSize
    if (bytes > most) throw new Refusal(`The archive holds more than ${most / 1024 ** 2} MB.`)
    entries.set(name, entry)
  }
  return entries
}
