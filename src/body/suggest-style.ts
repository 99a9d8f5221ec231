import { describeSelection } from '../looks/look-measure'
import { promptTags } from '../looks/prompt-tags'
import type { BodyPlan } from './body-plan'
import { keptOn, newLook } from './change-look'
import { type Language, worded } from './sentence'
import { done, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** A style on offer, or what else she would do at a yes, while the user may still answer. */
export interface StyleOffer {
  readonly style?: string
  readonly plan?: BodyPlan
  /** ms */
  readonly until: number
}

const OFFER_STANDS = 90_000 // ms
const SUGGEST_EVERY_MS = 1_800_000
const FIRST_AFTER = 300_000 // ms

/** When the time for an unasked suggestion counts from, for a stylist made now. */
export const suggestedBefore = (now: number): number => now - SUGGEST_EVERY_MS + FIRST_AFTER

/** How a style is offered, and what it asks of the look engine. */
const OFFERS: ReadonlyMap<string, { readonly words: string; readonly en: string; readonly zh: string }> =
  new Map([
    ['beach', { words: 'beach', en: 'something for the beach', zh: '海边的衣服' }],
    ['summer', { words: 'summer', en: 'something light and summery', zh: '清凉一点的衣服' }],
    ['winter', { words: 'cozy winter', en: 'something warm', zh: '暖和一点的衣服' }],
    ['cozy', { words: 'cozy', en: 'something cozy', zh: '舒服一点的衣服' }],
    ['elegant', { words: 'elegant', en: 'something elegant', zh: '优雅一点的衣服' }],
    ['party', { words: 'party', en: 'something for a party', zh: '派对装' }],
    ['date', { words: 'date', en: 'something for a date', zh: '约会装' }],
    ['evening', { words: 'evening out', en: 'something for the evening', zh: '晚上穿的衣服' }],
    ['sport', { words: 'sporty', en: 'something sporty', zh: '运动装' }],
    ['work', { words: 'office', en: 'something for work', zh: '上班穿的衣服' }],
    ['casual', { words: 'casual weekend', en: 'something casual', zh: '休闲一点的衣服' }],
    ['street', { words: 'street edgy', en: 'something edgier', zh: '酷一点的衣服' }],
    ['cute', { words: 'cute pastel', en: 'something cute', zh: '可爱一点的衣服' }],
    ['bold', { words: 'bold', en: 'something bold', zh: '大胆一点的衣服' }],
  ])

const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const LATE = 21 // o'clock

interface Suggestion {
  readonly asked?: boolean
  readonly lang?: Language
  /** The user's words, which may name the moment. */
  readonly prompt?: string
}

/** Offers a style that suits the moment. Null when there is nothing to offer, which only happens unasked. */
export async function suggestStyle(
  stylist: Stylist,
  { asked = false, lang, prompt }: Suggestion = {},
): Promise<StyleResult | null> {
  const { host } = stylist
  if (!asked) {
    if (!isQuietMoment(stylist)) return null
    stylist.lastSuggestAt = host.now()
  }
  const { music } = host.context()
  const hour = host.clock().getHours()
  const style = styleNamed(prompt) ?? (await askStyle(stylist, asked)) ?? (asked ? styleOfHour(hour) : null)
  if (!style) return null
  stylist.offering = { style, until: host.now() + OFFER_STANDS }
  const { en, zh } = OFFERS.get(style) ?? { en: 'something new', zh: '换一套' }
  const reason = asked ? '' : reasonFor(lang, music, hour, worded(lang, en, zh))
  const offer = worded(lang, `Want me to change into ${en}?`, `要不要我换上${zh}？`)
  return done(reason + offer, { offer: style })
}

const styleNamed = (prompt: string | undefined): string | undefined =>
  [...promptTags(prompt).tags].find((tag) => OFFERS.has(tag))

/** Whether she may speak up without being asked. */
function isQuietMoment({ host, lastSuggestAt, offering, showing }: Stylist): boolean {
  return (
    host.level() === 'lively' &&
    host.now() - lastSuggestAt >= SUGGEST_EVERY_MS &&
    !offering &&
    !showing &&
    !host.looks.session &&
    !host.poses.preview
  )
}

async function askStyle({ host, rules }: Stylist, asked: boolean): Promise<string | null> {
  const catalogue = host.catalogue()
  const date = host.clock()
  const digits = (value: number) => String(value).padStart(2, '0')
  const question = {
    kind: 'suggest',
    time: `${digits(date.getHours())}:${digits(date.getMinutes())} ${DAYS[date.getDay()]}`,
    ...host.context(),
    wearing: catalogue ? describeSelection(catalogue, host.getAvatar()?.options?.selection ?? {}) : '',
    character: rules?.name ?? 'She',
    taste: rules?.persona?.taste ?? '',
    asked,
  } as const
  const decision = await host.decide(question).catch(() => null)
  return decision?.kind === 'suggest' ? decision.style : null
}

function styleOfHour(hour: number): string {
  if (hour >= LATE || hour < 6) return 'cozy'
  if (hour >= 17) return 'evening'
  return hour < 11 ? 'casual' : 'work'
}

function reasonFor(lang: Language | undefined, music: string, hour: number, style: string): string {
  if (music) return worded(lang, `This music calls for ${style}! `, `这音乐好适合${style}！`)
  return hour >= LATE ? worded(lang, 'It’s getting late. ', '已经很晚了，') : ''
}

/** Answers her offer. Without one a no still keeps on what she wears, and a yes is to nothing: null. */
export async function answerOffer(
  stylist: Stylist,
  { answer, lang, target }: BodyPlan,
): Promise<StyleResult | null> {
  const { offering } = stylist
  stylist.offering = null
  if (answer !== 'yes' && target === 'pose') return done(worded(lang, 'Okay.', '好的。'))
  if (answer !== 'yes') return keptOn(lang)
  if (!offering) return null
  const { style: offered = '', plan } = offering
  if (plan) return stylist.run(plan)
  // Her own words for a style are nothing that the user reads as theirs.
  const style = OFFERS.get(offered)?.words ?? offered
  return newLook(stylist, { kind: 'look', prompt: '', slots: { style }, lang, source: 'rulo' })
}
