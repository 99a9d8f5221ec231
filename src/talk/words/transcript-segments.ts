export const SEGMENTS = Object.freeze({
  /** A line that stopped growing this long ago is finished. */
  FINAL_MS: 1200,
  /** A new line this soon after a finished one goes on with it. */
  CONTINUE_MS: 2500,
  /** Lines held at most. */
  ROWS: 24,
})

/** A settled piece of the user's words. */
export interface UserSegment {
  /** The row's id, and for each later segment of the row "#" and its number. */
  readonly id: string
  readonly text: string
  /** The line picks up where the one before stopped. */
  readonly continues: boolean
}

/** One caption row as far as it was read. */
export interface SegmentedRow {
  readonly id: string
  /** How many segments the row has had before this one. */
  readonly n: number
  /** The row's text when this segment began. */
  readonly said: string
  readonly text: string
  readonly continues: boolean
  /** This segment has settled. */
  readonly final: boolean
}

export interface SegmentCallbacks {
  /** The segment holds these words so far. */
  partial(segment: string, words: string, state: { readonly continues: boolean }): void
  final(segment: UserSegment): void
}

export interface SegmentOptions extends Partial<SegmentCallbacks> {
  /** The page's clock, ms. */
  now?(): number
  /** Runs something once, so many ms from now. */
  later(run: () => void, ms: number): unknown
  cancel(timer: unknown): void
  finalMs?: number
  continueMs?: number
}

interface Row {
  readonly id: string
  n: number
  said: string
  text: string
  continues: boolean
  final: boolean
  /** Null while nothing is pending. */
  timer: unknown
}

/**
 * Cuts the user's growing caption rows into segments. The app sends a row whole each time it grows and never
 * says that it is finished, so a segment settles once its row has stood still for a while.
 */
export class TranscriptSegments {
  private readonly held = new Map<string, Row>()
  /** The latest segment to settle. */
  private ended: { readonly row: string; readonly at: number } | null = null
  private readonly now: () => number
  private readonly finalMs: number
  private readonly continueMs: number

  constructor(private readonly options: SegmentOptions) {
    this.now = options.now ?? (() => performance.now())
    this.finalMs = options.finalMs ?? SEGMENTS.FINAL_MS
    this.continueMs = options.continueMs ?? SEGMENTS.CONTINUE_MS
  }

  /** The rows held, oldest first. */
  get rows(): ReadonlyMap<string, SegmentedRow> {
    return this.held
  }

  /** Takes a row's whole text and gives the segment the row is on; null for an empty line. */
  update(rowId: string, line: string): string | null {
    const id = String(rowId ?? '')
    const text = String(line ?? '')
      .replace(/\s+/g, ' ')
      .trim()
    if (!id || !text) return null
    const row = this.held.get(id) ?? this.open(id)
    if (text === row.text) return segmentId(row)
    if (row.final && !this.reopen(row, text)) return segmentId(row)
    row.text = text
    const words = newWords(row.said, text)
    if (words) this.options.partial?.(segmentId(row), words, { continues: row.continues })
    this.settleLater(row)
    return segmentId(row)
  }

  /** The segment the row is on now; the row's own id when it isn't held. */
  currentSegmentFor(rowId: string): string {
    const row = this.held.get(String(rowId))
    return row ? segmentId(row) : String(rowId)
  }

  /** Forgets every row; nothing pending settles any more. */
  reset(): void {
    for (const row of this.held.values()) this.stopTimer(row)
    this.held.clear()
    this.ended = null
  }

  private open(id: string): Row {
    const { ended } = this
    const continues = ended !== null && ended.row !== id && this.now() - ended.at < this.continueMs
    const row: Row = { id, n: 0, said: '', text: '', continues, final: false, timer: null }
    this.held.set(id, row)
    if (this.held.size > SEGMENTS.ROWS) {
      const [oldest] = this.held.values()
      this.stopTimer(oldest)
      this.held.delete(oldest.id)
    }
    return row
  }

  /** Begins a settled row's next segment when words were added; a mere rewrite only replaces its text. */
  private reopen(row: Row, text: string): boolean {
    const grown = newWords(row.text, text) !== ''
    if (grown) {
      row.said = row.text
      row.n++
      row.final = false
      row.continues = true
    } else row.text = text
    return grown
  }

  private settleLater(row: Row): void {
    this.stopTimer(row)
    row.timer = this.options.later(() => this.settle(row), this.finalMs)
  }

  private settle(row: Row): void {
    if (row.final || this.held.get(row.id) !== row) return
    row.final = true
    row.timer = null
    this.ended = { row: row.id, at: this.now() }
    const text = newWords(row.said, row.text)
    if (text) this.options.final?.({ id: segmentId(row), text, continues: row.continues })
  }

  private stopTimer(row: Row): void {
    if (row.timer !== null) this.options.cancel(row.timer)
    row.timer = null
  }
}

function segmentId({ id, n }: SegmentedRow): string {
  return n === 0 ? id : `${id}#${n}`
}

/**
 * What `text` says past `said`. The recogniser may have rewritten the end of what was said: then the new words
 * begin with the word that changed. A text that only shrank says nothing new.
 */
function newWords(said: string, text: string): string {
  if (text.startsWith(said)) return text.slice(said.length).trim()
  let from = 0
  while (from < text.length && text[from] === said[from]) from++
  if (from < text.length) while (from > 0 && /[A-Za-z0-9']/.test(text[from - 1])) from--
  return text.slice(from).trim()
}
