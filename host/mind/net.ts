import { type Random, seeded } from '../../src/looks/seeded'
import type { Example, Sentence } from './judge'
import { type Inputs, Layer, sumsOf } from './layer'
import { Wording } from './wording'

/** What sentences can have in common that want the same: so many things between their words and the options. */
const HIDDEN = 128
const ROUNDS = 4 // through all examples
const BATCH = 64 // examples
const RATE = 0.04
/** How strongly the words of a sentence come in. */
const STRENGTH = 5
/** What is left out by chance, so that nothing is learned by heart. */
const LEFT_OUT = Object.freeze({ heard: 0.2, hidden: 0.2 })
/** A trait that only one example has tells nothing of the next sentence. */
const FEWEST = 2

/**
 * Learns from many thousand examples which option a sentence is for: a network of two layers. Of so many it learns the
 * meaning of words by itself: knowing that of whole sentences beforehand, as a `Judge` does, made it no better. The same
 * examples always teach it the same.
 */
export class Net {
  private readonly rows: ReadonlyMap<string, number>
  private readonly wording: Wording
  private readonly inner: Float32Array
  private readonly outer: Float32Array
  readonly learned: Float32Array

  /** `learned` is what an earlier one has learned of the same examples. */
  constructor(
    private readonly options: readonly string[],
    examples: readonly Example[],
    learned?: Float32Array,
  ) {
    this.wording = new Wording(examples.map(({ traits }) => traits))
    this.rows = new Map(this.wording.sharedBy(FEWEST).map((trait, row) => [trait, row]))
    this.learned = learned ?? new Float32Array((this.rows.size + options.length) * HIDDEN)
    this.inner = this.learned.subarray(0, this.rows.size * HIDDEN)
    this.outer = this.learned.subarray(this.rows.size * HIDDEN)
    if (!learned) this.learn(examples)
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    const hidden = this.hear(this.inputsOf(sentence))
    const chances = this.weigh(hidden)
    return new Map(this.options.map((option, i) => [option, chances[i]]))
  }

  private hear(inputs: Inputs): Float32Array {
    return sumsOf(this.inner, HIDDEN, inputs).map((sum) => Math.max(0, sum))
  }

  private weigh(hidden: Float32Array): Float32Array {
    return shares(sumsOf(this.outer, this.options.length, wholly(hidden)))
  }

  private learn(examples: readonly Example[]): void {
    const { options } = this
    const random = seeded()
    const inner = new Layer(this.inner, HIDDEN, 0.06, random)
    const outer = new Layer(this.outer, options.length, 0.15, random)
    const lessons = examples.map((example) => ({
      inputs: this.inputsOf(example),
      option: options.indexOf(example.option),
    }))
    const steps = ROUNDS * lessons.length
    for (let step = 0; step < steps; step++) {
      // Each round in another order.
      if (step % lessons.length === 0) shuffle(lessons, random)
      const { inputs, option } = lessons[step % lessons.length]
      const heard = { ...inputs, amounts: without(LEFT_OUT.heard, inputs.amounts, random) }
      const hidden = without(LEFT_OUT.hidden, this.hear(heard), random)
      const wrong = this.weigh(hidden)
      wrong[option] -= 1
      inner.correct(heard, outer.partsIn(wholly(hidden), wrong))
      outer.correct(wholly(hidden), wrong)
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

const wholly = (amounts: Float32Array): Inputs => ({ rows: Int32Array.from(amounts.keys()), amounts })

/** The same without a share of them; the others are raised, so that they come to as much. */
const without = (share: number, amounts: Float32Array, random: Random): Float32Array =>
  amounts.map((amount) => (random() < share ? 0 : amount / (1 - share)))

function shares(scores: Float32Array): Float32Array {
  const most = Math.max(...scores)
  const odds = scores.map((score) => Math.exp(score - most))
  const all = odds.reduce((sum, each) => sum + each, 0)
  return odds.map((each) => each / all)
}

function shuffle(list: unknown[], random: Random): void {
  for (let i = list.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[list[i], list[j]] = [list[j], list[i]]
  }
}
