import { type Language, langOf, worded } from '../../src/body/sentence'
import { isDance } from '../../src/companion/rig-action'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { bare } from '../mind/features'
import { likeliest } from '../mind/mind'
import { examplesOf, type Line } from '../mind/read-examples'
import { grouped, ORDERS, TALK, wantsOf } from '../mind/wants'
import type { Situation } from './agent'
import { pick } from './deeds'
import { sumIn, timeIn } from './work-out'

export interface Answer {
  /** Empty when what her page answers is all there is to say. */
  readonly say: string
  /** What she has answered to, if there is more of it: "joke". */
  readonly topic: string
  /** The moves that she proposes, by id. */
  readonly offers: readonly string[]
  /** What keeps her busy before she answers. */
  readonly task: 'think' | 'search' | 'create'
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
  const asked = topic ?? (await topicOf(line, thoughts))
  const want = menu?.outfits.length === 0 && /^clothes\b/.test(asked) ? 'furry' : asked
  const plain = { task: TASKS[want.split(' ')[0]] ?? 'think', topic: want, offers: [] }
  const result = workedOut(want, line, lang)
  if (result) return { ...plain, say: result }
  const { answers } = TALK.get(want)!
  const offered = menu ? offersFor(`${answers}`, menu, lang) : []
  const { hero, held } = ABOUT.exec(line)?.groups ?? {}
  const moves = offered.map(({ label }) => `“${label}”`)
  const known = new Map([
    ['name', name],
    ['a dance', listed(moves, lang)],
    ['some moves', listed(moves, lang)],
    ['the move', lastMove(situation) ?? worded(lang, 'standing about', '发呆')],
  ])
  const told = thoughts.map(({ say, besides }) => say + besides).join('\n')
  const fresh = answers.filter((one) => !one.some((said) => told.includes(said.split('}').at(-1)!)))
  const says = worded(lang, ...pick(fresh.length > 0 ? fresh : answers))
  return {
    ...plain,
    say: says.replace(/\{(.+?)\}/g, (_, word) => known.get(word) || (hero ?? held ?? word)),
    offers: offered.map(({ id }) => id),
  }
}

/** What people say in set words, they say clearly: a biscuit is no farewell. */
const SET_WORDS = /^(?:greeting|farewell|morning|evening|night|thanks|sorry|yes|no|luck|crisis)\b/
/** What comes before a question and asks nothing: "hello there, who am I talking to?" */
const OPENING = /^(?:greeting|morning|evening|thanks|praise|funny|love)\b/
const ASKED =
  /[.,!…] ((?:(?:what|which|who|where|when|why|how|do|did|are|is|can) [^.,!?…]+|[^.,!?…]+\?))\W*$/i

const SAD = /^(?:bad-day|grief|wronged|news (?:sad|hard|poor|concern|angry|shock|mixed|torn|wrong))\b/
const GLAD = /^(?:good-news|news)\b/
/** What nobody wants to hear of right after he has told of something sad. */
const CAREFREE = /^(?:abilities|bored|likes|plans free)\b/
/** How much of a carefree answer's chance is left then. */
const LEFT = 0.2
/** Lines that somebody's mood lasts for. */
const LASTS = 3
/** Less likely, no kind of answer fits. */
const FITS = 0.3

const moodOf = (topic: string): string =>
  SAD.test(topic) ? 'sad' : GLAD.test(topic) ? 'glad' : topic.split(' ')[0]

/** The section that has an answer to whatever else is told in the mood of a topic. */
function ofMood(topic: string): string {
  const [kind] = topic.split(' ')
  return kind === 'news' && SAD.test(topic) ? 'bad-day' : kind
}

/**
 * The section of `examples/talk.txt` whose answers fit a line likeliest. Where none does, she stays with the mood of what
 * she was told before.
 */
async function topicOf(line: string, thoughts: Situation['thoughts']): Promise<string> {
  if (!bare(line)) return 'what ack'
  const lately = thoughts.slice(-LASTS)
  const mood = lately.findLast(({ topic }) => /^(?:sad|glad)$/.test(moodOf(topic)))?.topic
  const talk = [...(await wantsOf(line))].filter(([want]) => TALK.get(want)?.answers.length)
  const all = talk.reduce((sum, [, chance]) => sum + chance, 0)
  const topics = talk.flatMap(([want, chance]): readonly [string, number][] => {
    const share = chance / all
    if (SET_WORDS.test(want) && share < FITS) return []
    return [[want, mood && SAD.test(mood) && CAREFREE.test(want) ? share * LEFT : share]]
  })
  const [, chance] = likeliest(grouped(new Map(topics), moodOf))
  if (mood && chance < FITS) return ofMood(mood)
  const [topic] = likeliest(new Map(topics))
  const [, question] = (OPENING.test(topic) && ASKED.exec(line)) || []
  return question ? topicOf(question, thoughts) : topic
}

function workedOut(topic: string, line: string, lang: Language): string {
  if (topic === 'say') return (SAY.exec(line)?.[1] ?? '').replace(/^./u, (first) => first.toUpperCase())
  if (topic === 'facts sums') return sumIn(line, lang)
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
