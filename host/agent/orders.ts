import { likeliest } from '../mind/mind'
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
const SENTENCES = /(?<=[.!?;。！？；])\s*/
/** "Dance in a red dress": she dresses first. */
const DRESSED = /^(?<deed>.+) (?:in|wearing) (?<clothes>(?:an?|the|your|some) .+)$/i

/** "Clap for me, but put a dress on first", "before you dance, put on a skirt". */
const FIRST = /^after you\b|(?<!\b(?:the|at|your) )\bfirst[.!?]*$|^(?:但是?|不过)?先/i
const BEFORE = /^before you\b/i

/** Why something is asked for; by itself it would sound like a wish: "have a seat, you've been on your feet all day". */
const REASON =
  /^(?:because|since)\b|^(?:you|i|we|he|she|they)(?:'ve|'s| have| has) (?:just |only |already )?been\b|^(?:you|he|she|they)(?:'re|'s| are| is) \w+ing\b|(?:半天|一天|很久|好久)了$/i
/** Only wants to be heard, and no deed: "imagine, he wore a skirt to the office". */
const OPENING =
  /^(?:look|listen|imagine|see|wait|come on|hang on|hold on|bear with me|sit tight|cheer up|你看|等一下|等等)$/i
/** Then a clause like an order only repeats what people say: "if the shoe fits, wear it". */
const QUOTED =
  /^if\b|^that(?:'s| is| was) (?:what|my|our)\b|\b(?:say|says|said|shout(?:s|ed)|yell(?:s|ed)|told (?:me|us|him|her|them))[.!?]*$/i

/** Whoever tells of "red shoes, a blue dress" doesn't ask for them. */
const DRESS =
  /\b(?:put|wear|take|try|change|get|go|switch|swap|make|lose|show|see|dress (?:up|for|like)|please)\b|[穿换戴脱摘]/i

/** Asks about things as such, and not about hers: "what's the difference between a coat and a jacket?" */
const ABOUT_THINGS = new RegExp(
  [
    "^(?:(?:what|who)(?:'?s| is| are| does| do)|which (?:is|are|\\w+[^s]s)|why(?! not)|is|are|does|did",
    '|do (?:people|they|we|i|men|women)|how (?:do|does|did|is|are|many|much|long|old))\\b',
    '(?!.*\\b(?:you|your|yours|yourself|me|there|it|this|that|these|those|else|next|ask|possible)\\b)',
    '|^[^你]*(?:有什么(?:区别|不同|差别)|是什么意思)',
  ].join(''),
  'i',
)

/** Talk that tells of something, or only says something nice: nobody waits for an answer before what else is asked. */
const REMARKS: ReadonlySet<string> = new Set(
  'news good-news bad-day grief wronged funny greeting thanks praise love sorry insult yes no what'.split(
    ' ',
  ),
)
/** A part of a sentence counts for itself when it is as sure as that. */
const SURE = 0.6
/** From here on a whole sentence is a remark, whatever its parts would be by themselves. */
const TOLD = 0.5
const CLEAR = 0.3

const CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

/** Words and what they want, by their meaning. */
interface Part {
  readonly line: string
  readonly tool: Tool | 'talk'
  /** How sure that is. */
  readonly chance: number
  readonly topic: string
  /** Whether it is about that topic, and not just nearer to it than to others. */
  readonly isClear: boolean
}

/** What a line wants of her, by its meaning. Several wishes in it are several orders. */
export async function hear(line: string): Promise<Heard> {
  const parts = (await Promise.all(line.split(SENTENCES).filter(Boolean).map(wishesIn))).flat()
  const orders = inTurn(joined(parts.filter(wantsDeed), line))
  const { topic = '' } = parts.find(wantsWords) ?? {}
  if (orders.length > 1 || topic) return { orders, topic }
  const whole = await judge(line)
  const [{ tool, line: words } = whole] = orders
  if (tool === 'talk') return { orders, topic: whole.topic }
  // Clothes are asked for with their reason: "I'm cold, put a coat on". So is "that again, but green".
  return { orders: [{ tool, line: tool === 'look' || tool === 'again' ? line : words }], topic }
}

const isWish = (part: Part) => wantsDeed(part) || wantsWords(part)
const wantsDeed = (part: Part): part is Part & Order => part.tool !== 'talk' && part.chance >= SURE
const wantsWords = ({ tool, chance, topic, isClear }: Part) =>
  tool === 'talk' && chance >= SURE && isClear && !REMARKS.has(topic)

/** The wishes in a sentence if there are any, or what it is as a whole. */
async function wishesIn(sentence: string): Promise<readonly Part[]> {
  const clauses = sentence.split(CLAUSES).flatMap((clause) => clause.trim() || [])
  if (ABOUT_THINGS.test(sentence) && (clauses.length < 2 || sentence.endsWith('?'))) {
    const whole = await judge(sentence)
    return [
      {
        ...whole,
        tool: 'talk',
        chance: 1,
        isClear: true,
        topic: whole.isClear ? whole.topic : 'facts',
      },
    ]
  }
  if (clauses.length < 2) return partsOf(sentence)
  const asking = clauses.filter((clause) => !REASON.test(clause) && !OPENING.test(clause))
  const [whole, ...parts] = await Promise.all([judge(sentence), ...asking.map(partsOf)])
  return parts.length === 0 || (isRemark(whole) && !asksAmong(parts.flat(), clauses)) ? [whole] : parts.flat()
}

/**
 * Whether clauses that sound like a remark together ask for something all the same. "Do a handstand, my kids are
 * watching" does, "shake it off, that's what my mum always says" and "my trainer goes jump, squat, I was dying" don't.
 */
function asksAmong(parts: readonly Part[], clauses: readonly string[]): boolean {
  if (clauses.some((clause) => QUOTED.test(clause))) return false
  const asks = (part: Part) => isWish(part) && (part.tool !== 'look' || DRESS.test(part.line))
  const told = parts.findIndex((part) => isRemark(part) && part.topic === 'news')
  return asks(parts.at(-1)!) || parts.slice(0, told < 0 ? parts.length : told).some(asks)
}

/** A clause as it is, or the wishes in it if there are several. */
async function partsOf(clause: string): Promise<readonly Part[]> {
  const whole = await judge(clause)
  if (isRemark(whole)) return [whole]
  const dressed = await dressedFirst(clause)
  if (dressed) return dressed
  const parts = await Promise.all(clause.split(AND).map(judge))
  const wishes = parts.filter(isWish)
  return wishes.length > 1 ? wishes : [whole]
}

const isRemark = ({ tool, chance, topic }: Part) => tool === 'talk' && chance > TOLD && REMARKS.has(topic)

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

/** Orders that are one when they follow on each other: one look, one pose, and the photo of a pose. */
function joined(orders: readonly Order[], said: string): readonly Order[] {
  const all: Order[] = []
  for (const { tool, line } of orders) {
    const last = all.at(-1)
    // "Get down on one knee and stay there".
    if (last?.tool === 'pose' && tool === 'stop') continue
    const isSame =
      (last?.tool === tool && (tool === 'look' || tool === 'pose' || tool === 'photo')) ||
      // "You'd look cute in a miniskirt, try one".
      (last?.tool === 'look' && tool === 'other')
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
  const [topic, likely] = likeliest(new Map([...wants].filter(([want]) => toolOf(want) === 'talk')))
  return { line, tool, chance, topic: topic.replace('chat ', ''), isClear: likely > CLEAR }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  if (group === 'chat') return 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
