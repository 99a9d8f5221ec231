import { type Language, langOf, worded } from '../../src/body/sentence'
import { withoutName } from '../../src/companion/normalize-request'
import type { MenuCatalogue } from '../../src/stage/menus'
import { spelledRight } from '../mind/spelling'
import { announce } from './announce'
import { answerTo, wordsFor } from './answers'
import { feelingAt, ideasFor } from './choose'
import { deedsOf, inWords, lastWish, nameOf, type ToolCall } from './deeds'
import { type Ask, hear, LEANING, OF_CLOTHES, type Order, parted, type Tool } from './orders'
import { capital, passedOn } from './pass-on'
import { withPiece } from './spoken-of'
import { sumIn, timeIn } from './work-out'

/** What the agent knows when a line comes. */
export interface Situation {
  readonly name: string
  /** Null for who has nothing to offer, or isn't there yet. */
  readonly menu: MenuCatalogue | null
  /** What it made of the lines before, the newest last. */
  readonly thoughts: readonly Thought[]
  /** Her page has asked something, and waits for a yes or a no. */
  readonly asked: boolean
}

/** What the agent makes of a line. */
export interface Thought {
  /** What it was said to. */
  readonly line: string
  /** Empty when what her page answers is all there is to say. */
  readonly say: string
  /** What she says in a call as she begins; empty for talk. */
  readonly announces: string
  /** One after the other. */
  readonly deeds: readonly ToolCall[]
  /** What she says once they are under way, to what else the line asks. */
  readonly besides: string
  /** What she has told, if there is more of it: a joke or a story. */
  readonly topic: string
  /** The moves that she proposes, by id. */
  readonly offers: readonly string[]
  /** What keeps her busy before she answers. */
  readonly task: 'think' | 'search' | 'create'
}

export const NOTHING: Thought = {
  line: '',
  say: '',
  announces: '',
  deeds: [],
  besides: '',
  topic: '',
  offers: [],
  task: 'think',
}
const TASKS: Readonly<Record<string, Thought['task']>> = { facts: 'search', task: 'create', joke: 'create' }
const MORE_OF: ReadonlySet<string> = new Set(['joke', 'story'])
/** What comes before the words that she is to say. */
const SAY = /^.*?\b(?:say|repeat)(?: after me)?[:,]? +(?:that )?/is
/** Whatever the words may be about. "Say something nice" leaves them to her. */
const SAY_THIS = /^(?:please )?(?:say|repeat)\b(?! (?:some|any)thing\b)/i

/** She stays in these when she is told to hold still. */
const POSED: ReadonlySet<string> = new Set(['pose', 'act', 'face'])
const HOLD = /\b(?:hold|stay|keep|remain|freeze|still|don't move)\b|保持|别动/i
const ONE = /\b(?:one|another)\b|[再另]来?一?[张个]/i
const HOW = /\b(?:but|with|while|this time)\b|这次/i

/** What a story is to be about: "tell me a story about a fox". */
const ABOUT =
  /\b(?:about|of) (?<hero>an? .+?)(?: please)?[.!?]*$|(?:关于|讲个|说个|讲一个)(?<held>[^，。]+?)的故事/i

/**
 * Stands in for the app's agent and its voice model: what she says to a line, and what she does. It chooses from what
 * her page offers, and hands on the user's own words where a tool takes words.
 */
export async function think(typed: string, situation: Situation): Promise<Thought> {
  return { ...(await thinkOf(withoutName(typed, situation.name), situation)), line: typed }
}

async function thinkOf(said: string, situation: Situation): Promise<Thought> {
  const lang = langOf(said)
  // Names aren't to be spelled right.
  const passed = passedOn(parted(said))
  if (passed) {
    const { say, rest } = passed
    const thought = rest ? await think(rest, situation) : NOTHING
    return thought.deeds.length > 0 ? { ...thought, say: '', besides: say } : { ...NOTHING, say }
  }
  const line = await spelledRight(said)
  const { orders: heard, asks } = await hear(line)
  const [{ topic } = { topic: '' }] = asks
  const last = lastWish(situation)?.deeds.at(-1)
  const stays = ({ tool, line }: Order) => tool === 'stop' && last && POSED.has(last.tool) && HOLD.test(line)
  const before = `${situation.thoughts.at(-1)?.line} ${line}`
  const orders = heard
    .filter((order) => !stays(order))
    .map((order) => (OF_CLOTHES.test(order.tool) ? { ...order, line: withPiece(order.line, before) } : order))
  const [order] = orders
  if (!order && heard.length > 0) return { ...NOTHING, say: worded(lang, ...wordsFor('stop')) }
  if (!order) {
    if ((topic === 'say' || SAY_THIS.test(line)) && SAY.test(line))
      return { ...NOTHING, say: capital(line.replace(SAY, '')) }
    const isReply = situation.asked && /^(?:yes|no)$/.test(topic)
    return isReply ? { ...NOTHING, deeds: [inWords('keep', 'look', line)] } : answerAll(asks, situation)
  }
  const found = forPhoto((await Promise.all(orders.map((one) => deedsOf(one, situation)))).flat(), line, last)
  // "Turn around, I want to see the back" names one move twice.
  const deeds = found.filter((deed, i) => i === 0 || nameOf(deed) !== nameOf(found[i - 1]!))
  const [deed] = deeds
  if (!deed) {
    const { topic: last = '' } = lastWish(situation) ?? {}
    // "Another one", after a joke.
    const isMore = LEANING.has(order.tool) && last !== ''
    const reason = isMore ? last : reasonAgainst(order.tool, situation.menu)
    return asks.length > 0 ? answerAll(asks, situation) : answer(reason, line, situation)
  }
  return {
    ...NOTHING,
    say: deeds.some(({ tells }) => tells) ? '' : worded(lang, ...(deed.says ?? wordsFor(deed.tool))),
    announces: deed.says ? worded(lang, ...deed.says) : announce(order.line),
    deeds,
    besides: asks.length > 0 ? (await answerAll(asks, situation)).say : sumIn(line, lang),
  }
}

/** As she is to look in a photo she looks before it: "take one more, but sitting down". After a photo "one" is another. */
function forPhoto(deeds: readonly ToolCall[], line: string, last?: ToolCall): readonly ToolCall[] {
  const before = deeds.filter(({ tool }) => tool !== 'photo')
  const isAnother = last?.tool === 'photo' && (ONE.test(line) || HOW.test(line))
  const isFor = isAnother || (before.length < deeds.length && HOW.test(line))
  if (!isFor || before.length === 0) return deeds
  return [...before, inWords('photo', 'photo', worded(langOf(line), 'take a photo of that', '给这个拍张照'))]
}

/** What she answers to an order that came to nothing. */
function reasonAgainst(tool: Tool, menu: MenuCatalogue | null): string {
  if (LEANING.has(tool)) return 'first'
  if (tool === 'drop') return 'empty'
  // On a phone she stays in her view.
  if (tool === 'aside') return 'aside'
  return menu?.outfits.length === 0 && tool === 'look' ? 'furry' : 'unable'
}

/** Her answers to several questions; "glasses off and hair up" are two things that she can't do. */
async function answerAll(asks: readonly Ask[], situation: Situation): Promise<Thought> {
  const about = new Map(asks.map(({ topic, line }) => [topic, line]))
  const all = await Promise.all([...about].map(([topic, line]) => answer(topic, line, situation)))
  return {
    ...NOTHING,
    ...all.at(-1),
    say: all
      .map(({ say }) => say)
      .toReversed()
      .join(' '),
  }
}

/** Her answer to talk, in other words than lately. */
async function answer(topic: string, line: string, situation: Situation): Promise<Thought> {
  const { name, menu, thoughts } = situation
  const lang = langOf(line)
  const result = topic.startsWith('facts') && (sumIn(line, lang) || timeIn(line, lang))
  if (result) return { ...NOTHING, say: result }
  const offered = topic === 'abilities' && menu ? ideasFor(menu, lang) : []
  const told = thoughts.map(({ say, besides }) => say + besides).join('\n')
  const about = topic === 'clothes' && menu?.outfits.length === 0 ? 'furry' : topic
  // What is only told is met with what a listener would feel.
  const says = worded(lang, ...answerTo(about, told, topic.startsWith('news') ? await feelingAt(line) : ''))
  const { hero, held } = ABOUT.exec(line)?.groups ?? {}
  const moves = offered.map(({ label }) => `“${label}”`)
  const known = new Map([
    ['name', name],
    ['a dance', listed(moves, lang)],
    ['clothes', listed(menu ? wornIn(menu) : [], lang)],
  ])
  return {
    ...NOTHING,
    say: says.replace(/\{(.+?)\}/, (_, word) => known.get(word) || (hero ?? held ?? word)),
    topic: MORE_OF.has(topic) ? topic : '',
    offers: offered.map(({ id }) => id),
    task: TASKS[topic.split(' ')[0]] ?? 'think',
  }
}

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
