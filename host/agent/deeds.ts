import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue } from '../../src/stage/menus'
import type { Line } from '../mind/read-examples'
import type { Situation, Thought } from './agent'
import { clipFor, faceFor, isFeeling, libraryPose, placeFor, poseFor } from './choose'
import type { Part, Tool } from './hear'

/** One call of a member of her command object. */
export interface ToolCall {
  readonly tool: Tool
  readonly member: 'agentCommand' | 'express' | 'letGo' | 'look'
  readonly args: readonly unknown[]
  /** Her page answers with what came of it, in words. */
  readonly tells?: true
  /** What she says to it, where the words for its kind don't fit. */
  readonly says?: Line
  /** Her page has answered that she can't. */
  readonly isRefused?: true
}

export type Wish = Pick<Part, 'line'> & { readonly want: Tool }

/** What a wish comes to; nothing when she can't. */
export async function deedsOf(wish: Wish, situation: Situation): Promise<readonly ToolCall[]> {
  const { want, line } = wish
  const { menu } = situation
  if (!menu || isRefused(wish, situation)) return []
  const { studio, current, textures } = menu
  const last = lastWish(situation)?.deeds ?? []
  switch (want) {
    case 'pick': {
      const { offers = [] } = situation.thoughts.at(-1) ?? {}
      const offered = offers.length > 0 && offers[await placeFor(line)]
      return offered ? [move(offered)] : inClothes(want, line, menu)
    }
    case 'look':
    case 'keep':
      return inClothes(want, line, menu)
    case 'photo':
      return [inWords(want, 'photo', line)]
    case 'act':
      if (studio.poses && (await isFeeling(line))) return [inWords(want, 'body-pose', line)]
      // "Pretend you're in a yoga class" is a pose that she knows.
      return deedsOf({ want: studio.poses && (await libraryPose(line)) ? 'pose' : 'face', line }, situation)
    case 'pose': {
      if (studio.poses) return [inWords(want, 'body-pose', line)]
      const pose = await poseFor(line, menu)
      return pose
        ? [command(want, { action: 'pose', id: pose.id })]
        : deedsOf({ want: 'motion', line }, situation)
    }
    case 'face': {
      if (NO_FACE.test(line)) return deedsOf({ want: 'rest', line }, situation)
      const face = await express(line)
      return face.args[0] === 'none' ? [] : [face]
    }
    case 'motion': {
      const found = await clipFor(line, menu, last.map(nameOf))
      if (found) return [{ ...move(found.clip.id), says: found.says }]
      return studio.poses && (await libraryPose(line)) ? [inWords('pose', 'body-pose', line)] : []
    }
    case 'closer':
      return [command(want, { action: 'walk', walk: 'closer' })]
    case 'away':
      return [command(want, { action: 'walk', walk: 'back' })]
    case 'stop':
      return [command(want, { action: 'stop' })]
    case 'rest':
    case 'wake':
      // "Back to normal", after she has come closer.
      if (last.at(-1)?.tool === 'closer') return deedsOf({ want: 'away', line }, situation)
      if (last.at(-1)?.tool === 'look' && BACK.test(line)) return inClothes('look', line, menu)
      return [{ tool: want, member: 'letGo', args: [] }, command(want, { action: 'stop' })]
    case 'eyes': {
      const colour = textures.find(
        ({ slot, label }) => slot === want && line.toLowerCase().includes(label.toLowerCase()),
      )
      return colour ? [{ tool: want, member: 'look', args: [`texture:${want}`, colour.id] }] : []
    }
    case 'drop':
      // "You can put it down now", of her hand.
      if (!current.prop && last.at(-1)?.tool === 'pose') return deedsOf({ want: 'rest', line }, situation)
      return current.prop ? [{ tool: want, member: 'look', args: ['prop', ''] }] : []
    default:
      return []
  }
}

/** What the talk is about: the last line that wanted anything, whether she could do it or not. */
export const lastWish = ({ thoughts }: Situation): Thought | undefined => thoughts.findLast(isWish)
export const isWish = ({ deeds, topic }: Thought): boolean => deeds.length > 0 || topic !== ''

/** Whether a line only has more to say of what she couldn't do: "let it down again", "no, blue", "make him sit". */
export function isRefused({ want, line }: Pick<Part, 'want' | 'line'>, situation: Situation): boolean {
  const { deeds, topic } = lastWish(situation) ?? { deeds: [], topic: '' }
  if (deeds.length > 0) return false
  if (topic === 'who') return /\b(?:him|her|he|she|it)\b|[他她它]/i.test(line)
  const isOfIt = /\b(?:it|them|em) (?:up|down|off|on|back|again|out|loose)\b/i.test(line)
  return want === 'restyle' ? /^unable (?:nails|worn)/.test(topic) : isOfIt && topic.startsWith('unable')
}

/** "Don't smile so much." */
const NO_FACE = /^(?:please )?(?:don'?t|do not|stop|quit|no more|别)(?! worry)/i

const BACK = /\b(?:back|normal|undo)\b|回|恢复/i

/** What a deed is, whenever it is asked for. */
export const nameOf = ({ args: [asked] }: ToolCall): unknown => {
  const { id, walk, action, prompt } = Object(asked) as AvatarCommand
  return prompt ?? id ?? walk ?? action ?? asked
}

export async function express(line: string, last?: string): Promise<ToolCall> {
  const { face, says } = await faceFor(line, last)
  return { tool: 'face', member: 'express', args: [face, 1], says }
}

const command = (tool: Tool, asked: AvatarCommand): ToolCall => ({
  tool,
  member: 'agentCommand',
  args: [asked],
})

export const move = (id: string): ToolCall =>
  command('motion', { action: 'motion', id, commandKey: crypto.randomUUID() })

export const inWords = (tool: Tool, action: string, prompt: string): ToolCall => ({
  ...command(tool, { action, prompt }),
  tells: true,
})

/** "Too much, back to how it was" is one change of clothes, in the words of both. */
export function oneLook(deeds: readonly ToolCall[]): readonly ToolCall[] {
  const all: ToolCall[] = []
  for (const deed of deeds) {
    const last = all.at(-1)
    if (last?.tool === 'look' && deed.tool === 'look' && last.tells)
      all[all.length - 1] = inWords('look', 'look', `${nameOf(last)}, ${nameOf(deed)}`)
    else all.push(deed)
  }
  return all
}

export const inClothes = (tool: Tool, line: string, menu: MenuCatalogue | null): readonly ToolCall[] =>
  menu?.outfits.length ? [inWords(tool, 'look', line)] : []
