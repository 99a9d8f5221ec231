import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isChinese } from '../../src/companion/normalize-request'
import { apart } from './apart'
import { bare } from './features'
import { type Example, Judge } from './judge'
import { kept } from './kept'
import { allMeaningsOf, type Meaning, meaningsOf } from './meaning'
import { Net } from './net'
import type { Examples } from './read-examples'

/** What was learned by other rules doesn't hold. */
const RULES = ['net.ts', 'features.ts'].map((file) => readFileSync(new URL(file, import.meta.url), 'utf8'))
/** What its networks begin with. Each errs in its own way: what they say on average is right more often. */
const SEEDS = [1, 2]
/** How likely it is that an example means something else. */
const STRANGE = 0.01
/** Sets of options that are remembered: her poses, her moves and what else is asked again and again. */
const REMEMBERED = 40

/** How likely each option is, 0 to 1. They add up to 1. */
export type Chances = ReadonlyMap<string, number>

export interface Choice {
  /** Each option with its description, which counts as an example of it. Without them all that have examples are offered. */
  readonly options?: Readonly<Record<string, string>>
  /** Other things that people say who mean an option. What stands under several may be any of them. */
  readonly examples?: Examples
  /** It's there before the first question, so that a network may learn it, for minutes. */
  readonly isKnown?: boolean
  /** Goes by the words alone, for descriptions that are long and never come twice. */
  readonly byWords?: boolean
}

/** What was learned of a choice. */
interface Lesson {
  readonly judges: readonly (Judge | Net)[]
  /** What each example is for, by its words. */
  readonly taught: ReadonlyMap<string, ReadonlySet<string>>
}

const lessons = new Map<string, Promise<Lesson>>()
const keys = new WeakMap<Choice, string>()

/**
 * Tells which of some described options a sentence means. Every question about a sentence is put the same way:
 *
 * ```ts
 * const chances = await chancesOf('sit like a buddha', {
 *   options: { lotus: 'Sitting cross-legged, hands on her knees', squat: 'A deep squat' },
 *   examples: { lotus: ['meditate'] },
 * })
 * const [pose, chance] = likeliest(chances) // lotus, 0.9
 * ```
 *
 * Offer an option for "none of these" with a few examples, or the nearest one is chosen however far it is. Choices of
 * the same options are learned once.
 */
export async function chancesOf(sentence: string, choice: Choice): Promise<Chances> {
  const text = bare(sentence)
  const { judges, taught } = await lessonOf(choice)
  const [meaning] = hasMeaning(text, choice) ? await meaningsOf([text]) : []
  const all = judges.map((judge) => judge.chances({ text, meaning }))
  const own = taught.get(text)
  const weighed = [...all[0].keys()].map((option) => {
    const chance = all.reduce((sum, chances) => sum + chances.get(option)!, 0)
    // What somebody has written down is as good as certain.
    return [option, !own || own.has(option) ? chance : chance * STRANGE] as const
  })
  const sum = weighed.reduce((most, [, chance]) => most + chance, 0)
  return new Map(weighed.map(([option, chance]) => [option, chance / sum]))
}

const hasMeaning = (text: string, { byWords }: Choice): boolean => !byWords && text !== '' && !isChinese(text)

function lessonOf(choice: Choice): Promise<Lesson> {
  const key = keys.get(choice) ?? createHash('sha256').update(JSON.stringify(choice)).digest('base64')
  keys.set(choice, key)
  const lesson = lessons.get(key) ?? learn(choice)
  // What failed may go well the next time.
  lesson.catch(() => lessons.delete(key))
  lessons.delete(key)
  lessons.set(key, lesson)
  if (lessons.size > REMEMBERED) lessons.delete([...lessons.keys()][0])
  return lesson
}

async function learn(choice: Choice): Promise<Lesson> {
  const { examples = {}, options = {}, isKnown } = choice
  const names = Object.keys(choice.options ?? examples)
  const taught = new Map<string, Set<string>>()
  for (const option of names) {
    for (const text of [options[option] ?? '', ...(examples[option] ?? [])].map(bare).filter(Boolean))
      taught.set(text, (taught.get(text) ?? new Set()).add(option))
  }
  const said = [...taught].map(([text, fits]) => ({ text, fits: [...fits] }))
  if (!isKnown) return { judges: [new Judge(names, await withMeanings(said, choice))], taught }
  const learned = await kept([RULES, SEEDS, names, said], async () => {
    const all = await withMeanings(said, choice)
    return Promise.all(SEEDS.map((seed) => apart('learn', names, all, seed)))
  })
  return { judges: learned.map((one) => new Net(names, one)), taught }
}

async function withMeanings(said: readonly Example[], choice: Choice): Promise<readonly Example[]> {
  const known = said.filter(({ text }) => hasMeaning(text, choice)).map(({ text }) => text)
  const byText = new Map<string, Meaning>()
  const read = (texts: readonly string[], meanings: readonly Meaning[]) => {
    for (const [i, text] of texts.entries()) byText.set(text, meanings[i])
  }
  // Options differ with who is there, but not what people say for each of them.
  for (const lines of choice.isKnown || choice.byWords ? [] : Object.values(choice.examples ?? {})) {
    const texts = lines.map(bare).filter((text) => hasMeaning(text, choice))
    if (texts.length > 0) read(texts, await kept(['meanings', texts], () => meaningsOf(texts)))
  }
  const others = known.filter((text) => !byText.has(text))
  read(others, await allMeaningsOf(others))
  return said.map((example) => ({ ...example, meaning: byText.get(example.text) }))
}

/** The option that is most likely meant, and how likely. */
export const likeliest = <Option extends string>(
  chances: ReadonlyMap<Option, number>,
): readonly [option: Option, chance: number] =>
  [...chances].reduce((best, next) => (next[1] > best[1] ? next : best))
