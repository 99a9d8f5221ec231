import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isChinese } from '../../src/companion/normalize-request'
import { apart } from './apart'
import { bare } from './features'
import { type Example, Judge } from './judge'
import { kept } from './kept'
import { type Meaning, meaningsOf } from './meaning'
import { Net } from './net'
import type { Examples } from './read-examples'

/** What is learned of so many examples is kept for the next start. */
const MANY = 50
/** So many take long enough to be worth another core. */
const LONG = 500
/** Of so many a network learns. */
const MOST = 4000
/** What was learned by other rules doesn't hold. */
const RULES = ['judge.ts', 'net.ts', 'layer.ts', 'wording.ts', 'features.ts', 'matrices.ts'].map((file) =>
  readFileSync(new URL(file, import.meta.url), 'utf8'),
)
/** What the networks begin with: of each comes another. */
const SEEDS = [1, 2]
/** Sets of options that are remembered: her poses, her moves and what else is asked again and again. */
const REMEMBERED = 40

/** How likely each option is, 0 to 1. They add up to 1. */
export type Chances = ReadonlyMap<string, number>

export interface Choice {
  /** Each option with its description, which counts as an example of it. */
  readonly options: Readonly<Record<string, string>>
  /** Other things that people say who mean an option. Those of options that are not offered are left out. */
  readonly examples?: Examples
  /** Goes by the words alone, for descriptions that are long and never come twice. */
  readonly byWords?: boolean
}

/** What was learned of a choice. */
interface Lesson {
  /** Each errs in its own way: what they say on average is right more often. */
  readonly judges: readonly (Judge | Net)[]
  /** The option of each example, by its words. */
  readonly taught: ReadonlyMap<string, string>
}

/**
 * Understands what is said, well enough to tell which of some described options is meant. Every question about a
 * sentence is put the same way:
 *
 * ```ts
 * const mind = await Mind.open()
 * const chances = await mind.chances('sit like a buddha', {
 *   options: { lotus: 'Sitting cross-legged, hands on her knees', squat: 'A deep squat' },
 *   examples: { lotus: ['meditate'] },
 * })
 * const [pose, chance] = likeliest(chances) // lotus, 0.9
 * ```
 *
 * Offer an option for "none of these" with a few examples, or the nearest one is chosen however far it is. Choices of
 * the same options are learned once: a hundred sentences in a tenth of a second, a thousand in two.
 */
export class Mind {
  private static readonly only = new Mind()
  private readonly lessons = new Map<string, Promise<Lesson>>()
  private readonly keys = new WeakMap<Choice, string>()

  private constructor() {}

  /** There is one for the whole process. */
  static open(): Promise<Mind> {
    return Promise.resolve(Mind.only)
  }

  async chances(text: string, choice: Choice): Promise<Chances> {
    const [words, inChinese] = [bare(text), isChinese(text)]
    const { judges, taught } = await this.lessonOf(choice, inChinese)
    const own = taught.get(words)
    if (own) return new Map(Object.keys(choice.options).map((option) => [option, Number(option === own)]))
    const [meaning] = choice.byWords || inChinese || !words ? [] : await meaningsOf([words])
    const all = judges.map((judge) => judge.chances({ text: words, meaning }))
    const chanceOf = (option: string) =>
      all.reduce((sum, chances) => sum + chances.get(option)!, 0) / all.length
    return new Map(Object.keys(choice.options).map((option) => [option, chanceOf(option)]))
  }

  /** Each language has one of its own: two have nothing in common. */
  private lessonOf(choice: Choice, inChinese: boolean): Promise<Lesson> {
    const known = this.keys.get(choice) ?? hash(JSON.stringify(choice))
    this.keys.set(choice, known)
    const key = `${known} ${inChinese}`
    const lesson = this.lessons.get(key) ?? this.learn(choice, inChinese)
    this.lessons.delete(key)
    this.lessons.set(key, lesson)
    const [oldest] = this.lessons.keys()
    if (this.lessons.size > REMEMBERED) this.lessons.delete(oldest)
    return lesson
  }

  private async learn({ options, examples = {}, byWords }: Choice, inChinese: boolean): Promise<Lesson> {
    const names = Object.keys(options)
    const said = names.flatMap((option) =>
      [options[option], ...(examples[option] ?? [])]
        .filter((text) => isChinese(text) === inChinese && bare(text))
        .map((text) => ({ option, text: bare(text) })),
    )
    const taught = new Map(said.map(({ text, option }) => [text, option]))
    const keep = <Value>(what: string, from: unknown, workOut: () => Value | Promise<Value>) =>
      said.length < MANY ? workOut() : kept([what, from], workOut)
    const withMeanings = async (): Promise<readonly Example[]> => {
      if (byWords || inChinese) return said
      const sentences = said.map(({ text }) => text)
      const parts = await Promise.all(
        partsOf(sentences).map((part) =>
          keep('meanings', part, () => (said.length < LONG ? meaningsOf(part) : apart('read', part))),
        ),
      )
      const meanings = shared(parts.flat())
      return said.map((one, i) => ({ ...one, meaning: meanings[i] }))
    }
    if (said.length >= MOST) {
      const learned = await keep('nets', [RULES, names, said], async () => {
        const all = await withMeanings()
        return Promise.all(SEEDS.map((seed) => apart('net', names, all, seed)))
      })
      return { judges: learned.map((net) => new Net(names, net)), taught }
    }
    const all = await withMeanings()
    const learned = await keep('judge', [RULES, names, said], () =>
      said.length < LONG ? new Judge(names, all).learned : apart('judge', names, all),
    )
    return { judges: [new Judge(names, all, learned)], taught }
  }
}

/** Parts of a long list, of which a new sentence changes only one. */
function partsOf(sentences: readonly string[]): readonly (readonly string[])[] {
  const parts: string[][] = [[]]
  for (const sentence of sentences) {
    parts.at(-1)!.push(sentence)
    if (createHash('sha256').update(sentence).digest()[0] === 0) parts.push([])
  }
  return parts
}

/** The same meanings where all threads can read them. */
function shared(meanings: readonly Meaning[]): readonly Meaning[] {
  const length = meanings[0]?.length ?? 0
  const all = new Float32Array(new SharedArrayBuffer(4 * length * meanings.length))
  return meanings.map((meaning, i) => {
    all.set(meaning, i * length)
    return all.subarray(i * length, (i + 1) * length)
  })
}

/** The option that is most likely meant, and how likely. */
export const likeliest = <Option extends string>(
  chances: ReadonlyMap<Option, number>,
): readonly [option: Option, chance: number] =>
  [...chances].reduce((best, next) => (next[1] > best[1] ? next : best))

const hash = (text: string): string => createHash('sha256').update(text).digest('base64')
