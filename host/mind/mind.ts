import { createHash } from 'node:crypto'
import { isChinese } from '../../src/companion/normalize-request'
import { bare } from './features'
import { type Example, Judge } from './judge'
import { meaningsOf } from './meaning'
import { Net } from './net'
import type { Examples } from './read-examples'

/** How likely it is that an example means something else. */
const STRANGE = 0.01
/** What an option has at least where the sentence is an example of it, which the network may not have learned yet. */
const WRITTEN = 0.1
/** Sets of options that are remembered: her poses, her moves and what else is asked again and again. */
const REMEMBERED = 40

/** How likely each option is, 0 to 1. They add up to 1. */
export type Chances = ReadonlyMap<string, number>

export interface Choice {
  /** Each option with its description, which counts as an example of it. Without them all that have examples are offered. */
  readonly options?: Readonly<Record<string, string>>
  /** Other things that people say who mean an option. What stands under several may be any of them. */
  readonly examples?: Examples
  /** A network has learned it, which takes minutes: `npm run learn` keeps it under this name in `weights/`. */
  readonly learned?: string
  /** Goes by the words alone, for descriptions that are long and never come twice. */
  readonly byWords?: boolean
}

/** What was learned of a choice. */
interface Lesson {
  readonly judge: Judge | Net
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
  const { judge, taught } = await lessonOf(choice)
  const [meaning] = hasMeaning(text, choice) ? await meaningsOf([text]) : []
  const judged = judge.chances({ text, meaning })
  const own = taught.get(text)
  const weighed = namesOf(choice).map((option) => {
    const chance = judged.get(option) ?? 0
    if (!own) return [option, chance] as const
    // What somebody has written down is as good as certain.
    return [option, own.has(option) ? chance + WRITTEN : chance * STRANGE] as const
  })
  const sum = weighed.reduce((most, [, chance]) => most + chance, 0)
  return new Map(weighed.map(([option, chance]) => [option, chance / sum]))
}

export const namesOf = ({ options, examples }: Choice): readonly string[] =>
  Object.keys(options ?? examples ?? {})

/** The model knows English alone. */
export const hasMeaning = (text: string, { byWords }: Choice = {}): boolean =>
  !byWords && text !== '' && !isChinese(text)

function lessonOf(choice: Choice): Promise<Lesson> {
  const key =
    choice.learned ?? keys.get(choice) ?? createHash('sha256').update(JSON.stringify(choice)).digest('base64')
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
  const taught = taughtBy(choice)
  if (choice.learned) return { judge: Net.read(choice.learned), taught }
  return { judge: new Judge(namesOf(choice), await examplesIn(choice)), taught }
}

/** What each of its examples is for, by its words. */
function taughtBy(choice: Choice): Lesson['taught'] {
  const { examples = {}, options = {} } = choice
  const taught = new Map<string, Set<string>>()
  for (const option of namesOf(choice)) {
    for (const text of [options[option] ?? '', ...(examples[option] ?? [])].map(bare).filter(Boolean))
      taught.set(text, (taught.get(text) ?? new Set()).add(option))
  }
  return taught
}

/** The same with their meanings, to learn from. */
export async function examplesIn(choice: Choice, read = meaningsOf): Promise<readonly Example[]> {
  const taught = taughtBy(choice)
  const texts = [...taught.keys()].filter((text) => hasMeaning(text, choice))
  const meanings = await read(texts)
  const byText = new Map(texts.map((text, i) => [text, meanings[i]]))
  return [...taught].map(([text, fits]) => ({ text, fits: [...fits], meaning: byText.get(text) }))
}

/** The option that is most likely meant, and how likely. */
export const likeliest = <Option extends string>(
  chances: ReadonlyMap<Option, number>,
): readonly [option: Option, chance: number] =>
  [...chances].reduce((best, next) => (next[1] > best[1] ? next : best))
