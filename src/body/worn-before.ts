import { phrases } from '../companion/phrases'
import type { Worn } from '../looks/change-clothes'
import { colorName, gapTo, hasColour } from '../looks/colour-names'
import { hasAsked, readChange } from '../looks/compare-looks'
import { wornName } from '../looks/describe-look'
import { describeGarment, type LookMeasure, measureLook } from '../looks/look-measure'
import { readRequest } from '../looks/look-request'
import { type LookRules, type Part, rulesFor } from '../looks/look-rules'
import { coloursIn } from '../looks/prompt-tags'
import type { LookPlace } from '../looks/put-back'
import { garmentsOf } from '../looks/worn-garments'
import type { LookSelection } from '../options/look-selection'
import type { BodyPlan } from './body-plan'
import { wornBy } from './named-change'
import { askedOfClothes } from './said-of-clothes'
import { isSameOccasion } from './same-occasion'
import { worded } from './sentence'
import { CANCELLED, done, failed, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/** Words that want something as it was: "the green dress again", "the coat as it was", "the blue one was nicer". */
const AS_IT_WAS = phrases(
  [
    '(?<!\\b(?:open|bare|the|your|a) )back|again|once more|before|earlier|you (?:had|wore|were wearing)|as (?:it|they) (?:was|were)|(?:liked|loved|preferr?(?:ed)?) (?:the|that|those|your)',
    '|suited you (?:more|better|best)|(?:was|were|is|are|looked|did look) (?:[\\w]+ )?(?:nicer|better|best|prettier|cuter)',
  ].join(''),
  '换回|刚才|之前|还是|再穿',
)
/** "The tan one", of what she has worn in another colour. */
const THAT_ONE = /\bthe (?:[\w-]+ ){1,2}one\b/i
/** "No, the one with the jeans." */
const THE_ONE_WITH = /\bthe (?:one|look|outfit) with (?:the|those)\b/i

/** These change by themselves; with any other all that she wore with it comes back. */
const APART: readonly Part[] = ['outer', 'feet', 'neck']

/** "The first coat", of several that she has had on. */
const EARLIEST = /\b(?:the|your|that) (?:very )?(?:first|original)\b|\bfrom the (?:start|beginning)\b/i
const NO = /^(?:no|nope|nah)\b,? */i
/** "Take the coat off again" wants nothing back. */
const OFF = /\boff\b|脱/i
const NEW = /\b(?:another|(?<!\bthe )others?|else|different|new)\b|别的|另外|新的/i

/** Something that she has had on, and that is meant again. */
export interface WornBefore {
  /** Null where she still wears it. */
  readonly place: LookPlace | null
  /** What of it comes back, in words; empty where all of it does. */
  readonly pieces: string
}

/**
 * What a line means of all that she has worn since she came: the latest with the pieces and colours that it names, or
 * that was asked for by such words. Null for a line that wants something new.
 * @param isAgain Something of before is meant, whatever the words.
 */
export function wornBefore(
  stylist: Stylist,
  { prompt: line = '' }: BodyPlan,
  isAgain = false,
): WornBefore | null {
  // "No I liked the green one better" turns down what she wears, and not the green.
  const prompt = AS_IT_WAS.test(line) ? line.replace(NO, '') : line
  const worn = wornBy(stylist)
  const { rules } = stylist
  const said = askedOfClothes(prompt)
  const isColour = said?.isColour === true && (THAT_ONE.test(prompt) || AS_IT_WAS.test(prompt))
  if (
    !worn ||
    !rules ||
    NEW.test(prompt) ||
    OFF.test(prompt) ||
    !(isAgain || isColour || AS_IT_WAS.test(prompt) || THE_ONE_WITH.test(prompt))
  )
    return null
  // "The other shoes were nicer."
  const other = /\bthe other\b/i.test(prompt) ? '' : said?.other
  if (said && (said.off || said.not || other || said.disliked || said.details.length > 0)) return null
  const words = said?.on || said?.other || prompt
  const { catalogue, current } = worn
  if (!isColour && !readChange(rules, measureLook(catalogue, current), 'swap_piece', words).named) {
    const isIt = ({ tryOn }: LookPlace) => tryOn !== null && isSameOccasion(prompt, tryOn.prompt)
    const { looks } = stylist.host
    const place = stylist.worn.findLast((one) => isIt(one) && !looks.isAt(one)) ?? null
    return place || isIt(looks.place()) ? { place, pieces: '' } : null
  }
  const shows = (selection: LookSelection) => {
    const measured = measureLook(catalogue, selection)
    if (said?.isColour && said.on) return heroIn(measured, said.on) !== null
    const change = readChange(rules, measured, 'swap_piece', words)
    return change.named && hasAsked(change, measured)
  }
  const nameOf = (selection: LookSelection) =>
    garmentsOf(catalogue, selection)
      ?.filter(({ id }) => idsIn(rules, words).includes(id))
      .map((garment) => describeGarment(catalogue, selection, garment))
      .join(' and ') ?? ''
  // "I liked the navy more, go back to that", after a wish for burgundy that came to nothing.
  if (isColour && shows(current)) return stylist.missed ? { place: null, pieces: '' } : null
  const find = (isIt: (place: LookPlace) => boolean) =>
    EARLIEST.test(prompt) ? stylist.worn.find(isIt) : stylist.worn.findLast(isIt)
  // "The coat as it was", "the shoes you had", to who wears others now, or the same in another colour.
  if (shows(current)) {
    const isOther = ({ selection }: LookPlace) => shows(selection) && nameOf(selection) !== nameOf(current)
    const place = find(isOther)
    return place ? { place, pieces: nameOf(place.selection) } : null
  }
  const isMeant = ({ tryOn }: LookPlace) => tryOn !== null || !isColour
  const isNear = ({ selection }: LookPlace) =>
    AS_IT_WAS.test(prompt) && nearIn(worn, selection, words, isColour) !== null
  const place =
    find((one) => isMeant(one) && shows(one.selection)) ?? find((one) => isMeant(one) && isNear(one))
  if (!place) return null
  const { selection } = place
  const hero = isColour
    ? (heroIn(measureLook(catalogue, selection), said.on) ?? nearIn(worn, selection, words, true))
    : null
  const ids = hero ? [hero] : idsIn(rules, words)
  const meant = garmentsOf(catalogue, selection)?.filter(({ id }) => ids.includes(id)) ?? []
  const isApart = meant.length > 0 && meant.every(({ part }) => APART.includes(part))
  // "The blue dress back on, but keep the coat."
  const kept =
    garmentsOf(catalogue, current)?.filter(({ id }) => idsIn(rules, said?.stays ?? '').includes(id)) ?? []
  const others = garmentsOf(catalogue, selection)?.filter(
    ({ part, base }) => !base && !kept.some((one) => one.part === part),
  )
  const back = isApart ? meant : kept.length > 0 ? (others ?? []) : []
  const pieces = back.map((garment) => describeGarment(catalogue, selection, garment))
  return { place, pieces: pieces.join(' and ') }
}

const idsIn = (rules: LookRules, words: string): readonly string[] =>
  readRequest(rules, words).wish.wanted.flatMap(({ ids }) => ids)

const heroesOf = ({ parts }: LookMeasure) => [parts.get('outer'), parts.get('onepiece') ?? parts.get('top')]

/** The coat, dress or top that has a colour by that very name: sky blue is blue, but teal is only near it. */
function heroIn(measured: LookMeasure, colour: string): string | null {
  const name = colour.replace(/ ones?$/, '')
  const heroes = heroesOf(measured)
  const isIt = ({ garment, hex }: LookMeasure['pieces'][number]) =>
    heroes.includes(garment) && ` ${colorName(hex)}`.endsWith(` ${name}`)
  return measured.pieces.find(isIt)?.garment ?? null
}

/** So far apart a colour and a word for it may be when somebody remembers it: her tan coat is "the yellow one". */
const NEAR = 55 // in Lab
const NEARER = 20

/** The piece of an earlier look that comes nearer to a colour than the same piece does now. */
function nearIn(
  { catalogue, current }: Worn,
  before: LookSelection,
  words: string,
  isHero: boolean,
): string | null {
  const [colour] = coloursIn(words)
  const rules = rulesFor(catalogue.characterId)
  if (!colour || !rules) return null
  const [then, now] = [measureLook(catalogue, before), measureLook(catalogue, current)]
  const ids = isHero ? heroesOf(then) : idsIn(rules, words)
  const of = ({ pieces }: LookMeasure, id: string) => pieces.filter(({ garment }) => garment === id)
  const gapOf = (look: LookMeasure, id: string) =>
    Math.min(...of(look, id).map(({ hex }) => gapTo(hex, colour)))
  const has = (look: LookMeasure, id: string) => of(look, id).some((piece) => hasColour(piece, colour))
  const isNear = (id: string) =>
    !has(now, id) && (has(then, id) || gapOf(then, id) < Math.min(NEAR, gapOf(now, id) - NEARER))
  return ids.find((id) => id !== undefined && isNear(id)) ?? null
}

/** Puts all of it on again. Her hair and her makeup stay as they are now. */
export async function wearAgain(
  stylist: Stylist,
  place: LookPlace,
  lang: BodyPlan['lang'],
): Promise<StyleResult> {
  const { host, rules } = stylist
  const now = host.getAvatar()?.options?.selection ?? {}
  const selection = { ...place.selection, ...texturesOf(['skin', ...hairSlots(rules)], now) }
  const catalogue = host.catalogue()
  const title = catalogue ? wornName(catalogue, selection) : ''
  return putOn(stylist, { ...place, selection }, lang, [
    `Here it is again: ${title}.`,
    `又换回来了：${title}。`,
  ])
}

/** Puts her in an earlier place of the try-on, and says so. */
export async function putOn(
  stylist: Stylist,
  place: LookPlace,
  lang: BodyPlan['lang'],
  [english, chinese]: readonly [english: string, chinese: string],
): Promise<StyleResult> {
  const isNewest = stylist.begin('clothes')
  stylist.dress()
  const isOn = await stylist.host.looks.back(place)
  if (!isNewest()) return CANCELLED
  return isOn
    ? done(worded(lang, english, chinese))
    : failed(worded(lang, 'I couldn’t go back.', '回不去了。'))
}

export const hairSlots = (rules: LookRules | null): readonly string[] => [
  ...(rules?.hair ?? []),
  ...Object.keys(rules?.hairLinks ?? {}),
]

/** What a selection says of the colours of some parts of her. */
export const texturesOf = (slots: readonly string[], selection: LookSelection): LookSelection => {
  const keys = slots.map((slot) => `texture:${slot}`)
  return Object.fromEntries(Object.entries(selection).filter(([key]) => keys.includes(key)))
}
