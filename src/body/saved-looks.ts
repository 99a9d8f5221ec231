import { phrases } from '../companion/phrases'
import { hasAsked, readChange } from '../looks/compare-looks'
import { measureLook } from '../looks/look-measure'
import type { SavedLook } from '../looks/look-preview'
import type { BodyPlan } from './body-plan'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const SAVED = phrases(
  "(?:i|we|you)(?:'ve)? (?:saved|kept)|(?:my|the|a) saved (?!(?:[^ ]+ )?poses?\\b)[^ ]+|(?:from|in) my looks",
  '(?:保存|存|收藏)(?:过|好|下)?的',
)

/** Whether no new look is meant, but one of My Looks. */
export const asksForSaved = ({ prompt = '' }: BodyPlan): boolean => SAVED.test(prompt)

/** Wears the newest of My Looks that has all that the user's words name. */
export async function wearSaved(stylist: Stylist, { prompt = '', lang }: BodyPlan): Promise<StyleResult> {
  const look = savedFor(stylist, prompt)
  if (!look) return failed(worded(lang, 'There’s no look like that in My Looks.', '“我的造型”里没有这样的。'))
  const isNewest = stylist.begin('clothes')
  stylist.dress()
  const isOn = await stylist.host.looks.wear(look)
  if (!isNewest()) return CANCELLED
  return isOn
    ? done(worded(lang, `Here you go: ${look.name}, from My Looks.`, `换好了：“我的造型”里的${look.name}。`))
    : failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
}

function savedFor({ host, rules }: Stylist, prompt: string): SavedLook | undefined {
  const catalogue = host.catalogue()
  if (!catalogue || !rules) return undefined
  return host.savedLooks().find(({ selection }) => {
    const measured = measureLook(catalogue, selection)
    return hasAsked(readChange(rules, measured, 'swap_piece', prompt), measured)
  })
}
