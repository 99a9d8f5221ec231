import type { BodyPlan, PlanKind } from './body-plan'
import { Newest } from './newest'
import { isAboutLooks, isDangling, isUnfinished, joined, lookWords, wishesIn } from './unfinished'

/** A finished line of the user's. */
interface Line {
  readonly id: string
  readonly text: string
  /** ms */
  readonly at: number
}

/** A line and the plan that it came to. */
interface PlannedLine extends Line {
  readonly plan: BodyPlan
}

/** A look that waits for the rest of its sentence. */
interface HeldLook extends PlannedLine {
  /** The line that goes on with it; empty until one does. */
  next: string
  /** When it began to wait, or was last gone on with. */
  at: number
  timer: unknown
}

export interface CallLinesOptions {
  /** Milliseconds. */
  now(): number
  later(run: () => void, ms: number): unknown
  cancel(timer: unknown): void
  /** The plan of a whole sentence, for the turn that it ended in. */
  plan(text: string, turn: string): Promise<BodyPlan | null>
  /** What a turn was claimed for. */
  claimed(turn: string): string | null
  /** Whether a plan is still to be carried out for a turn. */
  isOpen(turn: string, plan: BodyPlan): boolean
  claim(turn: string, kind: PlanKind): void
  /** Carries a plan out for its turn. */
  make(plan: BodyPlan, turn: string): void
  /** Lets go of what was made ahead for a turn. */
  drop(turn: string): void
}

/** How long an unfinished look waits for the user to go on. */
const HOLD = 900 // ms
/** How long after a line the next one may still be the rest of its sentence. */
const JOIN_MS = 4000 // ms
const LINKS = 32

/**
 * The user's lines of a call, where a pause may cut a sentence in two: "could you switch into" and "a blue skirt" are
 * one request. A look whose words stop too early waits for the rest, and both lines are made once, as one.
 */
export class CallLines {
  /** Lines of one sentence, both ways. */
  private readonly links = new Newest<string>(LINKS)
  private hold: HeldLook | null = null
  private made: PlannedLine | null = null
  private line: Line | null = null

  constructor(private readonly host: CallLinesOptions) {}

  /** The line that a turn is one sentence with; empty without one. */
  linked(turn: string): string {
    return this.links.get(turn) ?? ''
  }

  /** What a turn is about, by itself or with its other line. Null for one that nobody has acted on. */
  kindOf(turn: string): string | null {
    const { hold, host } = this
    if (hold && (hold.id === turn || hold.next === turn)) return hold.plan.kind
    return host.claimed(turn) ?? host.claimed(this.linked(turn))
  }

  /** Hears a line grow that goes on with the one before. Gives the sentence so far. */
  extend(id: string, words: string): string {
    const { hold, host } = this
    if (!hold || hold.id === id || !this.isRecent(hold)) return words
    host.cancel(hold.timer)
    hold.next = id
    hold.at = host.now()
    hold.timer = host.later(() => this.release(hold), JOIN_MS)
    this.link(hold.id, id)
    return joined(hold.text, words)
  }

  /**
   * Hears a finished line. True when it was the rest of the one before, and both are taken as one.
   * `read` gives the plan of other words by the rules alone.
   */
  hear(
    { id, text, continues }: { readonly id: string; readonly text: string; readonly continues: boolean },
    plan: BodyPlan | null,
    read: (words: string) => BodyPlan | null,
  ): boolean {
    const before = this.line
    this.line = { id, text, at: this.host.now() }
    // "Save it" is a request of its own, whatever came before.
    const isOpen = plan?.explicit !== true || plan.follows === true
    const isRest = !plan || ((plan.kind === 'look' || plan.kind === 'restyle') && isOpen)
    if (!continues || !isRest) {
      this.unlink(id)
      return false
    }
    const begun = this.continuing(text)
    if (begun) this.join(begun, this.line)
    return begun !== null || (before !== null && this.joinWords(before, this.line, read))
  }

  /** Has a line's plan carried out, or held while it isn't finished. False when there is nothing to do. */
  claim(turn: string, plan: BodyPlan | null, text: string): boolean {
    const { host, hold } = this
    if (hold?.id === turn) return true
    if (!plan || plan.kind === 'motion' || !host.isOpen(turn, plan)) {
      host.drop(turn)
      return false
    }
    if (isUnfinished(text, plan)) this.wait({ id: turn, text, plan, at: host.now() })
    else this.make({ id: turn, text, plan, at: host.now() })
    return true
  }

  private wait(line: PlannedLine): void {
    const held: HeldLook = { ...line, next: '', timer: null }
    held.timer = this.host.later(() => this.release(held), HOLD)
    this.hold = held
  }

  private make(line: PlannedLine): void {
    this.made = line
    this.host.make(line.plan, line.id)
  }

  /** Nothing more came: the look is made from its own words. */
  private release(held: HeldLook): void {
    if (this.hold !== held) return
    this.hold = null
    this.make({ id: held.id, text: held.text, plan: held.plan, at: this.host.now() })
  }

  /** The look that waits for a line, or has just been made and may be meant by it. */
  private continuing(text: string): PlannedLine | null {
    const { hold, made } = this
    if (hold && this.isRecent(hold)) return hold
    return made && this.isRecent(made) && isAboutLooks(made.plan) && lookWords(text) ? made : null
  }

  /** Makes a look from both of its lines, unless the second asks for nothing new. */
  private join(begun: PlannedLine, { id, text }: Line): void {
    const { host } = this
    const whole = joined(begun.text, text)
    const wished = wishesIn(begun.text)
    this.link(begun.id, id)
    host.claim(begun.id, begun.plan.kind)
    if (begun === this.hold) {
      host.cancel(this.hold.timer)
      this.hold = null
    } else if ([...wishesIn(whole)].every((wish) => wished.has(wish))) {
      host.claim(id, begun.plan.kind)
      host.drop(id)
      return
    }
    void host.plan(whole, id).then((plan) => {
      const asked = plan && plan.kind !== 'motion' ? plan : begun.plan
      this.make({ id, text: whole, plan: asked, at: host.now() })
    })
  }

  /** Two lines that ask for a look only together: "put on the" and "blue skirt". */
  private joinWords(before: Line, { id, text }: Line, read: (words: string) => BodyPlan | null): boolean {
    if (!this.isRecent(before) || !isDangling(before.text) || this.host.claimed(before.id)) return false
    const whole = joined(before.text, text)
    const plan = read(whole)
    if (!plan || !isAboutLooks(plan)) return false
    this.link(before.id, id)
    this.host.claim(before.id, plan.kind)
    return this.claim(id, plan, whole)
  }

  private isRecent({ at }: { readonly at: number }): boolean {
    return this.host.now() - at < JOIN_MS
  }

  private link(a: string, b: string): void {
    this.links.set(a, b)
    this.links.set(b, a)
  }

  private unlink(id: string): void {
    this.links.delete(this.linked(id))
    this.links.delete(id)
  }
}
