/** One caption event of a call. The same row arrives again each time it grows. */
export interface CaptionRow {
  readonly id: string
  /** Rows of other roles than "user" and "assistant" change nothing. */
  readonly role: string
  /** The whole row so far. */
  readonly text: string
  /** The row's start and end on the call's clock. */
  readonly start_ms: number
  readonly end_ms: number
  /** The words this event added, and where they lie on the call's audio clock. */
  readonly delta?: string
  readonly delta_start_ms?: number
  readonly delta_end_ms?: number
}
