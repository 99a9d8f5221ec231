import { phrases } from '../companion/phrases'
import { generateLooks } from '../looks/generate-looks'
import { measureLook } from '../looks/look-measure'
import { readRequest } from '../looks/look-request'
import { hasAll } from '../looks/paired-colours'
import type { BodyPlan } from './body-plan'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const OWN = '(?:usual|normal|regular|own|default|original)'
const USUAL = phrases(
  `your ${OWN} (?:clothes|outfit|look)|what you (?:usually|normally|always) wear`,
  '(?:平时|平常|自己|原本)(?:穿)?的(?:衣服|造型|打扮)',
)

/** Whether no new look is meant, but the one that she comes in. */
export const asksForUsual = (stylist: Stylist, { prompt = '' }: BodyPlan): boolean =>
  USUAL.test(prompt) || describesUsual(stylist, prompt)

/**
 * "A green t-shirt and blue jeans": garments in the colours that she comes in. To a stylist's rules the artist's own
 * colours may clash, and then nothing new is composed in them.
 */
function describesUsual({ host, rules }: Stylist, prompt: string): boolean {
  const [usual] = host.looks.builtins()
  const catalogue = host.catalogue()
  if (!usual || !catalogue || !rules) return false
  const request = readRequest(rules, prompt)
  const { wanted, missing } = request.wish
  if (wanted.length < 2 || missing.length > 0) return false
  const { garments, pieces } = measureLook(catalogue, usual.selection)
  const isWorn = (id: string) => garments.has(id) && request.paired.has(id)
  if (!wanted.every(({ ids }) => ids.some(isWorn)) || !hasAll(pieces, request)) return false
  const [best] = generateLooks(catalogue, { prompt, seed: 1 }).looks
  return best?.wishMet.garment !== true
}

/** Puts it on for good, as her menu does. */
export async function wearUsual(stylist: Stylist, { lang }: BodyPlan): Promise<StyleResult> {
  const { looks } = stylist.host
  const isNewest = stylist.begin('clothes')
  stylist.dress()
  const [usual] = looks.builtins()
  const isOn = usual !== undefined && (await looks.wear(usual))
  if (!isNewest()) return CANCELLED
  return isOn
    ? done(worded(lang, 'Here I am, in my usual clothes.', '换回平时的衣服了。'))
    : failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
}
