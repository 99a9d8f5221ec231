import type { HistoryRow } from './conversation'

const KEPT = 8

interface CallRow extends HistoryRow {
  readonly id: string
}

/** The latest lines of a call, oldest first. */
export class CallHistory {
  private rows: readonly CallRow[] = []

  /** Adds a line, or brings the one with its id up to date. */
  note(row: CallRow): void {
    const known = this.rows.some(({ id }) => id === row.id)
    this.rows = known
      ? this.rows.map((line) => (line.id === row.id ? row : line))
      : [...this.rows, row].slice(-KEPT)
  }

  /** The lines before the ones under way. */
  without(...ids: readonly string[]): readonly HistoryRow[] {
    return this.rows.filter(({ id }) => !ids.includes(id)).map(({ role, text }) => ({ role, text }))
  }
}
