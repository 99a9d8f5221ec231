import type { SpeechTiming } from './talk-feed'

/** Groups her caption deltas into segments of speech and feeds them to the gestures. */
export interface HerSpeech {
  /** `startMs` and `endMs` lie on the call's audio clock; a missing one is not a number. */
  heard(turn: string, delta: string, startMs: number, endMs: number): void
  tick(): void
  reset(): void
}

export interface HerSpeechOptions {
  /** Takes the turn's whole text so far, as `text` of the talk feed does. */
  feed(turn: string, text: string, timing: SpeechTiming | null, segment: SpeechPlace): void
}

/** Where her newest segment of speech is in the turn's text. */
export interface SpeechPlace {
  readonly segment: string
  /** Characters before it. */
  readonly base: number
  /** Nothing more will come. */
  readonly final: boolean
}
