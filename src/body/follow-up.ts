import { oneOf, phrases } from '../companion/phrases'
import type { Studio } from './body-intent'
import type { BodyPlan } from './body-plan'
import { namesClothes } from './clothes-words'
import type { Changed } from './deeds'
import { NEGATION } from './plan-phrases'
import { conceptsOf } from './pose-concepts'
import { namesManner } from './pose-manners'

/** What she has done lately, as far as a line may still be about it. */
export interface Lately {
  readonly latest?: Changed['kind'] | null
  /** The clips that she has played one after the other, the newest last. */
  readonly moves?: readonly string[]
  /** What she has just changed of herself: "the blue one" is about her clothes, "I don't like it" about either. */
  readonly fresh?: Studio | null
}

const LONGEST = 70 // characters

const PLACES = ['first', 'second', 'third']
const ZH_PLACES = '一二三'
const THING = '(?:one|colou?r|pose|position|look|outfit|dance|move|thing you (?:had on|wore|were wearing))'
/** "I liked the first one better", "the last pose again". */
const FORMER = new RegExp(
  [
    `\\b(?:the|your|that) (?<place>${PLACES.join('|')}|last|previous|other|earlier|old) ${THING}`,
    // "The first one we saw" is somewhere else.
    '(?= (?:better|best|more|most|again|back|was|looked|is|you|a lot|much|please|though|instead)\\b|[ ,.!?]*$)',
    `|(?<zh>第[${ZH_PLACES}]|上一|前一|刚才那|之前那)[个套种支段]`,
  ].join(''),
  'i',
)
const OF_MOVES = /\b(?:dance|move|photo|picture|pic)\b|[舞照]/i
const WANTED = phrases(
  "no(?=,? the\\b)|liked?|loved?|prefer(?:red)?|better|best|nicer|cuter|cooler|prettier|back to|again|i(?:'d)? want",
  '喜欢|好看|更?好|再|回',
)
/** "The film" may be liked better as well, and "what was the first one" asks. */
const ASKS = /\b(?:what|which|who|when|why|how|did)\b|什么|哪/i

const REPEAT = '(?:do (?:it|that) )?(?:again|once more|one more time)'
const LEAD = `(?:(?:${REPEAT}|lol|(?:ha)+h?|and|now|then|so|no|yes|ok|okay|but|hmm+|maybe|can you|could you|do|try|give me|show me|how about|let's see),? )*`
const AGAIN = new RegExp(`\\b${REPEAT}\\b`, 'i')
const AMOUNT = '(?:(?:even|a (?:little )?bit|a little|much|way|a lot|more|less) )*'
const ENDS = '(?: (?:please|now|this time|then|instead))*[ .!?]*$'

/** "Higher", after a jump: she does her best again. */
const FURTHER = new RegExp(
  [
    `^${LEAD}${AMOUNT}(?:(?:jump|dance|go|wave|kick|spin|do (?:it|that)) )?${AMOUNT}`,
    `(?:higher|faster|slower|longer|harder|further|farther|bigger|wilder|louder|more)${ENDS}`,
    '|^[再更](?:高|快|慢|久|大)一?[点些][吧呀]?[。！]?$',
  ].join(''),
  'i',
)

/** "Something cuter", "a cooler one", "a bit more elegant": it is known what is to be so. "Cool" and "better" are praise. */
const IN_OTHER_WAYS = new RegExp(
  `^${LEAD}${oneOf(
    `something ${AMOUNT}([\\w-]+)`,
    `an? ${AMOUNT}([\\w-]+) one`,
    `${AMOUNT}((?!better|nicer)\\w+er|more [\\w-]+)`,
  )}${ENDS}|^(?:来个|换个)?[再更]?(.{1,3}?)一?[点些]的?[吧呀]?[。！]?$`,
  'i',
)

/** "Now the other leg", "the same but on the other side": the pose that she is in, the other way round. */
const OTHER_SIDE = phrases(
  'other (?:leg|foot|knee|arm|hand|hip|side|way (?:a?round))|other way(?=[ .!?]*$)|(?:switch|swap|change) (?:your )?(?:sides|legs|feet|arms|hands)',
  '换[只条边]?[手腿脚边]|另一[只条边]',
)
const STANDS: readonly string[] = ['stand']

type FollowUp = Pick<BodyPlan, 'kind' | 'another' | 'clip' | 'index' | 'follows' | 'mirrors'>

/** What a line means that says nothing by itself, after what she has just done. Null for any other line. */
export function followUp(sentence: string, { latest, moves = [], fresh }: Lately): FollowUp | null {
  if (!latest || sentence.length > LONGEST) return null
  const former = formerIn(sentence)
  const move = former && latest === 'motion' && again(moves.at(former.index ?? -2))
  if (move) return move
  // After a photo of a new dress, or a dance in it, "the earlier one" is the dress before.
  const isOfHer =
    (latest !== 'motion' && latest !== 'photo') || (fresh === 'look' && !OF_MOVES.test(sentence))
  if (former) return isOfHer ? { kind: 'back', follows: true, ...former } : null
  if (latest === 'motion' && FURTHER.test(sentence)) return again(moves.at(-1))
  // "No, on a chair", of the way in which she sits.
  const isOther = /^(?:no|不)\b/i.test(sentence) && !NEGATION.test(sentence)
  if (latest === 'pose' && isOther && conceptsOf(sentence).length > 0) return { kind: 'pose', follows: true }
  // "Put the other hand on your hip" says what to do with it.
  const isSame = OTHER_SIDE.test(sentence) && conceptsOf(sentence).every((id) => STANDS.includes(id))
  if (latest === 'pose' && isSame) return { kind: 'pose', follows: true, mirrors: true }
  if ((latest !== 'pose' && latest !== 'motion') || namesClothes(sentence)) return null
  const [, some = '', one = '', ...ways] = IN_OTHER_WAYS.exec(sentence) ?? []
  // "A harder one" is another, whatever there is to choose from.
  if (!/\w{2}er$/.test(one) && !namesManner([some, one, ...ways].find(Boolean) ?? '')) return null
  if (latest === 'motion' && AGAIN.test(sentence)) return again(moves.at(-1))
  return { kind: latest, follows: true, another: true }
}

const again = (clip: string | undefined): FollowUp | null =>
  clip ? { kind: 'motion', follows: true, clip } : null

/** Which of several a line wants back: the one before, without a place. */
function formerIn(sentence: string): Pick<BodyPlan, 'index'> | null {
  const { place, zh } = FORMER.exec(sentence)?.groups ?? {}
  if ((!place && !zh) || !WANTED.test(sentence) || ASKS.test(sentence)) return null
  const index = place ? PLACES.indexOf(place.toLowerCase()) : ZH_PLACES.indexOf(zh.charAt(1))
  return index < 0 ? {} : { index }
}
