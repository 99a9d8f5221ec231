import { readFileSync, writeFileSync } from 'node:fs'
import { brotliCompressSync, brotliDecompressSync } from 'node:zlib'
import { clamp } from '../../src/skeleton/easing'

/** Numbers in rows of one width. */
export interface Table {
  readonly width: number
  readonly numbers: Float32Array
  /** How coarse they may be: they are written as so many steps, 127 at most. */
  readonly step: number
}

/** What was learned: words, and the numbers that belong to them. */
export interface Weights<Words> {
  readonly words: Words
  readonly tables: readonly Table[]
}

/** The line that a file begins with. After it come the tables, a byte a number. */
interface Head<Words> {
  readonly words: Words
  readonly tables: readonly { readonly width: number; readonly length: number; readonly step: number }[]
}

const fileOf = (name: string) => new URL(`weights/${name}.bin`, import.meta.url)

/** What `npm run learn` has written under a name. */
export function readWeights<Words>(name: string): Weights<Words> {
  const bytes = brotliDecompressSync(readFileSync(fileOf(name)))
  let at = bytes.indexOf('\n') + 1
  const head = JSON.parse(bytes.toString('utf8', 0, at)) as Head<Words>
  const tables = head.tables.map(({ width, length, step }) => {
    const steps = new Int8Array(bytes.buffer, bytes.byteOffset + at, length)
    at += length
    return { width, step, numbers: Float32Array.from(steps, (count) => count * step) }
  })
  return { words: head.words, tables }
}

export function writeWeights<Words>(name: string, { words, tables }: Weights<Words>): void {
  const head: Head<Words> = {
    words,
    tables: tables.map(({ width, numbers, step }) => ({ width, length: numbers.length, step })),
  }
  const steps = tables.map(({ numbers, step }) =>
    Int8Array.from(numbers, (number) => clamp(Math.round(number / step), -127, 127)),
  )
  const parts = [Buffer.from(`${JSON.stringify(head)}\n`), ...steps.map(({ buffer }) => Buffer.from(buffer))]
  writeFileSync(fileOf(name), brotliCompressSync(Buffer.concat(parts)))
}
