import { garmentKey } from '../looks/garment-sets'
import { garmentsOfKind, garmentWishes, wishFor, withoutArticle } from '../looks/garment-wishes'
import { generateLooks } from '../looks/generate-looks'
import type { LookCatalogue } from '../looks/look-catalogue'
import { type LookRules, rulesFor } from '../looks/look-rules'
import type { RelativeBatch } from '../looks/relative-looks'
import { garmentsOf } from '../looks/worn-garments'
import type { LookSelection } from '../options/look-selection'
import { EXCHANGED } from './plan-phrases'

/** Whatever she has on her feet. */
const SHOES = /\bshoes\b|(?<![跟动底凉])鞋/i

/** The words of a change without the piece that goes: named there, it would be looked for. */
export const withoutExchanged = (text: string): string => text.replace(EXCHANGED, ' ')

/** Why a piece that a text asks for can't come on; empty when it can, or when none is named. */
export function missingPiece(rules: LookRules, text: string): string {
  const { wanted, missing } = wishFor(rules, withoutExchanged(text))
  if (wanted.length > 0 || missing.length === 0) return ''
  const pieces = missing.map(({ say }) => withoutArticle(say)).join(' or ')
  return `${rules.name} has no ${pieces} in ${rules.pronouns === 'he' ? 'his' : 'her'} wardrobe.`
}

/** What she wears, less the piece that a text has her take off. */
export function withoutPiece(
  catalogue: LookCatalogue,
  current: LookSelection,
  text: string,
  seed: number,
): RelativeBatch {
  const rules = rulesFor(catalogue.characterId)
  const worn = garmentsOf(catalogue, current) ?? []
  const off = garmentWishes(text).flatMap(({ kind }) => garmentsOfKind(rules, kind))
  const shoes = SHOES.test(text)
  const rest = worn.filter(({ id, part }) => !off.includes(id) && !(shoes && part === 'feet'))
  if (!rules || rest.length === worn.length) return { looks: [], notes: ['There’s nothing like that on me.'] }
  const only = [garmentKey(rest)]
  const { looks } = generateLooks(catalogue, { current, only, keep: true, count: 1, seed })
  return { looks, notes: looks.length > 0 ? [] : ['I’d better keep that on.'] }
}
