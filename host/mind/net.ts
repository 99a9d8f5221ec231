import { type Random, seeded } from '../../src/looks/seeded'
import { bare, type Features, wordsOf } from './features'
import type { Example, Sentence } from './judge'
import { Layer } from './layer'
import { product } from './matrices'
import type { Meaning } from './meaning'
import { Wording } from './wording'

/** What sentences can have in common that want the same: so many things between their words and the options. */
const HIDDEN = 128
const ROUNDS = 6 // through all examples
const BATCH = 256 // examples
const RATE = 0.04
/** How strongly the words of a sentence come in, and its meaning. */
const STRENGTH = 5
/** What is left out by chance, so that nothing is learned by heart. */
const LEFT_OUT = 0.2
/** A trait that only one example has tells nothing of the next sentence. */
const FEWEST = 2
/** How much a part of a word counts. */
const PART = 0.3
/** Of the first words it counts where they stand: "you dance", "dance you". */
const FIRST = 3

/** All that a net knows. */
export interface Learned {
  readonly examples: number
  /** How many of them have each trait that more than one has. */
  readonly counts: ReadonlyMap<string, number>
  /** From each trait to what is hidden, from each number of a meaning, and on from there to the options. */
  readonly words: Float32Array
  readonly meant: Float32Array
  readonly outer: Float32Array
}

/** Traits of a sentence, and how much of each comes in. */
interface Inputs {
  readonly rows: Int32Array
  readonly amounts: Float32Array
}

/**
 * Learns from many thousand examples which option a sentence is for: a network of two layers over its words and its
 * meaning. The same examples and seed always teach it the same.
 *
 * Of 240 lines of small talk by strangers it knew what 220 were about, and 209 without their meaning. Twice as much that is
 * hidden added nothing.
 */
export class Net {
  private readonly rows: ReadonlyMap<string, number>
  private readonly wording: Wording

  constructor(
    private readonly options: readonly string[],
    private readonly learned: Learned,
  ) {
    this.wording = new Wording(learned.examples, learned.counts)
    this.rows = new Map([...learned.counts.keys()].map((trait, row) => [trait, row]))
  }

  static learn(options: readonly string[], examples: readonly Example[], seed: number): Learned {
    const { counts } = Wording.of(
      examples.map(({ text }) => traitsOf(text)),
      FEWEST,
    )
    const random = seeded(seed)
    const words = new Layer(counts.size * HIDDEN, 0.06, random)
    const meant = new Layer((examples[0].meaning?.length ?? 0) * HIDDEN, 0.06, random)
    const outer = new Layer(options.length * HIDDEN, 0.15, random)
    const learned = {
      examples: examples.length,
      counts,
      words: words.weights,
      meant: meant.weights,
      outer: outer.weights,
    }
    const net = new Net(options, learned)
    const lessons = examples.map((example) => ({
      inputs: net.inputsOf(example),
      meaning: example.meaning,
      option: options.indexOf(example.option),
    }))
    for (let round = 0; round < ROUNDS; round++) {
      shuffle(lessons, random)
      for (let from = 0; from < lessons.length; from += BATCH) {
        const batch = lessons.slice(from, from + BATCH)
        const inputs = batch.map(({ inputs: { rows, amounts } }) => ({
          rows,
          amounts: leaveOut(amounts.slice(), random),
        }))
        const meanings = leaveOut(stacked(batch.map(({ meaning }) => meaning)), random)
        const hidden = leaveOut(net.hear(inputs, meanings), random)
        const wrong = net.weigh(hidden)
        // There is only one right option.
        for (const [i, { option }] of batch.entries()) wrong[i * options.length + option] -= 1
        const parts = product(wrong, options.length, outer.weights, options.length, 'b')
        for (let i = 0; i < parts.length; i++) if (hidden[i] === 0) parts[i] = 0
        const touched = new Set<number>()
        for (const [i, { rows, amounts }] of inputs.entries()) {
          for (let k = 0; k < rows.length; k++) {
            if (amounts[k] === 0) continue
            touched.add(rows[k])
            const row = rows[k] * HIDDEN
            for (let j = 0; j < HIDDEN; j++) words.slopes[row + j] += amounts[k] * parts[i * HIDDEN + j]
          }
        }
        outer.slopes.set(product(hidden, HIDDEN, wrong, options.length, 'a'))
        if (meanings.length > 0)
          meant.slopes.set(product(meanings, meanings.length / batch.length, parts, HIDDEN, 'a'))
        const rate = RATE * (1 - (round + from / lessons.length) / ROUNDS)
        for (const row of touched) words.step(rate, row * HIDDEN, (row + 1) * HIDDEN)
        for (const layer of [meant, outer]) layer.step(rate)
      }
    }
    return learned
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    const odds = this.weigh(this.hear([this.inputsOf(sentence)], stacked([sentence.meaning])))
    return new Map(this.options.map((option, i) => [option, odds[i]]))
  }

  /** What is hidden in some sentences: a row for each. */
  private hear(inputs: readonly Inputs[], meanings: Float32Array): Float32Array {
    const { words, meant } = this.learned
    const hidden =
      meanings.length > 0
        ? product(meanings, meanings.length / inputs.length, meant, HIDDEN)
        : new Float32Array(inputs.length * HIDDEN)
    for (const [i, { rows, amounts }] of inputs.entries()) {
      const sums = hidden.subarray(i * HIDDEN, (i + 1) * HIDDEN)
      for (let k = 0; k < rows.length; k++) {
        const [amount, row] = [amounts[k], rows[k] * HIDDEN]
        for (let j = 0; amount !== 0 && j < HIDDEN; j++) sums[j] += amount * words[row + j]
      }
      for (let j = 0; j < HIDDEN; j++) if (sums[j] < 0) sums[j] = 0
    }
    return hidden
  }

  /** The chances that come of it: a row for each sentence. */
  private weigh(hidden: Float32Array): Float32Array {
    const { length } = this.options
    const odds = product(hidden, HIDDEN, this.learned.outer, length)
    for (let from = 0; from < odds.length; from += length) share(odds.subarray(from, from + length))
    return odds
  }

  private inputsOf({ text }: Sentence): Inputs {
    const known = this.wording.weighed(traitsOf(text)).filter(([trait]) => this.rows.has(trait))
    return {
      rows: Int32Array.from(known, ([trait]) => this.rows.get(trait)!),
      amounts: Float32Array.from(known, ([, weight]) => weight * STRENGTH),
    }
  }
}

/** How a word begins and ends tells something of one that nobody has said before: "fiercer". */
function traitsOf(text: string): Features {
  const words = bare(text).split(' ')
  return new Map([
    ...wordsOf(text),
    ...words.flatMap((word) =>
      [`${word.slice(0, 4)}-`, `-${word.slice(-2)}`].map((part) => [part, PART] as const),
    ),
    ...words.slice(0, FIRST).map((word, i) => [`${i}: ${word}`, 1] as const),
  ])
}

/** Meanings as they come in, row by row; none of a language that the model doesn't know. */
function stacked(meanings: readonly (Meaning | undefined)[]): Float32Array {
  const length = meanings[0]?.length ?? 0
  const rows = new Float32Array(meanings.length * length)
  for (const [i, meaning] of meanings.entries()) rows.set(meaning ?? [], i * length)
  for (let i = 0; i < rows.length; i++) rows[i] *= STRENGTH
  return rows
}

/** Leaves out some of them; the others are raised, so that they come to as much. */
function leaveOut(amounts: Float32Array, random: Random): Float32Array {
  for (let i = 0; i < amounts.length; i++) amounts[i] = random() < LEFT_OUT ? 0 : amounts[i] / (1 - LEFT_OUT)
  return amounts
}

/** Turns scores into chances that add up to 1. */
function share(scores: Float32Array): void {
  const most = Math.max(...scores)
  let all = 0
  for (let i = 0; i < scores.length; i++) all += scores[i] = Math.exp(scores[i] - most)
  for (let i = 0; i < scores.length; i++) scores[i] /= all
}

function shuffle(list: unknown[], random: Random): void {
  for (let i = list.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[list[i], list[j]] = [list[j], list[i]]
  }
}
