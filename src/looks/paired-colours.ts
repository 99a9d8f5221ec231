import { GARMENT_KINDS, type NamedKind } from './garment-wishes'
import { familiesOf, promptTags } from './prompt-tags'

/**
 * Colour families by the id of the garment that they are said of: "a white dress and black heels" is no black dress.
 * A garment without a colour right before it is left out.
 */
export function pairedColours(
  text: string,
  wanted: readonly NamedKind[],
): ReadonlyMap<string, readonly string[]> {
  const named = wanted
    .flatMap(({ kind, ids }) => {
      const words = GARMENT_KINDS.find((one) => one.kind === kind)?.words
      const at = words ? text.search(words) : -1
      return at < 0 ? [] : [{ ids, at }]
    })
    .toSorted((a, b) => a.at - b.at)
  const paired = new Map<string, readonly string[]>()
  for (const [i, { ids, at }] of named.entries()) {
    const colours = familiesOf(promptTags(text.slice(named[i - 1]?.at ?? 0, at)).colors)
    if (colours.length > 0) for (const id of ids) paired.set(id, colours)
  }
  return paired
}
