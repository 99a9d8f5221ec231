import type { AskInstinct } from '../companion/decisions'
import type { AvatarTalk } from './avatar-talk'
import type { SpeechPlace } from './her-speech'

/** Where her words lie on the call's audio clock, ms. */
export interface SpeechTiming {
  readonly startMs: number
  readonly spans: readonly {
    /** Characters of the text. */
    readonly from: number
    readonly to: number
    readonly startMs: number
    readonly endMs: number
  }[]
}

/** Reads her voice and words for gestures. Does nothing while the talk layer is not active. */
export interface TalkFeed {
  /** A turn's whole text so far. A turn already known by its name goes on where it was. */
  text(turn: string, text: string, timing?: SpeechTiming | null, segment?: SpeechPlace): void
  /** A slice of streamed speech; `heardAt` is when its first sample is heard, page clock in seconds. */
  piece(stream: string, samples: Float32Array, rate: number, heardAt: number, text: string): void
  tick(): void
}

export interface TalkFeedOptions {
  /** Null before she is here. */
  talk(): AvatarTalk | null
  readonly decide: AskInstinct
  /** The decision service may be asked. */
  rulo(): boolean
}
