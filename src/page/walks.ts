import { corrected } from '../body/corrected'
import { negated as isNegated, LAST, stepBack, walking, withStepBack } from '../companion/step-back'
import { automaticAction } from './agent'
import { lastChange } from './last-change'
import type { Page } from './page'

const REMEMBERED = 64

/** What became of a turn that asked her to move. */
export interface MotionResult {
  readonly handled: true
  readonly ok: boolean
  readonly kind: 'motion'
  readonly text: string
}

export const moved = (text: string): MotionResult => ({ handled: true, ok: true, kind: 'motion', text })

export const notMoved = (why: string): MotionResult => ({
  handled: true,
  ok: false,
  kind: 'motion',
  text: `Not done: ${why}`,
})

/** Her reply to this turn moves her no more. */
export function markPerformed({ instinct }: Page, turn: string): void {
  try {
    instinct?.companion.performed(turn)
  } catch {
    // She has moved all the same.
  }
}

/** Lets each turn of the user walk her once, whoever reads it first: the captions or the voice model. */
export class Walks {
  /** The walk of each row and segment; "none" when she was asked not to move. */
  private readonly walked = new Map<string, string>()

  constructor(private readonly page: Page) {}

  /** The words of this row or segment were a walk, and she has done it. */
  done(id: string): boolean {
    return this.walked.has(id)
  }

  /** Whether words ask her to step back, alone or together with the ones they go on with. */
  asksBack(text: string, before: string): boolean {
    const asks = (line: string) => stepBack(line, { last: lastChange(this.page) }) === 'back'
    if (!before) return asks(text)
    return asks(`${before} ${text}`) || (!isNegated(before) && asks(text))
  }

  /**
   * A line as it is meant in the end, and after what she did last: after a move, "go back a bit and dance" asks for no
   * earlier look.
   */
  meant(text: string): string {
    const said = corrected(text)
    return lastChange(this.page) === LAST.move ? withStepBack(said) : said
  }

  stepBack(ids: readonly string[]): void {
    if (!this.page.avatar) return
    this.note(ids, 'back')
    automaticAction(this.page, 'walk:back')
  }

  /** Walks her as a turn asks, or lets her be when it asks her not to. `ids` are the turn's, the closest first. */
  walkTurn(asked: string, ids: readonly string[], negated = false): MotionResult {
    const { page } = this
    if (!page.avatar) return notMoved('she is not ready to move yet')
    const walk = asked === 'come' ? 'closer' : asked
    const already = ids.map((id) => this.walked.get(id)).find((done) => done !== undefined)
    if (already === 'none') return moved('Nothing done: the user asked her not to move')
    if (already && (negated || already === walk)) return moved(`She is already ${walking(already)}`)
    this.note(ids, negated ? 'none' : walk)
    if (negated) {
      return moved(`Nothing done: the user asked her not to be ${walking(walk)}; she stays as she is`)
    }
    if (walk !== 'stay' && walk !== 'closer' && walk !== 'back') {
      return notMoved('on iPhone she can come closer, step back or stay where she is')
    }
    automaticAction(page, walk === 'stay' ? 'stay' : `walk:${walk}`)
    return moved(`She is ${walking(walk)} now`)
  }

  private note(ids: readonly string[], walk: string): void {
    for (const id of new Set(ids)) {
      if (!id) continue
      this.walked.delete(id)
      this.walked.set(id, walk)
      markPerformed(this.page, id)
    }
    for (const id of this.walked.keys()) {
      if (this.walked.size <= REMEMBERED) break
      this.walked.delete(id)
    }
  }
}
