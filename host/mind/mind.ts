import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isChinese } from '../../src/companion/normalize-request'
import { bare, featuresOf } from './features'
import { type Example, Judge } from './judge'
import { kept } from './kept'
import { type Meaning, meaningsOf } from './meaning'
import { Net } from './net'
import type { Examples } from './read-examples'

/** What is learned of so many examples is kept for the next start. */
const MANY = 50
/** Of so many a network learns. */
const MOST = 4000
/** What was learned by other rules doesn't hold. */
const RULES = ['judge.ts', 'net.ts', 'layer.ts', 'wording.ts', 'features.ts', 'matrices.ts'].map((file) =>
  readFileSync(new URL(file, import.meta.url), 'utf8'),
)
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
  readonly judge: Judge | Net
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
    const inChinese = isChinese(text)
    const { judge, taught } = await this.lessonOf(choice, inChinese)
    const own = taught.get(bare(text))
    if (own) return new Map(Object.keys(choice.options).map((option) => [option, Number(option === own)]))
    const byWords = choice.byWords || inChinese || judge instanceof Net
    const [meaning] = byWords ? [] : await meaningsOf([bare(text)])
    return judge.chances({ traits: featuresOf(text), meaning })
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
    const keep: typeof kept = async (from, workOut) =>
      said.length < MANY ? workOut() : kept([from, RULES, names, said], workOut)
    const withMeanings = (meanings: readonly Meaning[]): readonly Example[] =>
      said.map(({ option, text }, i) => ({ option, traits: featuresOf(text), meaning: meanings[i] }))
    if (said.length >= MOST) {
      const learned = await keep('net', () => Net.learn(names, withMeanings([])))
      return { judge: new Net(names, learned), taught }
    }
    const isRead = !byWords && !inChinese
    const all = withMeanings(
      isRead ? await keep('meanings', () => meaningsOf(said.map(({ text }) => text))) : [],
    )
    const learned = await keep('judge', () => new Judge(names, all).learned)
    return { judge: new Judge(names, all, learned), taught }
  }
}

/** The option that is most likely meant, and how likely. */
export const likeliest = <Option extends string>(
  chances: ReadonlyMap<Option, number>,
): readonly [option: Option, chance: number] =>
  [...chances].reduce((best, next) => (next[1] > best[1] ? next : best))

const hash = (text: string): string => createHash('sha256').update(text).digest('base64')
