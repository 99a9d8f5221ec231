import type { AvatarTalk } from '../avatar-talk'
import type { GestureEntry, QueuedGesture } from './gesture-entry'
import { gesturePlace } from './gesture-places'

/** Counting on her fingers, seconds. */
export const COUNT = Object.freeze({
  /** From the start of the way up to the apex, which falls on the number word: as a rule, and at the least. */
  rise: 0.3,
  quick: 0.15,
  fall: 0.5,
  /** The number can be read for at least this long. */
  hold: 0.9,
  /** How quickly the counting hand follows, a second. */
  omega: 40,
})

/** How often a gesture that names no hand is her right one's. */
const RIGHT = 0.7

/** Queues gestures by the start of their clause. Gives the queued copy of each, null for one that she doesn't make. */
export function queueGestures(talk: AvatarTalk, entries: readonly GestureEntry[]): (QueuedGesture | null)[] {
  const queued = entries.map((entry) => {
    if (Number.isFinite(entry.t0)) talk.says(entry)
    if (!gesturePlace(entry.gesture) || (talk.cat && entry.gesture !== 'open')) return null
    return { ...entry, side: entry.side ?? (talk.random() < RIGHT ? 'r' : 'l') }
  })
  for (const entry of queued) if (entry) insert(talk.meaning, entry)
  return queued
}

/** Most come last: sorting anew for each clause held the page up for seconds in a long reply. */
function insert(meaning: QueuedGesture[], entry: QueuedGesture): void {
  let at = meaning.length
  while (at > 0 && meaning[at - 1].t0 > entry.t0) at--
  meaning.splice(at, 0, entry)
}

/** When a gesture begins to fall. */
export function endOf({ gesture, t1, apex, hold }: GestureEntry): number {
  const end = Math.min(t1, apex + (hold ?? gesturePlace(gesture)?.hold ?? 1.5))
  return gesture === 'count' ? Math.max(end, apex + COUNT.hold) : end
}

/** Whether a hand shows a number at `t`, or is on its way to or from one. */
export function countUp({ meaning, hands }: AvatarTalk, t: number): boolean {
  for (const entry of meaning) {
    if (entry.gesture !== 'count') continue
    if (t >= entry.apex - COUNT.rise - 0.1 && t <= endOf(entry) + COUNT.fall) return true
  }
  return hands.l.stillCounts || hands.r.stillCounts
}
