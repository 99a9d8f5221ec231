import { Processor } from '@met4citizen/headaudio/modules/processor.mjs'
import { Downsampler, HEARD_RATE } from './downsampler'

/** How loud a stretch of speech is in each band, from low to high frequencies. */
export const BANDS = 40

/** 16 ms of speech. */
export interface VoiceFrame {
  /** Its middle, in seconds since the first sample. */
  readonly time: number
  /** Decades above this voice's own average. */
  readonly bands: Float32Array
  /** Loud enough to be speech. */
  readonly voiced: boolean
}

const HALF_WINDOW = 0.016 // seconds
const QUIETEST = -4 // decades below the voice's average; silence has no meaningful spectrum
const GATE = Object.freeze({ vadGateActiveDb: -45, vadGateInactiveDb: -52 })

/** Follows each other's slices of one stretch of speech and cuts them into frames. */
export class VoiceBands {
  private readonly downsampler = new Downsampler()
  private readonly detector: Processor
  private frames: { time: number; bands: Float32Array; voiced: boolean }[] = []

  constructor(private readonly voice: KnownVoice) {
    const port = {
      postMessage: ({ t, active }: { t: number; active: number }) => {
        this.frames.push({
          time: t - HALF_WINDOW,
          bands: this.detector.mfcc.melEnergies.slice(),
          voiced: active > 0,
        })
      },
    }
    const processorOptions = { vadEventsEnabled: true }
    this.detector = new Processor({ sampleRate: HEARD_RATE, processorOptions, parameterData: GATE }, { port })
  }

  /** The frames that end within these samples. */
  process(samples: Float32Array): readonly VoiceFrame[] {
    this.frames = []
    this.detector.process(this.downsampler.process(samples))
    this.voice.learn(this.frames)
    for (const { bands } of this.frames) this.voice.normalise(bands)
    return this.frames
  }
}

/** How loud people's bands usually are beside their own average, decades. */
const ANYBODY: readonly number[] = Object.freeze([
  -1.89, -1.24, -0.28, 0.09, -0.11, -0.04, 0.15, 0.12, 0.16, 0.09, -0.05, -0.03, -0.13, -0.2, -0.15, -0.09,
  -0.09, -0.1, -0.11, -0.05, -0.02, 0.02, 0.08, 0.22, 0.39, 0.44, 0.49, 0.61, 0.62, 0.59, 0.54, 0.44, 0.39,
  0.3, 0.2, 0.08, 0.03, -0.02, -0.3, -1.13,
])
/** Frames after which a voice's own bands count half. Sooner, a long vowel would pass for the voice itself. */
const ACQUAINTANCE = 100
const LONGEST_MEMORY = 1200 // frames
const RECALLED = 200 // frames that still count in the next reply: somebody else may speak it

/**
 * The average spectrum of the voice that speaks. Taken off, speech sounds much the same
 * whoever speaks it, through whatever microphone or synthesiser.
 */
export class KnownVoice {
  private readonly mean = new Float32Array(BANDS)
  private heard = 0

  startReply(): void {
    this.heard = Math.min(this.heard, RECALLED)
  }

  learn(frames: readonly VoiceFrame[]): void {
    for (const { bands, voiced } of frames) {
      if (!voiced) continue
      this.heard = Math.min(LONGEST_MEMORY, this.heard + 1)
      for (let i = 0; i < BANDS; i++) this.mean[i] += (bands[i] - this.mean[i]) / this.heard
    }
  }

  normalise(bands: Float32Array): void {
    const level = average(this.mean)
    const trust = this.heard / (this.heard + ACQUAINTANCE)
    for (let i = 0; i < BANDS; i++) {
      const usual = level + ANYBODY[i] + trust * (this.mean[i] - level - ANYBODY[i])
      bands[i] = Math.max(QUIETEST, bands[i] - usual)
    }
  }
}

const average = (values: Float32Array) => values.reduce((sum, value) => sum + value, 0) / values.length
