import { lastChanged } from '../looks/change-clothes'
import { changeDetail } from '../looks/change-detail'
import { isHue } from '../looks/colour-names'
import { isOfColour } from '../looks/directions'
import { garmentWishes, PIECE, wishFor } from '../looks/garment-wishes'
import { measureLook } from '../looks/look-measure'
import { coloursIn, familiesOf, MOURNING, promptTags } from '../looks/prompt-tags'
import type { RelativeBatch } from '../looks/relative-looks'
import type { RankRequest } from '../looks/try-on'
import type { AheadJob } from './ahead-job'
import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'
import { goBack } from './go-back'
import { isNearest, lookLine, notesIn } from './look-line'
import { byDegrees, meansAnother, meansEarrings, namedChange, wears, wornBy } from './named-change'
import { lineFor } from './opinion'
import { askedOfClothes, asksToKeep, IT } from './said-of-clothes'
import { asksForSaved, asksToPutAway, putsNothingAway, tellsSaved } from './saved-looks'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { tellsColours } from './tells-colours'
import { lacksAny, nothingLike } from './unknown-clothes'
import { asksForUsual } from './usual-clothes'
import { tellsWhatBecame } from './what-became'
import { tellsWhichIsBetter } from './which-is-better'
import { wornBefore } from './worn-before'

/** Called once it is known that something comes of a wish, with whether it is what was asked for. */
export type OnComing = (isAsAsked: boolean) => void

/** She stays as she is. */
export const keptOn = (lang: BodyPlan['lang']): StyleResult =>
  done(worded(lang, 'Okay, I’ll keep this on.', '好的，那我就穿这套。'))

/** "I think that one is right", of what she has on. */
const SETTLES =
  /\b(?:that|this|it)(?: one)?(?:'s| is) (?:right|perfect|the one)[ .!]*$|\bthat stays\b|\b(?:stick|stay) with (?:that|this|it)\b/i

/** What she answers to a line about her clothes that changes none. Null for any other. */
export function staysAsSheIs(stylist: Stylist, plan: BodyPlan, isKnown = false): StyleResult | null {
  const { another, prompt = '', lang } = plan
  const told =
    tellsWhichIsBetter(stylist, plan) ??
    tellsWhatBecame(stylist, plan) ??
    tellsSaved(stylist, plan) ??
    tellsColours(stylist, plan)
  if (told) return told
  if (asksToPutAway(prompt, true)) return putsNothingAway(plan)
  return !another && !isKnown && (asksToKeep(prompt) || SETTLES.test(prompt)) ? keptOn(lang) : null
}

const GONE = new RegExp(
  `(?:^(?:(?:oh|no|nah|ok|okay),? )*|, |\\band )(?:(?<without>lose|ditch|no|not)|forget(?: about)?|never mind) (?:(?:the|your|those|that|an?) )?(?<piece>${PIECE})\\b(?:,? (?:and )?|[^,]*$)`,
  'i',
)
const DRESSES_HER = /\b(?:something|summat|wear|dress(?:ed)?|changed?|what have you)\b/i

/**
 * A wish without what isn't worn, or doesn't matter once she changes altogether: "no jumper? Something warm, then", and
 * "lose the jeans, put on something for dinner".
 */
export function withoutGone(stylist: Stylist, plan: BodyPlan): BodyPlan {
  const { prompt = '' } = plan
  const { without, piece = '' } = GONE.exec(prompt)?.groups ?? {}
  if (!piece) return plan
  const rest = prompt.replace(GONE, '').trim()
  const isAll = DRESSES_HER.test(rest) && garmentWishes(rest).length === 0
  const isLeft = without ? isAll : !wears(stylist, piece)
  return isLeft ? { ...plan, kind: 'look', prompt: rest } : plan
}

/** "Put some clothes on!", to who is dressed for the water: what she wore before. */
export function wantsClothes(stylist: Stylist, { prompt = '' }: BodyPlan): boolean {
  const worn = wornBy(stylist)
  const isBare = worn !== null && measureLook(worn.catalogue, worn.current).tags.has('swim')
  return (
    isBare &&
    /^(?!.*\boff\b).*\b(?:clothes|dressed|decent)\b/i.test(prompt) &&
    garmentWishes(prompt).length === 0
  )
}

/** A new look for the user's words, or what they name of one with the rest as it is. */
export function newLook(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null = null,
  comes: OnComing = () => {},
): Promise<StyleResult> {
  // "Something else", after a wish that came to nothing, is still that wish.
  if (plan.another && stylist.missed && !changedOnePiece(stylist))
    return restyle(stylist, stylist.missed.plan, job, comes)
  const { looks } = stylist.host
  const request = job ? {} : lookRequest(stylist, plan)
  // After a single piece there is no next look: "something else" is another one altogether.
  const next = changedOnePiece(stylist) ? { prompt: '' } : {}
  return tryOn(stylist, plan, job, comes, request, () =>
    plan.another && !request.looks ? looks.another(next) : looks.generate(request),
  )
}

/** "Kneel in a red dress" or "in your coat", and not "with your hands in your coat pockets". */
const DRESSED = /\b(?:in|wearing) ((?:an?|some|your) (?!.*\bpockets?\b).+)/i

/** What a pose is to be taken in, if that is said, comes first: it is shown standing. Null without it. */
export async function dressFor(
  stylist: Stylist,
  { prompt = '', lang }: BodyPlan,
): Promise<StyleResult | null> {
  const [, clothes = ''] = DRESSED.exec(prompt) ?? []
  return garmentWishes(clothes).length > 0 ? newLook(stylist, { kind: 'look', prompt: clothes, lang }) : null
}

/** "Less sexy" is for no date. */
const LESS = /\b(?:less|too|not so)\b|[太别]/i
const OCCASIONS = ['party', 'work', 'evening', 'date', 'sport', 'beach', 'sleep']

/** Changes what she wears, or wore before, a little. */
export function restyle(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null = null,
  comes: OnComing = () => {},
): Promise<StyleResult> {
  if (!plan.another && meansAnother(stylist, plan))
    return restyle(stylist, { ...plan, another: true }, job, comes)
  if (!plan.another && undoesLast(stylist, plan)) {
    job?.drop()
    comes(true)
    return goBack(stylist, { ...plan, prompt: 'change back' })
  }
  // "A bit prettier, there's a party": all of her is to fit that. Sequins may be on what she doesn't wear.
  const { prompt = '' } = plan
  const { tags } = promptTags(LESS.test(prompt) ? '' : prompt)
  const isOfCloth = !familiesOf(coloursIn(prompt)).every(isHue)
  if ((isOfCloth || OCCASIONS.some((tag) => tags.has(tag))) && !namedChange(stylist, plan))
    return newLook(stylist, { ...plan, kind: 'look' }, job, comes)
  const batch = job ? null : changedLooks(stylist, plan)
  const request = requestFor(stylist, plan, batch ?? { looks: [], notes: [] })
  const none = worded(
    plan.lang,
    'Nothing in her wardrobe does that and still goes together.',
    '她的衣柜里没有更合适的了。',
  )
  return tryOn(stylist, plan, job, comes, request, () => stylist.host.looks.generate(request), none)
}

/** Makes such a change, or a new look, unseen. */
export function changeAhead(stylist: Stylist, plan: BodyPlan): AheadJob | null {
  if (asksForUsual(plan) || asksForSaved(stylist, plan) || wornBefore(stylist, plan)) return null
  const { looks } = stylist.host
  if (plan.kind === 'look') return looks.ahead(lookRequest(stylist, plan))
  const batch = changedLooks(stylist, plan)
  return batch?.looks.length ? looks.ahead(requestFor(stylist, plan, batch)) : null
}

function lookRequest(stylist: Stylist, plan: BodyPlan): RankRequest {
  const named = namedChange(stylist, plan)
  if (named) return requestFor(stylist, plan, named)
  const { catalogue, current } = wornBy(stylist) ?? {}
  const detail = catalogue && current && changeDetail(catalogue, current, plan.prompt ?? '')
  if (detail) return requestFor(stylist, plan, detail)
  // The occasion that the user names outdoes what the service makes of it.
  const occasions = promptTags(plan.prompt).tags
  const heard = promptTags(plan.slots?.style).tags
  const isOther = occasions.size > 0 && ![...heard].some((tag) => occasions.has(tag))
  const meant = plan.slots && isOther ? { ...plan, slots: { ...plan.slots, style: '' } } : plan
  const words = lookPrompt(meant)
  const reason = catalogue && !plan.another ? nothingLike(catalogue, words) : ''
  if (reason) return requestFor(stylist, plan, { looks: [], notes: [reason] })
  return { prompt: plan.prompt, meant: words, extra: stylist.extra() }
}

const requestFor = (stylist: Stylist, { prompt }: BodyPlan, { looks, notes, base }: RelativeBatch) => ({
  prompt,
  looks,
  notes,
  extra: { ...stylist.extra(), current: base },
})

/** Null before she is here. */
function changedLooks(stylist: Stylist, plan: BodyPlan): RelativeBatch | null {
  const { direction = '', from, prompt = '', slots } = plan
  const worn = wornBy(stylist)
  if (!worn) return null
  const named = namedChange(stylist, plan) ?? changeDetail(worn.catalogue, worn.current, prompt)
  if (named) return named
  const base = (from === 'before' && worn.earlier[0]) || worn.current
  // "A bit darker", of the dress that she has just put on.
  const isShade = isOfColour(direction) && garmentWishes(prompt).length === 0
  const meant = isShade && from !== 'before' ? lastChanged(worn) : ''
  const words = [prompt, slots?.colour, slots?.garment, meant].filter(Boolean).join(' ')
  return byDegrees(worn, { base, direction, prompt: words })
}

/**
 * "I don't like the dress" of one that has just come, when she has no other to put on instead; and "take it off" of
 * more than one piece.
 */
function undoesLast(stylist: Stylist, { prompt = '' }: BodyPlan): boolean {
  const { disliked = '', off = '' } = askedOfClothes(prompt) ?? {}
  const worn = disliked || off === IT ? wornBy(stylist) : null
  if (!worn || meansEarrings(worn, prompt)) return false
  if (off === IT) return lastChanged(worn) === ''
  const kinds = wishFor(stylist.rules, disliked).wanted
  const only = stylist.rules?.garments.find(({ id }) =>
    kinds.some(({ ids }) => ids.length === 1 && ids[0] === id),
  )
  return only !== undefined && only.label === lastChanged(worn)
}

function changedOnePiece(stylist: Stylist): boolean {
  const worn = wornBy(stylist)
  return worn !== null && lastChanged(worn) !== ''
}

/**
 * Has a look tried on by the job made ahead, or else by `make`. What comes to nothing leaves her as she is, with all that
 * is under way, and says why, or else `none`.
 */
async function tryOn(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  comes: OnComing,
  request: RankRequest,
  make: () => Promise<void>,
  none = worded(plan.lang, 'I couldn’t make that look.', '这个造型我做不出来。'),
): Promise<StyleResult> {
  const { lang } = plan
  const { looks, getAvatar, catalogue } = stylist.host
  if (!getAvatar()?.options) {
    job?.drop()
    return failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
  }
  const miss = (reason: string) => {
    if (!plan.another) stylist.missed = { plan, at: stylist.host.now() }
    return failed(reason || none)
  }
  if (!job && request.looks?.length === 0) return miss(notesIn(lang, request.notes ?? []))
  comes(job !== null || !isLacking(stylist, request))
  const isNewest = stylist.begin('clothes')
  stylist.dress()
  const worn = looks.session?.recipe
  if (job) await job.commit()
  else await make()
  if (!isNewest()) return CANCELLED
  const { state, session } = looks
  const { notes } = state
  const look = session?.recipe
  // An earlier look that is still on is no success.
  if (!look || look === worn) return miss(notesIn(lang, notes) || (lang === 'zh' ? '' : state.message))
  stylist.missed = null
  const title = look.title || 'a new look'
  // She has another word for the next one.
  const place = stylist.deeds.recent(stylist.host.now()).filter(({ kind }) => kind === 'look').length
  const isMourning = MOURNING.test(plan.prompt ?? '')
  const opinion = isMourning ? '' : lineFor(catalogue(), look, lang, Math.max(0, place - 1))
  return done(lookLine({ title, notes, nearest: isNearest(look, notes), opinion }, lang), {
    look,
    asks: 'look',
  })
}

/** Whether she will have to say that she has nothing like it, and what comes nearest. */
function isLacking({ host }: Stylist, { looks, notes = [], meant = '' }: RankRequest): boolean {
  const catalogue = host.catalogue()
  return looks ? notes.length > 0 : catalogue !== null && lacksAny(catalogue, meant)
}
