import { namesClothes } from '../../src/body/clothes-words'
import { presetKey } from '../../src/body/own-poses'
import { ACTS } from '../../src/body/styling-options'
import { isDance } from '../../src/companion/rig-action'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { chancesOf, likeliest } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { wantsOf } from '../mind/wants'
import { namedIn } from '../poses/known'
import type { Situation } from './agent'
import { LEANING, type Part } from './hear'

/** What does a deed: a tool of the agent's, or a control of the app's own. */
export type Tool =
  | 'look'
  | 'pick'
  | 'pose'
  | 'act'
  | 'face'
  | 'photo'
  | 'motion'
  | 'closer'
  | 'away'
  | 'stop'
  | 'rest'
  | 'drop'
  | 'eyes'

/** One call of a member of her command object. */
export interface ToolCall {
  readonly tool: Tool
  readonly member: 'agentCommand' | 'express' | 'letGo' | 'look'
  readonly args: readonly unknown[]
  /** Her page answers with what came of it, in words. */
  readonly tells?: true
  /** Her page has answered that she can't. */
  readonly isRefused?: true
}

/** She does these by herself, or only to get somewhere. */
const NO_TRICKS = /^(?:talking|idle|locomotion)$/i
/** What stands in for a move that a character hasn't got: the puppy shakes his head for "no". */
const ALIKE: ReadonlyMap<string, string> = new Map([
  ['finger-wag-no', 'shake-head'],
  ['shake-head', 'finger-wag-no'],
  ['nod-yes', 'cheer-with-one-hand-up'],
  ['cheer-with-one-hand-up', 'victory-cheer'],
])
const ANY_DANCE = 'motion joyful-sway'
const SURE = 0.5
/** So likely a line names a face, and isn't only about the last one. */
const NAMED = 0.1

/** What a wish comes to; nothing when she can't. */
export async function deedsOf({ want, line }: Part, situation: Situation): Promise<readonly ToolCall[]> {
  const { menu, thoughts } = situation
  if (!menu) return []
  const { studio, current, textures } = menu
  const last = thoughts.findLast(({ deeds }) => deeds.length > 0)?.deeds ?? []
  // What her page couldn't do it can be asked again, in the words of both.
  const isOfClothes = want === 'restyle' && namesClothes(line) && !last.at(-1)?.tells
  if (LEANING.has(want) && last.length > 0 && !isOfClothes) {
    const before = menu.clips.find(({ id }) => id === nameOf(last.at(-1)!))
    const isOtherDance = want === 'look other' && before !== undefined && isDance(before)
    return isOtherDance ? deedsOf({ want: ANY_DANCE, line }, situation) : changed({ want, line }, last)
  }
  const [kind, name] = want.split(' ')
  switch (want === 'look pick' ? 'pick' : kind === 'motion' ? name : kind) {
    case 'look':
    case 'restyle':
    case 'show':
    case 'back':
      return menu.outfits.length > 0 ? [look(line)] : []
    case 'pick': {
      const [place] = likeliest(await chancesOf(line, PLACES))
      const offered = thoughts.at(-1)?.offers[Number(place.split('-')[1]) - 1]
      if (offered) return [move(offered)]
      return menu.outfits.length > 0 ? [inWords('pick', 'look', line)] : []
    }
    case 'photo':
      return [inWords('photo', 'photo', line)]
    case 'act': {
      const [face] = await faceIn(line)
      if (name || !studio.poses) return [express(face)]
      const [feeling, chance] = likeliest(await chancesOf(line, FEELINGS))
      const isKnown = (feeling !== 'none' && chance > SURE) || (await namedIn(line)) !== null
      return isKnown ? [inWords('act', 'body-pose', line)] : [express(face)]
    }
    case 'pose':
      if (studio.poses) return [inWords('pose', 'body-pose', line)]
      return ownPose(line, menu)
    case 'closer':
    case 'away':
      return [walk(name as 'closer' | 'away')]
    case 'stop':
      return [command('stop', { action: 'stop' })]
    case 'rest':
    case 'wake':
      return letGo
    case 'eyes': {
      const isNamed = ({ slot, label }: (typeof textures)[number]) =>
        slot === 'eyes' && line.toLowerCase().includes(label.toLowerCase())
      const colour = textures.find(isNamed)
      return colour ? [{ tool: 'eyes', member: 'look', args: ['texture:eyes', colour.id] }] : []
    }
    case 'drop':
      if (current.prop) return [{ tool: 'drop', member: 'look', args: ['prop', ''] }]
      // "Lose the bag" is for who dresses her.
      return namesClothes(line) ? deedsOf({ want: 'look', line }, situation) : []
    default: {
      const clip = clipFor(name, menu, last)
      return clip ? [move(clip.id)] : []
    }
  }
}

/** The last wish in another way, as far as she can. */
async function changed({ want, line }: Part, last: readonly ToolCall[]): Promise<readonly ToolCall[]> {
  const { tool, args, tells, isRefused } = last.at(-1)!
  const { action, prompt } = Object(args[0])
  const isBack = want.startsWith('back')
  if (isBack && /^(?:photo|eyes)$/.test(tool)) return []
  if (isBack && /^(?:face|motion)$/.test(tool)) return letGo
  // Her page knows how she looks and stands, but not how she would if she had what was asked for: "purple", of a hoodie.
  if (tells) return [inWords(tool, action, isRefused ? `${prompt}, ${line}` : line)]
  if (tool === 'face') {
    // "Now a happy one" names another, "bigger" doesn't.
    const [face, chance] = await faceIn(line)
    return chance > NAMED ? [express(face)] : last
  }
  if ((isBack || want === 'pose less') && tool === 'closer') return [walk('away')]
  if ((isBack || want === 'pose less') && tool === 'away') return [walk('closer')]
  return last
}

const PLACES = { examples: examplesOf('picks') }
const FEELINGS = { options: { ...ACTS }, examples: examplesOf('feelings') }

/** The one of her motions that goes by a name. Nobody asks for the same dance again. */
function clipFor(name: string, { clips }: MenuCatalogue, last: readonly ToolCall[]): MenuEntry | undefined {
  if (name === 'any') return pick(clips.filter(({ category }) => !NO_TRICKS.test(category)))
  const clip = clips.find(({ id }) => id === name) ?? clips.find(({ id }) => id === ALIKE.get(name))
  const isAgain = last.some((deed) => nameOf(deed) === clip?.id)
  const others = clips.filter((one) => isDance(one) && one.id !== clip?.id)
  return isDance(clip ?? { id: name }) && (!clip || isAgain) ? (pick(others) ?? clip) : clip
}

/** The one of her own poses that a line means, for who takes no others. */
async function ownPose(line: string, { poses }: MenuCatalogue): Promise<readonly ToolCall[]> {
  const examples = examplesOf('poses')
  const options = Object.fromEntries([...poses.map((pose) => [presetKey(pose), pose.label]), ['none', '']])
  const [key, chance] = likeliest(await chancesOf(line, { options, examples }))
  const pose = poses.find((one) => presetKey(one) === key)
  return pose && chance > SURE ? [command('pose', { action: 'pose', id: pose.id })] : []
}

/** The face that a line asks for, if any, and how likely it does. */
async function faceIn(line: string): Promise<readonly [face: string, chance: number]> {
  const faces = [...(await wantsOf(line))].filter(([want]) => want.startsWith('act face '))
  const [want, chance] = likeliest(new Map(faces))
  return [want.split(' ')[2], chance]
}

const express = (face: string): ToolCall => ({ tool: 'face', member: 'express', args: [face, 1] })

const command = (tool: Tool, asked: AvatarCommand): ToolCall => ({
  tool,
  member: 'agentCommand',
  args: [asked],
})

const letGo: readonly ToolCall[] = [
  { tool: 'rest', member: 'letGo', args: [] },
  command('rest', { action: 'stop' }),
]

const walk = (way: 'closer' | 'away'): ToolCall =>
  command(way, { action: 'walk', walk: way === 'closer' ? 'closer' : 'back' })

export const move = (id: string): ToolCall =>
  command('motion', { action: 'motion', id, commandKey: crypto.randomUUID() })

const inWords = (tool: Tool, action: string, prompt: string): ToolCall => ({
  ...command(tool, { action, prompt }),
  tells: true,
})

export const look = (line: string): ToolCall => inWords('look', 'look', line)

/** What a deed is, whenever it is asked for. */
const nameOf = ({ args: [asked] }: ToolCall): unknown => Object(asked).id ?? asked

export const pick = <Value>(values: readonly Value[]): Value =>
  values[Math.floor(Math.random() * values.length)]
