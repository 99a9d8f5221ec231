/*
 * Defines the ways a look can be changed and measures how far a candidate has moved in one of
 * them. The table supplies the generator's prompt and the wording, while gain compares two
 * measures and returns a signed score. Its keys are the source of the DirectionId type. The terms
 * are scaled differently in each direction, so scores compare candidates within one direction, not
 * across directions.
 */
import type { LookMeasure } from './look-measure'

/** A way to change a look by degrees. */
export interface Direction {
  /** What the look generator is asked for. */
  readonly prompt: string
  /** Inside a note: "nothing brighter than this". */
  readonly say: string
  readonly zh: string
}

const TABLE = {
  brighter: { prompt: 'bright colourful', say: 'brighter', zh: '更亮一点' },
  darker: { prompt: 'dark evening', say: 'darker', zh: '深一点' },
  more_formal: { prompt: 'elegant formal', say: 'dressier', zh: '更正式一点' },
  less_formal: { prompt: 'casual weekend', say: 'more casual', zh: '更休闲一点' },
  warmer: { prompt: 'cozy winter', say: 'warmer', zh: '更暖和一点' },
  lighter: { prompt: 'summer', say: 'more summery', zh: '更清凉一点' },
  cuter: { prompt: 'cute pastel', say: 'cuter', zh: '更可爱一点' },
  cooler: { prompt: 'edgy street dark', say: 'edgier', zh: '更酷一点' },
  bolder: { prompt: 'bold bright party', say: 'bolder', zh: '更大胆一点' },
  softer: { prompt: 'pastel', say: 'softer', zh: '更柔和一点' },
  simpler: { prompt: '', say: 'simpler', zh: '更简单一点' },
  another_colour: { prompt: '', say: 'in another colour', zh: '换个颜色' },
  swap_piece: { prompt: '', say: 'with that piece changed', zh: '换了一件' },
} as const satisfies Record<string, Direction>

export type DirectionId = keyof typeof TABLE

export const DIRECTIONS: Readonly<Record<DirectionId, Direction>> = Object.freeze(TABLE)

/** Any word that is no direction asks for a piece to be changed. */
export const directionNamed = (word: string): DirectionId =>
  Object.hasOwn(DIRECTIONS, word) ? (word as DirectionId) : 'swap_piece'

/** Whether a change is one of colours alone. */
export const isOfColour = (direction: string): boolean =>
  ['brighter', 'darker', 'softer', 'bolder'].includes(direction)

/** How far one look lies from another in a direction: above zero is the way that was asked for. */
export function gain(direction: string, base: LookMeasure, next: LookMeasure): number {
  // Gives 1 when the next look gains the tag, -1 when it loses it and 0 when nothing changes.
  const more = (tag: string) => Number(next.tags.has(tag)) - Number(base.tags.has(tag))
  switch (direction) {
    case 'brighter':
      // The last term looks at the next look alone and punishes lightness below 55. From C 40 to C
      // 65 at a steady L of 45 the gain is 1 - 0.25 = 0.75, and an unchanged look at that L scores
      // -0.25.
      return (next.C - base.C) / 25 + (next.L - base.L) / 90 - Math.max(0, 55 - next.L) / 40
    case 'darker':
      return (base.L - next.L) / 30 + next.dark - base.dark
    case 'more_formal':
      return next.formality - base.formality + 0.3 * more('elegant')
    case 'less_formal':
      return base.formality - next.formality + 0.3 * more('casual')
    case 'warmer':
      return (next.warmth - base.warmth) / 3
    case 'lighter': {
      // Divided by 120, colour stays a minor term: 12 points of lightness add 0.1, as much as 0.3
      // less warmth.
      const colour = (next.L - base.L) / 120 + (next.C - base.C) / 120
      return (base.warmth - next.warmth) / 3 + 0.3 * more('summer') + colour
    }
    case 'cuter': {
      const pink = Number(next.families.has('pink')) - Number(base.families.has('pink'))
      return next.pastel - base.pastel + 0.4 * more('cute') + 0.2 * pink
    }
    case 'cooler':
      return 0.5 * (edge(next) - edge(base)) + next.dark - base.dark + 0.5 * (base.pastel - next.pastel)
    case 'bolder':
      return (next.C - base.C) / 30 + 0.3 * more('party')
    case 'softer':
      return (base.C - next.C) / 30 + next.pastel - base.pastel
    case 'simpler': {
      // A flat bonus, however many colour families go. Dropping one piece and one family gives 1/3
      // + 0.3, less the next look's own C / 200.
      const fewer = next.families.size < base.families.size ? 0.3 : 0
      return (base.pieces.length - next.pieces.length) / 3 + fewer - next.C / 200
    }
    default:
      // Directions without a measure, such as another_colour and swap_piece, score 0, and so does
      // an unknown word.
      return 0
  }
}

/**
 * Having both tags counts no more than having one.
 */
const edge = ({ tags }: LookMeasure) => (tags.has('edgy') || tags.has('street') ? 1 : 0)
