import { likeliest, Mind } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'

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
  | 'stop'
  | 'rest'
  | 'wake'
  | 'drop'
  | 'again'

/** One of the things that a line asks of her. */
export interface Order {
  readonly tool: Tool
  /** The words that ask for it. */
  readonly line: string
}

export interface Heard {
  /** In the order in which they were said; none for talk. */
  readonly orders: readonly Order[]
  /** What the line is about, if it is talk. */
  readonly topic: string
}

const SENTENCES = /(?<=[.!?] |[。！？；])/
/** Where one wish may end and the next begin. */
const BETWEEN = /(,? (?:and then|and|then|but|while) |, |[，]|然后|再(?!来)| \+ )/i
/** "Dance in a red dress": she dresses first. */
const DRESSED = /^(?<deed>.+) (?:in|wearing) (?<clothes>(?:an?|the|your|some) .+)$/i

/** A part of a line counts for itself when it is as sure as that, and the line isn't surely talk. */
const SURE = { order: 0.6, talk: 0.8 }
/** Said one after the other, these make one look or one pose. */
const TOGETHER: ReadonlySet<string> = new Set(['look', 'pose'])

const EXAMPLES = examplesOf('wants')
const OPTIONS = Object.fromEntries(Object.keys(EXAMPLES).map((want) => [want, '']))
const CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

/** What a line wants of her, by its meaning. Several wishes in it are several orders. */
export async function hear(line: string): Promise<Heard> {
  const heard = await Promise.all(line.split(SENTENCES).map(hearSentence))
  return { orders: heard.flatMap(({ orders }) => orders), topic: heard.at(-1)!.topic }
}

async function hearSentence(line: string): Promise<Heard> {
  const whole = await judge(line)
  const orders = (await dressedFirst(line)) ?? (await ordersIn(line))
  // "That again but green" is one wish.
  const isSeveral = orders.length > 1 && orders.every(({ tool }) => tool !== 'again')
  const isTalk = whole.tool === 'talk'
  if (isSeveral && !(isTalk && whole.chance > SURE.talk)) return { orders, topic: '' }
  return whole.tool === 'talk'
    ? { orders: [], topic: whole.topic }
    : { orders: [{ tool: whole.tool, line }], topic: '' }
}

async function ordersIn(line: string): Promise<readonly Order[]> {
  const pieces = line.split(BETWEEN)
  const parts = await Promise.all(pieces.filter((_, i) => i % 2 === 0).map(judge))
  const orders: Order[] = []
  for (const [i, { tool, chance, line }] of parts.entries()) {
    if (tool === 'talk' || chance < SURE.order) continue
    const last = orders.at(-1)
    if (last?.tool !== tool || !TOGETHER.has(tool)) orders.push({ tool, line })
    else orders[orders.length - 1] = { tool, line: last.line + pieces[2 * i - 1] + line }
  }
  return orders
}

async function dressedFirst(line: string): Promise<readonly Order[] | null> {
  const { deed, clothes } = DRESSED.exec(line)?.groups ?? {}
  if (!deed || (await judge(clothes)).tool !== 'look') return null
  const { tool } = await judge(deed)
  return tool === 'motion' || tool === 'pose'
    ? [
        { tool: 'look', line: clothes },
        { tool, line: deed },
      ]
    : null
}

async function judge(said: string) {
  const line = said.trim()
  const chances = await (await Mind.open()).chances(line, { options: OPTIONS, examples: EXAMPLES })
  const tools = new Map<Tool | 'talk', number>()
  for (const [want, chance] of chances) tools.set(toolOf(want), (tools.get(toolOf(want)) ?? 0) + chance)
  const [tool, chance] = likeliest(tools)
  const [topic] = likeliest(new Map([...chances].filter(([want]) => toolOf(want) === 'talk')))
  return { line, tool: tool as Tool | 'talk', chance, topic: topic.replace('chat ', '') }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  if (group === 'chat') return 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
