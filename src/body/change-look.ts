import { changeClothes, keepsOn, lastChanged, NO_CHANGE, type Worn } from '../looks/change-clothes'
import { changeDetail, NOTHING_TO_DO, WORN_ALREADY } from '../looks/change-detail'
import { isOfColour } from '../looks/directions'
import { besideClothes, garmentWishes, wishFor } from '../looks/garment-wishes'
import { hasNone } from '../looks/look-notes'
import { rulesFor } from '../looks/look-rules'
import { coloursIn, promptTags } from '../looks/prompt-tags'
import { type RelativeBatch, type RelativeOptions, relativeLooks } from '../looks/relative-looks'
import type { RankRequest } from '../looks/try-on'
import { garmentsOf } from '../looks/worn-garments'
import type { AheadJob } from './ahead-job'
import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'
import { goBack } from './go-back'
import { isNearest, lookLine, noteIn, spokenNotes } from './look-line'
import { lineFor } from './opinion'
import { ALL_OF_IT, askedOfClothes, IT, isWeather } from './said-of-clothes'
import { asksForSaved, wearSaved } from './saved-looks'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { nothingLike } from './unknown-clothes'
import { asksForUsual, wearUsual } from './usual-clothes'

/** A new look for the user's words, or what they name of one with the rest as it is. */
export function newLook(stylist: Stylist, plan: BodyPlan, job: AheadJob | null): Promise<StyleResult> {
  // "Something else", after a wish that came to nothing, is still that wish.
  if (plan.another && stylist.missed && !changedOnePiece(stylist))
    return restyle(stylist, stylist.missed.plan, job)
  if (asksForUsual(plan)) return wearUsual(stylist, plan)
  if (asksForSaved(stylist, plan)) return wearSaved(stylist, plan)
  const { looks } = stylist.host
  const request = lookRequest(stylist, plan)
  // After a single piece there is no next look: "something else" is another one altogether.
  const next = changedOnePiece(stylist) ? { prompt: '' } : {}
  const make = async () => {
    if (plan.another && !request.looks) await looks.another(next)
    else await looks.generate(request)
    return null
  }
  return tryOn(stylist, plan, job, make)
}

/** "Less sexy" is for no date. */
const LESS = /\b(?:less|too|not so)\b|[太别]/i
const OCCASIONS = ['party', 'work', 'evening', 'date', 'sport', 'beach', 'sleep']

/** Changes what she wears, or wore before, a little. */
export function restyle(stylist: Stylist, plan: BodyPlan, job: AheadJob | null): Promise<StyleResult> {
  if (!plan.another && meansAnother(stylist, plan)) return restyle(stylist, { ...plan, another: true }, job)
  if (!plan.another && undoesLast(stylist, plan)) {
    job?.drop()
    return goBack(stylist, { ...plan, prompt: 'change back' })
  }
  // "A bit prettier, there's a party": all of her is to fit that.
  const { tags } = promptTags(LESS.test(plan.prompt ?? '') ? '' : plan.prompt)
  if (OCCASIONS.some((tag) => tags.has(tag)) && !namedChange(stylist, plan))
    return newLook(stylist, { ...plan, kind: 'look' }, job)
  const batch = job ? null : changedLooks(stylist, plan)
  return tryOn(stylist, plan, job, async () => {
    if (!batch?.looks.length) {
      const none = worded(
        plan.lang,
        'Nothing in her wardrobe does that and still goes together.',
        '她的衣柜里没有更合适的了。',
      )
      return noteIn(plan.lang, spokenNotes(batch?.notes ?? [])[0]) || none
    }
    await stylist.host.looks.generate(requestFor(stylist, plan, batch))
    return null
  })
}

/** "The other one", of a dress that she wears instead of jeans: there is none to go back to. */
export function meansAnother(stylist: Stylist, { prompt = '' }: BodyPlan): boolean {
  const worn = OTHER_ONE.test(prompt) ? wornBy(stylist) : null
  const [before] = worn?.earlier ?? []
  const piece = worn ? lastChanged(worn) : ''
  return before !== undefined && piece !== '' && !isOn({ ...worn!, current: before }, piece)
}
const OTHER_ONE = /\bthe other one(?: please)?[ .!?]*$|^另一[件条双个][。！]?$/i

/** Whether she wears any of the pieces that a text names, or has none like it. */
function isOn({ catalogue, current }: Worn, text: string): boolean {
  const { wanted, missing } = wishFor(rulesFor(catalogue.characterId), text)
  const ids = wanted.flatMap((kind) => kind.ids)
  if (missing.length > 0) return true
  return garmentsOf(catalogue, current)?.some(({ id }) => ids.includes(id)) ?? false
}

/** Makes such a change, or a new look, unseen. */
export function changeAhead(stylist: Stylist, plan: BodyPlan): AheadJob | null {
  if (asksForUsual(plan) || asksForSaved(stylist, plan)) return null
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
  const named = namedChange(stylist, plan)
  if (named) return named
  const base = (from === 'before' && worn.earlier[0]) || worn.current
  // "A bit darker", of the dress that she has just put on.
  const isShade = isOfColour(direction) && garmentWishes(prompt).length === 0
  const meant = isShade && from !== 'before' ? lastChanged(worn) : ''
  const words = [prompt, slots?.colour, slots?.garment, meant].filter(Boolean).join(' ')
  return byDegrees(worn, { base, direction, prompt: words })
}

/** What only comes near to "more casual", or to a colour that she hasn't got, is no reason to change. */
function byDegrees(
  { catalogue, recent, earlier, seed }: Worn,
  wish: Pick<RelativeOptions, 'base' | 'direction' | 'prompt'>,
): RelativeBatch {
  const batch = relativeLooks(catalogue, { ...wish, recent, earlier, seed })
  const [best] = batch.looks
  const isAnswer = best && !best.relative?.closest && (wish.direction !== 'another_colour' || best.tier === 0)
  return isAnswer ? batch : { ...batch, looks: [] }
}

/** Then it isn't about the one piece that she has changed last. */
const WHOLE = /\b(?:looks?|outfits?|clothes|styles?)\b|[造衣][型服]|套/i
const DEGREE = /\b(?:(darker)|lighter|brighter)\b/

/** What she wears with the pieces, colours and details that a plan names; null where it is about more, or about less. */
function namedChange(stylist: Stylist, { kind, prompt = '', another }: BodyPlan): RelativeBatch | null {
  const worn = wornBy(stylist)
  if (!worn) return null
  if (another) {
    const other = WHOLE.test(prompt) ? '' : lastChanged(worn)
    return other ? changeClothes(worn, { ...NO_CHANGE, other }) : null
  }
  const said = askedOfClothes(prompt)
  if (said?.off === ALL_OF_IT) return { looks: [], notes: [keepsOn('that')] }
  // "Wear red" is a new look, "in red" the one on her, and for a party all of her is to fit.
  const isFor = () => !isWeather(promptTags(besideClothes(prompt)).tags)
  const isOfThat = said && (/\bone$/.test(said.on) || said.not || said.recolour)
  const isWhole = said && (said.isColour ? !isOfThat : said.on && isFor())
  if (!said || said.back || (isWhole && (kind === 'look' || WHOLE.test(prompt)))) return null
  if (said.off === IT && meansEarrings(worn, prompt))
    return changeClothes(worn, { ...NO_CHANGE, details: ['without earrings'] })
  const degree = coloursIn(said.on).length === 0 && DEGREE.exec(said.on)
  // "Lighter jeans", of those that she wears.
  if (degree && !said.isColour)
    return byDegrees(worn, {
      base: worn.current,
      direction: degree[1] ? 'darker' : 'brighter',
      prompt: said.on,
    })
  const change = {
    ...said,
    off: said.off === IT ? lastChanged(worn) : said.off,
    other: [said.other, isOn(worn, said.disliked) && said.disliked].filter(Boolean).join(' and '),
  }
  const first = changeClothes(worn, change)
  const isWorn = said.isAny && first?.notes[0] === WORN_ALREADY
  const changed = isWorn ? changeClothes(worn, { ...change, on: '', other: said.on }) : first
  const reasons = [
    ...(said.cut ? ['My clothes only come as they are cut.'] : []),
    ...(said.lacks && stylist.rules ? [hasNone(stylist.rules, said.lacks)] : []),
  ]
  if (reasons.length === 0) return changed?.looks.length || changed?.notes.length ? changed : null
  const notes = changed?.notes.filter((note) => !NOTHING_TO_DO.includes(note)) ?? []
  const looks = changed?.looks ?? []
  // She says one thing where nothing comes of it.
  return {
    ...changed,
    looks,
    notes: looks.length > 0 ? [...reasons, ...notes] : [[...reasons, ...notes].join(' ')],
  }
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

/** "Take them off": a look or a dress is only one, and she would keep her shoes on. */
const meansEarrings = (worn: Worn, prompt: string): boolean =>
  /\b(?:them|those|these)\b|它们/i.test(prompt) &&
  lastChanged(worn) === '' &&
  (worn.current.accessory || worn.catalogue.defaultAccessory) === 'earrings'

function changedOnePiece(stylist: Stylist): boolean {
  const worn = wornBy(stylist)
  return worn !== null && lastChanged(worn) !== ''
}

function wornBy({ host, deeds }: Stylist): Worn | null {
  const { looks, now } = host
  const avatar = host.getAvatar()
  const catalogue = host.catalogue()
  if (!avatar?.options || !catalogue) return null
  return {
    catalogue,
    current: avatar.options.selection,
    earlier: deeds.earlierLooks,
    recent: looks.shown.get(avatar) ?? [],
    seed: Math.trunc(now()) | 0,
  }
}

/**
 * Has a look tried on by the job made ahead, or else by `make`, which gives the reason where there is none.
 */
async function tryOn(
  stylist: Stylist,
  plan: BodyPlan,
  job: AheadJob | null,
  make: () => Promise<string | null>,
): Promise<StyleResult> {
  const { lang } = plan
  const { looks, getAvatar, catalogue } = stylist.host
  if (!getAvatar()?.options) {
    job?.drop()
    return failed(worded(lang, 'I can’t change my look right now.', '现在还不能换造型。'))
  }
  const isNewest = stylist.begin('clothes')
  stylist.dress()
  const worn = looks.session?.recipe
  let reason: string | null = null
  if (job) await job.commit()
  else reason = await make()
  if (!isNewest()) return CANCELLED
  const { state, session } = looks
  const look = session?.recipe
  const notes = spokenNotes(state.notes)
  // An earlier look that is still on is no success.
  stylist.missed = !look || look === worn ? { plan, at: stylist.host.now() } : null
  if (!look || look === worn) {
    const cannot = worded(lang, 'I couldn’t make that look.', '这个造型我做不出来。')
    const message = lang === 'zh' ? '' : state.message
    return failed(reason || noteIn(lang, notes[0]) || message || cannot)
  }
  const title = look.title || 'a new look'
  // She has another word for the next one.
  const place = stylist.deeds.recent(stylist.host.now()).filter(({ kind }) => kind === 'look').length
  const opinion = lineFor(catalogue(), look, lang, Math.max(0, place - 1))
  return done(lookLine({ title, notes, nearest: isNearest(look, state.notes), opinion }, lang), {
    look,
    asks: 'look',
  })
}
