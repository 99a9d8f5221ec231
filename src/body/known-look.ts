import type { BodyPlan } from './body-plan'
import { keptOn, restyle } from './change-look'
import { pickLook } from './fashion-show'
import { AT_FIRST, goBack } from './go-back'
import { hairBefore, putHairBack } from './hair-back'
import { asksForSaved, wearSaved } from './saved-looks'
import type { StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { asksForUsual, wearUsual } from './usual-clothes'
import { wearAgain, wornBefore } from './worn-before'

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
  return changed.ok || changed.cancelled ? changed : worn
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
  if (!before) return null
  const { place, pieces } = before
  const { lang } = plan
  if (!place) return async () => keptOn(lang)
  if (!pieces) return () => wearAgain(stylist, place, lang)
  return () =>
    restyle(stylist, { kind: 'restyle', direction: 'swap_piece', from: 'now', prompt: pieces, lang })
}
