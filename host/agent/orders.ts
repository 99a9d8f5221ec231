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

/** They say nothing by themselves: "again", "another one", "the first was better", "a bit higher". */
export const LEANING: ReadonlySet<Tool> = new Set<Tool>(['again', 'other', 'earlier', 'change', 'less'])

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
}

/** What may part two wishes within a clause, or only two things that somebody tells of: not "up and down". */
const AND =
  /(?:,? and then|,? and(?! (?:down|up|right|forth|round|out|on|over|again)\b)|,? then| while| \+) | (?=(?:after|before) you\b)|(?=[给跟]我[讲说]|陪我聊)/i
/** Where a reason begins that nobody put a comma before: "clap for me i passed my test". */
const REASON =
  / (?=(?:i|i'm|i've|it's|its|we|we're|my|you look|you're|you've|because|cause|cos|so i|so we)\b)/i
const SENTENCES = /(?<=[.!?;。！？；])\s*/
/** Words that only fill a pause: "can you like, stretch". */
const FILLERS = /\b(?:like|u+h*m+|u+h+|erm?|i mean|you know),\s*/gi
/** "Dance in a red dress": she dresses first. */
const DRESSED = /^(?<deed>.+) (?:in|wearing) (?<clothes>(?:an?|the|your|some) .+)$/i

/** "Clap for me, but put a dress on first", "before you dance, put on a skirt". */
const FIRST = /^after you\b|(?<!\b(?:the|at|your) )\bfirst[.!?]*$|^(?:但是?|不过)?先/i
const BEFORE = /^before you\b/i

/** Talk that tells of something, or only says something nice: nobody waits for an answer before what else is asked. */
const REMARKS: ReadonlySet<string> = new Set(
  'news good-news bad-day grief crisis care wronged funny luck greeting thanks praise love sorry insult yes no what'.split(
    ' ',
  ),
)
/** A part of a sentence counts for itself when it is as sure as that. */
const SURE = 0.6
/** From here on a whole sentence is a remark, whatever its parts would be by themselves. */
const TOLD = 0.5
/** And from here on nothing in it is asked for, though it may sound so: "sit tight, I'll be right back". */
const CERTAIN = 0.91
const CLEAR = 0.3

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
  const parts = (await Promise.all(line.split(SENTENCES).filter(Boolean).map(wishesIn))).flat()
  const orders = inTurn(joined(parts.filter(wantsDeed), line))
  const { topic = '' } = parts.find(wantsWords) ?? {}
  if (orders.length > 1 || topic) return { orders, topic }
  const whole = parts.length === 1 ? parts[0] : await judge(line)
  const [order] = orders
  if (order) return { orders: [order.tool === 'again' ? { ...order, line } : order], topic }
  return whole.tool === 'talk' ? { orders, topic: whole.topic } : { orders: [whole as Order], topic }
}

const isWish = (part: Part) => wantsDeed(part) || wantsWords(part)
const wantsDeed = (part: Part): part is Part & Order => part.tool !== 'talk' && part.chance >= SURE
const wantsWords = ({ tool, chance, topic, isClear }: Part) =>
  tool === 'talk' && chance >= SURE && isClear && !REMARKS.has(topic.split(' ')[0])
const isCertain = (part: Part) => isRemark(part) && part.chance > CERTAIN && part.topic !== 'care'
const isRemark = ({ tool, chance, topic }: Part) =>
  tool === 'talk' && chance > TOLD && REMARKS.has(topic.split(' ')[0])

/** The wishes in a sentence if there are several, or what it is as a whole. */
async function wishesIn(sentence: string): Promise<readonly Part[]> {
  const whole = await judge(sentence)
  const clauses = sentence.split(CLAUSES).flatMap((clause) => clause.trim() || [])
  const parts = await Promise.all(clauses.map(partsOf))
  if (isCertain(whole) || (whole.tool === 'talk' && whole.chance > TOLD && !asksAmong(parts))) return [whole]
  const wishes = parts.flat().filter(isWish)
  const orders = joined(wishes.filter(wantsDeed), sentence)
  if (orders.length > 1 || (orders.length > 0 && wishes.some(wantsWords))) return wishes
  // A whole is surer than one of its parts: "no, blue" is about what she wears, "blue" could be her eyes.
  const [order] = orders
  if (order && order.tool === whole.tool && order.tool !== 'look') return [{ ...whole, ...order }]
  return [isWish(whole) ? whole : (wishes[0] ?? whole)]
}

/** Whoever tells of "red shoes, a blue dress" doesn't ask for them. */
const DRESS =
  /\b(?:put|wear|take|try|change|get|go|switch|swap|make|lose|show|see|dress (?:up|for|like)|please)\b|[穿换戴脱摘]/i

/**
 * Whether clauses that sound like talk together ask for something all the same. "Do a handstand, my kids are watching"
 * does, "my trainer goes jump, squat, I was dying" doesn't.
 */
function asksAmong(clauses: readonly (readonly Part[])[]): boolean {
  const asks = (part: Part) =>
    wantsDeed(part) && !LEANING.has(part.tool) && (part.tool !== 'look' || DRESS.test(part.line))
  const told = clauses.findIndex(([part]) => isRemark(part) && part.topic.startsWith('news'))
  return [...clauses.slice(0, told < 0 ? clauses.length : told), clauses.at(-1)!].flat().some(asks)
}

/** A clause as it is, or the wishes in it if there are several. */
async function partsOf(clause: string): Promise<readonly Part[]> {
  const whole = await judge(clause)
  if (isRemark(whole)) return [whole]
  const dressed = await dressedFirst(clause)
  if (dressed) return dressed
  const parts = await Promise.all(clause.split(AND).map(judge))
  const wishes = parts.filter(isWish)
  // "Just stand there and smile": no face can be told from the first half.
  if (wishes.length > 1 || wishes[0]?.tool === 'face') return wishes
  if (isWish(whole)) return [whole]
  const [first, ...reasons] = clause.split(REASON)
  const asked = reasons.length > 0 ? await judge(first) : whole
  return [wantsDeed(asked) ? asked : whole]
}

async function dressedFirst(line: string): Promise<readonly Part[] | null> {
  const { deed, clothes } = DRESSED.exec(line)?.groups ?? {}
  const dress = clothes === undefined ? null : await judge(clothes)
  if (dress?.tool !== 'look') return null
  const dressed = await judge(deed)
  return dressed.tool === 'motion' || dressed.tool === 'pose' ? [dress, dressed] : null
}

/** In the order in which they are to be done. */
function inTurn(orders: readonly Order[]): readonly Order[] {
  const turnOf = ({ line }: Order) => Number(BEFORE.test(line)) - Number(FIRST.test(line))
  return orders.toSorted((a, b) => turnOf(a) - turnOf(b))
}

/** What only tells more of an order before it: "put on the black one, the one for going out", "lie down and chill". */
const SAME: ReadonlyMap<Tool, readonly Tool[]> = new Map<Tool, readonly Tool[]>([
  ['look', ['look', 'pick', 'other']],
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
  return { line, tool, chance, ...topicOf(new Map([...wants].filter(([want]) => toolOf(want) === 'talk'))) }
}

function topicOf(talk: Chances): Pick<Part, 'topic' | 'isClear'> {
  const nameOf = (want: string) => want.split(' ')[1]
  const [about, chance] = likeliest(grouped(talk, nameOf))
  const [kind, share] = likeliest(new Map([...talk].filter(([want]) => nameOf(want) === about)))
  if (chance < CLEAR) return { topic: 'news', isClear: false }
  return { topic: share > chance / 2 ? kind.replace('chat ', '') : about, isClear: true }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  if (group === 'chat') return 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
