import { pitchOf } from './pitch'
import {
  analyzeFeatures,
  decibels,
  HOP,
  type HopFeature,
  median,
  noiseIn,
  PITCH_WINDOW,
  type SpeechPause,
  type SpeechStress,
  semitonesOf,
  spreadOf,
} from './talk-rhythm'

/** What is heard in a stream, in the caller's time, seconds. */
export type RhythmEvent =
  | {
      readonly type: 'onset'
      /** Where a syllable begins to rise. */
      readonly t: number
      /** Where its nucleus is expected. */
      readonly apex: number
      /** How likely it is stressed, 0 to 1. */
      readonly likely: number
    }
  | ({ readonly type: 'stress' } & SpeechStress)
  | ({ readonly type: 'pause' } & SpeechPause)

/** Hops heard before the noise behind her voice is known. */
const FLOOR_HOPS = 40
/** A quieter hop has no voice, dB. */
const VOICE = -70
const PEAKS_KEPT = 32

/** Loudness in dB. */
const RISE = Object.freeze({
  /** Above the noise, and above what was heard 4 to 5 hops before. */
  aboveFloor: 12,
  up: 6,
  /** Hops until it is reported, and until another one may follow. */
  wait: 2,
  apart: 12,
  /** From the rise to the nucleus, seconds. */
  nucleus: 0.055,
})

/** A syllable's beginning: the hop's middle, the hop, and how loud it was. */
interface Rise {
  readonly t: number
  readonly hop: number
  readonly db: number
}

/**
 * Follows the rhythm of a stream as it arrives, and reports what is heard as soon as it can be told. How the
 * stream is cut into pieces makes no difference. A gap in its times makes it start over.
 */
export class RhythmTracker {
  private readonly hop: number
  private readonly window: number
  private readonly hopsKept: number
  private readonly lag: number

  private frames: HopFeature[] = []
  /** The latest samples analysed, as far as a pitch reaches back, and those that don't fill a hop yet. */
  private held = new Float32Array(0)
  /** How many of the held samples are analysed. */
  private past = 0
  private hops = 0
  private pitch = 0 // Hz
  /** The caller's time of the first sample. All times in here count from it. */
  private origin: number | null = null
  private nextAt = 0
  private stressedAt = Number.NEGATIVE_INFINITY
  private pauseReported = Number.NEGATIVE_INFINITY
  private rise: Rise | null = null
  private pending: Rise | null = null
  /** How loud her latest voiced syllables were, dB. */
  private peaks: number[] = []
  private peakAt = Number.NEGATIVE_INFINITY
  private floor: number | null = null

  constructor(
    readonly rate: number,
    /** Seconds of sound held, and seconds of sound that must follow a stress before it is reported. */
    { keep = 2.4, lag = 0.16 }: { keep?: number; lag?: number } = {},
  ) {
    this.hop = Math.round(rate * HOP)
    this.window = Math.round(rate * PITCH_WINDOW)
    this.hopsKept = Math.ceil((keep * rate) / this.hop)
    this.lag = lag
  }

  reset(): void {
    this.frames = []
    this.held = new Float32Array(0)
    this.past = 0
    this.hops = 0
    this.origin = null
    this.stressedAt = Number.NEGATIVE_INFINITY
    this.pauseReported = Number.NEGATIVE_INFINITY
    this.rise = null
    this.pending = null
    this.peaks = []
    this.peakAt = Number.NEGATIVE_INFINITY
    this.floor = null
  }

  /** Takes the next samples; `time` is the first one's, in seconds on any clock of the caller's. */
  push(samples: Float32Array, time: number): RhythmEvent[] {
    if (this.origin !== null && Math.abs(time - this.nextAt) > 2 / this.rate) this.reset()
    this.origin ??= time
    this.nextAt = time + samples.length / this.rate
    const heard = new Float32Array(this.held.length + samples.length)
    heard.set(this.held)
    heard.set(samples, this.held.length)
    const events: RhythmEvent[] = []
    let at = this.past
    for (; at + this.hop <= heard.length; at += this.hop) this.hear(heard, at, events)
    const from = Math.max(0, at - this.window)
    this.held = heard.slice(from)
    this.past = at - from
    return events.map((event) => later(event, this.origin ?? 0))
  }

  private hear(samples: Float32Array, at: number, events: RhythmEvent[]): void {
    const { frames, rate, hop } = this
    const db = decibels(samples, at, hop)
    const index = this.hops++
    const from = Math.max(0, at + hop - this.window)
    // Its window is three hops long: every other one tells as much.
    if (db <= VOICE) this.pitch = 0
    else if (index % 2 === 0) this.pitch = pitchOf(samples, rate, from, at + hop - from)
    const now = (this.hops * hop) / rate
    frames.push({ t: (index + 0.5) * (hop / rate), db, pitch: this.pitch })
    if (frames.length > this.hopsKept) frames.shift()
    // The whole window is gone through for every fourth hop only; that is soon enough for everything it tells.
    if (index % 4 === 0) this.analyze(now, events)
    this.hearOnset(index, events)
  }

  private analyze(now: number, events: RhythmEvent[]): void {
    const { frames } = this
    if (frames.length > FLOOR_HOPS) this.floor = noiseIn(frames.map(({ db }) => db))
    const { nuclei, stresses, pauses } = analyzeFeatures(frames, { floor: this.floor })
    for (const { t, db } of nuclei) {
      if (t <= this.peakAt || t >= now - 0.09 || !this.voicedAt(t)) continue
      this.peaks.push(db)
      if (this.peaks.length > PEAKS_KEPT) this.peaks.shift()
      this.peakAt = t
    }
    for (const stress of stresses) {
      if (stress.t <= this.stressedAt || stress.t >= now - this.lag) continue
      this.stressedAt = stress.t
      events.push({ type: 'stress', ...stress })
    }
    for (const pause of pauses) {
      // One that began before the oldest hop has lost its beginning.
      if (pause.start <= frames[0].t + 0.01) continue
      if (pause.end <= this.pauseReported || pause.end >= now - 0.02) continue
      this.pauseReported = pause.end
      events.push({ type: 'pause', ...pause })
    }
  }

  private voicedAt(t: number): boolean {
    return this.frames.some((frame) => frame.pitch > 0 && Math.abs(frame.t - t) <= 0.02)
  }

  /** Reports a syllable's beginning long before it can be told whether it was stressed. */
  private hearOnset(hop: number, events: RhythmEvent[]): void {
    const { frames, floor, pending } = this
    if (frames.length < 6 || floor === null) return
    const { t, db } = frames[frames.length - 1]
    if (pending && hop - pending.hop >= RISE.wait) {
      events.push({
        type: 'onset',
        t: pending.t,
        apex: pending.t + RISE.nucleus,
        likely: this.likely(pending),
      })
      this.pending = null
    }
    if (this.rise && hop - this.rise.hop < RISE.apart) return
    const before = Math.min(frames[frames.length - 6].db, frames[frames.length - 5].db)
    if (db <= floor + RISE.aboveFloor || db - before < RISE.up) return
    this.rise = { t, hop, db }
    this.pending = this.rise
  }

  /** How likely the syllable is stressed, by its loudness and pitch beside those before it. */
  private likely({ db }: Rise): number {
    const peaks = this.peaks.slice(-16)
    if (peaks.length === 0) return 0
    const { mean, spread } = spreadOf(peaks)
    const current = this.frames[this.frames.length - 1]
    const z =
      (Math.max(current.db, db) + 6 - mean) / Math.max(2, peaks.length > 3 ? spread : 4) +
      0.3 * Math.min(4, this.raised(current))
    return 1 / (1 + Math.exp(-2.2 * (z - 0.35)))
  }

  /** Semitones above the pitch that her voice had until now. */
  private raised({ pitch }: HopFeature): number {
    if (pitch === 0) return 0
    const before = this.frames.slice(0, -3).map((frame) => semitonesOf(frame.pitch))
    return before.some((value) => !Number.isNaN(value)) ? Math.max(0, semitonesOf(pitch) - median(before)) : 0
  }
}

/** The rhythm of one stream of speech that is heard at known times. */
export class HeardRhythm {
  private readonly tracker: RhythmTracker
  private received = 0

  constructor(rate: number) {
    this.tracker = new RhythmTracker(rate)
  }

  /**
   * Takes the stream's next samples, first heard at `heardAt` (seconds), and gives its events in hearing time.
   * The page corrects its idea of hearing time by milliseconds while slices arrive. By that clock the tracker
   * would start over each time, so it counts the samples instead.
   */
  push(samples: Float32Array, heardAt: number): RhythmEvent[] {
    const at = this.received / this.tracker.rate
    this.received += samples.length
    return this.tracker.push(samples, at).map((event) => later(event, heardAt - at))
  }
}

/** An event on a clock that is ahead by so many seconds. */
export function later(event: RhythmEvent, by: number): RhythmEvent {
  switch (event.type) {
    case 'onset':
      return { ...event, t: event.t + by, apex: event.apex + by }
    case 'stress':
      return { ...event, t: event.t + by }
    case 'pause':
      return { ...event, start: event.start + by, end: event.end + by }
  }
}
