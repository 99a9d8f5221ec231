import type { Side } from '../../skeleton/sides'
import type { GestureId } from './meaning-gestures'

/**
 * A clause's meaning gesture, timed to her voice (seconds of the page's clock). Whoever queued it may
 * still change or withdraw it: her words go on arriving while she says them.
 */
export interface GestureEntry {
  gesture: GestureId
  /** Where the clause starts and ends. */
  t0: number
  t1: number
  /** When the gesture peaks. */
  apex: number
  text: string
  /** The number that a count shows, from 1. */
  count?: number
  side?: Side
  /** How long it stays up after its apex. */
  hold?: number
  /** How long a count has for its way up. */
  rise?: number
  /** A count that no second thought takes back. */
  strong?: boolean
}

/** One that the talk layer has taken: it has a hand. */
export interface QueuedGesture extends GestureEntry {
  side: Side
  /** It was seen at its apex. */
  fired?: boolean
}

const QUESTION = /\?\s*$/

export const isQuestion = ({ text }: Pick<GestureEntry, 'text'>): boolean => QUESTION.test(text)

/** The first queued gesture whose clause is said at `t`. */
export function clauseAt(queue: readonly QueuedGesture[], t: number): QueuedGesture | undefined {
  return queue.find(({ t0, t1 }) => t >= t0 && t <= t1)
}
