import { langOf, worded } from '../../src/body/sentence'
import { walkAsked } from '../../src/companion/step-back'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue } from '../../src/stage/menus'
import { announce } from './announce'
import { answerTo, type Line, pick, wordsFor } from './answers'
import { clipFor, faceFor, poseFor } from './choose'
import { hear, type Order, type Tool } from './orders'

/** One call of a member of her command object. */
export interface ToolCall {
  readonly tool: Tool
  readonly member: 'agentCommand' | 'express' | 'letGo' | 'look'
  readonly args: readonly unknown[]
  /** Her page answers with what came of it, in words. */
  readonly tells?: true
}

/** What the agent knows when a line comes. */
export interface Situation {
  readonly name: string
  /** Null for who has nothing to offer, or isn't there yet. */
  readonly menu: MenuCatalogue | null
  /** What the last order came to. */
  readonly last: readonly ToolCall[]
  /** Her page has asked something, and waits for a yes or a no. */
  readonly asked: boolean
}

export interface Thought {
  /** Empty when what her page answers is all there is to say. */
  readonly say: string
  /** What she says in a call as she begins; empty for talk. */
  readonly announces: string
  /** One after the other. */
  readonly deeds: readonly ToolCall[]
  /** What keeps her busy before she answers. */
  readonly task: 'think' | 'search' | 'create'
}

const TASKS: Readonly<Record<string, Thought['task']>> = { facts: 'search', task: 'create', joke: 'create' }
const SAY = /^say[:,]? +(?!hi\b|hello\b)(.)(.+)/is

/**
 * Stands in for the app's agent and its voice model: what she says to a line, and what she does. It chooses from what
 * her page offers, and hands on the user's own words where a tool takes words.
 */
export async function think(line: string, situation: Situation): Promise<Thought> {
  const [, first, rest] = SAY.exec(line) ?? []
  if (first) return talk(first.toUpperCase() + rest)
  const { orders, topic } = await hear(line)
  const inLanguage = (words: Line) => worded(langOf(line), ...words)
  if (orders.length === 0 && situation.asked && /^(?:yes|no)$/.test(topic)) {
    return { ...talk(''), deeds: [inWords('keep', 'look', line)] }
  }
  if (orders.length === 0)
    return { ...talk(inLanguage(about(topic, situation))), task: TASKS[topic] ?? 'think' }
  const found = (await Promise.all(orders.map((order) => deedsOf(order, situation)))).flat()
  // "Turn around, I want to see the back" names one move twice.
  const deeds = found.filter((deed, i) => i === 0 || nameOf(deed) !== nameOf(found[i - 1]))
  const [deed] = deeds
  if (!deed) return talk(inLanguage(answerTo(reasonAgainst(orders[0].tool, situation.menu))))
  const isQuiet = deeds.some(({ tells, args }) => tells || Object(args[0]).action === 'move')
  const says = isQuiet ? '' : inLanguage(wordsFor(deed.tool))
  return { ...talk(says), announces: announce(orders[0].line), deeds }
}

const talk = (say: string): Thought => ({ say, announces: '', deeds: [], task: 'think' })

/** What an order comes to; nothing when she can't. */
async function deedsOf(
  { tool, line }: Order,
  { menu, last }: Pick<Situation, 'menu' | 'last'>,
): Promise<readonly ToolCall[]> {
  if (!menu) return []
  const { outfits, studio, current } = menu
  switch (tool) {
    case 'look':
    case 'pick':
    case 'keep':
      return outfits.length > 0 ? [inWords(tool, 'look', line)] : []
    case 'photo':
      return [inWords(tool, 'photo', line)]
    case 'pose':
    case 'act': {
      if (studio.poses) return [inWords(tool, 'body-pose', line)]
      if (tool === 'act') return deedsOf({ tool: 'face', line }, { menu, last })
      const pose = await poseFor(line, menu)
      return pose ? [command(tool, { action: 'pose', id: pose.id })] : []
    }
    case 'face':
      return [{ tool, member: 'express', args: [await faceFor(line), 1] }]
    case 'motion': {
      const [, position] =
        /^go-(left|right|center)$/.exec(walkAsked(line, { last: null })?.action ?? '') ?? []
      if (position) return [command(tool, { action: 'move', position })]
      const clip = await clipFor(line, menu, last.map(nameOf))
      return clip ? [command(tool, { action: 'motion', id: clip.id, commandKey: crypto.randomUUID() })] : []
    }
    case 'closer':
      return [command(tool, { action: 'walk', walk: 'closer' })]
    case 'away':
      return [command(tool, { action: 'walk', walk: 'back' })]
    case 'stop':
      return [command(tool, { action: 'stop' })]
    case 'rest':
    case 'wake':
      return [{ tool, member: 'letGo', args: [] }, command(tool, { action: 'stop' })]
    case 'drop':
      return current.prop ? [{ tool, member: 'look', args: ['prop', ''] }] : []
    case 'again': {
      const moves = last.filter((deed) => deed.tool !== 'look')
      return moves.length > 0 ? moves : last
    }
  }
}

/** What a deed is, whenever it is asked for. */
const nameOf = ({ args: [asked] }: ToolCall): unknown => {
  const { id, walk, action, prompt } = Object(asked) as AvatarCommand
  return prompt ?? id ?? walk ?? action ?? asked
}

const command = (tool: Tool, asked: AvatarCommand): ToolCall => ({
  tool,
  member: 'agentCommand',
  args: [asked],
})

const inWords = (tool: Tool, action: string, prompt: string): ToolCall => ({
  ...command(tool, { action, prompt }),
  tells: true,
})

/** What she answers to an order that came to nothing. */
function reasonAgainst(tool: Tool, menu: MenuCatalogue | null): string {
  if (tool === 'drop') return 'empty'
  return menu?.outfits.length === 0 && tool === 'look' ? 'furry' : 'unable'
}

function about(topic: string, { name, menu }: Situation): Line {
  if (topic === 'greeting' || topic === 'name') return [`Hi! I’m ${name}.`, `你好！我是${name}。`]
  if (!menu) return answerTo(topic)
  if (topic === 'clothes' && menu.outfits.length === 0) return answerTo('furry')
  if (topic === 'clothes') return wornLine(menu)
  return topic === 'abilities' ? ideas(menu) : answerTo(topic)
}

const NO_CLOTHES: readonly string[] = ['skin', 'eyes', 'hair']

/** What she wears, by the parts of her whose colours show. */
function wornLine({ studio, current, textures }: MenuCatalogue): Line {
  const worn = (studio.looks.slots ?? []).filter((slot) => !NO_CLOTHES.includes(slot))
  const pieces = worn.map((slot) => {
    const colour = textures.find(({ id }) => id === current[`texture:${slot}`])?.label.toLowerCase()
    return [colour, slot.replaceAll('-', ' ')].filter(Boolean).join(' ')
  })
  return [
    `My ${new Intl.ListFormat('en-GB').format(pieces)}. Do you like it?`,
    `我穿着${new Intl.ListFormat('zh').format(pieces)}。好看吗？`,
  ]
}

function ideas({ clips }: MenuCatalogue): Line {
  const some = [0, 1, 2].map((third) => pick(clips.filter((_, i) => i % 3 === third))?.label)
  return [
    `Lots! Try “${some.join('”, “')}”, or look at my menus below.`,
    '很多呀！试试“跳个舞”“转个圈”“笑一个”，或者看看下面的菜单。',
  ]
}
