import type { Viseme } from './face-channels'

/** One slice of reply audio. */
export interface SpeechPacket {
  /** Samples in -1..1, at most 5 s. */
  readonly pcm: Float32Array<ArrayBuffer>
  /** Samples per second; only 24000 is taken. */
  readonly rate: number
  /** When the first sample plays, seconds on the page clock. */
  readonly playAt: number
  /** Names the reply; every slice of one reply carries the same. */
  readonly epoch: string
}

/** What her mouth does at one moment of a reply. */
export interface LipSyncSample {
  /** Loudness now. */
  readonly rms: number
  /** Loudness over the recent peak, 0..1. */
  readonly relative: number
  readonly viseme: Viseme
  readonly visemeWeights: Readonly<Partial<Record<Viseme, number>>>
  readonly speaking: boolean
  /** 0..1 */
  readonly intensity: number
  readonly lipSyncSource: 'audio-model' | 'fallback'
}

interface PlaybackSettings {
  readonly createWorker: () => Worker
  readonly onStatus?: (status: string) => void
}

/** Follows reply audio that the app plays: slices in, the mouth of any moment out. Plays no sound itself. */
export class NativeSpeechPlayback {
  /** The reply being played. */
  epoch: string | null = null

  constructor(readonly settings: PlaybackSettings) {}

  /** Takes one slice. Its samples may move to the worker: don't read them afterwards. */
  accept(_packet: SpeechPacket): void {}

  /** The mouth at `now`, seconds on the page clock. */
  sample(_now: number): LipSyncSample {
    return {
      rms: 0,
      relative: 0,
      viseme: 'sil',
      visemeWeights: {},
      speaking: false,
      intensity: 0,
      lipSyncSource: 'fallback',
    }
  }

  /** Forgets the current reply. */
  reset(): void {}

  dispose(): void {}
}
