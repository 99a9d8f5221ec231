import { hasColour } from './colour-names'
import { GARMENT_KINDS, type NamedKind, SHOES } from './garment-wishes'
import type { ColourPiece } from './harmony'
import { coloursIn, familiesOf } from './prompt-tags'

/** The colour families said of single garments, by garment id. */
export type PairedColours = ReadonlyMap<string, readonly string[]>

const NEXT = /\b(?:and|with|but|over)\b|[,，、和配]/i

/**
 * "A white dress and black heels" is no black dress, and "the top white and the jeans black" no white jeans.
 * A garment that no colour is said of is left out.
 */
export function pairedColours(text: string, kinds: readonly NamedKind[]): PairedColours {
  const named = kinds
    .flatMap(({ kind, ids }) => {
      const words = GARMENT_KINDS.find((one) => one.kind === kind)?.words ?? SHOES
      const [said] = text.match(words) ?? []
      return said ? [{ ids, start: text.indexOf(said), end: text.indexOf(said) + said.length }] : []
    })
    .toSorted((a, b) => a.start - b.start)
  const paired = new Map<string, readonly string[]>()
  for (const [i, { ids, start, end }] of named.entries()) {
    const [last, next] = [named[i - 1], named[i + 1]]
    const before = text.slice(last?.end ?? 0, start)
    const after = text.slice(end, next?.start)
    const colours = familiesIn(last ? before.slice(beforeNext(before).length) : before)
    const said = colours.length > 0 ? colours : familiesIn(next ? beforeNext(after) : after)
    // "Jeans and a top in black" are both black.
    const both = next || colours.length > 0 ? ids : named.flatMap((one) => one.ids)
    if (said.length > 0) for (const id of both) if (!paired.has(id)) paired.set(id, said)
  }
  return paired
}

/** What still belongs to the garment before; nothing where the next one follows at once, as in 白上衣黑裤子. */
const beforeNext = (between: string): string => (NEXT.test(between) ? between.split(NEXT)[0]! : '')

const familiesIn = (text: string) => familiesOf(coloursIn(text))

/** Whether every colour asked for is on one of these pieces, and on each that it was said of. */
export const hasAll = (
  pieces: readonly ColourPiece[],
  { wished, paired }: { readonly wished: readonly string[]; readonly paired: PairedColours },
): boolean =>
  wished.every((family) => pieces.some((piece) => hasColour(piece, family))) &&
  pieces.every((piece) => paired.get(piece.garment)?.some((family) => hasColour(piece, family)) ?? true)
