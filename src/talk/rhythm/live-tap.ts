import { later, type RhythmEvent, RhythmTracker } from './rhythm-tracker'

/** What a live output gives to hear her by, taken before its sound is delayed for her lips. */
export interface VoiceAnalyser {
  /** Samples that it keeps. */
  readonly fftSize: number
  readonly context: { readonly currentTime: number; readonly sampleRate: number }
  /** Fills in the newest samples. */
  getFloatTimeDomainData(samples: Float32Array): void
}

export interface VoiceOutput {
  tap(): VoiceAnalyser | null
  /** From a sample's analysis to its being heard, seconds. */
  playbackLag?(): number
}

const USUAL_LAG = 0.1 // seconds
/** Fewer new samples than this wait for a later frame. */
const LEAST = 64

/** Follows a live output ahead of its sound. */
export class LiveTap {
  private readonly buffer: Float32Array
  private readonly tracker: RhythmTracker
  private lastSample: number

  private constructor(
    readonly output: VoiceOutput,
    private readonly analyser: VoiceAnalyser,
  ) {
    this.buffer = new Float32Array(analyser.fftSize)
    this.tracker = new RhythmTracker(analyser.context.sampleRate)
    this.lastSample = sampleNow(analyser)
  }

  /** Null for an output that can't be heard. */
  static on(output: VoiceOutput): LiveTap | null {
    const analyser = output.tap()
    return analyser && new LiveTap(output, analyser)
  }

  /** What was new since the last look, in hearing time. `now` in seconds of the page's clock. */
  sample(now: number): RhythmEvent[] {
    const { analyser, buffer } = this
    const end = sampleNow(analyser)
    if (end - this.lastSample < LEAST) return []
    const count = Math.min(end - this.lastSample, buffer.length)
    analyser.getFloatTimeDomainData(buffer)
    this.lastSample = end
    const lag = this.output.playbackLag?.() ?? USUAL_LAG
    const { currentTime, sampleRate } = analyser.context
    // Samples lost between two looks leave a gap in these times, at which the tracker starts over.
    const events = this.tracker.push(buffer.slice(buffer.length - count), (end - count) / sampleRate)
    return events.map((event) => later(event, now - currentTime + lag))
  }
}

const sampleNow = ({ context }: VoiceAnalyser): number => Math.round(context.currentTime * context.sampleRate)
