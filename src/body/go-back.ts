import { phrases } from '../companion/phrases'
import { PIECE, ZH_PIECE } from '../looks/garment-wishes'
import type { BodyPlan } from './body-plan'
import { isAsked, type LookDeed } from './deeds'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** "Change back" is about her look or her pose, however she has walked since; "undo that" is about either. */
const ON_HER = /\b(?:change|switch|put|bring|wear|looks?|outfit|clothes|hair|pose|one)\b|[换穿变套]/i

/** "Back to how you looked at the start": over all that she has worn since. */
export const AT_FIRST = phrases(
  'at (?:the )?(?:start|beginning|first)|in the beginning|originally|when (?:we|i|you) (?:started|began|came)|first (?:thing|outfit|look|clothes) you (?:wore|had on|were wearing)',
  '一开始|最初|最开始',
)

/** "The old shoes", whatever pose she has taken since. */
const OF_CLOTHES = phrases(`${PIECE}|thing you (?:had on|wore|were wearing)`, ZH_PIECE)

/** "Put it on again", "bring it back", after it came off. */
const ON_AGAIN = /\bput (?:it|that|them|those) (?:back on|on again)\b|\bbring (?:it|that|them|those) back\b/i

/** Back to how she stood, or to what she wore, before the last change; or to "the first one" of several. */
export async function goBack(stylist: Stylist, plan: BodyPlan): Promise<StyleResult> {
  const { lang, prompt = '', index } = plan
  const { deeds, host } = stylist
  const ofClothes = ON_AGAIN.test(prompt) || OF_CLOTHES.test(prompt) ? deeds.latest('look') : null
  const latest = ofClothes ?? (ON_HER.test(prompt) ? deeds.latestAsked : deeds.latestDone)
  const run = deeds.recent(host.now(), isAsked)
  // What came after the first one replaced it.
  const former = index === undefined ? latest : (run[index + 1] ?? latest)
  const deed = (AT_FIRST.test(prompt) && deeds.firstLook) || former
  const isNewest = stylist.begin('clothes')
  const { undone } = stylist
  if (undone && ON_AGAIN.test(prompt)) {
    stylist.dress()
    const isOn = await host.looks.back(undone)
    if (!isNewest()) return CANCELLED
    return isOn
      ? done(worded(lang, 'Here it is again.', '又穿上了。'))
      : failed(worded(lang, 'I couldn’t go back.', '回不去了。'))
  }
  if (!deed) return failed(worded(lang, 'There’s nothing to go back to.', '没有可以回去的了。'))
  const worn = host.looks.place()
  if (deed.kind === 'look') stylist.hasWorn(worn)
  const isBack = await deeds.undo(deed)
  if (!isNewest()) return CANCELLED
  if (!isBack) return failed(worded(lang, 'I couldn’t go back.', '回不去了。'))
  if (deed.kind !== 'look') return done(worded(lang, 'Back to how I was.', '回到刚才的样子了。'))
  stylist.undone = worn
  return done(lookBefore(deed, lang))
}

function lookBefore({ before: { tryOn } }: LookDeed, lang: BodyPlan['lang']): string {
  const title = tryOn?.recipe?.title
  return title
    ? worded(lang, `Back to the one before: ${title}.`, `换回上一套了：${title}。`)
    : worded(lang, 'Back to my look from before.', '换回原来的造型了。')
}
