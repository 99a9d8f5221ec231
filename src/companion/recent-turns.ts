const KEPT = 64

/** The latest conversation turns that something happened in. */
export class RecentTurns extends Set<string> {
  override add(turn: string): this {
    super.add(turn)
    for (const oldest of this) {
      if (this.size <= KEPT) break
      this.delete(oldest)
    }
    return this
  }
}
