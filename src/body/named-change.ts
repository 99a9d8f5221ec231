import {
  changeClothes,
  keepsOn,
  lastChanged,
  lastDetail,
  NO_CHANGE,
  type Worn,
} from '../looks/change-clothes'
import { NOTHING_TO_DO, WORN_ALREADY } from '../looks/change-detail'
import {
  besideClothes,
  FOOTWEAR,
  type GarmentKind,
  garmentWishes,
  SHOES,
  wishFor,
} from '../looks/garment-wishes'
import { hasNone } from '../looks/look-notes'
import { readRequest } from '../looks/look-request'
import { rulesFor } from '../looks/look-rules'
import { coloursIn, promptTags } from '../looks/prompt-tags'
import { type RelativeBatch, type RelativeOptions, relativeLooks } from '../looks/relative-looks'
import { garmentsOf } from '../looks/worn-garments'
import type { BodyPlan } from './body-plan'
import { HUE } from './clothes-words'
import { waysToMean } from './either'
import { ALL_OF_IT, askedOfClothes, IT, isWeather, type SaidOfClothes } from './said-of-clothes'
import type { Stylist } from './stylist'

/** With one of these, more is meant than the piece that she has changed last. */
const WHOLE = /\b(?:looks?|outfits?|clothes|styles?)\b|[造衣][型服]|套/i
/** "No, white", though she has sat down since. */
const CORRECTS = /^(?:no|nope|nah|actually)\b|^不/i
const CUT = 'My clothes only come as they are cut.'

/**
 * What she wears with the pieces, colours and details that a plan names, and all else as it is; the notes name what of
 * it she hasn't got. Of several named with "or" it is the first that she has. Null where all of her is to change.
 */
export function namedChange(stylist: Stylist, plan: BodyPlan): RelativeBatch | null {
  const ways = waysToMean(plan.prompt ?? '').map((prompt) => changeNamed(stylist, { ...plan, prompt }))
  const comes = ways.filter((batch) => batch?.looks.length)
  return comes.find((batch) => batch?.notes.length === 0) ?? comes[0] ?? ways[0] ?? null
}

function changeNamed(stylist: Stylist, { kind, prompt = '', another }: BodyPlan): RelativeBatch | null {
  const worn = wornBy(stylist)
  if (!worn) return null
  if (another) {
    if (WHOLE.test(prompt)) return null
    const other = lastChanged(worn)
    if (other) return changeClothes(worn, { ...NO_CHANGE, other })
    const detail = lastDetail(worn)
    return detail ? changeClothes(worn, { ...NO_CHANGE, details: [`another ${detail}`] }) : null
  }
  const said = askedOfClothes(prompt)
  if (said?.off === ALL_OF_IT) return { looks: [], notes: [keepsOn('that')] }
  if (!said || said.back || ((kind === 'look' || WHOLE.test(prompt)) && isOfAll(said, prompt))) return null
  if (said.off === IT && meansEarrings(worn, prompt))
    return changeClothes(worn, { ...NO_CHANGE, details: ['without earrings'] })
  const shaded = inShade(worn, said)
  if (shaded) return shaded
  const isCold = [...promptTags(prompt).tags].some((tag) => COLD.includes(tag))
  const coat = !isCold && isOutfit(worn, said) ? 'coat' : ''
  const {
    looks = [],
    notes = [],
    base,
  } = changed(worn, { ...said, off: [said.off, coat].filter(Boolean).join(' and ') }) ?? {}
  const rules = rulesFor(worn.catalogue.characterId)
  const reasons = [said.cut ? CUT : '', said.lacks && rules ? hasNone(rules, said.lacks) : ''].filter(Boolean)
  if (looks.length + notes.length + reasons.length === 0) return null
  const all = [...reasons, ...notes]
  const news = all.filter((note) => !NOTHING_TO_DO.includes(note))
  return { looks, notes: news.length > 0 ? news : all.slice(0, 1), base }
}

/** Clothes that the rest of her is chosen for. */
const DRESSES_HER: ReadonlySet<string> = new Set([
  'nightwear',
  'all-in-one',
  'leggings',
  'swimwear',
  'gown',
  'dress',
  'skirt-or-dress',
  'suit',
  'costume',
])

/**
 * "Wear red" is a new look, "in red" the one on her. For a party all of her is to fit a dress, but of "put your trainers
 * on, we're going for a run" the run is only the reason.
 */
function isOfAll({ isColour, on, not, recolour }: SaidOfClothes, prompt: string): boolean {
  if (isColour) return !/\bones?$/.test(on) && !not && !recolour && !CORRECTS.test(prompt)
  return (
    garmentWishes(on).some(({ kind }) => DRESSES_HER.has(kind)) &&
    !isWeather(promptTags(besideClothes(prompt)).tags)
  )
}

/** "Lighter jeans", of those that she wears. */
function inShade(worn: Worn, { on, isColour }: SaidOfClothes): RelativeBatch | null {
  const [, shade] = /\b(darker|lighter|brighter)\b/.exec(on) ?? []
  if (!shade || isColour || coloursIn(on).length > 0) return null
  const direction = shade === 'darker' ? 'darker' : 'brighter'
  return byDegrees(worn, { base: worn.current, direction, prompt: on })
}

const COLD = ['winter', 'rain', 'cozy']

/** "A red dress with heels" is all that she is to wear: the coat that she has on over something else goes. */
function isOutfit({ catalogue, current }: Worn, { on, off, stays }: SaidOfClothes): boolean {
  const rules = rulesFor(catalogue.characterId)
  const isCoated = garmentsOf(catalogue, current)?.some(({ part }) => part === 'outer')
  if (!rules || !isCoated || off || stays) return false
  const ids = readRequest(rules, on).wish.wanted.flatMap((kind) => kind.ids)
  const parts = new Set(rules.garments.filter(({ id }) => ids.includes(id)).map(({ part }) => part))
  const isDressed = parts.has('onepiece') || (parts.has('top') && parts.has('bottom'))
  return isDressed && parts.has('feet') && !parts.has('outer')
}

const COLOURED_WITH = new RegExp(`^(${HUE}) and (?=(?:skirt|dress|frock|gown)s?$)`)
const isIn =
  (kinds: readonly GarmentKind[]) =>
  ({ kind }: GarmentKind) =>
    kinds.some((one) => one.kind === kind)

function changed(worn: Worn, said: SaidOfClothes): RelativeBatch | null {
  // "Heels! Off with the shoes."
  const on = SHOES.test(said.off) && isOn(worn, said.on) ? '' : said.on
  // "It's a coat, not a blazer."
  const isCalledSo =
    on !== '' && isOn(worn, on) && garmentWishes(said.disliked).every(isIn(garmentWishes(on)))
  const turnedDown = !isCalledSo && isOn(worn, said.disliked) ? said.disliked : ''
  // "Not those trainers": any other shoes, and no trainers in another colour.
  const isPair = garmentWishes(turnedDown).some(({ kind }) => FOOTWEAR.has(kind))
  const disliked = isPair && coloursIn(turnedDown).length === 0 && !said.recolour ? 'shoes' : turnedDown
  const change = {
    ...said,
    // "In ivory, with a long skirt to it."
    on: on.replace(COLOURED_WITH, '$1 '),
    off: said.off === IT ? lastChanged(worn) : said.off,
    // Silver would pass for white.
    not: coloursIn(on).length > 0 ? '' : said.not,
    other: [said.other, disliked].filter(Boolean).join(' and '),
  }
  const exact = changeClothes(worn, change)
  // Red comes near to burgundy, and she says that it isn't.
  const near = change.on.replace(/\b(?:burgundy|maroon|wine[- ]red|oxblood)\b/, 'red')
  const isNear = near !== change.on && exact?.looks.length === 0
  const closest = isNear ? changeClothes(worn, { ...change, on: near }) : null
  const batch = closest?.looks.length ? { ...closest, notes: exact?.notes ?? [] } : exact
  // "A fancy top", to who wears a top, is another one.
  const isWorn = said.isAny && coloursIn(on).length === 0 && batch?.notes[0] === WORN_ALREADY
  return isWorn ? changeClothes(worn, { ...change, on: '', other: said.on }) : batch
}

/** Looks that differ by degrees. What only comes near to "more casual", or to a colour, is no reason to change. */
export function byDegrees(
  { catalogue, earlier, seed }: Worn,
  wish: Pick<RelativeOptions, 'base' | 'direction' | 'prompt'>,
): RelativeBatch {
  const batch = relativeLooks(catalogue, { ...wish, earlier, seed })
  const [best] = batch.looks
  const isAnswer = best && !best.relative?.closest && (wish.direction !== 'another_colour' || best.tier === 0)
  return isAnswer ? batch : { ...batch, looks: [] }
}

const OTHER_ONE = /\bthe other one(?: please)?[ .!?]*$|^另一[件条双个][。！]?$/i

/** "The other one", of a dress that she wears instead of jeans: there is none to go back to. */
export function meansAnother(stylist: Stylist, { prompt = '' }: BodyPlan): boolean {
  const worn = OTHER_ONE.test(prompt) ? wornBy(stylist) : null
  const [before] = worn?.earlier ?? []
  if (!worn || !before) return false
  const piece = lastChanged(worn)
  return piece !== '' && !isOn({ ...worn, current: before }, piece)
}

/** The same, of the first look that she has shown: what she wore before it was none of those asked for. */
export function meansNextLook(stylist: Stylist, { prompt = '' }: BodyPlan): boolean {
  const worn = OTHER_ONE.test(prompt) ? wornBy(stylist) : null
  return worn?.earlier.length === 1 && lastChanged(worn) === '' && lastDetail(worn) === ''
}

/** "Take them off": a look or a dress is only one, and she would keep her shoes on. */
export const meansEarrings = (worn: Worn, prompt: string): boolean =>
  /\b(?:them|those|these)\b|它们/i.test(prompt) &&
  lastChanged(worn) === '' &&
  (worn.current.accessory || worn.catalogue.defaultAccessory) === 'earrings'

/** Whether she wears any of the pieces that a text names, or has none like it. */
function isOn({ catalogue, current }: Worn, text: string): boolean {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return false
  const { wanted, missing } = readRequest(rules, text).wish
  const ids = wanted.flatMap((kind) => kind.ids)
  return missing.length > 0 || (garmentsOf(catalogue, current)?.some(({ id }) => ids.includes(id)) ?? false)
}

/** Whether she wears a piece by that name. */
export function wears(stylist: Stylist, piece: string): boolean {
  const worn = wornBy(stylist)
  const ids = wishFor(stylist.rules, piece).wanted.flatMap((kind) => kind.ids)
  return (
    worn !== null && (garmentsOf(worn.catalogue, worn.current)?.some(({ id }) => ids.includes(id)) ?? false)
  )
}

/** What she wears, and wore before. Null before she is here. */
export function wornBy({ host, deeds }: Stylist): Worn | null {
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
