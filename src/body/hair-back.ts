import { wantedHair } from '../looks/compose-looks'
import { variantIn } from '../looks/look-catalogue'
import { readRequest } from '../looks/look-request'
import type { LookSelection } from '../options/look-selection'
import type { BodyPlan } from './body-plan'
import { wornBy } from './named-change'
import type { StyleResult } from './style-result'
import type { Stylist } from './stylist'
import { hairSlots, putOn, texturesOf } from './worn-before'

const HAIR_BACK =
  /\bhair\b.*\b(?:back|again|as it was|(?:like|how) it was|before)\b|\b(?:back to|undo) (?:the|your) (?:\w+ )?hair\b|(?:头发|发色).*(?:[变换]回|之前|原来)/i

/**
 * The hair that a line wants back: the latest of another colour that she has worn, or of the one named. Null for any other
 * line, and where she has worn no other.
 */
export function hairBefore(stylist: Stylist, { prompt = '' }: BodyPlan): LookSelection | null {
  const worn = HAIR_BACK.test(prompt) ? wornBy(stylist) : null
  const { rules } = stylist
  const [slot] = rules?.hair ?? []
  if (!worn || !rules || !slot) return null
  const { catalogue, current } = worn
  const request = readRequest(rules, prompt)
  if (request.wish.wanted.length + request.wish.missing.length > 0) return null
  const isNamed = request.hairColor !== '' || request.colors.length > 0
  const ids = isNamed ? wantedHair({ catalogue, rules, request }).map(({ id }) => id) : []
  const earlier = stylist.worn
    .map(({ selection }) => selection)
    .filter((one) => variantIn(one, slot) !== variantIn(current, slot))
  const such = earlier.findLast((one) => ids.includes(variantIn(one, slot) ?? ''))
  // Nobody has a word for her own colour but the user.
  return such ?? earlier.findLast((one) => !isNamed || variantIn(one, slot) === undefined) ?? null
}

/** Her hair as it was then, over all that she wears now. */
export async function putHairBack(
  stylist: Stylist,
  before: LookSelection,
  lang: BodyPlan['lang'],
): Promise<StyleResult> {
  const place = stylist.host.looks.place()
  const slots = hairSlots(stylist.rules)
  const hers = Object.keys(texturesOf(slots, place.selection))
  const others = Object.entries(place.selection).filter(([key]) => !hers.includes(key))
  const selection = { ...Object.fromEntries(others), ...texturesOf(slots, before) }
  return putOn(stylist, { ...place, selection }, lang, ['There, my hair is as it was.', '头发变回来了。'])
}
