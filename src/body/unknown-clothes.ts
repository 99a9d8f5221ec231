import { hasNone } from '../looks/change-clothes'
import { weightOf } from '../looks/harmony'
import type { LookCatalogue } from '../looks/look-catalogue'
import { readRequest } from '../looks/look-request'
import { type LookRules, rulesFor } from '../looks/look-rules'
import { comesIn } from '../looks/worn-garments'

/** Named after a garment or an occasion that she may have something for, and nothing like it. */
const OTHER_KIND = /\b(?:(?:wedding|bridal|dressing|night) (?:dress|gown)|p[ya]jamas|pj'?s|nightie)\b/i
const PUT_ON = new RegExp(
  [
    '\\b(?:wear|put on|try on|change into|dress(?: up)? (?<role>as))(?: (?:an?|the|your|some))?',
    // "Your pj's, its bedtime", with or without the comma.
    " (?<thing>[\\w'-]+(?: [\\w'-]+){0,2}?)(?:(?:,? (?:please|now|then|for me))*[ .!?]*$|,? (?:because|since|it'?s|i'?m)\\b)",
    '|穿(?:上|一?[身套件条双个])?(?<chinese>.{1,3}[衣服袍纱袜])',
  ].join(''),
  'i',
)
/** Any clothes or jewellery of hers, by no name of their own. */
const ANY =
  /thing\b|\b(?:clothes|outfits?|looks?|styles?|shoes|jewel\w*|accessor\w*|layers|it|th(?:at|is|ose|ese|em)|ones?|more|less|else|other|what\w*|you)\b|衣服|服装/i

/**
 * What a text asks for and she has nothing of, where no rule of her wardrobe knows such a thing; empty when she has it,
 * or when the text names nothing in particular.
 */
export function unknownClothes(catalogue: LookCatalogue, text: string): string {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return ''
  const { wish, wished, tags, colors, hair, prints } = readRequest(rules, text)
  const isNamed = wish.wanted.length + wish.missing.length > 0
  if (!isNamed && wished.length > 0 && !wished.some((family) => hasLarge(catalogue, rules, family))) {
    return `${rules.name} has nothing ${wished.join(' or ')} to wear.`
  }
  const isKnown = isNamed || colors.length > 0 || tags.size > 0
  if ((isKnown || hair || prints) && !OTHER_KIND.test(text)) return ''
  const { role, thing, chinese = thing } = PUT_ON.exec(text)?.groups ?? {}
  return chinese && !ANY.test(chinese) ? hasNone(rules, role ? `${thing} costume` : chinese) : ''
}

const hasLarge = (catalogue: LookCatalogue, { garments }: LookRules, family: string) =>
  garments.some((garment) => weightOf(garment.part) >= 2 && comesIn(catalogue, garment, [family]))
