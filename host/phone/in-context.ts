import { COLOUR, GARMENT, namesClothes } from '../../src/body/clothes-words'
import { consentOf } from '../../src/body/consent'
import { OTHER_PIECE, TAKE_OFF } from '../../src/body/plan-phrases'
import { rulesPlan } from '../../src/body/rules-plan'
import { langOf, worded } from '../../src/body/sentence'
import { ordinalOf } from '../../src/body/show-picks'
import { normalizeRequest } from '../../src/companion/normalize-request'
import { withStepBack } from '../../src/companion/step-back'
import { garmentWishes } from '../../src/looks/garment-wishes'
import { isAllWorn } from '../wishes'

/** What went before a line of the user's. */
export interface Before {
  /** The last line that she did something for. */
  readonly order: string
  /** What she said last. */
  readonly answer: string
  /** She shows a look or a pose that nobody has kept yet. */
  readonly shows: boolean
  /** She came closer, and has changed neither her look nor her pose since. */
  readonly walked: boolean
}

/** "Get up, you lazy girl": what she is called is no part of the order. */
const CALLED = /, you \w+ (?:girl|boy|dog|puppy|thing)(?=\W*$)/i
/** Whatever was said of it before: "that was great, do it again". */
const REPEATS =
  /(?:^|[,.!] )(?:(?:ok|okay|now|and|yes|please),? )*(?:do (?:it|that) )?(?:(?:once|one) more(?: time)?|again|encore)$|^再[来跳做拍]一?[次遍个下张]$/
/** Of a look or a pose on show it is another one; of a trick it is the next. */
const ANOTHER = /^(?:(?:and|now|ok|okay),? )*another(?: one)?$|^再来一个$/
/** Any other one, where her page looks for another of the same kind. */
const ANY_OTHER_POSE =
  /^(?:(?:ok|okay|now|and|do|try|strike|show me|give me),? )*(?:another|(?:a )?(?:different|new)|one more|(?:the )?next|(?:change|switch)(?: your| the)?) pose$/
const DISLIKES =
  /\b(?:(?:don't|do not) (?:really )?like|hate) (?:it|this|that|these)(?: (?:one|look|pose|outfit))?$|\bliked (?:it|that|you) (?:better |more )?before$|^not (?:really )?my thing|^我?不喜欢[^,]*$/
/** Of one piece: then she tries another. */
const DISLIKED = /^i (?:don't|do not) (?:really )?like (?<piece>(?:the|your|that|those) [\w-]+)$/
/** 我不喜欢，换一套: she would repeat all of it. */
const RATHER = /^我?不喜欢[^,]*,(?<instead>.+)/
/** Of the looks of a show. */
const NONE = /^(?:none|neither)(?: of (?:them|these|those))?$|^都不(?:要|喜欢|好看)$/
const WITH = /^(?:(?:and|but|now),? )*(?<same>(?:the )?same,? but )?(?<change>with\b.+)/
/** To her page this undoes all that she has tried on. */
const TAKES_OFF =
  /^take (?:it|this|that|them|these|those) off$|(?:^|, )(?:change (?:it )?|put (?:it|that|them) )back(?: on)?$|^脱(?:掉|了|下来?)$/
/** To her page every "no" turns something down. */
const WITHOUT = /^(?:no|without) (?:more )?(?<worn>earrings|make-?up|coat|jacket)$/
const STOPS = /^stop(?: it| that)?$|^停下?$/
const OFFERS_TO_SAVE = /save it to My \w+\?$/
const NEW_LOOK = /save it to My Looks\?$|“我的造型”吗？$/
/** Around what is wanted: "no wait, go back to jeans", "what about red hair", "brown hair again", "a red one instead". */
const AROUND = new RegExp(
  [
    "^(?:(?:no|nah|nope|not (?:this|that|these|those)(?: ones?)?|and|wait|actually|maybe|rather|or|i meant?|i (?:prefer|liked)|i(?:'d| would) (?:rather|prefer|like)(?: to)?",
    '|(?:i want to |can i |could i )?see (?:you|it|that) (?:in|with)|i want you in|have|try|(?:what|how) about|(?:(?:go|change|switch) )?back (?:in)?to),? )+',
    '|(?: (?:was|is|looked))?,? (?:again|instead|after all|rather|maybe|then|more|better|nicer)$',
  ].join(''),
  'g',
)
/** "Let's go back to my favourite dress, the red one". */
const BACK_INTO = new RegExp(
  `^(?:(?:ok|okay|now|let's),? )*(?:go|get) back (?:in)?to (?=(?:(?!in |with )[\\w-]+ ){0,4}(?!outfit|clothes|look)${GARMENT}(?:$|,| and | with ))`,
)
/** "The blue one", "in red", "make it green". */
const THE_COLOUR = new RegExp(
  `^(?:(?:do|try|wear|in|(?:make|turn|change) (?:it|that|them)(?: to| into)?) )?(?:(?:the|an?) )?(?<colour>${COLOUR}|blonde?)(?: one)?$|^(?:不,?)?(?:[要换有]|我要|[换变改]成)?(?<chinese>.色?)的$`,
)
/** Neither this one nor any that they name. */
const THE_OTHER = /^(?:(?:no|not (?:this|that)(?: one)?),? )*the other one$|^(?:不,?)?换?另一?[个件条套双]$/

/** The one piece of clothing that an order puts on her, in its own words, or her hair; empty for none or several. */
function pieceIn(order: string): string {
  if (TAKE_OFF.test(order)) return ''
  const [kind, ...others] = garmentWishes(order)
  return (others.length === 0 && order.match(kind?.words ?? /\bhair\b/)?.[0]) || ''
}

const isPose = (order: string) => ['pose', 'act'].includes(rulesPlan(order)?.kind ?? '')
const isLook = (order: string) => ['look', 'restyle'].includes(rulesPlan(order)?.kind ?? '')

/** To the look or the pose before, in the language of a line that asks for it in other words. */
export const wayBack = (line: string): string => worded(langOf(line), 'change back', '换回去')

/** A line as it is meant after those before it: "again" is the last order, and "yes" may be "save it". */
export function inContext(said: string, { order, answer, shows, walked }: Before): string {
  const line = said.replace(CALLED, '')
  const request = normalizeRequest(line)
  if (order && (REPEATS.test(request) || (!shows && ANOTHER.test(request)))) return order
  if (ANY_OTHER_POSE.test(request)) return 'strike a pose'
  // After a new look she gets the old one back.
  const stepping = walked ? withStepBack(line) : line
  if (stepping !== line) return stepping
  const { worn } = WITHOUT.exec(request)?.groups ?? {}
  if (worn) return `take off your ${worn}`
  const another = request.replace(DISLIKED, 'change $<piece>')
  if (another !== request && OTHER_PIECE.test(another)) return another
  const { instead } = RATHER.exec(request)?.groups ?? {}
  if (instead) return instead
  if (shows && (DISLIKES.test(request) || TAKES_OFF.test(request))) {
    // Before a look that was picked she wore the last one of the show.
    return ordinalOf(order) === null ? wayBack(line) : worded(langOf(line), 'never mind', '算了')
  }
  if (shows && NONE.test(request)) return worded(langOf(line), 'never mind', '算了')
  const { same, change } = WITH.exec(request)?.groups ?? {}
  if (change && (shows || same)) return `this outfit but ${change}`
  if (STOPS.test(request) && isPose(order)) return 'stop posing'
  if (BACK_INTO.test(request)) return request.replace(BACK_INTO, 'wear ')
  const wanted = request.replace(AROUND, '')
  const isDressed = NEW_LOOK.test(answer) || (shows && isLook(order))
  const { colour, chinese = '' } = (isDressed && THE_COLOUR.exec(wanted)?.groups) || {}
  const piece = pieceIn(order)
  if (namesClothes(chinese)) return piece ? `把${piece}换成${chinese}的` : `换成${chinese}的`
  if (colour) return `make ${piece ? `your ${piece}` : 'it'} ${colour}`
  if (wanted !== request && isAllWorn(wanted)) return `wear ${wanted}`
  // To her page "not that one, another" only turns it down.
  if (wanted !== request && shows && ANOTHER.test(wanted)) return wanted
  if (shows && THE_OTHER.test(request)) {
    return worded(langOf(line), `another ${piece || 'one'}`, `换一${piece ? `条${piece}` : '个'}`)
  }
  return OFFERS_TO_SAVE.test(answer) && consentOf(line) === 'yes' ? 'save it' : line
}
