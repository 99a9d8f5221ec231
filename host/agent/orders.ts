import { namesClothes } from '../../src/body/clothes-words'
import { type Chances, likeliest } from '../mind/mind'
import { CLAUSES, grouped, wantsOf } from '../mind/wants'
import { MIXED } from './answers'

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

/** Something that waits for an answer in words. */
export interface Ask {
  /** What it is about: "likes colour". */
  readonly topic: string
  readonly line: string
}

export interface Heard {
  /** In the order in which they were said; none for talk. */
  readonly orders: readonly Order[]
  /** Never empty without an order. */
  readonly asks: readonly Ask[]
}

const SENTENCES = /(?<=[.!?;。！？；])\s*/
const MARKS = /[,;.!?]+(?: |$)|[，。！？；]/
/** What may part two wishes within a clause, or only two things that somebody tells of: not "up and down". */
const AND =
  /(?:,? and then|,? and(?! (?:down|up|right|forth|round|out|on|over|again)\b)|,? then| but| while| [+&]) | (?=with (?:an?|your) (?:\w+ )?(?:face|tongue|smile|grin|wink|frown)\b) | (?=(?:after|before) you\b)| (?=(?:in|wearing) (?:an?|your|some) )|(?=[给跟]我[讲说]|陪我聊)/i

/** "Clap for me, but put a dress on first", "before you dance, put on a skirt". "Dance in a red dress": she dresses first. */
const FIRST = /^(?:after you|in|wearing)\b|(?<!\b(?:the|at|your) )\bfirst[.!?]*$|^(?:但是?|不过)?先/i
const BEFORE = /^before you\b/i

/** Talk that tells of something, or only says something nice: nobody waits for an answer before what else is asked. */
const REMARKS: ReadonlySet<string> = new Set(
  'news good-news bad-day grief crisis care wronged funny luck greeting thanks praise love sorry insult yes no what'.split(
    ' ',
  ),
)
/** How much surer each of two parts may be than they are together: several wishes sound like the plainest of them. */
const APART = 1.2
/** And how sure words may be of one wish whose parts are each sure of their own: "bow, then clap" is a motion, too. */
const SEVERAL = 0.5
/** So sure a part must be, to be a wish of its own. */
const SURE = 0.5
/** And so sure within talk: somebody tells of many things that he could also ask for. */
const FIRM = 0.6
/** "If the cap fits, wear it", "stay there, I'll be back". */
const SAYING = /^news (?:saying|away)$/
const GRIEF = /^(?:grief|crisis)\b/
export const OF_CLOTHES = /^(?:look|restyle)$/
const NAMES_ONLY = /^(?:look|restyle|pick|other|earlier)$/
const ORDERS =
  /\b(?:put|wear|take|try|change|get|go|switch|swap|make|lose|show|see|dress (?:up|for|like)|please)\b|[穿换戴脱摘]/i
const KNOWN = 0.5
/** Somebody in danger, or in sorrow of whichever kind, is taken for it sooner than others for what they tell. */
const GRAVE = 0.2
const SAD = 0.35
const MAYBE_SAD = 0.17
const SORROWS = /^chat (?:bad-day|grief|crisis|wronged)\b/
const ASKS =
  /[?？吗呢]$|[几谁哪]|什么|怎么|多少|^(?:what|who|when|where|why|how|which|do|does|did|is|are|can|could|have|has|would|will)\b/i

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
export async function hear(line: string): Promise<Heard> {
  const whole = await judge(line)
  const isTalk = whole.tool === 'talk' && whole.chance > SURE
  /** Whoever tells of "red shoes, a blue dress" doesn't ask for them. Two of three signs are enough. */
  const isWish = (part: Part): part is Part & Order =>
    wantsDeed(part) && [!isTalk, part.chance > FIRM, saysSo(part)].filter(Boolean).length > 1
  const pieces = await Promise.all(parted(line).map(judge))
  // A story may begin or end with a wish: "my kids are watching, do a handstand".
  const ends = [pieces[0], await judge(line.split(MARKS).findLast(Boolean) ?? line)]
  const isTold = isTalk && isRemark(whole) && (SAYING.test(whole.topic) || !ends.some(isWish))
  const parts = isTold ? [whole] : await wishesIn(line, pieces)
  /** "Have a seat, you've been on your feet all day" asks for no feet. What clothes are for, the rest of a line tells. */
  const plainly = (part: Order): Order => {
    const own = pieces.filter(
      (piece) => piece.tool === part.tool && isFirm(piece) && part.line.includes(piece.line),
    )
    return own.length === 1 && !OF_CLOTHES.test(part.tool) ? (own[0] as Order) : part
  }
  const wishes = parts.filter(isWish).map(plainly)
  const asks = parts.filter(wantsWords)
  const isOrder =
    wishes.length + asks.length === 0 && whole.tool !== 'talk' && (saysSo(whole) || whole.chance > FIRM)
  const orders = inTurn(joined(isOrder ? [whole as Order] : wishes, line))
  // "We're off to the beach, get changed" tells for what.
  const isWhole = orders.length === 1 && /^(?:look|again)$/.test(orders[0].tool) && asks.length === 0
  // "We used to dance in the kitchen, my wife and I. She passed in March" is no happy story.
  const told = pieces.find((piece) => GRIEF.test(piece.topic) && piece.chance > SURE) ?? whole
  return {
    orders: isWhole ? [{ ...orders[0], line }] : orders,
    asks: orders.length + asks.length > 0 ? asks : [told],
  }
}

const isRemark = ({ topic }: Part) => REMARKS.has(topic.split(' ')[0])
const saysSo = ({ tool, line }: Part) => !NAMES_ONLY.test(tool) || ORDERS.test(line)
const wantsDeed = ({ tool, chance }: Part) => tool !== 'talk' && chance >= SURE
const isFirm = (part: Part) => wantsDeed(part) && part.chance > FIRM && !LEANING.has(part.tool as Tool)
const wantsWords = (part: Part) => part.tool === 'talk' && part.isClear && !isRemark(part)

/** A line in the parts that are surest of what they want. `pieces` are the smallest. */
async function wishesIn(line: string, pieces: readonly Part[]): Promise<readonly Part[]> {
  let end = 0
  const places = pieces.map((piece) => {
    const start = line.indexOf(piece.line, end)
    end = start + piece.line.length
    return { start, end }
  })
  /** The best way up to each place. */
  const ways: { readonly sureness: number; readonly parts: readonly Part[] }[] = [{ sureness: 1, parts: [] }]
  for (const [i, { end }] of places.entries()) {
    const next = places.slice(0, i + 1).map(async ({ start }, j) => {
      const part = await judge(line.slice(start, end))
      const isSeveral = pieces.slice(j, i + 1).filter(isFirm).length > 1
      const { sureness, parts } = ways[j]
      const chance = part.chance * (j > 0 ? APART : 1) * (isSeveral ? SEVERAL : 1)
      return { sureness: sureness * chance, parts: [...parts, part] }
    })
    ways.push((await Promise.all(next)).reduce((best, way) => (way.sureness > best.sureness ? way : best)))
  }
  return ways.at(-1)!.parts
}

/** A line's clauses, and what "and" joins. */
export const parted = (line: string): readonly string[] =>
  [SENTENCES, CLAUSES, AND].reduce(
    (pieces: readonly string[], mark) =>
      pieces.flatMap((piece) => piece.split(mark)).flatMap((piece) => piece?.trim() || []),
    [line],
  )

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
    // "Again, but more dramatic."
    if (last?.tool === 'again' && LEANING.has(tool)) continue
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
  const topic = share > KNOWN ? kind.replace('chat ', '') : chance > KNOWN ? about : ''
  const isClear = topic !== ''
  if (isClear && !topic.startsWith('news')) return { topic, isClear }
  const sorrow = grouped(talk, (want) => `${SORROWS.test(want)}`).get('true') ?? 0
  if ((talk.get('chat crisis') ?? 0) > GRAVE) return { topic: 'crisis', isClear }
  if (sorrow > SAD) return { topic: 'bad-day', isClear }
  if (isClear) return { topic: sorrow > MAYBE_SAD ? MIXED : topic, isClear }
  if (ASKS.test(line)) return { topic: /\byou|你/i.test(line) ? 'likes' : 'facts', isClear }
  return { topic: sorrow > MAYBE_SAD ? MIXED : 'news', isClear }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  // Her page leaves the colour of her eyes to the menus.
  if (group === 'chat') return kind === 'eyes' ? kind : 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
