import { countTraits, type Wording, wordingOf } from './features'
import type { Meaning } from './meaning'

export interface Sentence {
  /** What is said, bare. */
  readonly text: string
  /** Absent for a language that the model doesn't know. */
  readonly meaning?: Meaning
}

export interface Example extends Sentence {
  /** The options that it's an example of: any of them would do. */
  readonly fits: readonly string[]
}

/** How much of what makes two sentences alike is their meaning; the rest is their words. */
const MEANING = 0.6
/** How much more the last bit of likeness tells than the first: any two sentences point somewhat the same way. */
const CLOSE = 2
/** How freely an example may be taken for another option than its own. */
const DOUBT = 0.2
/** How much surer a better score makes: the more others there are, the more of them have some chance. */
const surenessAmong = (options: number): number => 6 + 3 * Math.log(options)

/**
 * Weighs sentences against options that it knows by few examples, as they come with a question. It is a regression over how
 * alike the sentence is to each example, solved at once: 400 of them in a tenth of a second.
 */
export class Judge {
  /** How many examples have each trait. */
  private readonly counts: ReadonlyMap<string, number>
  private readonly words: readonly Wording[]
  /** How much each example speaks for each option: a row for each. */
  private readonly learned: readonly Float64Array[]

  constructor(
    private readonly options: readonly string[],
    private readonly examples: readonly Example[],
  ) {
    this.counts = countTraits(examples)
    this.words = examples.map(({ text }) => this.weighed(text))
    const alike = examples.map((example) => this.likeness(example))
    for (const [i, row] of alike.entries()) row[i] += DOUBT
    const wanted = examples.map(({ fits }) =>
      Float64Array.from(options, (option) => Number(fits.includes(option)) / fits.length),
    )
    this.learned = solved(alike, wanted)
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    const alike = this.likeness(sentence)
    const sureness = surenessAmong(this.options.length)
    const odds = this.options.map((_, option) =>
      Math.exp(sureness * alike.reduce((sum, share, i) => sum + share * this.learned[i][option], 0)),
    )
    const all = odds.reduce((sum, each) => sum + each, 0)
    return new Map(this.options.map((option, i) => [option, odds[i] / all]))
  }

  /** How alike a sentence is to each of the examples, up to 1. */
  private likeness({ text, meaning }: Sentence): Float64Array {
    const words = this.weighed(text)
    return Float64Array.from(this.examples, (example, i) => {
      const both = meaning && example.meaning
      const near = both ? MEANING * Math.exp(CLOSE * (dot(meaning, example.meaning) - 1)) : 0
      let shared = 0
      for (const [trait, weight] of words) shared += weight * (this.words[i].get(trait) ?? 0)
      return near + (both ? 1 - MEANING : 1) * shared
    })
  }

  /** Rare traits tell most. The squares of all weights add up to 1. */
  private weighed(text: string): Wording {
    const weights = [...wordingOf(text)].map(([trait, amount]) => {
      const rarity = Math.log((this.examples.length + 1) / ((this.counts.get(trait) ?? 0) + 0.5))
      return [trait, amount * rarity] as const
    })
    const length = Math.hypot(...weights.map(([, weight]) => weight)) || 1
    return new Map(weights.map(([trait, weight]) => [trait, weight / length]))
  }
}

function dot(a: Meaning, b: Meaning): number {
  let sum = 0
  for (let i = 0; i < a.length; i++) sum += a[i] * b[i]
  return sum
}

/** Solves a · x = b for a symmetric, positive matrix, row by row; both are used up. */
function solved(a: readonly Float64Array[], b: readonly Float64Array[]): readonly Float64Array[] {
  const subtract = (to: Float64Array, row: Float64Array, share: number, from = 0) => {
    for (let i = from; i < to.length; i++) to[i] -= share * row[i]
  }
  for (const [pivot, row] of a.entries()) {
    for (let below = pivot + 1; below < a.length; below++) {
      const share = row[below] / row[pivot]
      // What is left of it counts no more.
      subtract(a[below], row, share, below)
      subtract(b[below], b[pivot], share)
    }
  }
  for (let pivot = a.length - 1; pivot >= 0; pivot--) {
    for (let i = 0; i < b[pivot].length; i++) b[pivot][i] /= a[pivot][pivot]
    for (let above = 0; above < pivot; above++) subtract(b[above], b[pivot], a[above][pivot])
  }
  return b
}
