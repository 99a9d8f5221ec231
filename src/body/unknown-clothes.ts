import { phrases } from '../companion/phrases'
import { hasNone } from '../looks/change-clothes'
import { PIECE, withoutArticle } from '../looks/garment-wishes'
import { weightOf } from '../looks/harmony'
import type { LookCatalogue } from '../looks/look-catalogue'
import { readRequest } from '../looks/look-request'
import { type LookRules, rulesFor } from '../looks/look-rules'
import { comesIn } from '../looks/worn-garments'

/** Named after a garment or an occasion that she may have something for, and nothing like it. */
const OTHER_KIND = new RegExp(
  [
    "\\b(?:p[ya]jamas|pj'?s|nightie|(?:wedding|bridal|dressing|night|princess|ball) (?:dress|gown)",
    `|(?:leather|silk|satin|lace|velvet|fur|sequin\\w*|flor\\w+|flower\\w*|polka[- ]dot|strip(?:y|ed)|strapless) ${PIECE})\\b`,
    `|\\bdenim (?:jacket|skirt|shirt|dress)\\b`,
  ].join(''),
  'i',
)
const PUT_ON = new RegExp(
  [
    '\\b(?:wear|put on|try on|change into|dress(?: up)? (?<role>as|like(?= an? )))(?: (?:an?|the|your|some))?',
    // "Your pj's, its bedtime", with or without the comma.
    " (?<thing>[\\w'-]+(?: [\\w'-]+){0,2}?)(?:(?:,? (?:please|now|then|for me))*[ .!?]*$|,? (?:because|since|it'?s|i'?m)\\b)",
    '|穿(?:上|一?[身套件条双个])?(?:得像一?个?)?(?<chinese>.{1,3}[衣服袍纱袜]|(?<=像一?个?).{2,4}$)',
  ].join(''),
  'i',
)
/** Any clothes or jewellery of hers, by no name of their own. */
const CLOTHES = 'clothes|outfits?|looks?|styles?|same|shoes|jewel\\w*|accessor\\w*|layers|ones?|else|other'
const ANY = phrases(`\\w*thing|${CLOTHES}|it|th(?:at|is|ose|ese|em)|more|less|what\\w*|you`, '衣服|服装')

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
  const [other] = OTHER_KIND.exec(text) ?? []
  if (other) return hasNone(rules, other.toLowerCase())
  if (isKnown || hair || prints) return ''
  const { role, thing, chinese = thing } = PUT_ON.exec(text)?.groups ?? {}
  return chinese && !ANY.test(chinese) ? hasNone(rules, role ? `${thing} costume` : chinese) : ''
}

/** Whichever clothes are asked for. */
const WHICHEVER = phrases(
  `\\w*thing|${CLOTHES}|dress\\w*|wear\\w*|doll(?:ed)? up|glam\\w*|chang\\w+|surprise|nice|pretty|new|makeover`,
  '[衣装穿换]|打扮|造型',
)

/**
 * Why a wish changes none of her clothes: it is for a hat, and she has none, or for what only somebody else knows the
 * word for. Empty for any other.
 */
export function changesNothing(catalogue: LookCatalogue, text: string): string {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return ''
  const { wish, colors, tags, hair, prints, empty } = readRequest(rules, text)
  const { wanted, missing } = wish
  if (empty || hair || prints || tags.size > 0 || [...wanted, ...missing].some(({ ids }) => ids.length > 0))
    return ''
  if (missing.length > 0) return hasNone(rules, missing.map(({ say }) => withoutArticle(say)).join(' or '))
  const isClear = colors.length > 0 || WHICHEVER.test(text)
  return isClear || unknownClothes(catalogue, text) ? '' : 'I’m not sure what I should change for that.'
}

const hasLarge = (catalogue: LookCatalogue, { garments }: LookRules, family: string) =>
  garments.some((garment) => weightOf(garment.part) >= 2 && comesIn(catalogue, garment, [family]))
