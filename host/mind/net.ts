import { type Random, seeded } from '../../src/looks/seeded'
import type { Example, Sentence } from './judge'
import { type Inputs, Layer, sumUp } from './layer'
import { Wording } from './wording'

/** What sentences can have in common that want the same: so many things between their words and the options. */
const HIDDEN = 128
const ROUNDS = 5 // through all examples
const BATCH = 64 // examples
const RATE = 0.04
/** How strongly the words of a sentence come in. */
const STRENGTH = 5
/** What is left out by chance, so that nothing is learned by heart. */
const LEFT_OUT = Object.freeze({ heard: 0.2, hidden: 0.2 })
/** A trait that only one example has tells nothing of the next sentence. */
const FEWEST = 2

/** All that a net knows. */
export interface Learned {
  readonly examples: number
  /** How many of them have each trait that more than one has. */
  readonly counts: ReadonlyMap<string, number>
  readonly inner: Float32Array
  readonly outer: Float32Array
}

/**
 * Learns from many thousand examples which option a sentence is for: a network of two layers. Of so many it learns the
 * meaning of words by itself: knowing that of whole sentences beforehand, as a `Judge` does, made it no better. The same
 * examples always teach it the same.
 */
export class Net {
  private readonly rows: ReadonlyMap<string, number>
  private readonly wording: Wording
  /** What the sentence at hand comes to. */
  private readonly hidden: Inputs = {
    rows: Int32Array.from(Array(HIDDEN).keys()),
    amounts: new Float32Array(HIDDEN),
  }
  private readonly odds: Float32Array

  constructor(
    private readonly options: readonly string[],
    private readonly learned: Learned,
  ) {
    this.odds = new Float32Array(options.length)
    this.wording = new Wording(learned.examples, learned.counts)
    this.rows = new Map([...learned.counts.keys()].map((trait, row) => [trait, row]))
  }

  static learn(options: readonly string[], examples: readonly Example[]): Learned {
    const { counts } = Wording.of(
      examples.map(({ traits }) => traits),
      FEWEST,
    )
    const inner = new Float32Array(counts.size * HIDDEN)
    const outer = new Float32Array(options.length * HIDDEN)
    const learned = { examples: examples.length, counts, inner, outer }
    new Net(options, learned).learn(examples)
    return learned
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    this.hear(this.inputsOf(sentence))
    this.weigh()
    return new Map(this.options.map((option, i) => [option, this.odds[i]]))
  }

  private hear(inputs: Inputs): void {
    const { amounts } = this.hidden
    sumUp(this.learned.inner, inputs, amounts)
    for (let i = 0; i < HIDDEN; i++) if (amounts[i] < 0) amounts[i] = 0
  }

  private weigh(): void {
    sumUp(this.learned.outer, this.hidden, this.odds)
    share(this.odds)
  }

  private learn(examples: readonly Example[]): void {
    const { options, learned, hidden, odds } = this
    const random = seeded()
    const inner = new Layer(learned.inner, HIDDEN, 0.06, random)
    const outer = new Layer(learned.outer, options.length, 0.15, random)
    const lessons = examples.map((example) => ({
      inputs: this.inputsOf(example),
      option: options.indexOf(example.option),
    }))
    const parts = new Float32Array(HIDDEN)
    const steps = ROUNDS * lessons.length
    for (let step = 0; step < steps; step++) {
      // Each round in another order.
      if (step % lessons.length === 0) shuffle(lessons, random)
      const { inputs, option } = lessons[step % lessons.length]
      const heard = { ...inputs, amounts: inputs.amounts.slice() }
      leaveOut(LEFT_OUT.heard, heard.amounts, random)
      this.hear(heard)
      leaveOut(LEFT_OUT.hidden, hidden.amounts, random)
      this.weigh()
      // How wrong each of them is: there is only one right one.
      odds[option] -= 1
      outer.partsIn(hidden, odds, parts)
      inner.correct(heard, parts)
      outer.correct(hidden, odds)
      if (step % BATCH < BATCH - 1) continue
      for (const layer of [inner, outer]) layer.step(RATE * (1 - step / steps))
    }
  }

  private inputsOf({ traits }: Sentence): Inputs {
    const known = this.wording.weighed(traits).filter(([trait]) => this.rows.has(trait))
    return {
      rows: Int32Array.from(known, ([trait]) => this.rows.get(trait)!),
      amounts: Float32Array.from(known, ([, weight]) => weight * STRENGTH),
    }
  }
}

/** Leaves out a share of them; the others are raised, so that they come to as much. */
function leaveOut(share: number, amounts: Float32Array, random: Random): void {
  for (let i = 0; i < amounts.length; i++) amounts[i] = random() < share ? 0 : amounts[i] / (1 - share)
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
