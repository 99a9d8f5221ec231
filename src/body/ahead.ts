import type { AheadJob } from './ahead-job'
import { type BodyPlan, fromWords, speculative } from './body-plan'
import { combine, type HeardDecision, ruloPlan } from './body-rulo'
import { normalized, planKey } from './plan-key'
import { type PlanContext, rulesPlan } from './rules-plan'

export interface AheadOptions {
  /** Asks the decision service what a text wants of her body. */
  ask(text: string): Promise<HeardDecision | null>
  /** Makes a plan unseen; null where that isn't possible. */
  make(plan: BodyPlan): AheadJob | null
  context?(): PlanContext
  /** How much a text says, in characters of English. */
  weight?(text: string): number
  /** Runs something once, so many ms from now. */
  later(run: () => void, ms: number): unknown
  cancel(timer: unknown): void
}

/** The least weights of words that are worth the work. */
const WORTH = Object.freeze({ question: 8, look: 10, madePose: 12 })
/** How sure the decision service must be of unfinished words. */
const AHEAD_CONFIDENCE = 0.85
/** A pose is made from words only once they stand still: it takes long. */
const STABLE = 350 // ms
const MOST_STARTS = 4 // jobs in one turn

/** The user's turn as far as it was heard. */
interface Turn {
  readonly id: string
  text: string
  /** The words last put to the decision service. */
  asked: string
  asking: boolean
  inflight: { readonly words: string; readonly answer: Promise<HeardDecision | null> } | null
  /** By the words asked, without fillers. */
  readonly answers: Map<string, HeardDecision | null>
  job: AheadJob | null
  /** What the job was made for. */
  plan: BodyPlan | null
  key: string
  starts: number
  timer: unknown
  /** The final words are known: nothing more is started. */
  settled: boolean
}

/**
 * Makes the look or the pose that the user seems to ask for while they still speak, so that she can show it at
 * their last word. It holds one job, for the newest turn; whatever the final words don't confirm is dropped unseen.
 */
export class Ahead {
  private turn: Turn | null = null

  constructor(private readonly options: AheadOptions) {}

  /** Hears a turn's words so far. Done when the questions that they raise are answered. */
  async partial(id: string, text: string): Promise<void> {
    const words = text.trim()
    const turn = this.turn?.id === id ? this.turn : this.open(id)
    if (!words || words === turn.text) return
    turn.text = words
    const plan = this.rules(words)
    if (plan?.explicit) this.prepare(turn, plan)
    if (!turn.asking) await this.askAlong(turn)
  }

  /**
   * What the decision service said of a turn's words: its decision, null when it had none, or a promise while it
   * is being asked. Undefined when it never was.
   */
  known(id: string, text: string): HeardDecision | null | Promise<HeardDecision | null> | undefined {
    const { turn } = this
    if (turn?.id !== id) return undefined
    const words = normalized(text)
    if (turn.answers.has(words)) return turn.answers.get(words)
    return turn.inflight?.words === words ? turn.inflight.answer : undefined
  }

  /** The turn's final plan. Gives the job that was made for it, which is the caller's then, or drops it. */
  settle(id: string, plan: BodyPlan | null): AheadJob | null {
    const { turn } = this
    if (turn?.id !== id) return null
    const { job, key } = turn
    this.close(turn)
    if (job && plan && planKey(plan) === key) return job
    job?.drop()
    return null
  }

  private open(id: string): Turn {
    if (this.turn) {
      this.turn.job?.drop()
      this.close(this.turn)
    }
    this.turn = {
      id,
      text: '',
      asked: '',
      asking: false,
      inflight: null,
      answers: new Map(),
      job: null,
      plan: null,
      key: '',
      starts: 0,
      timer: null,
      settled: false,
    }
    return this.turn
  }

  private close(turn: Turn): void {
    this.options.cancel(turn.timer)
    turn.job = null
    turn.settled = true
  }

  private rules(words: string): BodyPlan | null {
    return rulesPlan(words, this.options.context?.())
  }

  /** Asks about the newest words, and again when they have grown meanwhile: one question behind at most. */
  private async askAlong(turn: Turn): Promise<void> {
    turn.asking = true
    while (this.turn === turn && turn.text !== turn.asked && this.weight(turn.text) >= WORTH.question) {
      const said = turn.text
      const words = normalized(said)
      const answer = this.options.ask(said).catch(() => null)
      turn.asked = said
      turn.inflight = { words, answer }
      const decision = await answer
      turn.answers.set(words, decision)
      if (this.turn !== turn || turn.text !== said) continue
      const rulo = ruloPlan(said, decision, { minimum: AHEAD_CONFIDENCE })
      const plan = combine(this.rules(said), rulo)
      // What only the rules guess waits for the final words.
      if (plan && (plan.explicit || plan.source !== 'rules')) this.prepare(turn, plan)
    }
    turn.asking = false
  }

  private prepare(turn: Turn, plan: BodyPlan): void {
    if (!speculative(plan)) return
    if (fromWords(plan)) this.startLater(turn, plan)
    else this.start(turn, plan)
  }

  private startLater(turn: Turn, plan: BodyPlan): void {
    const { later, cancel } = this.options
    const { text } = turn
    cancel(turn.timer)
    if (this.weight(plan.prompt ?? '') < WORTH.madePose) return
    turn.timer = later(() => {
      if (this.turn === turn && turn.text === text && !isReadyPose(turn.plan)) this.start(turn, plan)
    }, STABLE)
  }

  private start(turn: Turn, plan: BodyPlan): void {
    const key = planKey(plan)
    if (turn.settled || key === turn.key || turn.starts === MOST_STARTS) return
    if (plan.kind === 'look' && plan.source === 'rules' && this.weight(plan.prompt ?? '') < WORTH.look) return
    turn.job?.drop()
    turn.key = key
    turn.plan = plan
    turn.starts++
    turn.job = this.options.make(plan)
  }

  private weight(text: string): number {
    return this.options.weight?.(text) ?? text.length
  }
}

/** A pose that exists already, or that of a feeling. */
const isReadyPose = (plan: BodyPlan | null): boolean =>
  plan !== null && (plan.kind === 'act' || (plan.kind === 'pose' && !fromWords(plan)))
