import type { AngleRange } from '../../skeleton/angles'
import type { GestureEntry } from '../gestures/gesture-entry'
import { isQuestion } from '../gestures/gesture-entry'

/** How she holds herself while she says a phrase. */
export interface Carriage {
  /** Degrees that her head turns aside, lifts (negative) or lowers her chin, and leans to a shoulder. */
  readonly turn: AngleRange
  readonly nod: AngleRange
  readonly tilt: AngleRange
  /** Degrees that her trunk leans towards whom she talks to. */
  readonly lean: AngleRange
  /** How high she raises her brows, -1 to 1. */
  readonly brow: number
  /** How often she looks away with it, 0 to 1. */
  readonly away: number
  /** How far her chin drops on the word that counts, degrees. */
  readonly stress: number
}

export type Manner = 'tells' | 'concludes' | 'asks' | 'counts' | 'doubts' | 'insists' | 'feels' | 'consoles'

/**
 * A sentence sets out to one side and comes back to its listener on its point. Whoever asks lifts her chin and waits;
 * whoever consoles hardly moves, with her head low and to one side.
 */
export const MANNERS: Readonly<Record<Manner, Carriage>> = Object.freeze({
  tells: { turn: [5, 11], nod: [-3, 1], tilt: [2, 6], lean: [-1.5, 0.5], brow: 0.1, away: 0.3, stress: 1 },
  concludes: { turn: [0, 3], nod: [1, 4], tilt: [2, 5], lean: [2, 4], brow: 0, away: 0, stress: 2.5 },
  asks: { turn: [0, 3], nod: [-7, -5], tilt: [5, 8], lean: [2, 4], brow: 0.7, away: 0, stress: 0 },
  counts: { turn: [4, 7], nod: [-2, 0], tilt: [2, 5], lean: [0, 2], brow: 0.3, away: 0.5, stress: 5 },
  doubts: { turn: [4, 8], nod: [-4, -1], tilt: [7, 10], lean: [-2, 0], brow: 0.5, away: 0.6, stress: 0 },
  insists: { turn: [0, 2], nod: [3, 6], tilt: [0, 3], lean: [3, 5], brow: -0.3, away: 0, stress: 3 },
  feels: { turn: [1, 5], nod: [2, 5], tilt: [5, 8], lean: [0, 2], brow: 0.2, away: 0.2, stress: 1 },
  consoles: { turn: [1, 4], nod: [3, 6], tilt: [6, 9], lean: [3, 5], brow: 0.2, away: 0.15, stress: 0 },
})

/** From here on (0 to 1) it is a sad thing that they talk about. */
export const SAD = 0.2

/** What is said of somebody's grief, where her own face doesn't tell it yet. */
const COMFORT =
  /\b(?:so sorry|sorry for your loss|(?:must|that) (?:hurts?|be (?:so |very )?hard)|passed away|condolences|here for you|take (?:all the|your) time)\b|节哀|难过|我会陪/iu
const ENDS = /[.!。！…]["”’)]*\s*$/u

/** The manner of a phrase. `sorrow` is how sad a thing they talk about, 0 to 1. */
export function mannerOf({ gesture, text }: Pick<GestureEntry, 'gesture' | 'text'>, sorrow: number): Manner {
  if (gesture === 'count') return 'counts'
  if (sorrow > SAD || COMFORT.test(text)) return 'consoles'
  if (isQuestion({ text })) return 'asks'
  if (gesture === 'shrug') return 'doubts'
  if (gesture === 'firm') return 'insists'
  if (gesture === 'chest') return 'feels'
  return ENDS.test(text) ? 'concludes' : 'tells'
}
