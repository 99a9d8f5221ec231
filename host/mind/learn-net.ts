import { type Random, seeded } from '../../src/looks/seeded'
import { countTraits } from './features'
import type { Example } from './judge'
import { product } from './matrices'
import { type Learned, Net, stacked, type Vocabulary } from './net'

const BATCH = 64 // examples
const RATE = 0.5

interface Size {
  /** What sentences can have in common that want the same: so many things between their words and the options. */
  readonly hidden: number
  /** What is left out by chance, so that nothing is learned by heart. */
  readonly leftOut: number
  /** A trait that fewer examples have tells nothing of the next sentence. */
  readonly fewest: number
}
const SMALL: Size = Object.freeze({ hidden: 192, leftOut: 0.2, fewest: 2 })
/** Of 100 sentences by somebody new it takes 46 for the very thing that they want. With the sizes of a small one it was 43. */
const LARGE: Size = Object.freeze({ hidden: 320, leftOut: 0.4, fewest: 6 })
const sizeFor = (examples: number): Size => (examples > 50_000 ? LARGE : SMALL)

/** How often it goes through all examples: the fewer they are, the more often. */
const roundsFor = (examples: number): number => Math.max(12, Math.round(60_000 / examples))
/** Any will do: the same examples always teach the same. */
const SEED = 1

/** Learns from many thousand examples which option a sentence is for. */
export function learnNet(options: readonly string[], examples: readonly Example[]): [Vocabulary, Learned] {
  const random = seeded(SEED)
  const { hidden: width, leftOut, fewest } = sizeFor(examples.length)
  const traits = [...countTraits(examples)].flatMap(([trait, count]) => (count >= fewest ? [trait] : []))
  const vocabulary = { options, traits }
  const size = examples.find(({ meaning }) => meaning)?.meaning?.length ?? 0
  const words = new Layer(traits.length, width, 0.005, random)
  const meant = new Layer(size, width, 0.06, random)
  const outer = new Layer(width, options.length, 0.15, random)
  const learned = { words: words.weights, meant: meant.weights, outer: outer.weights }
  const net = new Net(vocabulary, learned)
  const places = new Map(options.map((option, i) => [option, i]))
  const lessons = examples.map(({ text, meaning, fits }) => ({
    inputs: net.inputsOf(text),
    meaning,
    fits: fits.map((option) => places.get(option)!),
  }))
  const rounds = roundsFor(examples.length)
  for (let round = 0; round < rounds; round++) {
    shuffle(lessons, random)
    for (let from = 0; from < lessons.length; from += BATCH) {
      const rate = RATE * (1 - (round + from / lessons.length) / rounds)
      const batch = lessons.slice(from, from + BATCH)
      const inputs = batch.map((lesson) =>
        lesson.inputs.flatMap(([row, amount]) =>
          random() < leftOut ? [] : [[row, amount / (1 - leftOut)] as const],
        ),
      )
      const meanings = leaveOut(stacked(batch, size), leftOut, random)
      const hidden = leaveOut(net.hear(inputs, meanings), leftOut, random)
      const wrong = net.weigh(hidden)
      for (const [i, { fits }] of batch.entries())
        for (const option of fits) wrong[i * options.length + option] -= 1 / fits.length
      const inside = product(wrong, options.length, outer.weights, options.length, 'b')
      for (let i = 0; i < inside.length; i++) if (hidden[i] === 0) inside[i] = 0
      for (const [i, heard] of inputs.entries()) {
        const slopes = inside.subarray(i * width, (i + 1) * width)
        for (const [row, amount] of heard) words.correct(row, slopes, amount, rate)
      }
      outer.correctAll(product(hidden, width, wrong, options.length, 'a'), rate)
      if (size > 0) meant.correctAll(product(meanings, size, inside, width, 'a'), rate)
    }
  }
  return [vocabulary, learned]
}

/** Weights of some inputs, a row for each. The more often a row was corrected, the less it still changes. */
class Layer {
  readonly weights: Float32Array
  private readonly corrected: Float32Array

  /** Begins with small weights of all kinds: equal ones would all learn the same. */
  constructor(
    rows: number,
    private readonly width: number,
    size: number,
    random: Random,
  ) {
    this.weights = Float32Array.from({ length: rows * width }, () => size * (2 * random() - 1))
    this.corrected = new Float32Array(rows).fill(1e-8)
  }

  /** Learns from how far an `amount` of an input has led astray. */
  correct(row: number, slopes: Float32Array, amount: number, rate: number): void {
    const { weights, corrected, width } = this
    let far = 0
    for (let i = 0; i < width; i++) far += slopes[i] * slopes[i]
    corrected[row] += amount * amount * far
    const step = (rate * amount) / Math.sqrt(corrected[row])
    for (let i = 0, at = row * width; i < width; i++) weights[at + i] -= step * slopes[i]
  }

  correctAll(slopes: Float32Array, rate: number): void {
    const { width } = this
    for (let row = 0; row * width < slopes.length; row++)
      this.correct(row, slopes.subarray(row * width, (row + 1) * width), 1, rate)
  }
}

/** Leaves out a share of them; the others are raised, so that they come to as much. */
function leaveOut(amounts: Float32Array, share: number, random: Random): Float32Array {
  for (let i = 0; i < amounts.length; i++) amounts[i] = random() < share ? 0 : amounts[i] / (1 - share)
  return amounts
}

function shuffle(list: unknown[], random: Random): void {
  for (let i = list.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[list[i], list[j]] = [list[j], list[i]]
  }
}
