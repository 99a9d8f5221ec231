import { NOTHING_TO_DO, WORN_ALREADY } from '../looks/change-detail'
import type { BodyPlan } from './body-plan'
import { keptOn, restyle } from './change-look'
import { pickLook } from './fashion-show'
import { AT_FIRST, goBack } from './go-back'
import { hairBefore, putHairBack } from './hair-back'
import { asksForSaved, wearSaved } from './saved-looks'
import { worded } from './sentence'
import { failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { asksForUsual, wearUsual } from './usual-clothes'
import { type WornBefore, wearAgain, wornBefore } from './worn-before'

/** "Date night, but without the coat", "the first one. But lose the sneakers". */
const BUT =
  /^(.+?)[,.!]* (?:but|only|and)(?: this time)?,? (?:can you |could you |please )?((?:in|with|without|no|not|lose|ditch|swap|change|make|add|put|take)\b.+)$/i

/** The same, with what is to be otherwise this time. */
export function wearKnown(stylist: Stylist, plan: BodyPlan): (() => Promise<StyleResult>) | null {
  const [, prompt, otherwise] = BUT.exec(plan.prompt ?? '') ?? []
  if (!prompt || !otherwise) return knownIn(stylist, plan)
  const known = knownIn(stylist, { ...plan, prompt })
  return known && (() => thenChange(stylist, plan, otherwise, known))
}

/** Puts on the look of a show that the user picks, with what is to be otherwise. */
export function wearPicked(stylist: Stylist, plan: BodyPlan): Promise<StyleResult> {
  const [, prompt, otherwise] = BUT.exec(plan.prompt ?? '') ?? []
  const pick = () => pickLook(stylist, { ...plan, prompt: prompt ?? plan.prompt })
  return otherwise ? thenChange(stylist, plan, otherwise, pick) : pick()
}

async function thenChange(
  stylist: Stylist,
  { lang }: BodyPlan,
  prompt: string,
  wear: () => Promise<StyleResult>,
): Promise<StyleResult> {
  const worn = await wear()
  if (!worn.ok) return worn
  const changed = await restyle(stylist, { kind: 'restyle', direction: 'swap_piece', prompt, lang })
  if (changed.ok || changed.cancelled) return changed
  return NOTHING_TO_DO.includes(changed.text) ? worn : { ...worn, text: `${changed.text} ${worn.text}` }
}

/**
 * Puts on what a line means of the clothes that she has had on before: her own, one of My Looks, or what she wore
 * earlier, as it was. Null for a line that wants something new, or only back.
 */
function knownIn(stylist: Stylist, plan: BodyPlan): (() => Promise<StyleResult>) | null {
  if (plan.kind !== 'look' && plan.kind !== 'restyle' && plan.kind !== 'back') return null
  if (asksForUsual(plan)) return () => wearUsual(stylist, plan)
  if (asksForSaved(stylist, plan)) return () => wearSaved(stylist, plan)
  const hair = hairBefore(stylist, plan)
  if (hair) return () => putHairBack(stylist, hair, plan.lang)
  if (plan.kind !== 'back' && AT_FIRST.test(plan.prompt ?? '')) return () => goBack(stylist, plan)
  const before = wornBefore(stylist, plan)
  return before && (() => wearBefore(stylist, before, plan))
}

function wearBefore(
  stylist: Stylist,
  { place, pieces }: WornBefore,
  { lang }: BodyPlan,
): Promise<StyleResult> {
  if (!place) return Promise.resolve(keptOn(lang))
  if (!pieces) return wearAgain(stylist, place, lang)
  return restyle(stylist, { kind: 'restyle', direction: 'swap_piece', from: 'now', prompt: pieces, lang })
}

/** "No, the gold dress", "I said the heels". */
const CORRECTS =
  /^(?:no+|nope|nah|wrong|not (?:that|those|this|the))\b|\bi (?:said|meant?|asked)\b|\bthat'?s (?:not|wrong)\b|^不/i

/**
 * What she does for who has told her that it is wrong, when she wears just what the words name: another such thing of
 * before may be meant. Null for any other answer of hers.
 */
export function putRight(
  stylist: Stylist,
  plan: BodyPlan,
  { text }: StyleResult,
): Promise<StyleResult> | StyleResult | null {
  if (text !== WORN_ALREADY || !CORRECTS.test(plan.prompt ?? '')) return null
  const before = wornBefore(stylist, plan, true)
  if (before?.place) return wearBefore(stylist, before, plan)
  return failed(
    worded(plan.lang, 'Sorry, I’ve got that wrong! What should I change?', '对不起，我弄错了！要换哪一件？'),
  )
}
