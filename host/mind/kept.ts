import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { deserialize, serialize } from 'node:v8'

/** Numbers that take long to work out, by what they were worked out from. They outlast the process. */
export class Kept {
  private isNew = false

  private constructor(
    private readonly file: string,
    private readonly numbers: Map<string, Float32Array>,
  ) {}

  static async open(file: string): Promise<Kept> {
    const numbers = await readFile(file)
      .then((bytes) => new Map(deserialize(bytes) as Map<string, Float32Array>))
      .catch(() => new Map<string, Float32Array>()) // Nothing yet, or half a file: it is worked out again.
    return new Kept(file, numbers)
  }

  get(key: string): Float32Array | undefined {
    return this.numbers.get(key)
  }

  set(key: string, numbers: Float32Array): void {
    if (this.numbers.get(key) === numbers) return
    this.numbers.set(key, numbers)
    this.isNew = true
  }

  /** Whoever can't write here works it out again at the next start. */
  async save(): Promise<void> {
    if (!this.isNew) return
    this.isNew = false
    const copy = `${this.file}.${crypto.randomUUID()}`
    await mkdir(dirname(this.file), { recursive: true })
      .then(() => writeFile(copy, serialize(this.numbers)))
      .then(() => rename(copy, this.file))
      .catch((error: Error) => console.warn(`What was learned isn’t kept: ${error.message}`))
  }
}
