import { type Language, langOf, worded } from '../../src/body/sentence'
import { isDance } from '../../src/companion/rig-action'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { examplesOf, type Line } from '../mind/read-examples'
import { ORDERS, TALK } from '../mind/wants'
import type { Situation } from './agent'
import { pick } from './deeds'
import { kindOf, topicOf } from './topic'
import { nameIn, sumIn, timeIn } from './work-out'

export interface Answer {
  /** Empty when what her page answers is all there is to say. */
  readonly say: string
  /** What she has answered to, if there is more of it: "joke". */
  readonly topic: string
  /** The moves that she proposes, by id. */
  readonly offers: readonly string[]
  /** What keeps her busy before she answers. */
  readonly task: 'think' | 'search' | 'create'
  /** How likely the line is about just that topic. */
  readonly chance: number
  /** The words that it answers. */
  readonly heard: string
}

const TASKS: Readonly<Record<string, Answer['task']>> = { facts: 'search', task: 'create', joke: 'create' }
/** What a story is to be about: "tell me a story about a fox". */
const ABOUT =
  /\b(?:about|of) (?<hero>an? .+?)(?: please)?[.!?]*$|(?:关于|讲个|说个|讲一个)(?<held>[^，。]+?)的故事/i
/** What she is to say, and to whom: "say hi to my mum". */
const SAY =
  /^.*?\b(?:say|repeat|shout)(?: after me)?[:,]? +(?!after me)(?:that |the words? )?(.+?)(?: to (?:my|our|the|[A-Z]).*)?$/s
/** Her answer to talk, or to the `topic` that is given, in other words than lately. */
export async function answer(line: string, situation: Situation, topic?: string): Promise<Answer> {
  const { name, menu, thoughts } = situation
  const lang = langOf(line)
  const [asked, chance] = topic ? [topic, 1] : await topicOf(line, thoughts, name)
  const want = menu?.outfits.length === 0 && /^clothes\b/.test(asked) ? 'furry' : asked
  const plain = { task: TASKS[want.split(' ')[0]] ?? 'think', topic: want, offers: [], chance, heard: line }
  const result = workedOut(want, line, lang, thoughts)
  if (result) return { ...plain, say: result }
  const told = thoughts.map(({ say, besides }) => say + besides).join('\n')
  // What is true of her stays so, however often somebody asks.
  const sections = kindOf(want) === 'likes' ? [want] : [want, kindOf(want)]
  const [answers = TALK.get(want)!.answers] = sections
    .map((section) => (TALK.get(section)?.answers ?? []).filter((one) => isNew(one, told)))
    .filter((fresh) => fresh.length > 0)
  const offered = menu ? offersFor(`${answers}`, menu, lang) : []
  const { hero, held } = ABOUT.exec(line)?.groups ?? {}
  const moves = offered.map(({ label }) => `“${label}”`)
  const known = new Map([
    ['name', name],
    ['a dance', listed(moves, lang)],
    ['some moves', listed(moves, lang)],
    ['the move', lastMove(situation) ?? worded(lang, 'standing about', '发呆')],
  ])
  const says = worded(lang, ...pick(answers))
  return {
    ...plain,
    say: says.replace(/\{(.+?)\}/g, (_, word) => known.get(word) || (hero ?? held ?? word)),
    offers: offered.map(({ id }) => id),
  }
}

/** Whether she hasn't said either of these words lately. Names may stand in them: "{the move}". */
const isNew = (answer: Line, told: string): boolean =>
  !answer.some((said) => told.includes(said.split('}').at(-1)!))

function workedOut(topic: string, line: string, lang: Language, thoughts: Situation['thoughts']): string {
  if (topic === 'say') return (SAY.exec(line)?.[1] ?? '').replace(/^./u, (first) => first.toUpperCase())
  if (topic === 'facts sums') return sumIn(line, lang)
  if (/^(?:real memory|facts yours)$/.test(topic)) {
    const told = nameIn(
      line,
      thoughts.map(({ heard }) => heard),
    )
    return told && worded(lang, `${told}, of course!`, `当然是${told}呀！`)
  }
  return /^facts (?:clock|zones|calendar)$/.test(topic) ? timeIn(line, lang) : ''
}

/** What she says as she does something. */
export function wordsFor(want: string): Line {
  const own = ORDERS.get(want)?.answers ?? []
  return own.length > 0 ? pick(own) : wordsFor(want.slice(0, want.lastIndexOf(' ')))
}

/** Moves of hers that an answer proposes, by the names that people have for them. */
function offersFor(answer: string, { clips }: MenuCatalogue, lang: Language): readonly MenuEntry[] {
  const named = clips.flatMap((clip) => {
    const inChinese = examplesOf('moves')[clip.id]?.find((said) => langOf(said) === 'zh')
    const label = lang === 'zh' ? inChinese : clip.label
    return label ? [{ ...clip, label }] : []
  })
  if (answer.includes('{a dance}')) return named.filter(isDance).slice(0, 1)
  if (!answer.includes('{some moves}')) return []
  const tricks = named.filter((clip) => isDance(clip) || /^(?:gestures|tricks)$/i.test(clip.category))
  return [0, 1, 2].flatMap((third) => pick(tricks.filter((_, i) => i % 3 === third)) ?? [])
}

const lastMove = ({ menu, thoughts }: Situation): string | undefined => {
  const moves = thoughts.flatMap(({ deeds }) => deeds).filter(({ tool }) => tool === 'motion')
  return menu?.clips.find(({ id }) => id === Object(moves.at(-1)?.args[0]).id)?.label
}

const listed = (words: readonly string[], lang: Language): string =>
  new Intl.ListFormat(lang === 'zh' ? 'zh' : 'en-GB').format(words)
