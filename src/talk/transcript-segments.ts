/** A settled piece of the user's words. */
export interface UserSegment {
  readonly id: string
  readonly text: string
  /** The line picks up where the one before stopped. */
  readonly continues: boolean
}

/** One caption row as far as it was read. */
export interface SegmentedRow {
  readonly id: string
  readonly n: number
  /** The words already read as final. */
  readonly said: string
  readonly text: string
  readonly continues: boolean
  readonly final: boolean
}

/** Cuts the user's growing caption rows into segments. */
export interface TranscriptSegments {
  readonly rows: ReadonlyMap<string, SegmentedRow>
  /** The segment the row is on; none for an empty line. */
  update(row: string, text: string): string | null
  currentSegmentFor(row: string): string
  reset(): void
}

export interface SegmentCallbacks {
  /** The line grew by these words. */
  partial(segment: string, words: string, state: { readonly continues: boolean }): void
  final(segment: UserSegment): void
}
