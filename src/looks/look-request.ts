import type { ColourTarget } from './colorings'
import { type GarmentWish, wishFor } from './garment-wishes'
import type { LookRules } from './look-rules'
import { pairedColours } from './paired-colours'
import { familiesOf, type PromptReading, promptTags } from './prompt-tags'

/** A look request read against one character's wardrobe. */
export interface LookRequest extends PromptReading {
  readonly wish: GarmentWish
  /** Colour families named for her clothes. Colours named with her hair are the hair's. */
  readonly wished: readonly string[]
  /** All colour words for her clothes. */
  readonly wanted: readonly string[]
  readonly target: ColourTarget | null
  /** Nearly all of her is to have the colour named. */
  readonly all: boolean
  /** The colour families said of single garments, by garment id. */
  readonly paired: ReadonlyMap<string, readonly string[]>
}

const ALL_WORDS = /\b(?:totally|all|completely|entirely|fully|head to toe)\b|全身|全部|一身/i

export function readRequest(rules: LookRules, prompt: string): LookRequest {
  const reading = promptTags(prompt)
  const wish = wishFor(rules, prompt)
  const wanted = reading.hair ? [] : reading.colors
  const wished = familiesOf(wanted)
  const kinds = [...wish.wanted, ...wish.missing]
  const target =
    wished.length > 0 && kinds.length > 0
      ? { garments: new Set(kinds.flatMap(({ ids }) => ids)), colours: wished }
      : null
  const paired = pairedColours(prompt, wish.wanted)
  return { ...reading, wish, wished, wanted, target, paired, all: ALL_WORDS.test(prompt) }
}

/** Whether it names any of these occasions. */
export const names = ({ tags }: PromptReading, ...any: readonly string[]): boolean =>
  any.some((tag) => tags.has(tag))
