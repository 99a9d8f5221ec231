import { namesClothes } from '../../src/body/clothes-words'
import { followUp } from '../../src/body/follow-up'
import { garmentWishes } from '../../src/looks/garment-wishes'
import type { Situation } from './agent'
import { wordsFor } from './answers'
import { isDanceOf, libraryPose } from './choose'
import {
  deedsOf,
  express,
  inClothes,
  inWords,
  isRefused,
  lastWish,
  nameOf,
  type ToolCall,
  type Wish,
} from './deeds'
import type { Tool } from './hear'

/** What she holds, and may hold in another way. */
export const POSED: ReadonlySet<Tool> = new Set<Tool>(['pose', 'act', 'face'])
const OPPOSITES: ReadonlyMap<Tool, Tool> = new Map<Tool, Tool>([
  ['closer', 'away'],
  ['away', 'closer'],
])

/**
 * What a line comes to that leaves open what it is about: "fiercer", "hmm, silver", "another one". It changes the last
 * wish, and she does that again as far as she can; nothing for a wish that she couldn't meet.
 */
export async function changed({ want, line }: Wish, situation: Situation): Promise<readonly ToolCall[]> {
  const { menu, thoughts } = situation
  if (!menu || isRefused({ want, line }, situation)) return []
  const { deeds } = lastWish(situation) ?? { deeds: [] }
  const last = deeds.at(-1)
  const action = Object(last?.args[0]).action
  const isOther = want === 'other' || want === 'earlier'
  // Her page knows what she wears, but not what she would wear if she had it: "purple", of a hoodie. "Just the dress
  // then" is a wish of its own, and her hair can be any colour that it comes in.
  const isMissing = last?.isRefused && garmentWishes(line).length === 0 && !/hair|发/.test(`${nameOf(last)}`)
  if (isMissing && (want === 'restyle' && namesClothes(line)) === (last.tool === 'look'))
    return [inWords(last.tool, action, `${nameOf(last)}, ${line}`)]
  // "More dramatic" is about her clothes, unless she has just moved or acted something: "a bit more", of a step closer.
  const hasMoved = last !== undefined && (POSED.has(last.tool) || /^(?:motion|closer|away)$/.test(last.tool))
  const isOfClothes = want === 'restyle' && (namesClothes(line) || !hasMoved)
  if (isOfClothes || (isOther && !lastWish(situation))) return inClothes('look', line, menu)
  if (!last) return []
  if (want === 'again') {
    const moves = deeds.filter(({ tool }) => tool !== 'look')
    return moves.length > 0 ? moves : deeds
  }
  const face = await express(line, 'none')
  switch (last.tool) {
    case 'photo':
      // "With your tongue out": she is to look like that in the next one.
      if (await libraryPose(line)) return [...(await deedsOf({ want: 'pose', line }, situation)), last]
      if (face.args[0] !== 'none') return [face, last]
      // "Another one", after "pose for a picture".
      return isOther
        ? deeds.map((deed) => (deed.tool === 'pose' ? inWords('pose', 'body-pose', 'another pose') : deed))
        : [last]
    case 'act':
      return isOther ? [inWords('act', action, line)] : [last]
    case 'pose':
      // "The other side": her page would take what she holds for it.
      if (isOther || followUp(line, { latest: 'pose' }) || !(await isSamePose(line, `${nameOf(last)}`))) break
      return face.args[0] === 'none' ? [] : [face]
  }
  if (last.tells) return [inWords(last.tool, action, line)]
  const back = want === 'earlier' || want === 'less' ? OPPOSITES.get(last.tool) : undefined
  if (back) return deedsOf({ want: back, line }, situation)
  if (want === 'earlier') {
    const before = thoughts
      .flatMap((thought) => thought.deeds)
      .findLast((deed) => deed.tool === last.tool && nameOf(deed) !== nameOf(last))
    // "Undo that", of the only face that she has made: she lets it go.
    return before ? [before] : deedsOf({ want: 'rest', line }, situation)
  }
  if (isOther && isDanceOf(menu, nameOf(last))) return deedsOf({ want: 'motion', line: 'dance' }, situation)
  if (last.tool === 'face' && !['none', last.args[0]].includes(face.args[0])) return [face]
  return [/^(?:face|motion)$/.test(last.tool) && !isOther ? { ...last, says: wordsFor('change') } : last]
}

async function isSamePose(line: string, held: string): Promise<boolean> {
  const pose = await libraryPose(line)
  return pose === '' || pose === (await libraryPose(held))
}
