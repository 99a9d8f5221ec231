import type { SpeechTiming } from './talk-feed'

/** Seconds. */
const BURST = Object.freeze({
  /** Of quiet before a syllable that begins a burst of her voice. */
  gap: 0.45,
  /** How long after her words arrived a burst may begin and still be theirs, */
  after: 2,
  /** and how long before. */
  before: 0.6,
  kept: 10,
})

/**
 * Turns the call's audio clock, on which her words are timed, into the time at which they are heard.
 * Anchored afresh with each segment of her speech: on her voice where it is followed, else on the moment
 * in which the segment's first words arrived. All times are seconds of the page's clock unless they say ms.
 */
export class SpeechClock {
  /** Hearing time minus call time. */
  private offset: number | null = null
  private byVoice = false
  private bursts: number[] = []
  private lastOnset = Number.NEGATIVE_INFINITY
  private pending: { readonly startMs: number; readonly arrived: number } | null = null
  private segment = Number.NaN

  constructor(private readonly now: () => number) {}

  reset(): void {
    this.offset = null
    this.byVoice = false
    this.bursts = []
    this.lastOnset = Number.NEGATIVE_INFINITY
    this.pending = null
    this.segment = Number.NaN
  }

  /** Words of a segment arrived that starts at `startMs` of the call's clock. */
  meet({ startMs }: SpeechTiming): void {
    if (!Number.isFinite(startMs) || startMs === this.segment) return
    this.segment = startMs
    const arrived = this.now()
    const burst = this.bursts.findLast((at) => at >= arrived - BURST.before && at <= arrived)
    if (burst !== undefined) {
      this.anchor(burst, startMs)
      return
    }
    this.pending = { startMs, arrived }
    // Her voice told better, and what it told still holds.
    if (!this.byVoice) this.offset = arrived - startMs / 1000
  }

  /** A syllable of hers began to be heard. */
  voiceAt(at: number): void {
    const opens = at - this.lastOnset > BURST.gap
    this.lastOnset = at
    if (!opens) return
    this.bursts = this.bursts.filter((burst) => burst >= at - BURST.kept)
    this.bursts.push(at)
    const late = this.pending ? at - this.pending.arrived : -1
    if (this.pending && late >= 0 && late <= BURST.after) this.anchor(at, this.pending.startMs)
  }

  /** When a character of a timed text is heard; null where its words carry no times. */
  timeOf(character: number, timing: SpeechTiming | null): number | null {
    const first = timing?.spans[0]
    const last = timing?.spans.at(-1)
    if (this.offset === null || !timing || !first || !last) return null
    if (character >= last.to) {
      const pace = (last.endMs - first.startMs) / Math.max(1, last.to - first.from)
      return this.offset + (last.endMs + pace * (character - last.to)) / 1000
    }
    const { from, to, startMs, endMs } = timing.spans.find((span) => character < span.to) ?? first
    const u = to > from ? Math.min(1, Math.max(0, (character - from) / (to - from))) : 0
    return this.offset + (startMs + (endMs - startMs) * u) / 1000
  }

  private anchor(at: number, startMs: number): void {
    this.offset = at - startMs / 1000
    this.byVoice = true
    this.pending = null
  }
}
