import type { LookCatalogue } from '../looks/look-catalogue'
import { measureLook } from '../looks/look-measure'
import type { LookRecord } from '../looks/look-record'
import { type Persona, rulesFor } from '../looks/look-rules'
import type { Language } from './sentence'

type Seen = Pick<LookRecord, 'selection' | 'tags'>

const UNDECIDED = 0.5
const WEIGHTS = Object.freeze({ occasions: 0.55, colours: 0.45 })
const ENOUGH_TAGS = 3
/** Least fits. */
const SMART = 1.6 // formality
const BANDS = Object.freeze({ love: 0.6, fine: 0.35 })

const personaOf = (catalogue: LookCatalogue | null): Persona | undefined =>
  catalogue ? rulesFor(catalogue.characterId)?.persona : undefined

/** How well a look suits her own taste, 0 to 1. */
export function tasteFit(catalogue: LookCatalogue | null, { selection, tags }: Seen): number {
  const persona = personaOf(catalogue)
  if (!catalogue || !persona) return UNDECIDED
  const worn = measureLook(catalogue, selection)
  const occasions = tags.length > 0 ? tags : [...worn.tags]
  const liked = persona.tags.filter((tag) => occasions.includes(tag)).length
  const families = [...worn.families]
  const favourites = families.filter((family) => persona.colours.includes(family)).length
  return (
    WEIGHTS.occasions * Math.min(1, liked / Math.min(ENOUGH_TAGS, persona.tags.length)) +
    WEIGHTS.colours * (families.length > 0 ? favourites / families.length : UNDECIDED)
  )
}

/** What she says of a look; empty for a character without a taste. `place` varies the line within a show. */
export function lineFor(catalogue: LookCatalogue | null, look: Seen, lang?: Language, place = 0): string {
  const persona = personaOf(catalogue)
  if (!persona) return ''
  const fit = tasteFit(catalogue, look)
  // Jeans and sneakers may have her colours, but nobody calls them elegant.
  const isSmart = catalogue !== null && measureLook(catalogue, look.selection).formality >= SMART
  const loved = fit >= BANDS.love && isSmart
  const band = loved ? 'love' : fit >= BANDS.fine ? 'fine' : 'other'
  const lines = (lang === 'zh' ? persona.zh : persona.lines)[band]
  return lines[place % lines.length] ?? ''
}
