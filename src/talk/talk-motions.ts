export interface TalkingMotion {
  readonly label: string
  readonly about: string
}

/** Holds the one preview that waits until she stops talking. Times are page milliseconds. */
export interface PreviewQueue {
  ask(id: string, now: number, waits: boolean): 'play' | 'queued'
  /** The motion to play now, or the empty text. */
  take(now: number, waits: boolean): string
}

/** The talking motions she may use, and how one of them is previewed. */
export interface TalkingMotions {
  readonly TALK_MOTIONS: Readonly<Record<string, TalkingMotion>>
  readonly DEFAULT_MOTIONS: readonly string[]
  /** The known ids of a list, once each, in catalogue order. */
  cleanMotions(list: unknown): readonly string[]
  previewWaits(state: {
    readonly call: boolean
    readonly speaking: boolean
    /** Milliseconds since she was last heard. */
    readonly quietFor: number
  }): boolean
  readonly PreviewQueue: new () => PreviewQueue
}
