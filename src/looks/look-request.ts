import { besideClothes, type GarmentWish, type NamedKind, SHOES, wishFor } from './garment-wishes'
import type { LookRules } from './look-rules'
import { coloursFor, isFor } from './occasion-colours'
import { type PairedColours, pairedColours } from './paired-colours'
import { besideHair, coloursIn, familiesOf, type PromptReading, promptTags } from './prompt-tags'

/** A look request read against one character's wardrobe. */
export interface LookRequest extends PromptReading {
  readonly words: string
  readonly wish: GarmentWish
  /** Colour families named for her clothes. Colours named with her hair are the hair's. */
  readonly wished: readonly string[]
  /** All colour words for her clothes. */
  readonly wanted: readonly string[]
  /** Colour families that the more of her has, the better: those named for no one piece, or else what suits the occasion. */
  readonly fitting: readonly string[]
  /** The variants and the accessory that she has for the occasion, where no colour is named. */
  readonly made: readonly string[]
  /** Nearly all of her is to have the colour named. */
  readonly all: boolean
  /** The colour families said of single garments, by garment id. */
  readonly paired: PairedColours
}

const ALL_WORDS = /\b(?:totally|all|completely|entirely|fully|head to toe)\b|全身|全部|一身/i

export function readRequest(rules: LookRules, prompt: string): LookRequest {
  const reading = { ...promptTags(prompt), colors: coloursIn(prompt) }
  const { wanted: kinds, missing } = wishFor(rules, prompt)
  const wish = { wanted: [...kinds, ...shoesIn(rules, prompt)], missing }
  const isOfClothes = wish.wanted.length + wish.missing.length > 0
  // "Black hair and a purple dress".
  const ofClothes = isOfClothes && besideHair(prompt) !== prompt ? coloursIn(besideHair(prompt)) : []
  const wanted = reading.hair ? ofClothes : reading.colors
  const wished = familiesOf(wanted)
  const paired = pairedColours(wished.length > 0 ? besideHair(prompt) : '', [...wish.wanted, ...wish.missing])
  const ofAll = wish.wanted.length + wish.missing.length === 0
  const named = ofAll ? wished : []
  const fitting = reading.hair || wanted.length > 0 ? named : coloursFor(prompt, reading.tags)
  const isFree = !reading.hair && !reading.prints && wanted.length === 0
  const [, ...made] =
    (isFree && rules.dressed?.find(([occasion]) => isFor(occasion, prompt, reading.tags))) || []
  return {
    ...reading,
    made,
    words: prompt,
    wish,
    wished,
    wanted,
    fitting,
    paired,
    all: ALL_WORDS.test(prompt),
  }
}

/** Any shoes of hers, where a request calls them no more than that: flat ones are a kind of their own. */
function shoesIn({ garments }: LookRules, prompt: string): readonly NamedKind[] {
  const ids = garments.filter(({ part }) => part === 'feet').map(({ id }) => id)
  return ids.length > 0 && SHOES.test(besideClothes(prompt)) ? [{ kind: 'shoes', say: 'shoes', ids }] : []
}

/** Whether it names any of these occasions. */
export const names = ({ tags }: PromptReading, ...any: readonly string[]): boolean =>
  any.some((tag) => tags.has(tag))
