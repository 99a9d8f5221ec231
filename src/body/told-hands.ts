import type { ToldForm } from '../poses/written/told-form'
import type { WrittenPoseSpec } from '../poses/written/written-pose'
import { conceptsOf, readConcepts } from './pose-concepts'
import { type Language, worded } from './sentence'

/** "Just one hand on the hip", "a hand behind your head". Whoever says "hands" means both. */
const ONE =
  /\b(?:(left|right) )?(?:hand|arm)\b|(?:just|only) (?:the )?(?:(left|right)(?: one)?|one)(?=[ .!]*$)|单手/i
const BOTH = /\b(?:hands|arms|both)\b|双手/i

/** "Just the left one", "only one", of the hands in the pose that she is in. */
export const wantsOneHand = (sentence: string): boolean =>
  /\b(?:just|only) (?:the )?(?:left|right|one)(?: (?:one|hand|arm))?(?=[ .!]*(?:please)?[ .!]*$)/i.test(
    sentence,
  )

/** How a sentence would have the pose that it asks for. */
export function formIn(sentence: string): ToldForm {
  const [one, ...sides] = ONE.exec(sentence) ?? []
  const side = sides.find(Boolean)
  const isOne = one !== undefined && !BOTH.test(sentence)
  return {
    hand: isOne ? (side?.toLowerCase() === 'right' ? 'right' : 'left') : null,
    isAway: conceptsOf(sentence).includes('away'),
  }
}

const PLACES =
  'back|pockets?|face|mouth|eyes?|ears?|cheeks?|neck|hair|shoulders?|stomach|belly|tummy|nose|lips?|forehead|throat|knees?'
/** Where her hands are to be, as far as no pose goes by it: "behind your back". */
const PLACED = new RegExp(
  `\\b(?:an? |one |both |your )*((?:hands?|arms?|fists?|fingers?) (?:deep )?(?:behind|in|inside|on|over|under|against|around|round) )(?:(?:your|ur|the|each|both) )?(?:\\w+ )?(${PLACES})\\b`,
  'i',
)
const ZH_PLACED = /手.{0,2}(?:口袋|兜里|身后|背后)/

/** Places that a pose tells by another name. */
const NEAR: Readonly<Record<string, string>> = {
  face: 'cheek',
  mouth: 'cheek',
  stomach: 'belly',
  tummy: 'belly',
}

/**
 * What a sentence tells of her hands that a pose doesn't have, as she says it: "hands behind my back". Empty when there is
 * nothing missing.
 */
export function missingIn(sentence: string, pose: WrittenPoseSpec | null | undefined): string {
  const { rest } = readConcepts(sentence)
  const [chinese] = ZH_PLACED.exec(rest) ?? []
  if (chinese) return chinese
  const [, hand, place] = PLACED.exec(rest) ?? []
  if (!place) return ''
  const noun = place.toLowerCase()
  const name = NEAR[noun] ?? noun.replace(/s$/, '')
  const isThere = pose?.contacts?.some(({ part, on }) => part.endsWith('hand') && on.endsWith(`_${name}`))
  return isThere ? '' : `${/^\w+s /.test(hand) ? '' : 'a '}${hand.toLowerCase()}my ${noun}`
}

/** What she says of it; empty when she has done all that was asked. */
export function missingLine(
  sentence: string,
  pose: WrittenPoseSpec | null | undefined,
  lang?: Language,
): string {
  const missing = missingIn(sentence, pose)
  return missing && worded(lang, `I can’t do ${missing} yet.`, `${missing}，这个我还不会。`)
}
