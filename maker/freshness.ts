import { createHash } from 'node:crypto'
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const LOCK = join(dirname(fileURLToPath(import.meta.url)), '..', 'package-lock.json')
/** Not that of types alone: through them all of the page would count, and any change of it make the characters anew. */
const LOCAL_IMPORT = /^(?:import|export)(?! type\b)(?:[^'"]*? from)? '(\.[^']+)'/gm

/**
 * A key over everything that a module's output depends on: its own text, that of every local module whose code it
 * runs, directly or not, and the versions of the packages.
 */
export async function makingKey(module: string): Promise<string> {
  const texts = new Map<string, string>()
  const waiting = [module, LOCK]
  for (const file of waiting) {
    if (texts.has(file)) continue
    const text = await readFile(file, 'utf8')
    texts.set(file, text)
    if (!file.endsWith('.ts')) continue
    for (const [, path] of text.matchAll(LOCAL_IMPORT))
      waiting.push(
        join(
          dirname(file),
          path!.replace(/(\.(ts|json))?$/, (end) => end || '.ts'),
        ),
      )
  }
  const hash = createHash('sha256')
  for (const text of texts.values()) hash.update(text).update('\0')
  return hash.digest('hex')
}

interface Made {
  /** What it was made from; none while it is being made. */
  readonly key?: string
  readonly files: readonly string[]
}

/** What lies in the output folder: each part's key and files, by the part's name. Paths are inside the folder. */
export class Ledger {
  readonly #folder: string
  readonly #file: string

  constructor(folder: string) {
    this.#folder = folder
    this.#file = join(folder, '.made.json')
  }

  isFresh(part: string, key: string): boolean {
    const made = this.#read()[part]
    return made?.key === key && made.files.every((file) => existsSync(join(this.#folder, file)))
  }

  /** A part is about to be made. Cut short, that leaves new files beside old ones, so from here on it isn't fresh. */
  begin(part: string): void {
    this.#note(part, { files: this.#read()[part]?.files ?? [] })
  }

  /** A part's files are all there. Answers those of before that no part makes any more. */
  finish(part: string, key: string, files: readonly string[]): string[] {
    const before = this.#read()[part]?.files ?? []
    this.#note(part, { key, files })
    const wanted = new Set(Object.values(this.#read()).flatMap((made) => made.files))
    return before.filter((file) => !wanted.has(file))
  }

  /** What can't be read tells nothing: then all is made anew. */
  #read(): Readonly<Record<string, Made>> {
    try {
      return JSON.parse(readFileSync(this.#file, 'utf8'))
    } catch {
      return {}
    }
  }

  /** In one go and as a whole: other parts are noted at any time, by other runs too. */
  #note(part: string, made: Made): void {
    const whole = `${this.#file}.${process.pid}`
    writeFileSync(whole, JSON.stringify({ ...this.#read(), [part]: made }, null, 1))
    renameSync(whole, this.#file)
  }
}
