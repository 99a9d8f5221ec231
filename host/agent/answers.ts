import { type Language, langOf, worded } from '../../src/body/sentence'
import type { MenuCatalogue } from '../../src/stage/menus'
import { answersOf, type Line } from '../mind/read-examples'
import type { Situation } from './agent'
import { dancesOf, ideasFor, pick } from './choose'
import { heardAs, TOLD } from './listen'
import { sumIn, timeIn } from './work-out'

export interface Answer {
  /** Empty when what her page answers is all there is to say. */
  readonly say: string
  /** What she has told, if there is more of it, or can't do: "joke", "unable hair". */
  readonly topic: string
  /** The moves that she proposes, by id. */
  readonly offers: readonly string[]
  /** What keeps her busy before she answers. */
  readonly task: 'think' | 'search' | 'create'
}

const TASKS: Readonly<Record<string, Answer['task']>> = { facts: 'search', task: 'create', joke: 'create' }
/** The next line may be about it: "another one", "let it down again". */
const STANDS = /^(?:joke(?: story)?|story|who|unable(?! change).*)$/
const ASKS =
  /[?？吗呢]$|[几谁哪](?![都也])|什么|怎么|多少|^(?:what|who|when|where|why|how|which|do|does|did|is|are|can|could|have|has|would|will)\b/i
/** A question without a topic is still about the one who asks, about her, or about the world. */
const openQuestion = (line: string): string =>
  /\b(?:i|me|my|we|us|our)\b|我/i.test(line) ? 'opinion' : /\byou|你/i.test(line) ? 'likes' : 'facts'
/** What a story is to be about: "tell me a story about a fox". */
const ABOUT =
  /\b(?:about|of) (?<hero>an? .+?)(?: please)?[.!?]*$|(?:关于|讲个|说个|讲一个)(?<held>[^，。]+?)的故事/i
/** What fits anything that she is told. */
const PLAIN = /^news(?: mixed| bright)?$/
/** Whom people tell of, pets among them. */
const PEOPLE = [
  'mum mom mother dad father parents sister brother son daughter wife husband partner boyfriend girlfriend gran nan',
  'grandma grandmother grandad grandpa grandfather grandson granddaughter aunt uncle cousin nephew niece friend',
  'boss manager colleague teacher coach landlord neighbour neighbor flatmate roommate dog cat puppy kitten',
  '妈妈 爸爸 姐姐 妹妹 哥哥 弟弟 老公 老婆 儿子 女儿 奶奶 爷爷 外婆 外公 同事 老板 老师 室友 邻居 朋友 男朋友 女朋友 妈 爸 姐 哥 弟 妹',
]
/** Who a story is about: "my sister rang", but not "my sister's cat died". */
const SOMEONE = new RegExp(
  `(?:\\bmy |\\bour |我)(${PEOPLE.join(' ').replaceAll(' ', '|')})(?![\\w'’-]| and\\b|[的和跟])`,
  'i',
)
/** Empty when it's about nobody. 我妈 is 妈妈 to her: 你妈 would be an insult. */
function someoneIn(line: string): string {
  const who = SOMEONE.exec(line)?.[1].toLowerCase() ?? ''
  return who.length > 1 ? who : who + who
}
/** What comes before the words that she is to say. */
const SAY = /^.*?\b(?:say|repeat)(?: after me)?[:,]? +(?:that |the words? )?/is

/** Her answer to talk about a topic, in other words than lately. Without a topic it fits any question, or any story. */
export async function answer(topic: string, line: string, situation: Situation): Promise<Answer> {
  const { name, menu, thoughts } = situation
  const lang = langOf(line)
  const about = topic || (ASKS.test(line) ? openQuestion(line) : 'news')
  const plain = { topic: '', offers: [], task: TASKS[about.split(' ')[0]] ?? 'think' }
  if (topic === 'say' && SAY.test(line)) return { ...plain, say: capital(line.replace(SAY, '')) }
  const isOpen = about !== 'news' && (!topic || topic.startsWith('facts'))
  const result = (isOpen && sumIn(line, lang)) || (topic === 'facts clock' && timeIn(line, lang))
  if (result) return { ...plain, say: result }
  const offered = menu ? offersFor(about, menu, lang) : []
  const known = new Map([
    ['name', name],
    ['someone', someoneIn(line)],
    [
      'a dance',
      listed(
        offered.map(({ label }) => `“${label}”`),
        lang,
      ),
    ],
    ['clothes', listed(menu ? wornIn(menu) : [], lang)],
  ])
  const isFurry = about === 'clothes' && menu?.outfits.length === 0
  const told = thoughts.map(({ say, besides }) => say + besides).join('\n')
  const says = worded(lang, ...(await linesFor(isFurry ? 'furry' : about, line, told)))
  const { hero, held } = ABOUT.exec(line)?.groups ?? {}
  return {
    ...plain,
    say: says.replace(/\{(.+?)\}/, (_, word) => known.get(word) || (hero ?? held ?? word)),
    topic: STANDS.test(topic) ? topic : '',
    offers: offered.map(({ id }) => id),
  }
}

/** One of her answers that she hasn't `told` lately. */
async function linesFor(topic: string, line: string, told: string): Promise<Line> {
  const talk = answersOf('talk')
  const heard = TOLD.test(topic) ? await heardAs(line, topic) : topic
  const about = PLAIN.test(heard) ? plainFor(line, heard) : heard
  const lines =
    talk[`chat ${about}`] ??
    answersOf('listening')[about] ??
    answersOf('stand-ins')[about] ??
    talk[`chat ${about.split(' ')[0]}`]
  const fresh = lines.filter((one) => !one.some((said) => told.includes(said.split('}').at(-1)!)))
  return pick(fresh.length > 0 ? fresh : lines)
}

/** A question is still answered as one, and whoever a story is about can be asked after, whatever has happened. */
const plainFor = (line: string, heard: string): string =>
  ASKS.test(line) ? openQuestion(line) : SOMEONE.test(line) ? 'news someone' : heard

function offersFor(topic: string, menu: MenuCatalogue, lang: Language) {
  if (topic === 'abilities') return ideasFor(menu, lang)
  return /^(?:likes dancing|bored)$/.test(topic) ? dancesOf(menu) : []
}

/** What she says as she does something; empty for a deed whose result speaks for itself. */
export function wordsFor(tool: string): Line {
  const lines = Object.entries(answersOf('wants')).find(([want]) => want.split(' ').at(-1) === tool)?.[1]
  return lines?.length ? pick(lines) : ['', '']
}

export const capital = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1)

const listed = (words: readonly string[], lang: Language): string =>
  new Intl.ListFormat(lang === 'zh' ? 'zh' : 'en-GB').format(words)

const NO_CLOTHES: readonly string[] = ['skin', 'eyes', 'hair']

/** What she wears, by the parts of her whose colours show. */
const wornIn = ({ studio, current, textures }: MenuCatalogue): readonly string[] =>
  (studio.looks.slots ?? [])
    .filter((slot) => !NO_CLOTHES.includes(slot))
    .map((slot) => {
      const colour = textures.find(({ id }) => id === current[`texture:${slot}`])?.label.toLowerCase()
      return [colour, slot.replaceAll('-', ' ')].filter(Boolean).join(' ')
    })
