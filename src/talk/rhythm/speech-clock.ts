import type { SpeechTiming } from '../words/talk-feed'

/** Seconds. */
const BURST = Object.freeze({
  /** Of quiet before a syllable that begins a burst of her voice. */
  gap: 0.45,
  /** How much later than expected a burst may begin and still be the one that words belong to, */
  after: 2,
  /** and how much sooner. */
  before: 0.6,
  kept: 10,
})

/**
 * Turns the call's audio clock, on which her words are timed, into the time at which they are heard.
 * Anchored afresh with each segment of her speech: on the burst of her voice that the segment begins with, for
 * words may arrive well ahead of their sound; until that burst is known, on the moment in which they arrived.
 * All times are seconds of the page's clock unless they say ms.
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
    this.pending = { startMs, arrived: this.now() }
    this.findBurst()
    // Her voice told better, and what it told still holds.
    if (!this.byVoice) this.offset = this.now() - startMs / 1000
  }

  /** A syllable of hers is heard at `at`, which may still be to come. */
  voiceAt(at: number): void {
    const opens = Math.abs(at - this.lastOnset) > BURST.gap
    // Sound that was cut off is never heard.
    if (at < this.lastOnset) this.bursts = this.bursts.filter((burst) => burst < at)
    this.lastOnset = at
    if (!opens) return
    const since = this.now() - BURST.kept
    this.bursts = this.bursts.filter((burst) => burst >= since)
    this.bursts.push(at)
    this.findBurst()
  }

  /** Anchors the segment that waits for it on the burst nearest to where it is expected. */
  private findBurst(): void {
    if (!this.pending) return
    const { startMs, arrived } = this.pending
    const told = this.byVoice && this.offset !== null ? this.offset + startMs / 1000 : arrived
    // Words don't come long after their sound: if they seem to, the call's clock has moved.
    const expected = told < arrived - BURST.before ? arrived : told
    let nearest: number | null = null
    for (const burst of this.bursts) {
      if (burst < expected - BURST.before || burst > expected + BURST.after) continue
      if (nearest === null || Math.abs(burst - expected) < Math.abs(nearest - expected)) nearest = burst
    }
    if (nearest === null) return
    this.offset = nearest - startMs / 1000
    this.byVoice = true
    this.pending = null
  }

  /** When a character of a timed text is heard; null where its words carry no times. */
  wordAt(character: number, timing: SpeechTiming | null): number | null {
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
}
