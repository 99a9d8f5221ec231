/*
 * Answers a question about which colours a worn piece comes in, straight from the look catalogue.
 * The line must first match the question pattern; then one garment is picked, the swatches of its
 * first colour slot become names, and the names become a sentence. A miss at any step gives null.
 */
import { lastChanged } from '../looks/change-clothes'
import { colorName } from '../looks/colour-names'
import { swatch, textureOptions } from '../looks/look-catalogue'
import type { Part } from '../looks/look-rules'
import { garmentsOf } from '../looks/worn-garments'
import type { BodyPlan } from './body-plan'
import { wornBy } from './named-change'
import { sentenceOf, worded } from './sentence'
import { done, type StyleResult } from './style-result'
import type { Stylist } from './stylist'

/**
 * "What colours does that come in" matches; "what colour do you like" doesn't.
 */
const ASKS =
  /\b(?:what|which) (?:(?:other|else|more) )?colou?rs?\b.*\b(?:come|comes|available|(?:do|have|can) you (?:got |have |get )?(?:it|that|this|them|those|the|your))\b/i
const HERO: readonly Part[] = ['outer', 'onepiece', 'top', 'bottom', 'feet']
const MOST = 8 // colours

/** The colours that a piece on her comes in, for who only asks for them. Null for any other line. */
export function tellsColours(stylist: Stylist, { prompt = '', lang }: BodyPlan): StyleResult | null {
  const worn = ASKS.test(sentenceOf(prompt)) ? wornBy(stylist) : null
  if (!worn) return null
  const { catalogue, current } = worn
  const garments = garmentsOf(catalogue, current) ?? []
  const named = garments.find(({ label }) =>
    label.split(/[ -]/).some((word) => word.length > 2 && prompt.toLowerCase().includes(word.toLowerCase())),
  )
  const last = lastChanged(worn)
  // A piece named in the line wins over the one changed last, and that over the first worn in HERO
  // order.
  const piece =
    named ??
    garments.find(({ label }) => label === last) ??
    HERO.flatMap((part) => garments.filter((one) => one.part === part))[0]
  const [slot] = piece?.colors ?? []
  const hexes = slot
    ? textureOptions(catalogue, slot).flatMap(({ id }) => swatch(catalogue, id)?.hex ?? [])
    : []
  // Shades that share a name count once: red, red and navy give "red and navy". A single name is
  // no choice, so it gives null.
  const colours = [...new Set(hexes.map(colorName))].slice(0, MOST)
  if (!piece || colours.length < 2) return null
  const name = piece.label.toLowerCase()
  // "Jeans come", but "dress comes": a double s is no plural.
  const comes = /[^s]s$/.test(name) ? 'come' : 'comes'
  const listed = `${colours.slice(0, -1).join(', ')} and ${colours.at(-1)}`
  return done(worded(lang, `My ${name} ${comes} in ${listed}.`, `有这些颜色：${colours.join('、')}。`))
}
