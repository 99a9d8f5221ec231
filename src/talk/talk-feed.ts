/** Reads her voice and words for gestures. Does nothing while the talk layer is not active. */
export interface TalkFeed {
  /** A whole sentence's words. */
  text(sentence: string, text: string): void
  /** A slice of streamed speech; `heardAt` is when its first sample is heard, page clock in seconds. */
  piece(stream: string, samples: Float32Array, rate: number, heardAt: number, text: string): void
  tick(): void
}
