import { ALL_CLOTHES, changeDetail } from '../looks/change-detail'
import { type RelativeBatch, relativeLooks } from '../looks/relative-looks'
import type { RankRequest } from '../looks/try-on'
import type { AheadJob } from './ahead-job'
import type { BodyPlan } from './body-plan'
import { lookPrompt } from './body-rulo'
import { isNearest, lookLine, noteIn, spokenNotes } from './look-line'
import { lineFor } from './opinion'
import {
  inShoes,
  missingPiece,
  otherPiece,
  setsInShoes,
  unknownClothes,
  withoutExchanged,
  withoutPiece,
} from './pieces'
import { OTHER_PIECE, TAKE_OFF } from './plan-phrases'
import { asksForSaved, wearSaved } from './saved-looks'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { asksForUsual, wearUsual } from './usual-clothes'

/** A new look for the user's words. */
export function newLook(stylist: Stylist, plan: BodyPlan, job: AheadJob | null): Promise<StyleResult> {
  if (asksForUsual(stylist, plan)) return wearUsual(stylist, plan)
  if (asksForSaved(plan)) return wearSaved(stylist, plan)
  const { looks, catalogue } = stylist.host
  const request = lookRequest(stylist, plan)
  const wardrobe = catalogue()
  const isDetail = request.looks !== undefined
  const note = wardrobe && !isDetail && !plan.another ? unknownClothes(wardrobe, plan.prompt ?? '') : ''
  const make = async () => {
    if (plan.another) await looks.another()
    else await looks.generate(request)
    return null
  }
  return tryOn(stylist, plan, job, make, note)
}

/** Changes what she wears, or wore before, a little. */
export function restyle(stylist: Stylist, plan: BodyPlan, job: AheadJob | null): Promise<StyleResult> {
  return tryOn(stylist, plan, job, async () => {
    const batch = changedLooks(stylist, plan)
    if (!batch?.looks.length) {
      const none = worded(
        plan.lang,
        'Nothing in her wardrobe does that and still goes together.',
        '她的衣柜里没有更合适的了。',
      )
      return noteIn(plan.lang, batch?.notes[0]) || none
    }
    await stylist.host.looks.generate(requestFor(stylist, plan, batch))
    return null
  })
}

/** Makes such a change, or a new look, unseen. */
export function changeAhead(stylist: Stylist, plan: BodyPlan): AheadJob | null {
  if (asksForUsual(stylist, plan) || asksForSaved(plan)) return null
  const { looks } = stylist.host
  if (plan.kind === 'look') return looks.ahead(lookRequest(stylist, plan))
  const batch = changedLooks(stylist, plan)
  return batch?.looks.length ? looks.ahead(requestFor(stylist, plan, batch)) : null
}

function lookRequest(stylist: Stylist, plan: BodyPlan): RankRequest {
  const { getAvatar, catalogue, looks, now } = stylist.host
  const { prompt = '' } = plan
  const [wardrobe, avatar] = [catalogue(), getAvatar()]
  const current = avatar?.options?.selection
  if (!wardrobe || !current) return { prompt, meant: lookPrompt(plan), extra: stylist.extra() }
  const worn = { catalogue: wardrobe, current, seed: now() | 0 }
  const sets = ALL_CLOTHES.test(prompt) ? null : setsInShoes(worn, prompt)
  if (sets) return requestFor(stylist, plan, inShoes(worn, prompt, sets, looks.shown.get(avatar)))
  return {
    prompt,
    meant: lookPrompt(plan),
    extra: stylist.extra(),
    ...changeDetail(wardrobe, current, prompt),
  }
}

const requestFor = (stylist: Stylist, { prompt }: BodyPlan, { looks, notes, base }: RelativeBatch) => ({
  prompt,
  looks,
  notes,
  extra: { ...stylist.extra(), current: base },
})

/** Null before she is here. */
function changedLooks(stylist: Stylist, plan: BodyPlan): RelativeBatch | null {
  const { host, deeds } = stylist
  const { direction = '', from, prompt = '', slots } = plan
  const { looks } = host
  const avatar = host.getAvatar()
  const catalogue = host.catalogue()
  if (!avatar?.options || !catalogue) return null
  const base = (from === 'before' && deeds.latest('look')?.before.selection) || avatar.options.selection
  const seed = Math.trunc(host.now()) | 0
  const recent = looks.shown.get(avatar)
  const worn = { catalogue, current: base, seed }
  const detail = changeDetail(catalogue, base, prompt)
  if (detail) return detail
  if (TAKE_OFF.test(prompt)) return withoutPiece(worn, prompt)
  if (OTHER_PIECE.test(prompt)) return otherPiece(worn, prompt, recent)
  const missing = direction === 'swap_piece' && stylist.rules ? missingPiece(stylist.rules, prompt) : ''
  if (missing) return { looks: [], notes: [missing] }
  const words = [withoutExchanged(prompt), slots?.colour, slots?.garment].filter(Boolean).join(' ')
  const sets = setsInShoes(worn, words)
  // For shoes that don't go with it, all that she wears would be changed.
  if (sets?.length === 0) return inShoes(worn, words, sets)
  return relativeLooks(catalogue, { base, direction, prompt: words, recent, seed })
}

/**
 * Has a look tried on by the job made ahead, or else by `make`, which gives the reason where there is none.
 * @param note what else there is to say of it
 */
async function tryOn(
  stylist: Stylist,
  { lang }: BodyPlan,
  job: AheadJob | null,
  make: () => Promise<string | null>,
  note = '',
): Promise<StyleResult> {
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
  const notes = spokenNotes([note, ...state.notes].filter(Boolean))
  // An earlier look that is still on is no success.
  if (!look || look === worn) {
    const cannot = worded(lang, 'I couldn’t make that look.', '这个造型我做不出来。')
    const message = lang === 'zh' ? '' : state.message
    return failed(reason || noteIn(lang, notes[0]) || message || cannot)
  }
  const title = look.title || 'a new look'
  const opinion = lineFor(catalogue(), look, lang)
  return done(lookLine({ title, notes, nearest: isNearest(look, notes), opinion }, lang), { look })
}
