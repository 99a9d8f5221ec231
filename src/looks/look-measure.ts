import type { LookSelection } from '../options/look-selection'
import { type ColourFamily, clothName, colorFamily } from './colour-names'
import { garmentKey } from './garment-sets'
import { type ColourPiece, isMain, weightOf } from './harmony'
import { type Lab, lab } from './lab'
import { type LookCatalogue, swatch, variantIn } from './look-catalogue'
import { readRequest } from './look-request'
import { type Garment, type Part, rulesFor } from './look-rules'
import { colourPieces, garmentsOf } from './worn-garments'

/** One visible colour of a look. */
export interface MeasuredPiece extends ColourPiece {
  readonly family: ColourFamily
  readonly weight: number
}

/** A look in figures, base layers left out of all but the key. */
export interface LookMeasure {
  /** Garment ids. */
  readonly garments: ReadonlySet<string>
  /** Names all her garments; empty when they can't be told. */
  readonly key: string
  /** Garment id by the part it is worn as. */
  readonly parts: ReadonlyMap<Part, string>
  readonly warmth: number
  readonly formality: number
  readonly tags: ReadonlySet<string>
  readonly pieces: readonly MeasuredPiece[]
  /** Mean lightness, 0 to 100. */
  readonly L: number
  /** Mean chroma. */
  readonly C: number
  /** The share of pale colours that aren't grey. */
  readonly pastel: number
  /** The colour families of its large pieces. */
  readonly families: ReadonlySet<ColourFamily>
  /** The share of dark colours. */
  readonly dark: number
}

export function measureLook(catalogue: LookCatalogue, selection: LookSelection): LookMeasure {
  const rules = rulesFor(catalogue.characterId)
  const all = garmentsOf(catalogue, selection) ?? []
  const worn = all.filter(({ base }) => !base)
  const colours = rules ? colourPieces(catalogue, rules, worn, (slot) => variantIn(selection, slot)) : []
  const pieces = colours.map((piece) => ({
    ...piece,
    family: colorFamily(piece.hex),
    weight: weightOf(piece.part),
  }))
  /** The mean of a figure over the pieces, the larger counting more. */
  const mean = (figure: (colour: Lab) => number, none = 0) => {
    const total = pieces.reduce((sum, { weight }) => sum + weight, 0)
    return total ? pieces.reduce((sum, { hex, weight }) => sum + weight * figure(lab(hex)!), 0) / total : none
  }
  return {
    garments: new Set(worn.map(({ id }) => id)),
    key: garmentKey(all),
    parts: new Map(worn.map(({ part, id }) => [part, id])),
    warmth: worn.reduce((sum, { warmth }) => sum + warmth, 0),
    formality: worn.length > 0 ? worn.reduce((sum, { formality }) => sum + formality, 0) / worn.length : 1,
    tags: new Set(worn.flatMap(({ tags }) => tags)),
    pieces,
    L: mean(({ L }) => L, 50),
    C: mean(({ C }) => C),
    pastel: mean(({ L, C }) => (L > 70 && C > 8 && C < 45 ? 1 : 0)),
    families: new Set(pieces.filter(isMain).map(({ family }) => family)),
    dark: mean(({ L }) => (L < 30 ? 1 : 0)),
  }
}

/** How close a look stays to another, 0 to 1: the same garments, and the same colours where those have some. */
export function closeness(base: LookMeasure, next: LookMeasure): number {
  const both = [...base.garments].filter((id) => next.garments.has(id)).length
  const either = base.garments.size + next.garments.size - both
  const kept = base.pieces.filter(({ slot, family }) =>
    next.pieces.some((piece) => piece.slot === slot && piece.family === family),
  ).length
  return 0.6 * ratio(both, either) + 0.4 * ratio(kept, base.pieces.length)
}

const ratio = (part: number, whole: number) => (whole === 0 ? 1 : part / whole)

/**
 * What she wears, in English; empty when it can't be told.
 * @param asked a question that may name some of it, which is then all that is told
 */
export function describeSelection(catalogue: LookCatalogue, selection: LookSelection, asked = ''): string {
  const worn = (garmentsOf(catalogue, selection) ?? []).filter(({ base }) => !base)
  const rules = rulesFor(catalogue.characterId)
  const ids = rules && asked ? readRequest(rules, asked).wish.wanted.flatMap((kind) => kind.ids) : []
  const named = worn.filter(({ id }) => ids.includes(id))
  const said = (named.length > 0 ? named : worn).map((garment) =>
    describeGarment(catalogue, selection, garment),
  )
  return said.length > 0 ? `Wearing ${said.join(', ')}.` : ''
}

/** A garment in the colour that it has in a selection: "black sandals". */
export function describeGarment(
  catalogue: LookCatalogue,
  selection: LookSelection,
  { colors: [slot], original, label }: Garment,
): string {
  const cloth = (slot && swatch(catalogue, variantIn(selection, slot))) || (original && { hex: original })
  return `${cloth ? `${clothName(cloth)} ` : ''}${label.toLowerCase()}`
}
