import type { CompanionController } from './avatar3d-companion'
import { isAskedFor, SPACING } from './reaction-slot'

/** Something that happened in the agent's work, to be shown when there is room for it. */
export interface EventReaction {
  readonly kind: string
  /** How many of them there were, or null. */
  readonly n: number | null
  /** Page time, ms. */
  readonly at: number
  readonly expires: number
  /** It has waited because another reaction was too recent. */
  readonly spaced: boolean
}

export interface DroppedReaction {
  readonly kind: string
  readonly n: number | null
  readonly source: 'event' | 'mood'
  readonly why: 'spacing' | 'expired'
}

export interface DueEvent {
  readonly play: EventReaction | null
  readonly dropped: readonly DroppedReaction[]
}

const LASTS = 12_000 // ms
const NOTHING: DueEvent = Object.freeze({ play: null, dropped: Object.freeze([]) })

/** Lets an event wait; gives the one it replaced. */
export function queueEvent(
  her: CompanionController,
  kind: string,
  now: number,
  count: number | null,
): EventReaction | null {
  const replaced = her.pendingEvent
  her.pendingEvent = { kind, n: count, at: now, expires: now + LASTS, spaced: false }
  return replaced
}

/** The event to show now. It goes after what she was asked for, and before a mood, which it takes the place of. */
export function takeEvent(her: CompanionController, now: number, blocked: boolean): DueEvent {
  const { pendingEvent: event, pendingReaction: reaction } = her
  if (!event) return NOTHING
  if (now > event.expires) {
    her.pendingEvent = null
    const { kind, n, spaced } = event
    return { play: null, dropped: [{ kind, n, source: 'event', why: spaced ? 'spacing' : 'expired' }] }
  }
  if (blocked || now < her.pauseUntil || isAskedFor(reaction)) return NOTHING
  if (now - her.reactionAt < SPACING) {
    her.pendingEvent = { ...event, spaced: true }
    return NOTHING
  }
  her.pendingEvent = null
  her.reactionAt = now
  her.pendingReaction = null
  const mood = reaction?.kind
  return { play: event, dropped: mood ? [{ kind: mood, n: null, source: 'mood', why: 'spacing' }] : [] }
}
