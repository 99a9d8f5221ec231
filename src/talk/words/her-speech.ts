import type { SpeechTiming } from './talk-feed'

export const HER_SPEECH = Object.freeze({
  /** The longest pause within a segment, on the call's clock. */
  GAP_MS: 800,
  /** The longest wait for more words of a segment, on the page's clock. */
  QUIET_MS: 2000,
  /** A segment without new words for this long is finished. */
  FINAL_MS: 1200,
  /** Stretches of a segment whose times are kept. */
  SPANS: 400,
})

export interface HerSpeechOptions {
  /** Takes the turn's whole text so far, as `text` of the talk feed does. */
  feed(turn: string, text: string, timing: SpeechTiming | null, segment: SpeechPlace): void
  /** The page's clock, ms. */
  now?(): number
}

/** Where her newest segment of speech is in the turn's text. */
export interface SpeechPlace {
  readonly segment: string
  /** Characters before it. */
  readonly base: number
  /** Nothing more will come. */
  readonly final: boolean
}

type Span = SpeechTiming['spans'][number]

interface Segment {
  readonly id: string
  readonly startMs: number
  text: string
  endMs: number
  /** When it last grew, page clock. */
  updatedAt: number
  readonly spans: Span[]
}

/**
 * Groups her caption deltas into segments of speech and feeds them to the gestures. Her rows break wherever the
 * user puts a word in, so a list that she counts can only be followed from the deltas.
 */
export class HerSpeech {
  private segment: Segment | null = null
  private segments = 0
  private turn = ''
  /** The turn's finished segments. */
  private said = ''
  private readonly feed: HerSpeechOptions['feed']
  private readonly now: () => number

  constructor({ feed, now = () => performance.now() }: HerSpeechOptions) {
    this.feed = feed
    this.now = now
  }

  /** `startMs` and `endMs` lie on the call's audio clock; a missing one is not a number. */
  heard(turn: string, delta: string, startMs: number, endMs: number): void {
    const words = String(delta ?? '')
    if (!words) return
    if (this.segment && this.breaks(this.segment, startMs)) this.close()
    if (String(turn) !== this.turn) {
      this.turn = String(turn)
      this.said = ''
    }
    this.segment ??= { id: `her-${++this.segments}`, startMs, endMs, text: '', updatedAt: 0, spans: [] }
    this.grow(this.segment, words, startMs, endMs)
    this.tell(this.segment, false)
  }

  /** Runs every frame: a segment without new words comes to its end. */
  tick(): void {
    if (this.segment && this.now() - this.segment.updatedAt >= HER_SPEECH.FINAL_MS) this.close()
  }

  reset(): void {
    this.segment = null
    this.segments = 0
    this.turn = ''
    this.said = ''
  }

  private breaks({ endMs, updatedAt }: Segment, startMs: number): boolean {
    return startMs - endMs > HER_SPEECH.GAP_MS || this.now() - updatedAt > HER_SPEECH.QUIET_MS
  }

  private grow(segment: Segment, words: string, startMs: number, endMs: number): void {
    const { spans, text } = segment
    if (Number.isFinite(startMs)) {
      const to = text.length + words.length
      spans.push({ from: text.length, to, startMs, endMs: Number.isFinite(endMs) ? endMs : startMs })
      if (spans.length > HER_SPEECH.SPANS) spans.shift()
    }
    segment.text += words
    if (Number.isFinite(endMs)) segment.endMs = Math.max(segment.endMs || 0, endMs)
    segment.updatedAt = this.now()
  }

  private close(): void {
    const { segment } = this
    this.segment = null
    if (segment) this.tell(segment, true)
  }

  private tell(segment: Segment, final: boolean): void {
    const words = segment.text.trim()
    if (!/[\p{L}\p{N}]/u.test(words)) return
    const text = this.said ? `${this.said} ${words}` : words
    const base = text.length - words.length
    if (final) this.said = text
    try {
      this.feed(this.turn, text, timingOf(segment, base), { final, segment: segment.id, base })
    } catch {
      // Her gestures may miss a word; the caption must still reach everybody else.
    }
  }
}

/** The segment's times, moved to where it stands in the turn's text. */
function timingOf({ text, spans, startMs }: Segment, base: number): SpeechTiming | null {
  if (spans.length === 0) return null
  const lead = text.length - text.trimStart().length
  const place = (at: number) => base + Math.max(0, at - lead)
  const placed = spans.map((span) => ({ ...span, from: place(span.from), to: place(span.to) }))
  return { startMs, spans: placed.filter(({ from, to }) => to > from) }
}
