import { wordingOf } from './features'
import type { Sentence } from './judge'
import { product } from './matrices'
import type { Meaning } from './meaning'
import { readWeights, writeWeights } from './weight-file'

/** How strongly a meaning comes in, beside the words. */
const STRENGTH = 5

/** How coarse the weights are written: the more levels, the larger the file. */
const STEPS = Object.freeze({
  words: 0.05,
  /**
   * Where there are many traits, most are rare and decide little, and nothing is left of them: that takes nine tenths off the
   * file, and of 2,750 sentences that it hadn't learned 5 more were taken for another tool's.
   */
  manyWords: 0.12,
  meant: 0.02,
  outer: 0.03,
})
const MANY = 20_000 // traits

/** All that a net knows. */
export interface Learned {
  /** From each trait to what is hidden, from each number of a meaning, and on from there to the options. */
  readonly words: Float32Array
  readonly meant: Float32Array
  readonly outer: Float32Array
}

/** What it tells apart, and by what. */
export interface Vocabulary {
  readonly options: readonly string[]
  /** What more than a few sentences have. */
  readonly traits: readonly string[]
}

/** Traits of a sentence by their rows, each with how much it counts. */
export type Inputs = readonly (readonly [row: number, amount: number])[]

/**
 * Tells which option a sentence is for: a network of two layers over its words and its meaning, which `learnNet` teaches.
 *
 * Of 100 sentences by strangers it took 80 rightly. Without meanings it was 72, without the hidden layer 76, and the nearest
 * examples alone came to 69.
 */
export class Net {
  private readonly rows: ReadonlyMap<string, number>
  /** What sentences can have in common that want the same: so many things between their words and the options. */
  readonly hidden: number

  constructor(
    private readonly vocabulary: Vocabulary,
    private readonly learned: Learned,
  ) {
    this.rows = new Map(vocabulary.traits.map((trait, row) => [trait, row]))
    this.hidden = learned.outer.length / vocabulary.options.length
  }

  /** The one that `npm run learn` has written under a name. */
  static read(name: string): Net {
    const { words: vocabulary, tables } = readWeights<Vocabulary>(name)
    const [words, meant, outer] = tables.map(({ numbers }) => numbers)
    return new Net(vocabulary, { words, meant, outer })
  }

  write(name: string): void {
    const { vocabulary, learned, hidden } = this
    const { options, traits } = vocabulary
    const tables = [
      { width: hidden, numbers: learned.words, step: traits.length > MANY ? STEPS.manyWords : STEPS.words },
      { width: hidden, numbers: learned.meant, step: STEPS.meant },
      { width: options.length, numbers: learned.outer, step: STEPS.outer },
    ]
    writeWeights(name, { words: vocabulary, tables })
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances({ text, meaning }: Sentence): ReadonlyMap<string, number> {
    const meanings = stacked([{ meaning }], this.learned.meant.length / this.hidden)
    const chances = this.weigh(this.hear([this.inputsOf(text)], meanings))
    return new Map(this.vocabulary.options.map((option, i) => [option, chances[i]]))
  }

  /** What is hidden in some sentences: a row for each. */
  hear(sentences: readonly Inputs[], meanings: Float32Array): Float32Array {
    const { hidden: width, learned } = this
    const { words, meant } = learned
    const all =
      meanings.length > 0
        ? product(meanings, meanings.length / sentences.length, meant, width)
        : new Float32Array(sentences.length * width)
    for (const [i, inputs] of sentences.entries()) {
      const sums = all.subarray(i * width, (i + 1) * width)
      for (const [row, amount] of inputs)
        for (let k = 0, at = row * width; k < width; k++) sums[k] += amount * words[at + k]
      for (let k = 0; k < width; k++) if (sums[k] < 0) sums[k] = 0
    }
    return all
  }

  /** The chances that come of it: a row for each sentence. */
  weigh(hidden: Float32Array): Float32Array {
    const { length } = this.vocabulary.options
    const chances = product(hidden, this.hidden, this.learned.outer, length)
    for (let from = 0; from < chances.length; from += length) share(chances.subarray(from, from + length))
    return chances
  }

  inputsOf(text: string): Inputs {
    return [...wordingOf(text)].flatMap(([trait, amount]) => {
      const row = this.rows.get(trait)
      return row === undefined ? [] : [[row, amount] as const]
    })
  }
}

/** Meanings as they come in, row by row. */
export function stacked(sentences: readonly { readonly meaning?: Meaning }[], size: number): Float32Array {
  const rows = new Float32Array(sentences.length * size)
  for (const [i, { meaning }] of sentences.entries()) if (meaning && size > 0) rows.set(meaning, i * size)
  for (let i = 0; i < rows.length; i++) rows[i] *= STRENGTH
  return rows
}

/** Turns scores into chances that add up to 1. */
function share(scores: Float32Array): void {
  const most = scores.reduce((a, b) => Math.max(a, b))
  let all = 0
  for (let i = 0; i < scores.length; i++) all += scores[i] = Math.exp(scores[i] - most)
  for (let i = 0; i < scores.length; i++) scores[i] /= all
}
