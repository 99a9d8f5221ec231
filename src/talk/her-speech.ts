/** Groups her caption deltas into segments of speech and feeds them to the gestures. */
export interface HerSpeech {
  /** `startMs` and `endMs` lie on the call's audio clock. */
  heard(turn: string, delta: string, startMs: number, endMs: number): void
  tick(): void
  reset(): void
}
