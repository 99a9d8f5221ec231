import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isChinese } from '../../src/companion/normalize-request'
import { bare, featuresOf } from './features'
import { Judge, type Sentence } from './judge'
import { Kept } from './kept'
import { meaningsOf } from './meaning'
import { Net } from './net'
import type { Examples } from './read-examples'

const KEPT = 'node_modules/.cache/mind/learned'
/** What is learned of so many examples is kept for the next start: it takes seconds. */
const MANY = 500
/** And of so many a network learns. */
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
  private static opened: Promise<Mind> | undefined
  private readonly lessons = new Map<string, Promise<Lesson>>()
  private readonly keys = new WeakMap<Choice, string>()

  private constructor(private readonly kept: Kept) {}

  /** There is one for the whole process. */
  static open(): Promise<Mind> {
    Mind.opened ??= Kept.open(KEPT).then((kept) => new Mind(kept))
    return Mind.opened
  }

  async chances(text: string, choice: Choice): Promise<Chances> {
    const { judge, taught } = await this.lessonOf(choice, isChinese(text))
    const own = taught.get(bare(text))
    if (own) return new Map(Object.keys(choice.options).map((option) => [option, Number(option === own)]))
    const [sentence] = await this.read([text], choice.byWords || judge instanceof Net)
    return judge.chances(sentence)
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
    const said = Object.entries(options).flatMap(([option, description]) =>
      [description, ...(examples[option] ?? [])]
        .filter((text) => text && isChinese(text) === inChinese)
        .map((text) => ({ option, text })),
    )
    const Learner = said.length < MOST ? Judge : Net
    const sentences = await this.read(
      said.map(({ text }) => text),
      byWords || Learner === Net,
      true,
    )
    const all = sentences.map((sentence, i) => ({ ...sentence, option: said[i].option }))
    const key = all.length < MANY ? '' : hash(JSON.stringify([RULES, Object.keys(options), said]))
    const judge = new Learner(Object.keys(options), all, this.kept.get(key))
    if (key) this.kept.set(key, judge.learned)
    await this.kept.save()
    return { judge, taught: new Map(said.map(({ text, option }) => [bare(text), option])) }
  }

  /** Meanings of examples are kept: they come again at every start. */
  private async read(
    texts: readonly string[],
    byWords = false,
    isExample = false,
  ): Promise<readonly Sentence[]> {
    const known = byWords
      ? []
      : texts
          .filter((text) => !isChinese(text))
          .map(bare)
          .filter(Boolean)
    const meanings = new Map(known.map((text) => [text, this.kept.get(text)]))
    const unread = [...meanings].flatMap(([text, meaning]) => (meaning ? [] : [text]))
    for (const [i, meaning] of (unread.length > 0 ? await meaningsOf(unread) : []).entries()) {
      meanings.set(unread[i], meaning)
      if (isExample) this.kept.set(unread[i], meaning)
    }
    return texts.map((text) => ({ traits: featuresOf(text), meaning: meanings.get(bare(text)) }))
  }
}

/** The option that is most likely meant, and how likely. */
export const likeliest = <Option extends string>(
  chances: ReadonlyMap<Option, number>,
): readonly [option: Option, chance: number] =>
  [...chances].reduce((best, next) => (next[1] > best[1] ? next : best))

const hash = (text: string): string => createHash('sha256').update(text).digest('base64')
