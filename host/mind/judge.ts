import { featuresOf } from './features'
import { products, solve } from './matrices'
import type { Meaning } from './meaning'
import { Wording } from './wording'

export interface Sentence {
  readonly text: string
  /** Absent for a language that the model doesn't know. */
  readonly meaning?: Meaning
}

export interface Example extends Sentence {
  /** What it is an example of. A second word names a kind of the first: "motion closer" is a "motion". */
  readonly option: string
}

/** How much of what makes two sentences alike is their meaning; the rest is their words. */
const MEANING = 0.6
/** How much more the last bit of likeness tells than the first: any two sentences point somewhat the same way. */
const CLOSE = 2
/** How freely an example may be taken for another option than its own. */
const DOUBT = 0.1
/** Where a trait is that no example has. */
const NOWHERE = { examples: [], weights: [] }
/** How much surer a better score makes: the more others there are, the more of them have some chance. */
const surenessAmong = (options: number): number => 6 + 3 * Math.log(options)

/**
 * Weighs sentences of one language against options that it knows by examples. It is a regression over how alike the
 * sentence is to each example, solved at once: the same examples always give the same judge.
 *
 * Of 232 sentences that neither had seen it took 199 rightly, where patterns for single words took 135. Words alone, or
 * meanings alone, do worse than both; kinds of words ("kilt" is clothes) added nothing.
 */
export class Judge {
  private readonly groups: readonly string[]
  /** Of each trait, the examples that have it. */
  private readonly having = new Map<string, { readonly examples: number[]; readonly weights: number[] }>()
  private readonly wording: Wording
  /** How much each example speaks for each group, and then for each option. */
  readonly learned: Float32Array

  /** `learned` is what an earlier judge has learned of the same examples. */
  constructor(
    private readonly options: readonly string[],
    private readonly examples: readonly Example[],
    learned?: Float32Array,
  ) {
    this.groups = [...new Set(options.map(groupOf))]
    this.wording = Wording.of(examples.map(({ text }) => featuresOf(text)))
    for (const [example, sentence] of examples.entries()) {
      for (const [trait, weight] of this.weighed(sentence)) {
        const having = this.having.get(trait) ?? { examples: [], weights: [] }
        having.examples.push(example)
        having.weights.push(weight)
        this.having.set(trait, having)
      }
    }
    this.learned = learned ?? this.learn()
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    const { groups, options, learned } = this
    const scores = new Float64Array(groups.length + options.length)
    for (const [example, alike] of this.likeness([sentence]).entries()) {
      for (let i = 0; i < scores.length; i++) scores[i] += alike * learned[example * scores.length + i]
    }
    const kinds = options.map((option, i) => ({ option, score: scores[groups.length + i] }))
    const chances = shares(scores.subarray(0, groups.length))
    return new Map(
      groups.flatMap((group, i) => {
        const inside = kinds.filter(({ option }) => groupOf(option) === group)
        const share = shares(inside.map(({ score }) => score))
        return inside.map(({ option }, j) => [option, chances[i] * share[j]] as const)
      }),
    )
  }

  private learn(): Float32Array {
    const { groups, options, examples } = this
    const size = examples.length
    if (size === 0) return new Float32Array()
    const wanted = examples.flatMap(({ option }) => [
      ...groups.map((group) => Number(group === groupOf(option))),
      ...options.map((one) => Number(one === option)),
    ])
    const alike = this.likeness(examples)
    for (let i = 0; i < size; i++) alike[i * size + i] += DOUBT
    return solve(alike, Float32Array.from(wanted))
  }

  /** How alike sentences are to each of the examples, up to 1: one row for each sentence. */
  private likeness(sentences: readonly Sentence[]): Float32Array {
    const { length } = this.examples
    const meanings = [sentences, this.examples].map((all) => all.flatMap(({ meaning }) => meaning ?? []))
    const alike = new Float32Array(sentences.length * length)
    if (meanings.every((known) => known.length > 0)) {
      const near = products(meanings[0], meanings[1])
      for (let i = 0; i < near.length; i++) alike[i] = MEANING * Math.exp(CLOSE * (near[i] - 1))
    }
    for (const [i, sentence] of sentences.entries()) {
      const row = alike.subarray(i * length, (i + 1) * length)
      for (const [trait, weight] of this.weighed(sentence)) {
        const { examples, weights } = this.having.get(trait) ?? NOWHERE
        for (let k = 0; k < examples.length; k++) row[examples[k]] += weight * weights[k]
      }
    }
    return alike
  }

  /** What is left of the likeness beside the meaning. */
  private weighed({ text, meaning }: Sentence): readonly (readonly [trait: string, weight: number])[] {
    const share = Math.sqrt(meaning ? 1 - MEANING : 1)
    return this.wording.weighed(featuresOf(text)).map(([trait, weight]) => [trait, weight * share])
  }
}

const groupOf = (option: string): string => option.split(' ')[0]

function shares(scores: ArrayLike<number>): readonly number[] {
  const sureness = surenessAmong(scores.length)
  const odds = Array.from(scores, (score) => Math.exp(sureness * score))
  const all = odds.reduce((sum, each) => sum + each, 0)
  return odds.map((each) => each / all)
}
