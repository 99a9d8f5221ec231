import type { AvatarCommand } from '../../src/stage/agent-command'
import type { Line } from '../mind/read-examples'
import type { Situation } from './agent'
import { wordsFor } from './answers'
import { clipFor, faceFor, isDanceOf, isFeeling, isPose, placeFor, poseFor } from './choose'
import { LEANING, type Order, type Tool } from './orders'

/** One call of a member of her command object. */
export interface ToolCall {
  readonly tool: Tool
  readonly member: 'agentCommand' | 'express' | 'letGo' | 'look'
  readonly args: readonly unknown[]
  /** Her page answers with what came of it, in words. */
  readonly tells?: true
  /** What she says to it, where the words for its kind don't fit. */
  readonly says?: Line
}

/** What an order comes to; nothing when she can't. */
export async function deedsOf(order: Order, situation: Situation): Promise<readonly ToolCall[]> {
  const { tool, line } = order
  const { menu, thoughts } = situation
  if (!menu) return []
  if (LEANING.has(tool)) return further(order, situation)
  const { outfits, studio, current } = menu
  switch (tool) {
    case 'pick': {
      const offers = thoughts.at(-1)?.offers ?? []
      const offered = offers.length > 0 && offers[await placeFor(line)]
      if (offered) return [move(offered)]
      return outfits.length > 0 ? [inWords(tool, 'look', line)] : []
    }
    case 'look':
    case 'keep':
      return outfits.length > 0 ? [inWords(tool, 'look', line)] : []
    case 'photo':
      return [inWords(tool, 'photo', line)]
    case 'act':
      if (!studio.poses || !(await isFeeling(line))) return deedsOf({ tool: 'face', line }, situation)
      return [inWords(tool, 'body-pose', line)]
    case 'pose': {
      if (studio.poses) return [inWords(tool, 'body-pose', line)]
      const pose = await poseFor(line, menu)
      return pose
        ? [command(tool, { action: 'pose', id: pose.id })]
        : deedsOf({ tool: 'motion', line }, situation)
    }
    case 'face':
      return [{ tool, member: 'express', args: [await faceFor(line), 1] }]
    case 'motion': {
      const found = await clipFor(line, menu, (lastWish(situation)?.deeds ?? []).map(nameOf))
      if (found) return [{ ...move(found.clip.id), says: found.says }]
      return studio.poses && (await isPose(line)) ? [inWords('pose', 'body-pose', line)] : []
    }
    case 'closer':
      return [command(tool, { action: 'walk', walk: 'closer' })]
    case 'away':
      return [command(tool, { action: 'walk', walk: 'back' })]
    case 'stop':
      return [command(tool, { action: 'stop' })]
    case 'rest':
    case 'wake':
      // "Back to normal", after she has come closer.
      if (lastWish(situation)?.deeds.at(-1)?.tool === 'closer')
        return deedsOf({ tool: 'away', line }, situation)
      return [{ tool, member: 'letGo', args: [] }, command(tool, { action: 'stop' })]
    case 'eyes': {
      const colour = menu.textures.find(
        ({ slot, label }) => slot === tool && line.toLowerCase().includes(label.toLowerCase()),
      )
      return colour ? [{ tool, member: 'look', args: [`texture:${tool}`, colour.id] }] : []
    }
    case 'drop':
      return current.prop ? [{ tool, member: 'look', args: ['prop', ''] }] : []
    default:
      return []
  }
}

/** What the agent made of the last line that wanted anything. */
export const lastWish = ({ thoughts }: Situation) =>
  thoughts.findLast(({ deeds, topic }) => deeds.length > 0 || topic !== '')

/** What is meant by whoever has asked for nothing yet: her clothes and her pose are there to be changed. */
const AT_FIRST = new Map<Tool, readonly [Tool, action: string]>([
  ['other', ['look', 'look']],
  ['earlier', ['look', 'look']],
  ['restyle', ['look', 'look']],
  ['change', ['pose', 'body-pose']],
  ['less', ['pose', 'body-pose']],
])

const OPPOSITES: ReadonlyMap<Tool, Tool> = new Map<Tool, Tool>([
  ['closer', 'away'],
  ['away', 'closer'],
])

/** What a line comes to that says no more than "another one", "higher" or "the first was better". */
async function further({ tool, line }: Order, situation: Situation): Promise<readonly ToolCall[]> {
  const wish = lastWish(situation)
  // "More dramatic" is about her clothes, unless she has just acted something.
  const isClothes = tool === 'restyle' && !/^(?:pose|act|face)$/.test(wish?.deeds.at(-1)?.tool ?? '')
  const first = wish && !isClothes ? undefined : AT_FIRST.get(tool)
  if (first) return [inWords(...first, line)]
  const deeds = wish?.deeds ?? []
  const last = deeds.at(-1)
  if (!last) return []
  if (tool === 'again') {
    const moves = deeds.filter((deed) => deed.tool !== 'look')
    return moves.length > 0 ? moves : deeds
  }
  if (last.tool === 'photo') {
    // "With your tongue out": she is to look like that in the next one.
    const isAnother = tool === 'other' || tool === 'earlier'
    return isAnother ? [last] : deedsOf({ tool: (await isPose(line)) ? 'pose' : 'face', line }, situation)
  }
  // She acts as well as she can.
  if (last.tool === 'act' && tool !== 'other' && tool !== 'earlier') return [last]
  // Her page knows what it did.
  if (last.tells) return [inWords(last.tool, Object(last.args[0]).action, line)]
  const back = tool === 'earlier' || tool === 'less' ? OPPOSITES.get(last.tool) : undefined
  if (back) return deedsOf({ tool: back, line }, situation)
  if (tool === 'earlier') {
    const deedsBefore = situation.thoughts.flatMap((thought) => thought.deeds)
    const before = deedsBefore.findLast((deed) => deed.tool === last.tool && nameOf(deed) !== nameOf(last))
    // "Undo that", of the only face that she has made: she lets it go.
    return before ? [before] : deedsOf({ tool: 'rest', line }, situation)
  }
  if (last.tool === 'face') return [{ ...last, args: [await faceFor(line, last.args[0]), 1] }]
  const isOther = tool === 'other' && isDanceOf(situation.menu, nameOf(last))
  if (isOther) return deedsOf({ tool: 'motion', line: 'dance' }, situation)
  return [last.tool === 'motion' && tool !== 'other' ? { ...last, says: wordsFor('change') } : last]
}

/** What a deed is, whenever it is asked for. */
export const nameOf = ({ args: [asked] }: ToolCall): unknown => {
  const { id, walk, action, prompt } = Object(asked) as AvatarCommand
  return prompt ?? id ?? walk ?? action ?? asked
}

const command = (tool: Tool, asked: AvatarCommand): ToolCall => ({
  tool,
  member: 'agentCommand',
  args: [asked],
})

const move = (id: string): ToolCall =>
  command('motion', { action: 'motion', id, commandKey: crypto.randomUUID() })

export const inWords = (tool: Tool, action: string, prompt: string): ToolCall => ({
  ...command(tool, { action, prompt }),
  tells: true,
})
