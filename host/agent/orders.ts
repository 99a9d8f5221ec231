import { namesClothes } from '../../src/body/clothes-words'
import { type Chances, likeliest } from '../mind/mind'
import { CLAUSES, grouped, wantsOf } from '../mind/wants'

/** What does a deed: a tool of the agent's, or a control of the app's own. */
export type Tool =
  | 'look'
  | 'pick'
  | 'keep'
  | 'pose'
  | 'act'
  | 'face'
  | 'photo'
  | 'motion'
  | 'closer'
  | 'away'
  | 'aside'
  | 'stop'
  | 'rest'
  | 'wake'
  | 'drop'
  | 'again'
  | 'other'
  | 'earlier'
  | 'change'
  | 'less'
  | 'restyle'
  | 'eyes'

/** They say nothing by themselves: "again", "another one", "the first was better", "a bit higher", "more dramatic". */
export const LEANING: ReadonlySet<Tool> = new Set<Tool>([
  'again',
  'other',
  'earlier',
  'change',
  'less',
  'restyle',
])

/** One of the things that a line asks of her. */
export interface Order {
  readonly tool: Tool
  /** The words that ask for it. */
  readonly line: string
}

export interface Heard {
  /** In the order in which they were said; none for talk. */
  readonly orders: readonly Order[]
  /** What the line is about besides; empty when nothing in it asks for an answer in words. */
  readonly topic: string
  /** The words that are about it. */
  readonly about: string
}

/** Words that only fill a pause: "can you like, stretch". */
const FILLERS = /\b(?:like|u+h*m+|u+h+|erm?|i mean|you know),\s*/gi
const SENTENCES = /(?<=[.!?;。！？；])\s*/
/** What may part two wishes within a clause, or only two things that somebody tells of: not "up and down". */
const AND =
  /(?:,? and then|,? and(?! (?:down|up|right|forth|round|out|on|over|again)\b)|,? then| while| \+) | (?=(?:after|before) you\b)| (?=(?:in|wearing) (?:an?|your|some) )|(?=[给跟]我[讲说]|陪我聊)/i

/** "Clap for me, but put a dress on first", "before you dance, put on a skirt". "Dance in a red dress": she dresses first. */
const FIRST = /^(?:after you|in|wearing)\b|(?<!\b(?:the|at|your) )\bfirst[.!?]*$|^(?:但是?|不过)?先/i
const BEFORE = /^before you\b/i

/** Talk that tells of something, or only says something nice: nobody waits for an answer before what else is asked. */
const REMARKS: ReadonlySet<string> = new Set(
  'news good-news bad-day grief crisis care wronged funny luck greeting thanks praise love sorry insult yes no what'.split(
    ' ',
  ),
)
/** "Lie down, you look tired" asks nothing besides. */
const TELLS = /^(?:you|i|it|he|she|we|they)(?:'(?:re|ve|m|s)| look| seem| are| have| has| is)\b/i
/** A part of a sentence counts for itself when it is as sure as that. */
const SURE = 0.6
/** From here on a whole sentence is a remark, whatever its parts would be by themselves. */
const TOLD = 0.5
/** And from here on nothing in it is asked for, though it may sound so: "sit tight, I'll be right back". */
const CERTAIN = 0.91
const CLEAR = 0.3
const KNOWN = 0.5
const ASKS =
  /[?？吗呢]$|^(?:what|who|when|where|why|how|which|do|does|did|is|are|can|could|have|has|would|will)\b/i

/** A line's clauses, and what "and" joins. */
export const parted = (line: string): readonly string[] =>
  [SENTENCES, CLAUSES, AND].reduce(
    (pieces: readonly string[], mark) =>
      pieces.flatMap((piece) => piece.split(mark)).flatMap((piece) => piece?.trim() || []),
    [line],
  )

const CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

/** Words and what they want, by their meaning. */
interface Part {
  readonly line: string
  readonly tool: Tool | 'talk'
  /** How sure that is. */
  readonly chance: number
  /** "likes colour": a topic, and its kind where that is clear. */
  readonly topic: string
  /** Whether it is about that topic, and not just nearer to it than to others. */
  readonly isClear: boolean
}

/** What a line wants of her, by its meaning. Several wishes in it are several orders. */
export async function hear(said: string): Promise<Heard> {
  const line = said.replace(FILLERS, '')
  const parts = await wishesIn(line, [SENTENCES, CLAUSES, AND])
  const [first] = parts
  if (parts.length === 1 && !wantsDeed(first)) {
    return first.tool === 'talk'
      ? { orders: [], topic: first.topic, about: line }
      : { orders: [first as Order], topic: '', about: '' }
  }
  const orders = inTurn(joined(parts.filter(wantsDeed), line))
  const { topic = '', line: about = '' } = parts.find(wantsWords) ?? {}
  return {
    orders: orders.length === 1 && orders[0].tool === 'again' ? [{ ...orders[0], line }] : orders,
    topic,
    about,
  }
}

const isWish = (part: Part) => wantsDeed(part) || wantsWords(part)
const wantsDeed = (part: Part): part is Part & Order => part.tool !== 'talk' && part.chance >= SURE
const wantsWords = ({ line, tool, chance, topic, isClear }: Part) =>
  tool === 'talk' && chance >= SURE && isClear && !REMARKS.has(topic.split(' ')[0]) && !TELLS.test(line)
const isTalk = ({ tool, chance }: Part) => tool === 'talk' && chance > TOLD
const isRemark = (part: Part) => isTalk(part) && REMARKS.has(part.topic.split(' ')[0])
const isCertain = (part: Part) => isRemark(part) && part.chance > CERTAIN && part.topic !== 'care'

/** The wishes in some words if there are several, or what they are as a whole. `marks` part them, the coarsest first. */
async function wishesIn(said: string, [mark, ...finer]: readonly RegExp[]): Promise<readonly Part[]> {
  if (!mark) return [await judge(said)]
  const pieces = said.split(mark).flatMap((piece) => piece?.trim() || [])
  if (pieces.length < 2) return wishesIn(said, finer)
  const whole = await judge(said)
  const parts = await Promise.all(pieces.map((piece) => wishesIn(piece, finer)))
  if (isTalk(whole) && !asksAmong(parts)) return [whole]
  if (isCertain(whole) && mark !== SENTENCES) return [whole]
  const wishes = parts.flat().filter(isWish)
  const orders = joined(wishes.filter(wantsDeed), said)
  if (orders.length > 1 || (orders.length > 0 && wishes.some(wantsWords))) return wishes
  // A whole is surer than one of its parts: "no, blue" is about what she wears, "blue" could be her eyes. But no face can
  // be told from the first half of "just stand there and smile".
  const [order] = orders
  if (order && order.tool === whole.tool && order.tool !== 'look') return [{ ...whole, ...order }]
  return [isWish(whole) ? whole : (wishes[0] ?? whole)]
}

/** Whoever tells of "red shoes, a blue dress" doesn't ask for them. */
const DRESS =
  /\b(?:put|wear|take|try|change|get|go|switch|swap|make|lose|show|see|dress (?:up|for|like)|please)\b|[穿换戴脱摘]/i

/**
 * Whether words that sound like talk together ask for something all the same. "Do a handstand, my kids are watching"
 * does, "my trainer goes jump, squat, I was dying" doesn't.
 */
function asksAmong(parts: readonly (readonly Part[])[]): boolean {
  const asks = (part: Part) =>
    wantsDeed(part) && !LEANING.has(part.tool) && (part.tool !== 'look' || DRESS.test(part.line))
  const told = parts.findIndex(([part]) => isRemark(part) && part.topic.startsWith('news'))
  return [...parts.slice(0, told < 0 ? parts.length : told), parts.at(-1)!].flat().some(asks)
}

/** In the order in which they are to be done. */
function inTurn(orders: readonly Order[]): readonly Order[] {
  const turnOf = ({ line }: Order) => Number(BEFORE.test(line)) - Number(FIRST.test(line))
  return orders.toSorted((a, b) => turnOf(a) - turnOf(b))
}

/** What only tells more of an order before it: "put on the black one, the one for going out", "lie down and chill". */
const SAME: ReadonlyMap<Tool, readonly Tool[]> = new Map<Tool, readonly Tool[]>([
  ['look', ['look', 'pick', 'other', 'restyle']],
  ['pose', ['pose', 'stop', 'rest']],
  ['photo', ['photo']],
])

/** Orders that are one when they follow on each other: one look, one pose, and the photo of a pose. */
function joined(orders: readonly Order[], said: string): readonly Order[] {
  const all: Order[] = []
  for (const { tool, line } of orders) {
    const last = all.at(-1)
    const isSame = last && SAME.get(last.tool)?.includes(tool)
    if (last && (isSame || (last.tool === 'pose' && tool === 'photo'))) {
      const from = said.indexOf(last.line)
      const to = said.indexOf(line, from) + line.length
      all[all.length - 1] = { tool: isSame ? last.tool : tool, line: said.slice(from, to) }
    } else all.push({ tool, line })
  }
  return all
}

async function judge(said: string): Promise<Part> {
  const line = said.trim()
  const wants = await wantsOf(line)
  const [tool, chance] = likeliest(grouped(wants, toolOf))
  const isRestyle = tool === 'look' && likeliest(wants)[0] === 'restyle' && !namesClothes(line)
  const talk = new Map([...wants].filter(([want]) => toolOf(want) === 'talk'))
  return { line, tool: isRestyle ? 'restyle' : tool, chance, ...topicOf(line, talk) }
}

/** What talk is about. A particular answer needs to be sure: one that fits any question, or any story, is better than a wrong one. */
function topicOf(line: string, talk: Chances): Pick<Part, 'topic' | 'isClear'> {
  const nameOf = (want: string) => want.split(' ')[1]
  const [about, chance] = likeliest(grouped(talk, nameOf))
  const [kind, share] = likeliest(new Map([...talk].filter(([want]) => nameOf(want) === about)))
  const isClear = chance > CLEAR
  if (share > KNOWN || chance > KNOWN)
    return { topic: share > KNOWN ? kind.replace('chat ', '') : about, isClear }
  return { topic: !ASKS.test(line) ? 'news' : /\byou|你/i.test(line) ? 'likes' : 'facts', isClear }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  // Her page leaves the colour of her eyes to the menus.
  if (group === 'chat') return kind === 'eyes' ? kind : 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
