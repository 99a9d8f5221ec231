/** Tells when a conversation rests, so that she only changes her stance between turns. */
export interface TurnBreaks {
  /** True while somebody is speaking or answering, and for a while afterwards. */
  readonly holding: boolean
  tick(
    now: number,
    states: {
      readonly call: boolean
      readonly her: boolean
      readonly user: boolean
      readonly reply: boolean
    },
  ): void
}
