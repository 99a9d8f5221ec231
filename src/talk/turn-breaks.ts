export const TURN_BREAKS = Object.freeze({
  /** Of quiet, before she may change her idle pose again. */
  QUIET_MS: 25_000,
  /** Her paused talking clip stays this long after her last word. */
  STANCE_MS: 3000,
})

/**
 * What makes a conversation go on: a call from its first ring, her voice or a reply of hers on its way to it,
 * the user's recording until it is written down, and a request that is still being answered.
 */
export const STATES = Object.freeze(['call', 'her', 'user', 'reply'] as const)

export type ConversationState = (typeof STATES)[number]
export type ConversationStates = Readonly<Partial<Record<ConversationState, boolean>>>

export interface TurnResult {
  /** A conversation is going on, or has only just come to rest. */
  readonly conversing: boolean
  /** The states on now, in the order of `STATES`. */
  readonly on: readonly ConversationState[]
  /** Milliseconds since the last activity; 0 while a state is on. */
  readonly quiet: number
  /** From when she may change her idle pose, ms: infinity while a state is on, minus infinity before any talk. */
  readonly idleFrom: number
}

/** Something that happened in a conversation, at `t` ms. */
export type ConversationEvent =
  | { readonly t: number; readonly state: string; readonly on: boolean }
  | { readonly t: number; readonly activity: true }

/** Tells when a conversation rests, so that she only changes her stance between turns. Times are ms of any clock. */
export class TurnBreaks {
  /** True while somebody is speaking or answering, and for a while afterwards. */
  holding = false
  private last = Number.NEGATIVE_INFINITY
  private on: readonly ConversationState[] = []

  constructor(private readonly quietMs: number = TURN_BREAKS.QUIET_MS) {}

  /** Something happened at `now`: the quiet time starts over. */
  activity(now: number): this {
    this.last = Math.max(this.last, now)
    this.holding = true
    return this
  }

  tick(now: number, states: ConversationStates = {}): TurnResult {
    const before = this.on.length
    this.on = STATES.filter((state) => states[state])
    if (before > 0 || this.on.length > 0) this.activity(now)
    return this.result(now)
  }

  result(now: number): TurnResult {
    const busy = this.on.length > 0
    const idleFrom = busy ? Number.POSITIVE_INFINITY : this.last + this.quietMs
    this.holding = now < idleFrom
    return {
      conversing: this.holding,
      on: [...this.on],
      quiet: busy ? 0 : Math.max(0, now - this.last),
      idleFrom,
    }
  }
}

/** From when she may change her idle pose after all these events, ms. */
export function idleFrom(
  timeline: readonly ConversationEvent[],
  quietMs: number = TURN_BREAKS.QUIET_MS,
): number {
  const breaks = new TurnBreaks(quietMs)
  const states: Partial<Record<ConversationState, boolean>> = {}
  let result = breaks.result(Number.NEGATIVE_INFINITY)
  for (const event of [...timeline].sort((a, b) => a.t - b.t)) {
    if ('state' in event) states[known(event.state)] = event.on
    else breaks.activity(event.t)
    result = breaks.tick(event.t, states)
  }
  return result.idleFrom
}

function known(name: string): ConversationState {
  const state = STATES.find((state) => state === name)
  if (!state) throw new Error(`Unknown conversation state: ${name}`)
  return state
}
