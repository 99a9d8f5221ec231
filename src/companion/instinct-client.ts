import { textWeight } from './clean-input'
import type { ClipRow } from './clip-menu'
import type { HistoryRow } from './conversation'
import type { AskInstinct, Decision, DecisionRequest } from './decisions'
import type { FaceOption } from './face-choice'
import type { ListenDecision } from './listen-question'
import type { ClipTable } from './motion-names'
import type { ReplyDecision } from './reply-question'

/** When words that still grow are worth another question. Weights as `textWeight` counts them, times in ms. */
const PACE = Object.freeze({
  speaking: Object.freeze({ least: 16, growth: 8, every: 450, most: 4 }),
  hearing: Object.freeze({ least: 12, growth: 10, every: 900, most: Number.POSITIVE_INFINITY }),
})

/** Spaces the questions about one side's growing words. It counts what was asked, whatever came of it. */
class Pacer {
  turn = ''
  /** The answer settled the turn: nothing more is asked. */
  done = false
  private at = Number.NEGATIVE_INFINITY
  private weight = 0
  private asked = 0
  private busy = false

  constructor(private readonly pace: (typeof PACE)[keyof typeof PACE]) {}

  /** Puts the question if its time has come. Null when it hasn't, or when the turn has changed meanwhile. */
  async ask<Answer>(
    turn: string,
    words: string,
    now: number,
    put: () => Promise<Answer | null>,
  ): Promise<Answer | null> {
    if (turn !== this.turn) this.begin(turn)
    const weight = textWeight(words)
    if (!this.isDue(weight, now)) return null
    this.busy = true
    this.at = now
    this.weight = weight
    this.asked++
    const answer = await put()
    this.busy = false
    return this.turn === turn ? answer : null
  }

  /** A question of the turn before may still be out, and holds back the first of this one. */
  private begin(turn: string): void {
    this.turn = turn
    this.done = false
    this.at = Number.NEGATIVE_INFINITY
    this.weight = 0
    this.asked = 0
  }

  private isDue(weight: number, now: number): boolean {
    const { least, growth, every, most } = this.pace
    if (this.done || this.busy || this.asked >= most) return false
    return weight >= least && weight - this.weight >= growth && now - this.at >= every
  }
}

export interface ReplySetting {
  readonly clips: ClipTable
  /** Her name. */
  readonly character: string
  readonly history: readonly HistoryRow[]
}

export interface ClientOptions {
  readonly decide: AskInstinct
  /** Questions may be asked now. */
  active(): boolean
  readonly faces: readonly FaceOption[]
  now(): number
}

/**
 * Follows one call with questions: while the user speaks, while she replies, and once when her reply is
 * finished. Never fails; null leaves the choice to the local rules.
 */
export class InstinctClient {
  private readonly speaking = new Pacer(PACE.speaking)
  private readonly hearing = new Pacer(PACE.hearing)
  /** Finished replies so far. The newest one's answer counts. */
  private finalSeq = 0
  private menu: { of: ClipTable | null; size: number; rows: readonly ClipRow[] } = {
    of: null,
    size: -1,
    rows: [],
  }

  constructor(private readonly options: ClientOptions) {}

  /** Her reply is finished. `superseded` when a later one was asked about before this answer came. */
  async assistantFinal(
    user: string,
    reply: string,
    context: ReplySetting,
  ): Promise<{ decision: ReplyDecision | null } | 'superseded'> {
    const question = ++this.finalSeq
    const decision = await this.ask('reply', this.replyRequest(user, reply, context))
    return question === this.finalSeq ? { decision } : 'superseded'
  }

  /** Her reply as far as she has said it. */
  async assistantPartial(
    turn: string,
    user: string,
    reply: string,
    context: ReplySetting,
  ): Promise<ReplyDecision | null> {
    const { speaking, finalSeq } = this
    const decision = await speaking.ask(turn, reply, this.options.now(), () =>
      this.ask('reply', { ...this.replyRequest(user, reply, context), partial: true }),
    )
    if (!decision || finalSeq !== this.finalSeq) return null
    if (decision.suggestion) speaking.done = true
    return decision
  }

  /** The user's words so far. */
  userPartial(
    turn: string,
    partial: string,
    { history, character }: Omit<ReplySetting, 'clips'>,
  ): Promise<ListenDecision | null> {
    const { faces, now } = this.options
    return this.hearing.ask(turn, partial, now(), () =>
      this.ask('listen', { kind: 'listen', partial, history, character, faces }),
    )
  }

  private replyRequest(user: string, reply: string, { clips, character, history }: ReplySetting) {
    const { faces } = this.options
    return { kind: 'reply', user, reply, history, clips: this.clips(clips), character, faces } as const
  }

  /** The clips as questions list them; made anew only for another table or size. */
  private clips(table: ClipTable): readonly ClipRow[] {
    if (this.menu.of !== table || this.menu.size !== table.size) {
      const rows = [...table.values()].map(({ id, label = '', category = '', aliases = [] }) => ({
        id,
        label,
        category,
        aliases,
      }))
      this.menu = { of: table, size: table.size, rows }
    }
    return this.menu.rows
  }

  private async ask<Kind extends 'reply' | 'listen'>(
    kind: Kind,
    request: Extract<DecisionRequest, { kind: Kind }>,
  ): Promise<Extract<Decision, { kind: Kind }> | null> {
    const { active, decide } = this.options
    if (!active()) return null
    const decision = await decide(request).then(
      (result) => result?.decision,
      () => null,
    )
    return decision?.kind === kind ? (decision as Extract<Decision, { kind: Kind }>) : null
  }
}
