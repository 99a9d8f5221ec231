import { inFamily } from './colour-names'
import { type ColourPiece, isMain, weightOf } from './harmony'
import { HOME } from './prompt-tags'

/**
 * The colours that people expect where none is named, by occasion: its tag, or words that no tag stands for. The first
 * that a request names counts. Where a garment has the first colour only as it was made, it is worn that way: jeans are
 * blue at the weekend.
 */
const COLOURS: readonly (readonly [occasion: string | RegExp, families: readonly string[]])[] = [
  [/funeral|mourning|葬礼/i, ['black']],
  [/christmas|圣诞/i, ['red', 'green', 'white']],
  [HOME, ['pink', 'white']],
  // On black jeans a gold chain looks like a night out.
  ['sport', ['blue', 'white']],
  ['western', ['blue', 'brown', 'white']],
  ['edgy', ['black']],
  ['beach', ['pink', 'blue', 'white']],
  ['summer', ['white', 'green', 'pink', 'red']],
  ['work', ['black', 'brown', 'white', 'blue']],
  ['date', ['red', 'black']],
  ['cute', ['pink', 'white']],
  ['party', ['red', 'green', 'black']],
  ['evening', ['black', 'red', 'blue']],
  ['elegant', ['blue', 'green', 'red', 'black']],
  ['winter', ['black', 'brown', 'red']],
  ['cozy', ['brown', 'white', 'pink']],
  ['casual', ['blue', 'white']],
]

/** The colour families that suit what a request names; none where any do. */
export const coloursFor = (text: string, tags: ReadonlySet<string>): readonly string[] =>
  COLOURS.find(([occasion]) =>
    typeof occasion === 'string' ? tags.has(occasion) : occasion.test(text),
  )?.[1] ?? []

/** Beside the clothes: nobody goes to the beach in an ivory dress and black sneakers. */
const SHOES = 0.3

/** How much of a look has one of these colours, 0 to 1. */
export function shareIn(pieces: readonly ColourPiece[], families: readonly string[]): number {
  const weigh = (some: readonly ColourPiece[]) =>
    some.reduce((sum, piece) => sum + (isMain(piece) ? weightOf(piece.part) : SHOES), 0)
  const seen = pieces.filter((piece) => isMain(piece) || piece.part === 'feet')
  const suited = seen.filter(({ hex }) => families.some((family) => inFamily(hex, family)))
  return seen.length > 0 ? weigh(suited) / weigh(seen) : 0
}
