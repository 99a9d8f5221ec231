import type { CaptionRow } from '../companion/caption-row'

/** A row that stopped growing is read after this time, ms. */
const STEP_SETTLE = 1200
/** A row that starts this soon after the one before ended goes on with it, ms. */
const STEP_CONTINUES = 2500

interface Line {
  readonly id: string
  readonly text: string
  /** On the call's clock, ms; not a number when it is missing. */
  readonly start: number
  readonly end: number
}

/** Reads each of the user's rows once it stops growing, since none says when it is finished. */
export class StepReader {
  private watched: Line | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private prior: Line | null = null

  /** `settled` gets the row, and the text of the row that it goes on with or the empty text. */
  constructor(private readonly settled: (row: Line, before: string) => void) {}

  heardStep({ id, role, text, start_ms, end_ms }: CaptionRow): void {
    if (role === 'assistant') {
      this.settleStep()
      this.prior = null
    }
    if (role !== 'user' || !id) return
    if (this.watched?.id !== id) this.settleStep()
    clearTimeout(this.timer)
    this.watched = { id, text: String(text ?? ''), start: callTime(start_ms), end: callTime(end_ms) }
    this.timer = setTimeout(() => this.settleStep(), STEP_SETTLE)
  }

  forget(): void {
    clearTimeout(this.timer)
    this.watched = null
    this.prior = null
  }

  private settleStep(): void {
    const { watched, prior } = this
    clearTimeout(this.timer)
    if (!watched) return
    this.watched = null
    this.prior = watched
    const continues = prior !== null && watched.start - prior.end < STEP_CONTINUES
    this.settled(watched, continues ? prior.text : '')
  }
}

/** A time of a caption, ms; not a number when it is missing. */
export const callTime = (value: unknown): number => (value == null ? Number.NaN : Number(value))
