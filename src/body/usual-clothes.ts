import { phrases } from '../companion/phrases'
import type { BodyPlan } from './body-plan'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const OWN = '(?:usual|normal|regular|own|default|original)'
const USUAL = phrases(
  `your ${OWN} (?:clothes|things|outfit|look)|reset your (?:clothes|outfit|look)|you (?:usually|normally|always) (?:wear|have on)`,
  '(?:平时|平常|自己|原本)(?:穿)?的(?:衣服|造型|打扮|那?[套身])',
)

/** Whether no new look is meant, but the one that she comes in. */
export const asksForUsual = ({ prompt = '' }: BodyPlan): boolean => USUAL.test(prompt)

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
