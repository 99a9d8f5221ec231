import { inFamily } from './colour-names'
import { type ColourPiece, isMain, weightOf } from './harmony'
import { HOME, MOURNING } from './prompt-tags'

/** Its tag, or words that no tag stands for. */
export type Occasion = string | RegExp

/**
 * The colours that people expect where none is named, by occasion. The first
 * that a request names counts. Where a garment has the first colour only as it was made, it is worn that way: jeans are
 * blue at the weekend.
 */
const COLOURS: readonly (readonly [Occasion, families: readonly string[]])[] = [
  [MOURNING, ['black']],
  // Nobody wears white but the bride, and nobody red.
  [/wedding|bridesmaid|getting married|婚礼/i, ['green', 'blue']],
  [/opera|theat(?:re|er)|gala|black[- ]tie(?!-)/i, ['blue', 'black']],
  ['disco', ['gold', 'black']],
  [/christmas|xmas|圣诞/i, ['red', 'green', 'white']],
  [HOME, ['pink', 'white']],
  // On black jeans a gold chain looks like a night out.
  ['sport', ['blue', 'white']],
  ['western', ['blue', 'brown', 'white']],
  ['edgy', ['black']],
  ['beach', ['pink', 'blue', 'white']],
  ['summer', ['white', 'green', 'pink', 'red']],
  ['work', ['black', 'white', 'brown', 'blue']],
  ['date', ['red', 'black']],
  ['cute', ['pink', 'white']],
  ['party', ['green', 'gold', 'red']],
  ['evening', ['black', 'blue', 'red']],
  ['elegant', ['black', 'blue', 'red']],
  ['winter', ['black', 'brown', 'red']],
  ['rain', ['blue', 'black', 'brown']],
  ['autumn', ['brown', 'blue', 'black']],
  ['outdoors', ['blue', 'brown']],
  ['cozy', ['brown', 'white', 'pink']],
  ['casual', ['blue', 'white']],
]

/** The colour families that suit what a request names; none where any do. */
export const coloursFor = (text: string, tags: ReadonlySet<string>): readonly string[] =>
  COLOURS.find(([occasion]) => isFor(occasion, text, tags))?.[1] ?? []

/** Whether a request, read as these tags, names an occasion. */
export const isFor = (occasion: Occasion, text: string, tags: ReadonlySet<string>): boolean =>
  typeof occasion === 'string' ? tags.has(occasion) : occasion.test(text)

/** Beside the clothes: nobody goes to the beach in an ivory dress and black sneakers. */
const SHOES = 0.3

/** How much less each next family is wanted. */
const STEP = 0.3

/**
 * How much of a look has one of these colours, 0 to 1: the most where it has the first. What an open coat shows beneath it is of
 * another one than the coat: all in black she is a blot.
 */
export function shareIn(pieces: readonly ColourPiece[], families: readonly string[]): number {
  const weigh = (piece: ColourPiece) => (isMain(piece) ? weightOf(piece.part) : SHOES)
  const seen = pieces.filter((piece) => isMain(piece) || piece.part === 'feet')
  const placeOf = ({ hex }: ColourPiece) => families.findIndex((family) => inFamily(hex, family))
  const coat = families.length > 1 && pieces.find(({ part }) => part === 'outer')
  const isBeneath = ({ part }: ColourPiece) => part === 'top' || part === 'onepiece'
  const wanted = (piece: ColourPiece) => {
    const place = placeOf(piece)
    if (place < 0 || (coat && isBeneath(piece) && place === placeOf(coat))) return 0
    return Math.max(STEP, 1 - STEP * place)
  }
  const total = seen.reduce((sum, piece) => sum + weigh(piece), 0)
  return total > 0 ? seen.reduce((sum, piece) => sum + weigh(piece) * wanted(piece), 0) / total : 0
}
