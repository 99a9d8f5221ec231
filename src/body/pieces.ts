import { garmentKey, garmentSets } from '../looks/garment-sets'
import { FOOTWEAR, wishFor, withoutArticle } from '../looks/garment-wishes'
import { generateLooks } from '../looks/generate-looks'
import { weightOf } from '../looks/harmony'
import type { LookCatalogue } from '../looks/look-catalogue'
import { describeGarment, describeSelection } from '../looks/look-measure'
import type { LookRecord } from '../looks/look-record'
import { readRequest } from '../looks/look-request'
import { type Garment, type LookRules, type Part, rulesFor } from '../looks/look-rules'
import { coloursIn } from '../looks/prompt-tags'
import type { RelativeBatch } from '../looks/relative-looks'
import { comesIn, garmentsOf } from '../looks/worn-garments'
import type { LookSelection } from '../options/look-selection'
import { EXCHANGED } from './plan-phrases'

/** The words of a change without the piece that goes: named there, it would be looked for. */
export const withoutExchanged = (text: string): string => text.replace(EXCHANGED, ' ')

/** Why a piece that a text asks for can't come on; empty when it can, or when none is named. */
export function missingPiece(rules: LookRules, text: string): string {
  const { wanted, missing } = wishFor(rules, withoutExchanged(text))
  if (wanted.length > 0 || missing.length === 0) return ''
  const pieces = missing.map(({ say }) => withoutArticle(say)).join(' or ')
  return hasNone(rules, pieces)
}

/** Named after a garment that she may have, and nothing like it. */
const OTHER_KIND = /\b(?:wedding|bridal|dressing|night) (?:dress|gown)\b/i
const PUT_ON = new RegExp(
  [
    '\\b(?:wear|put on|try on|change into|dress(?: up)? (?<role>as))(?: (?:an?|the|your|some))?',
    " (?<thing>[\\w'-]+(?: [\\w'-]+){0,2}?)(?:,? (?:please|now|then|for me))*[ .!?]*$",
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

const hasNone = ({ name, pronouns }: LookRules, thing: string) =>
  `${name} has no ${thing} in ${pronouns === 'he' ? 'his' : 'her'} wardrobe.`

/** What a piece is to come off or be changed on. */
export interface Worn {
  readonly catalogue: LookCatalogue
  readonly current: LookSelection
  readonly seed: number
}

const NOT_ON_HER = 'There’s nothing like that on me.'

/** What she wears, less the piece that a text has her take off. */
export function withoutPiece({ catalogue, current, seed }: Worn, text: string): RelativeBatch {
  const worn = garmentsOf(catalogue, current) ?? []
  const off = namedIn(rulesFor(catalogue.characterId), worn, text)
  if (off.length === 0) return { looks: [], notes: [NOT_ON_HER] }
  const only = [garmentKey(worn.filter((garment) => !off.includes(garment)))]
  const { looks } = generateLooks(catalogue, { current, only, keep: true, count: 1, seed })
  return { looks, notes: looks.length > 0 ? [] : ['I’d better keep that on.'] }
}

/**
 * The garment keys of what she wears with the shoes that a text names; none where such shoes don't go with it. Null for
 * a text that names more than shoes.
 */
export function setsInShoes({ catalogue, current }: Worn, text: string): readonly string[] | null {
  const rules = rulesFor(catalogue.characterId)
  const worn = garmentsOf(catalogue, current)
  if (!rules || !worn) return null
  const { wish, tags, hair } = readRequest(rules, text)
  const kinds = [...wish.wanted, ...wish.missing]
  if (kinds.length === 0 || !kinds.every(({ kind }) => FOOTWEAR.has(kind)) || tags.size > 0 || hair)
    return null
  const ids = kinds.flatMap((kind) => kind.ids)
  const rest = (set: readonly Garment[]) => garmentKey(set.filter(({ part }) => part !== 'feet'))
  return garmentSets(rules)
    .filter((set) => rest(set) === rest(worn))
    .filter((set) => set.some(({ id, part }) => part === 'feet' && (ids.length === 0 || ids.includes(id))))
    .map(garmentKey)
}

/** What she wears with the shoes that a text names, out of those sets; where nothing goes together, the reason. */
export function inShoes(
  { catalogue, current, seed }: Worn,
  text: string,
  only: readonly string[],
  recent: readonly string[] = [],
): RelativeBatch {
  const rules = rulesFor(catalogue.characterId)
  const missing = rules ? missingPiece(rules, text) : ''
  // She has no boots, but maybe something black.
  const prompt = missing ? `${coloursIn(text).join(' ')} shoes` : text
  const { looks, notes } = generateLooks(catalogue, { current, prompt, only, keep: true, recent, seed })
  if (looks.length === 0) return { looks, notes: [missing || 'I have no shoes like that to go with this.'] }
  return {
    looks: namedAfter(catalogue, looks, ['feet']),
    notes: [missing, ...notes].filter(Boolean),
    base: describeSelection(catalogue, current),
  }
}

/** What she wears with another piece for the one that a text names; where she has only that one, in another colour. */
export function otherPiece(
  { catalogue, current, seed }: Worn,
  text: string,
  recent: readonly string[] = [],
): RelativeBatch {
  const rules = rulesFor(catalogue.characterId)
  const worn = garmentsOf(catalogue, current) ?? []
  const named = namedIn(rules, worn, text)
  if (named.length === 0) return { looks: [], notes: [NOT_ON_HER] }
  const rest = (set: readonly Garment[]) =>
    garmentKey(set.filter(({ part }) => !named.some((garment) => garment.part === part)))
  const key = garmentKey(worn)
  const others = garmentSets(rules)
    .filter((set) => rest(set) === rest(worn))
    .map(garmentKey)
    .filter((other) => other !== key)
  const only = others.length > 0 ? others : [key]
  // What is named may change its colour.
  const prompt = others.length > 0 ? '' : named.map(({ label }) => label).join(' ')
  const { looks, notes } = generateLooks(catalogue, { current, prompt, only, keep: true, recent, seed })
  const parts = named.map(({ part }) => part)
  return { looks: namedAfter(catalogue, looks, parts), notes }
}

/** Looks by the names of what is new in them: the rest she had on before. */
const namedAfter = (catalogue: LookCatalogue, looks: readonly LookRecord[], parts: readonly Part[]) =>
  looks.map((look) => {
    const garments = (garmentsOf(catalogue, look.selection) ?? []).filter(({ part }) => parts.includes(part))
    // Another coat may be none.
    if (garments.length === 0) return look
    const title = garments.map((garment) => describeGarment(catalogue, look.selection, garment)).join(' & ')
    return { ...look, title: title.charAt(0).toUpperCase() + title.slice(1) }
  })

/** The pieces on her that a text names. */
function namedIn(rules: LookRules | null, worn: readonly Garment[], text: string): readonly Garment[] {
  const named = rules ? readRequest(rules, text).wish.wanted.flatMap(({ ids }) => ids) : []
  return worn.filter(({ id }) => named.includes(id))
}
