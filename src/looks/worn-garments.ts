import type { LookSelection } from '../options/look-selection'
import { hasColour } from './colour-names'
import { parseGarments } from './garment-sets'
import type { ColourPiece } from './harmony'
import { type LookCatalogue, swatch, textureOptions, variantIn } from './look-catalogue'
import { type Garment, type LookRules, rulesFor } from './look-rules'

const CARD_COLOURS = 4

/** The garments that a selection shows, in canonical order; null when her rules can't tell. */
export function garmentsOf(catalogue: LookCatalogue, selection: LookSelection): readonly Garment[] | null {
  const rules = rulesFor(catalogue.characterId)
  if (!rules?.garments.length) return null
  if (selection.garments) return parseGarments(rules, selection.garments)
  const worn = selection.outfit || catalogue.defaultOutfit
  const outfit = catalogue.outfits.find(({ id }) => id === worn)
  return outfit ? splitOutfit(rules, outfit.nodes) : null
}

/** Up to four colours that sum a selection up on a card. */
export function lookSwatches(catalogue: LookCatalogue, selection: LookSelection): readonly string[] {
  const colours = (garmentsOf(catalogue, selection) ?? []).flatMap(({ colors, original }) =>
    colors.flatMap((slot) => swatch(catalogue, variantIn(selection, slot))?.hex ?? original ?? []),
  )
  return [...new Set(colours)].slice(0, CARD_COLOURS)
}

/** The texture slots whose colours show on a selection; null when her rules can't tell. */
export function wornSlots(catalogue: LookCatalogue, selection: LookSelection): readonly string[] | null {
  const rules = rulesFor(catalogue.characterId)
  const garments = garmentsOf(catalogue, selection)
  if (!rules || !garments) return null
  const accessory = selection.accessory ?? catalogue.defaultAccessory
  return [
    ...rules.identity,
    ...rules.hair,
    ...garments.flatMap(({ colors }) => colors),
    ...(rules.accessoryColors?.[accessory] ?? []),
    // What she can hold has a slot of the same name.
    ...(selection.prop ? [selection.prop] : []),
  ]
}

/**
 * The colours of garments in the variants that `variant` names, as harmony judges them: slot by slot, then the
 * garments of a fixed colour. A slot that only follows another's design is no colour of its own.
 */
export function colourPieces(
  catalogue: LookCatalogue,
  rules: LookRules,
  garments: readonly Garment[],
  variant: (slot: string) => string | undefined,
): readonly ColourPiece[] {
  const taken = new Set<string>()
  const pieces: ColourPiece[] = []
  for (const { id, part, colors, original } of garments) {
    for (const slot of colors) {
      const { hex = original, alt = '', cloth } = swatch(catalogue, variant(slot)) ?? {}
      if (hex && !taken.has(slot) && !schemeFollower(rules, slot)) {
        pieces.push({ slot, part, hex, alt, ...(cloth && { cloth }), garment: id })
      }
      taken.add(slot)
    }
  }
  return [...pieces, ...fixedPieces(garments)]
}

/** Whether a garment comes in each of these colour families, in a variant or as it was made. */
export function comesIn(
  catalogue: LookCatalogue,
  { colors: [slot], original }: Garment,
  families: readonly string[],
): boolean {
  if (slot === undefined) return false
  const cloths = [
    ...textureOptions(catalogue, slot).flatMap(({ id }) => swatch(catalogue, id) ?? []),
    ...(original ? [{ hex: original }] : []),
  ]
  return families.every((family) => cloths.some((cloth) => hasColour(cloth, family)))
}

/** Whether a slot is painted after another one of its scheme. */
export const schemeFollower = ({ schemes = [] }: LookRules, slot: string): boolean =>
  schemes.some((scheme) => scheme.indexOf(slot) > 0)

const fixedPieces = (garments: readonly Garment[]): ColourPiece[] =>
  garments.flatMap(({ id, part, colors, original }) =>
    colors.length === 0 && original ? [{ slot: id, part, hex: original, alt: '', garment: id }] : [],
  )

/** Larger garments first: one made of part of another's meshes is worn only where the larger one isn't. */
function splitOutfit(rules: LookRules, names: readonly string[]): readonly Garment[] | null {
  const left = new Set(names)
  const worn: string[] = []
  for (const { id, nodes } of rules.garments.toSorted((a, b) => b.nodes.length - a.nodes.length)) {
    if (nodes.length === 0 || !nodes.every((node) => left.has(node))) continue
    worn.push(id)
    for (const node of nodes) left.delete(node)
  }
  return left.size === 0 ? parseGarments(rules, worn.join('+')) : null
}
