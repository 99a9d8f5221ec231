import { type Language, langOf, worded } from '../../src/body/sentence'
import type { MenuCatalogue } from '../../src/stage/menus'
import { answersOf, type Line } from '../mind/read-examples'
import type { Situation } from './agent'
import { dancesOf, ideasFor, pick } from './choose'
import type { Part } from './hear'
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
/** What a story is to be about: "tell me a story about a fox". */
const ABOUT =
  /\b(?:about|of) (?<hero>an? .+?)(?: please)?[.!?]*$|(?:关于|讲个|说个|讲一个)(?<held>[^，。]+?)的故事/i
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

/** Her answer to talk, or to a wish that came to nothing for the reason that is its topic, in other words than lately. */
export async function answer({ want, topic: reason, line }: Part, situation: Situation): Promise<Answer> {
  const { name, menu, thoughts } = situation
  const lang = langOf(line)
  const topic = want === 'talk' && reason !== 'unable both' ? await heardAs(line) : reason
  const plain = { topic: '', offers: [], task: TASKS[topic.split(' ')[0]] ?? 'think' }
  if ([reason, topic].includes('say') && SAY.test(line))
    return { ...plain, say: capital(line.replace(SAY, '')) }
  const result = (!TOLD.test(topic) && sumIn(line, lang)) || (topic === 'facts clock' && timeIn(line, lang))
  if (result) return { ...plain, say: result }
  const offered = menu ? offersFor(topic, menu, lang) : []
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
  const isFurry = topic === 'clothes' && menu?.outfits.length === 0
  const told = thoughts.map(({ say, besides }) => say + besides).join('\n')
  const says = worded(lang, ...linesFor(isFurry ? 'furry' : topic, line, told))
  const { hero, held } = ABOUT.exec(line)?.groups ?? {}
  return {
    ...plain,
    say: says.replace(/\{(.+?)\}/, (_, word) => known.get(word) || (hero ?? held ?? word)),
    topic: STANDS.test(topic) ? topic : '',
    offers: offered.map(({ id }) => id),
  }
}

/** One of her answers that she hasn't `told` lately. Whoever a story is about can be asked after. */
function linesFor(topic: string, line: string, told: string): Line {
  const talk = answersOf('talk')
  const about = topic === 'news' && SOMEONE.test(line) ? 'news someone' : topic
  const lines = talk[`chat ${about}`] ?? answersOf('stand-ins')[about] ?? talk[`chat ${about.split(' ')[0]}`]
  const fresh = lines.filter((one) => !one.some((said) => told.includes(said.split('}').at(-1)!)))
  return pick(fresh.length > 0 ? fresh : lines)
}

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
