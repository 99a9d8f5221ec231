import { phrases } from '../companion/phrases'
import { wornName } from '../looks/describe-look'
import { measureLook } from '../looks/look-measure'
import type { LookSelection } from '../options/look-selection'
import type { BodyPlan } from './body-plan'
import { namesClothes } from './clothes-words'
import { tasteFit } from './opinion'
import { calledBy } from './saved-looks'
import { worded } from './sentence'
import { done, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

const WHICH = phrases(
  [
    'which (?:[\\w]+ ){0,3}?(?:do|did|would) you (?:like|prefer|think|reckon|choose|pick)|which (?:one |of (?:[\\w]+ ){1,3})?(?:is|was|looks?|looked|suits?) (?:you )?(?:better|nicer|best)',
    '|compare (?:it|this|that|them|these|those)\\b|do you (?:like|prefer|reckon) [^?]+ (?:or|better|more)',
  ].join(''),
  '你(?:更|比较|最)?喜欢哪|哪[套个件](?:更|比较|最)',
)

/** Whether a line asks which of several looks she likes better, and not what she thinks of tea. */
export const asksWhichIsBetter = (line: string): boolean =>
  WHICH.test(line) && (namesClothes(line) || /\b(?:looks?|outfits?|this)\b|[套件]/i.test(line))

/**
 * Her opinion, when somebody asks which of two looks she likes better: what she wears, and the saved one that is named or
 * what she wore before. She changes nothing for it. Null for any other line.
 */
export function tellsWhichIsBetter(stylist: Stylist, { prompt = '', lang }: BodyPlan): StyleResult | null {
  const { host, worn } = stylist
  const catalogue = host.catalogue()
  if (!catalogue || !WHICH.test(prompt)) return null
  const now = host.getAvatar()?.options?.selection ?? {}
  const named = calledBy(stylist, prompt)
  const before = named?.selection ?? worn.findLast((place) => !host.looks.isAt(place))?.selection
  const suits = (selection: LookSelection) =>
    tasteFit(catalogue, { selection, tags: [...measureLook(catalogue, selection).tags] })
  if (!before || suits(now) >= suits(before))
    return done(worded(lang, 'This one! I feel most like myself in it.', '这套！穿着最像我自己。'))
  const name = named?.name ?? wornName(catalogue, before)
  return done(worded(lang, `${name}, I think.`, `我觉得是${name}。`))
}
