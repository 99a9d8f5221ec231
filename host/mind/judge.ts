import type { Features } from './features'
import type { Meaning } from './meaning'

/** A sentence as it is compared with others. */
export interface Sentence {
  readonly traits: Features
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
/** How much surer a better score makes: the more others there are, the more of them have some chance. */
const surenessAmong = (options: number): number => 6 + 3 * Math.log(options)

/**
 * Weighs sentences against options that it knows by examples. It is a regression over how alike the sentence is to
 * each example, solved at once: the same examples always give the same judge.
 *
 * Of 232 sentences that neither had seen it took 199 rightly, where patterns for single words took 135. Words alone, or
 * meanings alone, do worse than both; kinds of words ("kilt" is clothes) added nothing.
 */
export class Judge {
  private readonly groups: readonly string[]
  private readonly options: readonly string[]
  /** Of each trait, the examples that have it. */
  private readonly having = new Map<string, { readonly example: number; readonly weight: number }[]>()
  private readonly rarity = new Map<string, number>()
  /** How much each example speaks for each group, and then for each option. */
  readonly learned: Float32Array

  /** `learned` is what an earlier judge has learned of the same examples. */
  constructor(
    private readonly examples: readonly Example[],
    learned?: Float32Array,
  ) {
    this.options = [...new Set(examples.map(({ option }) => option))]
    this.groups = [...new Set(this.options.map(groupOf))]
    for (const { traits } of examples) {
      for (const trait of traits.keys()) this.rarity.set(trait, (this.rarity.get(trait) ?? 0) + 1)
    }
    for (const [trait, count] of this.rarity) {
      this.rarity.set(trait, Math.log((examples.length + 1) / (count + 0.5)))
    }
    for (const [example, sentence] of examples.entries()) {
      for (const [trait, weight] of this.weighed(sentence)) {
        const others = this.having.get(trait)
        if (others) others.push({ example, weight })
        else this.having.set(trait, [{ example, weight }])
      }
    }
    this.learned = learned ?? this.learn()
  }

  /** How likely each option is the one that a sentence is for. They add up to 1. */
  chances(sentence: Sentence): ReadonlyMap<string, number> {
    const { groups, options, learned } = this
    const scores = new Float64Array(groups.length + options.length)
    for (const [example, alike] of this.likeness(sentence).entries()) {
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
    const wanted = examples.map(({ option }) => [
      ...groups.map((group) => Number(group === groupOf(option))),
      ...options.map((one) => Number(one === option)),
    ])
    const alike = examples.map((example, i) => this.likeness(example, i + 1))
    for (const [i, row] of alike.entries()) row[i] += DOUBT
    return solve(alike, wanted)
  }

  /** How alike a sentence is to each of the first examples, up to 1. */
  private likeness(sentence: Sentence, first = this.examples.length): Float32Array {
    const alike = new Float32Array(first)
    for (const [trait, weight] of this.weighed(sentence)) {
      for (const other of this.having.get(trait) ?? []) {
        if (other.example >= first) break
        alike[other.example] += weight * other.weight
      }
    }
    const { meaning } = sentence
    if (!meaning) return alike
    for (let i = 0; i < first; i++) {
      const other = this.examples[i]
      if (other.meaning) alike[i] += MEANING * Math.exp(CLOSE * (dot(meaning, other.meaning) - 1))
    }
    return alike
  }

  /** The rarer a trait, the more it counts. */
  private weighed({ traits, meaning }: Sentence): readonly (readonly [trait: string, weight: number])[] {
    const unheard = Math.log(2 * (this.examples.length + 1))
    const weights = [...traits].map(
      ([trait, count]) => [trait, count * (this.rarity.get(trait) ?? unheard)] as const,
    )
    const length = Math.hypot(...weights.map(([, weight]) => weight)) || 1
    const share = Math.sqrt(meaning ? 1 - MEANING : 1) / length
    return weights.map(([trait, weight]) => [trait, weight * share])
  }
}

const groupOf = (option: string): string => option.split(' ')[0]

function shares(scores: ArrayLike<number>): readonly number[] {
  const sureness = surenessAmong(scores.length)
  const odds = Array.from(scores, (score) => Math.exp(sureness * score))
  const all = odds.reduce((sum, each) => sum + each, 0)
  return odds.map((each) => each / all)
}

/** Of the numbers of both in a range; four sums at once, since none waits for another. */
function dot(a: Float32Array, b: Float32Array, from = 0, to = a.length): number {
  let [p, q, r, s] = [0, 0, 0, 0]
  let i = from
  for (; i + 3 < to; i += 4) {
    p += a[i] * b[i]
    q += a[i + 1] * b[i + 1]
    r += a[i + 2] * b[i + 2]
    s += a[i + 3] * b[i + 3]
  }
  for (; i < to; i++) p += a[i] * b[i]
  return p + q + r + s
}

const sums = new Float64Array(8)

/**
 * Sums of the products of four rows, from `i` on, with the two from `j` on, up to column `j`. Each number is fetched
 * once for several products: that takes half the time.
 */
function products(matrix: readonly Float32Array[], i: number, j: number, from: number): Float64Array {
  const [a, b, c, d] = [matrix[i], matrix[i + 1], matrix[i + 2], matrix[i + 3]]
  const [one, next] = [matrix[j], matrix[j + 1]]
  let [p, q, r, s, t, u, v, w] = [0, 0, 0, 0, 0, 0, 0, 0]
  for (let k = from; k < j; k++) {
    const x = one[k]
    const y = next[k]
    p += a[k] * x
    q += b[k] * x
    r += c[k] * x
    s += d[k] * x
    t += a[k] * y
    u += b[k] * y
    v += c[k] * y
    w += d[k] * y
  }
  sums.set([p, q, r, s, t, u, v, w])
  return sums
}

/** Rows that are solved side by side: each of the rows before them is fetched once for all. */
const TOGETHER = 32

/**
 * Solves `matrix` · x = `wanted` for a symmetric, positive matrix, of which it is given the rows up to the diagonal,
 * and which it overwrites. Gives x row by row.
 */
function solve(matrix: readonly Float32Array[], wanted: readonly (readonly number[])[]): Float32Array {
  // Two languages have nothing in common: where the rows of one end, those of the other begin.
  const starts = matrix.map((row) => row.findIndex((alike) => alike !== 0))
  /** Columns of each row before this one are done. */
  const reached = [...starts]
  const settleAt = (i: number, j: number, sum: number) => {
    const rest = matrix[i][j] - sum
    matrix[i][j] = i === j ? Math.sqrt(rest) : rest / matrix[j][j]
  }
  for (let from = 0; from < matrix.length; from += TOGETHER) {
    const to = Math.min(matrix.length, from + TOGETHER)
    for (let i = from; i + 3 < to; i += 4) {
      const start = starts[i]
      if (start !== starts[i + 3]) continue
      let j = start
      for (; j + 1 < from; j += 2) {
        const sums = products(matrix, i, j, start)
        for (let k = 0; k < 4; k++) {
          settleAt(i + k, j, sums[k])
          settleAt(i + k, j + 1, sums[k + 4] + matrix[i + k][j] * matrix[j + 1][j])
        }
      }
      reached.fill(j, i, i + 4)
    }
    for (let j = Math.min(...reached.slice(from, to)); j < to; j++) {
      for (let i = Math.max(from, j); i < to; i++) {
        if (j >= reached[i]) settleAt(i, j, dot(matrix[i], matrix[j], Math.max(starts[i], starts[j]), j))
      }
    }
  }
  const width = wanted[0]?.length ?? 0
  const found = Float64Array.from(wanted.flat())
  const settle = (row: number, from: number, to: number, share: (other: number) => number) => {
    for (let other = from; other < to; other++) {
      const part = share(other)
      for (let c = 0; c < width; c++) found[row * width + c] -= part * found[other * width + c]
    }
    for (let c = 0; c < width; c++) found[row * width + c] /= matrix[row][row]
  }
  for (let i = 0; i < matrix.length; i++) settle(i, 0, i, (j) => matrix[i][j])
  for (let i = matrix.length - 1; i >= 0; i--) settle(i, i + 1, matrix.length, (j) => matrix[j][i])
  return Float32Array.from(found)
}
