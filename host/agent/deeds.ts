import { namesClothes } from '../../src/body/clothes-words'
import { garmentWishes } from '../../src/looks/garment-wishes'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue } from '../../src/stage/menus'
import type { Line } from '../mind/read-examples'
import type { Situation } from './agent'
import { wordsFor } from './answers'
import { clipFor, faceFor, isDanceOf, isFeeling, libraryPose, placeFor, poseFor } from './choose'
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

type Wish = Pick<Part, 'line'> & { readonly want: Tool }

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
      if (!studio.poses || !(await isFeeling(line))) return deedsOf({ want: 'face', line }, situation)
      return [inWords(want, 'body-pose', line)]
    case 'pose': {
      if (studio.poses) return [inWords(want, 'body-pose', line)]
      const pose = await poseFor(line, menu)
      return pose
        ? [command(want, { action: 'pose', id: pose.id })]
        : deedsOf({ want: 'motion', line }, situation)
    }
    case 'face':
      return [await express(line)]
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
      return current.prop ? [{ tool: want, member: 'look', args: ['prop', ''] }] : []
    case 'aside':
      return []
    default:
      return further({ want, line }, situation)
  }
}

/** Whether a line only has more to say of what she couldn't do: "let it down again", "no, blue", "make him sit". */
export function isRefused({ want, line }: Pick<Part, 'want' | 'line'>, situation: Situation): boolean {
  const { deeds, topic } = lastWish(situation) ?? { deeds: [], topic: '' }
  if (deeds.length > 0) return false
  if (topic === 'who') return /\b(?:him|her|he|she|it)\b|[他她它]/i.test(line)
  const isOfIt = /\b(?:it|them) (?:up|down|off|on|back|again|out|loose)\b/i.test(line)
  return want === 'restyle' ? /^unable (?:nails|worn)/.test(topic) : isOfIt && topic.startsWith('unable')
}

const BACK = /\b(?:back|normal|undo)\b|回|恢复/i

/** What the agent made of the last line that wanted anything. */
export const lastWish = ({ thoughts }: Situation) =>
  thoughts.findLast(({ deeds, topic }) => deeds.length > 0 || topic !== '')

const OPPOSITES: ReadonlyMap<Tool, Tool> = new Map<Tool, Tool>([
  ['closer', 'away'],
  ['away', 'closer'],
])
/** What she holds, and may hold in another way. */
export const POSED: ReadonlySet<Tool> = new Set<Tool>(['pose', 'act', 'face'])

/** What a wish comes to that says no more than "another one", "higher" or "the first was better". */
async function further({ want, line }: Wish, situation: Situation): Promise<readonly ToolCall[]> {
  const { menu, thoughts } = situation
  const wish = lastWish(situation)
  const deeds = wish?.deeds ?? []
  const last = deeds.at(-1)
  // "Purple", of a hoodie that she hasn't got; "just the dress then" is a wish of its own. Her hair can be any colour
  // that it comes in.
  if (
    last?.isRefused &&
    garmentWishes(line).length === 0 &&
    (last.tool === 'look') === (want === 'restyle') &&
    !/hair|发/.test(`${nameOf(last)}`)
  )
    return [inWords(last.tool, Object(last.args[0]).action, `${nameOf(last)}, ${line}`)]
  // "More dramatic" is about her clothes, unless she has just acted something.
  const isClothes = want === 'restyle' && (namesClothes(line) || !last || !POSED.has(last.tool))
  if (isClothes) return inClothes('look', line, menu)
  // Her clothes and her pose are there to be changed, whoever has asked for them.
  if (!wish && /^(?:other|earlier)$/.test(want)) return inClothes('look', line, menu)
  if (!wish && want !== 'again') return [inWords('pose', 'body-pose', line)]
  if (!last) return []
  if (want === 'again') {
    const moves = deeds.filter((deed) => deed.tool !== 'look')
    return moves.length > 0 ? moves : deeds
  }
  const isOther = want === 'other' || want === 'earlier'
  if (last.tool === 'photo') {
    // "With your tongue out": she is to look like that in the next one.
    if (isOther) return [last]
    if (await libraryPose(line)) return [...(await deedsOf({ want: 'pose', line }, situation)), last]
    const face = await express(line, 'none')
    return face.args[0] === 'none' ? [last] : [face, last]
  }
  // She acts as well as she can.
  if (last.tool === 'act' && !isOther) return [last]
  // Her page knows what it did.
  if (last.tells) return [inWords(last.tool, Object(last.args[0]).action, line)]
  const back = want === 'earlier' || want === 'less' ? OPPOSITES.get(last.tool) : undefined
  if (back) return deedsOf({ want: back, line }, situation)
  if (want === 'earlier') {
    const before = thoughts
      .flatMap((thought) => thought.deeds)
      .findLast((deed) => deed.tool === last.tool && nameOf(deed) !== nameOf(last))
    // "Undo that", of the only face that she has made: she lets it go.
    return before ? [before] : deedsOf({ want: 'rest', line }, situation)
  }
  if (last.tool === 'face') return [await express(line, `${last.args[0]}`)]
  if (isOther && isDanceOf(menu, nameOf(last))) return deedsOf({ want: 'motion', line: 'dance' }, situation)
  return [last.tool === 'motion' && !isOther ? { ...last, says: wordsFor('change') } : last]
}

/** What a deed is, whenever it is asked for. */
export const nameOf = ({ args: [asked] }: ToolCall): unknown => {
  const { id, walk, action, prompt } = Object(asked) as AvatarCommand
  return prompt ?? id ?? walk ?? action ?? asked
}

async function express(line: string, last?: string): Promise<ToolCall> {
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

const inWords = (tool: Tool, action: string, prompt: string): ToolCall => ({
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

const inClothes = (tool: Tool, line: string, menu: MenuCatalogue | null): readonly ToolCall[] =>
  menu?.outfits.length ? [inWords(tool, 'look', line)] : []
