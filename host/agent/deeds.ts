import { namesClothes } from '../../src/body/clothes-words'
import { presetKey } from '../../src/body/own-poses'
import { holdsHerself } from '../../src/body/pose-concepts'
import { langOf, worded } from '../../src/body/sentence'
import { namesPlace } from '../../src/body/show-picks'
import { ACTS } from '../../src/body/styling-options'
import { asksToStand } from '../../src/companion/asked-motion'
import { clausesOf } from '../../src/companion/clauses'
import { isDance } from '../../src/companion/rig-action'
import { PIECE, ZH_PIECE } from '../../src/looks/garment-wishes'
import type { AvatarCommand } from '../../src/stage/agent-command'
import type { MenuCatalogue, MenuEntry } from '../../src/stage/menus'
import { chancesOf, likeliest } from '../mind/mind'
import { examplesOf } from '../mind/read-examples'
import { namedIn } from '../poses/known'
import type { Situation } from './agent'
import { AGAIN, changedFace, faceFor } from './faces'
import { LEANING, type Part } from './hear'
import { putsOnAgain } from './one-wish'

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
  | 'question'

/** One call of a member of her command object. */
export interface ToolCall {
  readonly tool: Tool
  readonly member: 'agentCommand' | 'express' | 'letGo' | 'look'
  readonly args: readonly unknown[]
  /** Her page answers with what came of it, in words. */
  readonly tells?: true
  /** Her page has answered that she can't. */
  readonly isRefused?: true
  /** A photo that shows her face from near. */
  readonly isClose?: true
  /** The wish that its words only change: "put on a cardigan", where they are "a grey one". */
  readonly about?: string
}

/** She does these by herself, or only to get somewhere. */
const NO_TRICKS = /^(?:talking|idle|locomotion)$/i
/** What stands in for a move that a character hasn't got: the puppy shakes his head for "no". */
const ALIKE: ReadonlyMap<string, string> = new Map([
  ['finger-wag-no', 'shake-head'],
  ['shake-head', 'finger-wag-no'],
  ['nod-yes', 'cheer-with-one-hand-up'],
  ['cheer-with-one-hand-up', 'victory-cheer'],
  ['victory-cheer', 'cheer-with-both-hands-up'],
  ['cheer-with-both-hands-up', 'victory-cheer'],
  ['clap', 'cheer-with-both-hands-up'],
  ['turn-around', 'chase-tail'],
  ['chase-tail', 'turn-around'],
  ['blow-kiss', 'heart-gesture'],
  // "Play dead".
  ['roll-over', 'nap'],
])
const ANY_DANCE = 'motion joyful-sway'
/** The dance with the most energy, and how it is asked for. */
const LIVELIEST = 'hip-hop-dance'
const LIVELY =
  /\b(?:energ(?:y|etic)|livel(?:y|ier)|fast(?:er)?|(?:not|too|so)(?: \w+)? slow|upbeat|wild(?:er)?|party|waist|hips?)\b/i
const SURE = 0.5

const FACE = /\b(?:face|expression|headshot)\b|表情|脸/i
const OF_FACE = ['a photo of that face', '拍这张脸'] as const
const OF_CLOTHES = /\b(?:outfit|clothes|colou?rs?)\b/i

/** What a wish comes to; nothing when she can't. */
export async function deedsOf({ want, line }: Part, situation: Situation): Promise<readonly ToolCall[]> {
  const { menu, thoughts } = situation
  if (!menu) return []
  const { studio, current, textures } = menu
  const last = lastDone(thoughts)
  const offered = menu.clips.find(({ id }) => id === thoughts.at(-1)?.offers[0])
  const isOfClothes =
    !want.startsWith('pose') && (namesClothes(line) || OF_CLOTHES.test(line) || putsOnAgain(line))
  const shown = menu.clips.find(({ label }) => isNamed(label, line))
  if (shown && (LEANING.has(want) || isMove(want))) return [move(shown.id)]
  // "Go on then, show me."
  if (
    offered &&
    ((LEANING.has(want) && !isOfClothes) || want === 'motion any' || (want === ANY_DANCE && isDance(offered)))
  )
    return [move(offered.id)]
  // "Just one hand on your hip", whatever she has done last.
  if (LEANING.has(want) && studio.poses && holdsHerself(line)) return [inWords('pose', 'body-pose', line)]
  if (LEANING.has(want) && last.length > 0) {
    const isDressed = /^(?:look|pick)$/.test(last.at(-1)!.tool)
    if (isOfClothes && !isDressed && menu.outfits.length > 0) return [look(line)]
    const before = menu.clips.find(({ id }) => id === nameOf(last.at(-1)!))
    // "Not this slow one", "with more energy": she has no other way to do it, but other dances.
    const isOtherDance =
      /^(?:look other|restyle|pose (?:change|less))$/.test(want) && before !== undefined && isDance(before)
    // Her hair may have been spoken of since.
    const isRightAfter = thoughts.at(-1)?.deeds.includes(last.at(-1)!) ?? false
    if (last.at(-1)!.tool === 'photo' && FACE.test(line)) return photo(line, thoughts)
    return isOtherDance
      ? deedsOf({ want: ANY_DANCE, line }, situation)
      : changed({ want, line }, last, isRightAfter)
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
      // "Now the right one", of her arms.
      if (last.at(-1)?.tool === 'pose') return [inWords('pose', 'body-pose', line)]
      return menu.outfits.length > 0 ? [inWords('pick', 'look', line)] : []
    }
    case 'photo':
      return photo(line, thoughts)
    case 'act': {
      if (name || !studio.poses || FACE.test(line))
        return [await faceFor(line, AGAIN.test(line) ? lastFace(thoughts) : last.at(-1))]
      const [feeling, chance] = likeliest(await chancesOf(line, FEELINGS))
      const isKnown = (feeling !== 'none' && chance > SURE) || (await namedIn(line)) !== null
      return isKnown ? [inWords('act', 'body-pose', line)] : [await faceFor(line, last.at(-1))]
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
    case 'wake': {
      // In her seat she only puts her hands down: "just stand normal, like before".
      const rises = /\bstand\b/i.test(line)
        ? await deedsOf({ want: 'pose', line: 'stand up' }, situation)
        : []
      return [...rises, ...letGo]
    }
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
      const lively =
        clip && isDance(clip) && LIVELY.test(line) && menu.clips.find(({ id }) => id === LIVELIEST)
      return clip ? [move((lively || clip).id)] : []
    }
  }
}

/** A photo of her, or of the face that the user sees: "take a pic of that", "no, the face one". */
function photo(line: string, thoughts: Situation['thoughts']): readonly ToolCall[] {
  const face = lastFace(thoughts)
  const isNear = lastDone(thoughts).at(-1)?.tool === 'closer'
  const isSeen = face !== undefined && thoughts.at(-1)?.deeds.at(-1) === face
  if (!isNear && !isSeen && !FACE.test(line)) return [inWords('photo', 'photo', line)]
  const ofFace = { ...inWords('photo', 'photo', worded(langOf(line), ...OF_FACE)), isClose: true } as const
  return face && !isNear ? [face, ofFace] : [ofFace]
}

/** The last wish in another way, as far as she can. */
async function changed(
  { want, line }: Part,
  last: readonly ToolCall[],
  isRightAfter: boolean,
): Promise<readonly ToolCall[]> {
  const { tool, args, tells, isRefused, about } = last.at(-1)!
  const { action, prompt } = Object(args[0])
  const isBack = want.startsWith('back')
  if (isBack && tool === 'eyes') return []
  // Of the outfit in it: her page knows what she wore before.
  if (isBack && tool === 'photo') return [look(line)]
  // "The first one suits you better", of the outfits that she showed before: her page knows which.
  if (isBack && /^(?:face|motion)$/.test(tool)) return namesPlace(line) ? [look(line)] : letGo
  // Her page knows how she looks and stands, but not how she would if she had what was asked for: "purple", of a hoodie.
  // "Other ones", of the shoes that she wears already, says all there is to know.
  if (tells && isRefused && isRightAfter && want !== 'look other' && leavesOpen(line)) {
    const wish = about ?? prompt
    return [{ ...inWords(tool, action, `${wish}, ${line}`), about: wish }]
  }
  if (tells) return [inWords(tool, action, line)]
  if (tool === 'face') return [await changedFace(line, last.at(-1)!, want === 'pose less')]
  if ((isBack || want === 'pose less') && tool === 'closer') return [walk('away')]
  if ((isBack || want === 'pose less') && tool === 'away') return [walk('closer')]
  // "Stand up and dance", and now "again": she stands already.
  return last.filter((deed) => !deed.tells)
}

/** Whether words are about a piece that they don't name: "a grey one", "purple". */
const leavesOpen = (line: string): boolean =>
  !WORN.test(line) && (/\bones?\b/i.test(line) || line.trim().split(/\s+/).length <= OPEN_WORDS)
const OPEN_WORDS = 3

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

const MOVES = examplesOf('moves')
const isMove = (want: string): boolean =>
  want === 'motion any' || Object.hasOwn(MOVES, want.split(' ')[1] ?? '')

/** Whether a wish is for a move that others have, and she hasn't: a dog's bow, of "stretch a little". */
export function lacks(want: string, menu: MenuCatalogue | null): boolean {
  const [kind, name, instead] = want.split(' ')
  const isMove = kind === 'motion' && name !== 'none' && !instead && Object.hasOwn(MOVES, name)
  return isMove && menu !== null && !clipFor(name, menu, [])
}

/** The one of her own poses that a line means, for who takes no others. One clause of it may be enough to name it. */
async function ownPose(line: string, { poses }: MenuCatalogue): Promise<readonly ToolCall[]> {
  const examples = examplesOf('poses')
  const options = Object.fromEntries([...poses.map((pose) => [presetKey(pose), pose.label]), ['none', '']])
  const said = [line, ...clausesOf(line).map(({ text }) => text)]
  for (const chances of await Promise.all(said.map((text) => chancesOf(text, { options, examples })))) {
    const [key, chance] = likeliest(chances)
    const pose = poses.find((one) => presetKey(one) === key)
    if (pose && chance > SURE) return [command('pose', { action: 'pose', id: pose.id })]
  }
  return []
}

/** Whether a line names a move as the menus do, and she does when she proposes one. A single word may mean anything. */
const isNamed = (label: string, line: string): boolean =>
  / /.test(label) && line.toLowerCase().includes(label.toLowerCase())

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

const WORN = new RegExp(`\\b(?:${PIECE})\\b|${ZH_PIECE}`, 'i')
const HERS = /\b(?:your?|that|those)\b/i

/** What of her clothes a remark is about: "shoes". Empty for any other. */
export const clothesIn = (line: string): string =>
  (HERS.test(line) && (WORN.exec(line) ?? /\b(?:outfit|clothes)\b/i.exec(line))?.[0]) || ''

const ON_HER_FEET = /\bfeet\b|脚/
/** What a line asks, and not what stands around it: "what are those on your feet, I haven't got my glasses on". */
const ASKED = /\b(?:what|which|where|how|are|is|do|did)\b[^,.;!?]*/i

/** Asks her page what she has on, of what a line names or of it all: nobody else knows it as well. */
export function whatSheWears(line: string): ToolCall {
  const [asked = line] = ASKED.exec(line) ?? []
  const isOfFeet = ON_HER_FEET.test(asked)
  const [piece = ''] = WORN.exec(asked) ?? (isOfFeet ? [] : (WORN.exec(line) ?? []))
  const lang = langOf(line)
  const named = !piece && isOfFeet ? worded(lang, 'shoes', '鞋') : piece
  const question = worded(lang, `what ${named} are you wearing`, `你穿的什么${named}`)
  return askPage(question.replace('  ', ' '))
}

/** Puts a question about her clothes to her page. */
export const askPage = (question: string): ToolCall => inWords('question', 'look', question)

/** Has her on her feet before a move that a line wants her to get up for: after it she would lie down again. */
export async function upFirst(
  deeds: readonly ToolCall[],
  line: string,
  situation: Situation,
): Promise<readonly ToolCall[]> {
  const isMoved = deeds.some(({ tool }) => tool === 'motion') && !deeds.some(({ tool }) => tool === 'pose')
  if (!isMoved || !asksToStand(line)) return deeds
  return [...(await deedsOf({ want: 'pose', line: 'stand up' }, situation)), ...deeds]
}

/** What she did last. An answer is no deed that the next line could be about. */
export const lastDone = (thoughts: Situation['thoughts']): readonly ToolCall[] =>
  thoughts
    .map(({ deeds }) => deeds.filter(({ tool }) => tool !== 'question'))
    .findLast(({ length }) => length > 0) ?? []

const lastFace = (thoughts: Situation['thoughts']): ToolCall | undefined =>
  thoughts.flatMap(({ deeds }) => deeds).findLast(({ tool }) => tool === 'face')

/** What asks for a deed: a section of `examples/wants.txt`. */
export function wantOf({ tool, args: [asked] }: ToolCall): string {
  if (tool === 'face') return `act face ${asked}`
  return tool === 'motion' ? `motion ${Object(asked).id}` : tool
}

/** What a deed is, whenever it is asked for. */
export const nameOf = ({ args: [asked] }: ToolCall): unknown => Object(asked).id ?? asked

export const pick = <Value>(values: readonly Value[]): Value =>
  values[Math.floor(Math.random() * values.length)]
