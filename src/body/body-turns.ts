import { type PlanKind, SUBJECT } from './body-plan'
import { Newest } from './newest'

/**
 * Which turn of the conversation was acted on, and for what. Words reach her on several roads at once; the first
 * road to claim their turn acts, and every other one leaves it.
 */
export class BodyTurns {
  private readonly claims: Newest<{ readonly kind: string; readonly body: boolean }>
  /** The user's turns by number, where a transcript told it. */
  private readonly counts: Newest<number>
  /** The user's latest turn that asked something of her body. */
  private latest: number | null = null

  constructor(limit = 32) {
    this.claims = new Newest(limit)
    this.counts = new Newest(limit)
  }

  /** False when the turn was claimed before. `count` numbers the user's turns; without it nothing was asked of her. */
  claim(turn: string, kind: string, count?: number): boolean {
    if (!turn) return true
    if (!this.isOpen(turn, kind)) return false
    this.claims.set(turn, { kind, body: count !== undefined })
    if (count !== undefined) this.note(this.counts.get(turn) ?? count)
    return true
  }

  /** Whether nobody has done that yet for a turn. A move leaves the clothes that were asked for with it. */
  isOpen(turn: string, kind: string): boolean {
    const taken = this.kind(turn)
    return taken === null || (taken === 'motion' && SUBJECT[kind as PlanKind] === 'clothes')
  }

  /** What a turn was claimed for. */
  kind(turn: string): string | null {
    return this.claims.get(turn)?.kind ?? null
  }

  /** Numbers a turn that may have been claimed before the transcript knew it. */
  counted(turn: string, count: number): void {
    if (!turn) return
    this.counts.set(turn, count)
    if (this.claims.get(turn)?.body) this.note(count)
  }

  /** Whether the user's turn of that number is the latest that asked something of her body. */
  about(count: number | null | undefined): boolean {
    return count != null && count === this.latest
  }

  private note(count: number): void {
    this.latest = Math.max(this.latest ?? count, count)
  }
}
