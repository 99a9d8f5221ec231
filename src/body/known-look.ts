import type { BodyPlan } from './body-plan'
import { restyle } from './change-look'
import { asksForSaved, wearSaved } from './saved-looks'
import type { StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { asksForUsual, wearUsual } from './usual-clothes'
import { wearAgain, wornBefore } from './worn-before'

/**
 * Puts on what a line means of the clothes that she has had on before: her own, one of My Looks, or what she wore
 * earlier, as it was. Null for a line that wants something new, or only back.
 */
export function wearKnown(stylist: Stylist, plan: BodyPlan): (() => Promise<StyleResult>) | null {
  if (plan.kind !== 'look' && plan.kind !== 'restyle' && plan.kind !== 'back') return null
  if (asksForUsual(plan)) return () => wearUsual(stylist, plan)
  if (asksForSaved(stylist, plan)) return () => wearSaved(stylist, plan)
  const before = wornBefore(stylist, plan)
  if (!before) return null
  const { pieces } = before
  if (!pieces) return () => wearAgain(stylist, before, plan.lang)
  const { lang } = plan
  return () =>
    restyle(stylist, { kind: 'restyle', direction: 'swap_piece', from: 'now', prompt: pieces, lang })
}
