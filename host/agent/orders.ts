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

const CLOTHES: ReadonlySet<string> = new Set(['look', 'restyle', 'show', 'back'])

/** What a line wants of her, by its meaning. Several wishes in it are several orders. */
export async function hear(line: string): Promise<Heard> {
  const whole = await judge(line)
  const pieces = line.split(CLAUSES)
  const found = await Promise.all(pieces.map((piece, i) => (i % 2 === 0 ? ordersIn(piece) : [])))
  const orders = joined(found.flat(), line)
  // One wish is told in all that was said around it: "I'm cold, put a coat on". So is "that again, but green".
  const isOne = orders.length < 2 || orders.some(({ tool }) => tool === 'again')
  if (!isOne || whole.tool === 'talk') return { orders, topic: whole.topic }
  return { orders: [{ tool: orders.length === 1 ? orders[0].tool : whole.tool, line }], topic: '' }
}

async function ordersIn(clause: string): Promise<readonly Order[]> {
  const whole = await judge(clause)
  const dressed = await dressedFirst(clause)
  if (dressed) return dressed
  const parts = await Promise.all(clause.split(AND).flatMap((part, i) => (i % 2 === 0 ? judge(part) : [])))
  const orders = parts.flatMap(({ tool, chance, line }) =>
    tool === 'talk' || chance < SURE.order ? [] : [{ tool, line }],
  )
  if (orders.length > 1 && !(whole.tool === 'talk' && whole.chance > SURE.talk)) return orders
  return whole.tool === 'talk' || whole.chance < SURE.order ? [] : [{ tool: whole.tool, line: whole.line }]
}

async function dressedFirst(line: string): Promise<readonly Order[] | null> {
  const { deed, clothes } = DRESSED.exec(line)?.groups ?? {}
  if (!deed || (await judge(clothes)).tool !== 'look') return null
  const { tool } = await judge(deed)
  const dress: Order = { tool: 'look', line: clothes }
  return tool === 'motion' || tool === 'pose' ? [dress, { tool, line: deed }] : null
}

/** Orders that are one when they follow on each other: one look, one pose, and the photo of a pose. */
function joined(orders: readonly Order[], said: string): readonly Order[] {
  const all: Order[] = []
  for (const { tool, line } of orders) {
    const last = all.at(-1)
    const isSame = last?.tool === tool && (tool === 'look' || tool === 'pose')
    if (last && (isSame || (last.tool === 'pose' && tool === 'photo'))) {
      const from = said.indexOf(last.line)
      const to = said.indexOf(line, from) + line.length
      all[all.length - 1] = { tool, line: said.slice(from, to) }
    } else all.push({ tool, line })
  }
  return all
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
