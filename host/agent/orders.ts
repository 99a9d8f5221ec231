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

/** What may part two wishes within a clause, or only two things that somebody tells of. */
const AND = /((?:,? and then|,? and|,? then| while| \+) )/i
/** "Dance in a red dress": she dresses first. */
const DRESSED = /^(?<deed>.+) (?:in|wearing) (?<clothes>(?:an?|the|your|some) .+)$/i

/** A part of a clause counts for itself when it is as sure as that, and the clause isn't surely talk. */
const SURE = { order: 0.6, talk: 0.8 }
/** Said one after the other, these make one look or one pose. */
const TOGETHER: ReadonlySet<string> = new Set(['look', 'pose'])

const CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

/** What a line wants of her, by its meaning. Several wishes in it are several orders. */
export async function hear(line: string): Promise<Heard> {
  const whole = await judge(line)
  const pieces = line.split(CLAUSES)
  const clauses = pieces.filter((_, i) => i % 2 === 0)
  const orders: Order[] = []
  for (const [i, found] of (await Promise.all(clauses.map(ordersIn))).entries()) {
    const [first, ...others] = found
    const last = orders.at(-1)
    if (first && last?.tool === first.tool && TOGETHER.has(first.tool)) {
      orders[orders.length - 1] = { ...last, line: last.line + pieces[2 * i - 1] + first.line }
    } else if (first) orders.push(first)
    orders.push(...others)
  }
  // One wish is told in all that was said around it: "I'm cold, put a coat on". So is "that again, but green".
  const isOne = orders.length === 1 || orders.some(({ tool }) => tool === 'again')
  return {
    orders: isOne && whole.tool !== 'talk' ? [{ tool: whole.tool, line }] : orders,
    topic: whole.topic,
  }
}

async function ordersIn(clause: string): Promise<readonly Order[]> {
  const whole = await judge(clause)
  const dressed = await dressedFirst(clause)
  if (dressed) return dressed
  const pieces = clause.split(AND)
  const orders: Order[] = []
  for (const [i, piece] of pieces.entries()) {
    if (i % 2 === 1 || pieces.length === 1) continue
    const { tool, chance } = await judge(piece)
    const last = orders.at(-1)
    if (tool === 'talk' || chance < SURE.order) continue
    if (last?.tool !== tool || !TOGETHER.has(tool)) orders.push({ tool, line: piece })
    else orders[orders.length - 1] = { tool, line: last.line + pieces[i - 1] + piece }
  }
  if (orders.length > 1 && !isTalk(whole)) return orders
  return whole.tool === 'talk' || whole.chance < SURE.order ? [] : [{ tool: whole.tool, line: clause }]
}

const isTalk = ({ tool, chance }: { readonly tool: string; readonly chance: number }): boolean =>
  tool === 'talk' && chance > SURE.talk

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
  const wants = await wantsOf(line)
  const [tool, chance] = likeliest(grouped(wants, toolOf))
  const [topic] = likeliest(new Map([...wants].filter(([want]) => toolOf(want) === 'talk')))
  return { line, tool, chance, topic: topic.replace('chat ', '') }
}

function toolOf(want: string): Tool | 'talk' {
  const [group, kind = group] = want.split(' ')
  if (group === 'chat') return 'talk'
  return CLOTHES.has(kind) ? 'look' : (kind as Tool)
}
