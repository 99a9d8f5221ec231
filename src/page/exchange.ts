/** A piece of the user's words that stands for a turn of its own. */
export interface Piece {
  readonly id: string
  readonly text: string
}

/**
 * What the user has said that her newest reply answers, or her next one will. The voice model's hand-off and the
 * agent's calls are about the same words. Times are on the call's clock, ms.
 */
export class Exchange {
  /** When each of her lines since then began. */
  private replies: readonly number[] = []
  private began = Number.NEGATIVE_INFINITY
  private readonly said = new Map<string, Piece>()
  /** The clips that she has begun for these words. */
  readonly moves = new Set<string>()
  /** What the agent's calls have asked of the same words. */
  private readonly called = new Set<string>()

  /** The oldest first. */
  get pieces(): readonly Piece[] {
    return [...this.said.values()]
  }

  get latest(): Piece | null {
    return this.pieces.at(-1) ?? null
  }

  /** A piece has grown. `began` is when its first word was said. */
  hear(piece: Piece, began: number): void {
    // The transcript may be slower than she is: she answers what was said before she began.
    const later = this.replies.filter((reply) => began < reply)
    if (!this.said.has(piece.id) && later.length < this.replies.length) {
      this.forget()
      this.replies = later
    }
    if (this.said.size === 0) this.began = began
    this.said.set(piece.id, piece)
  }

  /** She has begun a line, or goes on with it. */
  answer(began: number): void {
    const isOld = began < this.began
    if (!isOld && !this.replies.includes(began)) this.replies = [...this.replies, began]
  }

  /** The agent asks for something. True the first time: what the words have brought already answers that. */
  call(wish: string): boolean {
    const isFirst = !this.called.has(wish)
    this.called.add(wish)
    return isFirst
  }

  forget(): void {
    this.moves.clear()
    this.called.clear()
    this.began = Number.NEGATIVE_INFINITY
    this.replies = []
    this.said.clear()
  }
}
