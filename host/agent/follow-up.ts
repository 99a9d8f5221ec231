import { namesClothes } from '../../src/body/clothes-words'
import { followUp } from '../../src/body/follow-up'
import { langOf, worded } from '../../src/body/sentence'
import { garmentWishes } from '../../src/looks/garment-wishes'
import type { Situation, Thought } from './agent'
import { wordsFor } from './answers'
import { isDanceOf, libraryPose, nameFor } from './choose'
import {
  deedsOf,
  express,
  inClothes,
  inWords,
  isRefused,
  lastWish,
  move,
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
  const hasMoved =
    last !== undefined && (POSED.has(last.tool) || /^(?:motion|closer|away|photo)$/.test(last.tool))
  const isOfClothes = want === 'restyle' && (namesClothes(line) || !hasMoved)
  if (isOfClothes || (isOther && !lastWish(situation))) return inClothes('look', line, menu)
  if (want === 'again') {
    // "You can carry on", after she was stopped.
    const done = last?.tool === 'stop' ? (thoughts.findLast(isMove)?.deeds ?? []) : deeds
    const moves = done.filter(({ tool }) => tool !== 'look')
    const { named } = MOVE_AGAIN.exec(line)?.groups ?? {}
    const [other] = named ? await deedsOf({ want: 'motion', line: named }, situation) : []
    const isDance =
      isDanceOf(menu, other && nameOf(other)) && moves.some((deed) => isDanceOf(menu, nameOf(deed)))
    if (other && !isDance) return [other]
    return moves.length > 0 ? moves : done
  }
  if (!last) return []
  const named = await express(line, 'none')
  // "Bigger", of a smile.
  const isMore = last.tool === 'face' && named.args[0] === 'none' && want === 'change'
  const face = isMore ? await express(`${line} ${last.args[0]}`, 'none') : named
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
      if (COUNT.test(line)) return [last]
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

/** "Ten of those", "three more". */
const COUNT = /\b(?:two|three|four|five|six|ten|twenty|\d+)\b|[两三四五六十\d]个/i

const isMove = ({ deeds }: Thought): boolean => deeds.some(({ tool }) => tool === 'motion')

/** "Do that spin thing again" says what, whatever came after it. */
const MOVE_AGAIN =
  /\b(?:the|that|your) (?<named>[\w-]+)(?: (?:thing|move|bit))? (?:again|once more|one more time|from (?:before|earlier|yesterday))\b/i

const OF_CLOTHES = /\b(?:shoes|hair|wear|outfit|clothes)\b|穿|鞋|衣服|头发/i
const SHOW_IT =
  /^(?:(?:ok(?:ay)?|well|so|go on(?: then)?|right|and|then|come on)[,.!]* )*(?:(?:let'?s|lemme|let me|can i|could i|i want to|i wanna|i'd like to) see (?:it|them|'?em|that|those|you in (?:it|them|that))|show me(?: (?:it|them|that))?|(?:go with|wear|put on|try) (?:it|them|that|those|that one)|put (?:it|them|that|those) on|prove it|do it|don't just (?:tell|stand|talk).*)(?: (?:on you|then|now|please))*[.!?]*$|^(?:那就?)?(?:穿上?|换上)(?:它|这个|那个)?(?:[给让]我)?(?:看看|瞧瞧)?[吧呗呀]?[。！]?$/i

/** What a line comes to only by what was said before it; nothing for most. */
export async function goneOn(line: string, situation: Situation): Promise<readonly ToolCall[]> {
  const { menu, thoughts } = situation
  const { deeds = [], heard = '', offers = [] } = thoughts.at(-1) ?? {}
  const last = deeds.at(-1)
  // "Whoa, too far", of a step back.
  const back = last && TOO.test(line) ? OPPOSITES.get(last.tool) : undefined
  if (back) return deedsOf({ want: back, line }, situation)
  if (last?.tool === 'pose' && NOT_THERE.test(line)) return [inWords('pose', 'body-pose', 'sit on a chair')]
  if (!SHOW_IT.test(line)) return []
  // "Do you like dancing?", "well, show me": she has proposed a dance.
  if (!last && offers.length > 0) return [move(offers[0])]
  // "Which shoes do you like best?", "let me see them". Of what she has proposed, her page knows.
  if (last?.tool === 'look') return inClothes('look', line, menu)
  return !last && (namesClothes(heard) || OF_CLOTHES.test(heard)) ? inClothes('look', heard, menu) : []
}
const NOT_THERE =
  /\bnot (?:down )?(?:on|there on) the (?:\w+ )?(?:floor|ground|carpet)\b|[别不]要?坐?在?地上/i
const TOO = /\btoo (?:far|much|close|near)\b|\bnot (?:that|so) (?:far|close|near)\b|太[远近]/i

const ASKS_NAME =
  /\bwhat(?:'s| is| was| do you call) (?:that|this|it|the)\b(?:.*\b(?:called|name)\b)?[\s?!.]*$|\bname of (?:that|this)\b|叫什么/i

/** Tells what she has just done, to who asks for its name; empty where nobody does, or it has none. */
export async function nameAsked(line: string, situation: Situation): Promise<string> {
  const { menu, thoughts } = situation
  const last = thoughts.at(-1)?.deeds.at(-1)
  if (!menu || !last || !ASKS_NAME.test(line)) return ''
  const lang = langOf(line)
  const clip = menu.clips.find(({ id }) => id === nameOf(last))
  const pose = last.tool === 'pose' ? await libraryPose(`${nameOf(last)}`) : ''
  const name = clip ? nameFor(clip, lang) : menu.studio.poses?.library?.find(({ id }) => id === pose)?.name
  return name ? worded(lang, `That’s “${name}”.`, `这叫“${name}”。`) : ''
}

async function isSamePose(line: string, held: string): Promise<boolean> {
  const pose = await libraryPose(line)
  return pose === '' || pose === (await libraryPose(held))
}
