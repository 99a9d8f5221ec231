import type { NamedClip } from '../companion/motion-names'
import type { LookPreview } from '../looks/look-preview'
import type { MyPoseEntry, PoseStudio } from '../poses/studio/pose-studio'
import { Ahead } from './ahead'
import type { AheadJob } from './ahead-job'
import { mayBeAboutHer } from './body-hint'
import { type BodyPlan, fromWords, type PlanKind, SUBJECT, type Subject } from './body-plan'
import { BodyTurns } from './body-turns'
import { CallLines } from './call-lines'
import type { OnComing } from './change-look'
import { Newest } from './newest'
import type { OwnPose } from './own-poses'
import type { PoseChoice } from './pose-choice'
import { openingLine, verifiedResult } from './result-lines'
import { discardShown, saveShown } from './save-discard'
import { worded } from './sentence'
import { isCertain, SentenceReader } from './sentence-reader'
import { CANCELLED, failed, type StyleResult } from './style-result'
import type { Decide, Stylist } from './stylist'

/** What became of a turn. */
export interface BodyResult {
  readonly handled: true
  readonly kind?: PlanKind
  readonly ok?: boolean
  /** Begins "Done: " or "Not done: ". */
  readonly text?: string
  /** Nobody knows yet what became of it. */
  readonly cancelled?: true
  /** The voice model has been given it to say. */
  readonly isTold?: true
}

/** How a request came: typed, by push to talk or an agent, or in the words of a call. */
export type Via = 'typed' | 'pushed' | 'call'

/** How a plan under way was asked for. */
export interface PlanVoice {
  readonly spoken: boolean
  readonly pushed: boolean
}

export interface BodyRouteOptions {
  readonly stylist: Stylist
  readonly looks: LookPreview
  readonly poses: PoseStudio
  readonly decide: Decide
  /** The decision service may be asked. */
  rulo(): boolean
  /** Only the plain phrase rules count. */
  before(): boolean
  clips(): readonly NamedClip[]
  /** She holds a made pose that words may change. */
  holding(): boolean
  /** Pose id to description. */
  readonly poseLibrary: Readonly<Record<string, string>>
  poseChoices(): {
    readonly presets: readonly OwnPose[]
    readonly mine: readonly MyPoseEntry[]
    readonly current: string
  }
  /** Says a text to the voice model; false when no call is on. */
  tellHer(text: string): boolean
  /** A call is on. Whoever hands a request on in it has words of its own for setting about it. */
  calling(): boolean
  /** Her line outside a call. */
  answer(text: string): void
  /** The user's turns so far. */
  count(): number
  /** How the newest plan under way was asked for; null when there is none. */
  speaking(how: PlanVoice | null): void
  done(result: BodyResult): void
  /** Milliseconds. */
  now(): number
  weight(text: string): number
  uuid(): string
  /** Runs something once, so many ms from now. */
  later(run: () => void, ms: number): unknown
  cancel(timer: unknown): void
}

export interface RunOptions {
  /** The turn of the conversation; without it the plan counts as a turn of its own. */
  readonly turn?: string
  readonly via?: Via
  /** What was made ahead; by default a call's plan takes what was made for its turn. */
  readonly job?: AheadJob | null
}

/** A hand-off that waits for what becomes of its turn. */
interface Waiter {
  readonly turn: string
  readonly tell: (result: BodyResult) => void
}

const HAND_OFF_WAITS = 45_000 // ms
const KEPT_RESULTS = 16
const NO_ANSWER: BodyResult = Object.freeze({ handled: true, cancelled: true })

/**
 * The one place where everything meets that is asked of her body: the words of a call, the turns that the voice model
 * hands off, the agent's tool and the menus. One turn comes to one plan at most, and the road that hears it first
 * carries it out. Moves are not among the plans: they have a system of their own.
 */
export class BodyRoute {
  readonly turns = new BodyTurns()
  readonly ahead: Ahead
  private readonly lines: CallLines
  private readonly results = new Newest<BodyResult>(KEPT_RESULTS)
  /** Plans of turns that the decision service is still being asked about. */
  private readonly deciding = new Newest<Promise<BodyPlan | null>>(KEPT_RESULTS)
  private readonly delegated = new Set<Waiter>()
  /** Turns by the order in which they came. */
  private readonly places = new Newest<number>(KEPT_RESULTS)
  private lastPlace = 0
  /** The places of the latest turns that have changed her clothes and her body. */
  private readonly changedBy: Record<Subject, number> = { clothes: 0, body: 0 }
  /** How each plan under way was asked for, the newest last: one may begin while a show goes on. */
  private voices: readonly PlanVoice[] = []
  private readonly reader: SentenceReader

  constructor(private readonly host: BodyRouteOptions) {
    const { stylist, weight, later, cancel } = host
    this.reader = new SentenceReader(host)
    this.ahead = new Ahead({
      ask: (text) => this.reader.ask(text),
      make: (plan) => stylist.ahead(plan),
      context: () => this.reader.context(),
      weight,
      later,
      cancel,
    })
    this.lines = new CallLines({
      now: host.now,
      later,
      cancel,
      plan: (text, turn) => this.plan(text, { turn }),
      claimed: (turn) => this.turns.kind(turn),
      // After a move, a look that nobody is sure of was a guess at the same wish.
      isOpen: (turn, { kind, explicit }) =>
        this.turns.kind(turn) === null || (explicit === true && this.turns.isOpen(turn, kind)),
      claim: (turn, kind) => this.turns.claim(turn, kind),
      make: (plan, turn) => void this.run(plan, { turn, via: 'call' }),
      drop: (turn) => void this.ahead.settle(turn, null),
    })
  }

  /** A growing line of the user's in a call. Done when the questions that it raises are answered. */
  async heardPartial(
    id: string,
    words: string,
    { continues = false, ahead = true }: { readonly continues?: boolean; readonly ahead?: boolean } = {},
  ): Promise<void> {
    // Its last word counts: the user may do something by hand before the line is known to be over.
    this.places.set(id, ++this.lastPlace)
    const whole = continues ? this.lines.extend(id, words) : words
    if (ahead && !this.host.before()) await this.ahead.partial(id, whole)
  }

  /** Hears a line of the user's, whoever answers it: "them" may mean the shoes that it speaks of. */
  overhear(line: string): void {
    this.reader.overhear(line)
  }

  /** A line with what was spoken of before in the place of "them" or "it". */
  named(line: string): string {
    return this.reader.named(line)
  }

  /** Whether a line of a call is more than talk. */
  isMeantForHer(text: string): boolean {
    return this.reader.isMeantForHer(text)
  }

  /** A finished line of the user's in a call. True when it was about her body. */
  heard(
    line: { readonly id: string; readonly text: string; readonly continues?: boolean },
    { others = true }: { readonly others?: boolean } = {},
  ): boolean {
    const { id, text, continues = false } = line
    this.placeOf(id)
    this.overhear(text)
    const isMeant = this.reader.isMeantForHer(text)
    const plan = isMeant ? this.reader.rules(text) : null
    const read = (words: string) => this.reader.rules(words)
    if (this.lines.hear({ id, text, continues: continues && others }, plan, read)) return true
    const mayAsk = isMeant && this.host.rulo()
    if (plan && plan.kind !== 'motion' && (!mayAsk || isCertain(plan))) {
      return this.lines.claim(id, plan, text)
    }
    if (mayAsk && others && (plan || mayBeAboutHer(text))) {
      void this.decide(id, text).then((decided) => this.lines.claim(id, decided, text))
      return plan !== null && plan.kind !== 'motion'
    }
    this.ahead.settle(id, null)
    return false
  }

  /** A turn that the voice model handed off. Null when the turn isn't about her body; else what became of it. */
  handOff({ turnId: turn }: { readonly turnId: string }, text: string): Promise<BodyResult | null> | null {
    const plan = this.reader.rules(text)
    const taken = this.lines.kindOf(turn)
    const kind = taken ?? plan?.kind
    if (kind === 'motion') return null
    if (taken === null && (!plan || !isCertain(plan)) && this.host.rulo()) {
      const decided =
        this.deciding.get(turn) ?? (plan || mayBeAboutHer(text) ? this.decide(turn, text) : null)
      return decided && this.takeDecided(turn, text, decided)
    }
    if (!kind) return null
    if (taken === null) this.lines.claim(turn, plan, text)
    return this.resultOf(turn)
  }

  /** What a sentence asks by its words alone. */
  rules(text: string): BodyPlan | null {
    return this.reader.rules(text)
  }

  /** The pose that words come to when they are known to ask for one: "shrug" might be a move. */
  pose(words: string): PoseChoice | null {
    return this.reader.pose(words)
  }

  /** The plan of a finished sentence: by the rules, or with the decision service's help. */
  async plan(
    text: string,
    { turn = '', isHers }: { readonly turn?: string; readonly isHers?: boolean } = {},
  ): Promise<BodyPlan | null> {
    return this.reader.plan(text, () => (turn ? this.ahead.known(turn, text) : undefined), isHers)
  }

  /** A request has come that is yet to be understood: it gives way to whatever comes later. */
  expect(turn: string): void {
    this.placeOf(turn)
  }

  /** The user changes this of her by hand: what was asked for before and would change it again gives way. */
  giveWay(subject: Subject): void {
    this.changedBy[subject] = ++this.lastPlace
    this.host.stylist.giveWay(subject)
  }

  /** Carries a plan out, once for its turn. True when it was done. */
  async run(plan: BodyPlan, options: RunOptions = {}): Promise<boolean> {
    const { turn = `body-${this.host.uuid()}`, via = 'typed' } = options
    const { host } = this
    const { kind } = plan
    if (kind === 'motion' || !this.turns.claim(turn, kind, host.count())) {
      if (options.job === undefined) this.ahead.settle(turn, null)
      return false
    }
    const subject = SUBJECT[kind]
    if (subject) {
      const place = this.placeOf(turn)
      if (place < this.changedBy[subject]) {
        // Understood only after something later had begun, it would undo that.
        this.ahead.settle(turn, null)
        this.finish(turn, kind, via, CANCELLED)
        return false
      }
      this.changedBy[subject] = place
    }
    const job = options.job ?? (via === 'call' ? this.ahead.settle(turn, plan) : null)
    const open = (isAsAsked = true) => {
      const isSaid = via === 'call' || (via === 'pushed' && host.calling())
      const opening = isSaid ? '' : openingLine(plan, isAsAsked)
      if (opening) host.answer(opening)
    }
    // Of new clothes she promises nothing before she knows that she has them, and of no pose that nobody here can write.
    const isSure = kind !== 'look' && kind !== 'restyle' && (!fromWords(plan) || host.poses.writes())
    if (isSure) open()
    const voice = { spoken: via === 'call', pushed: via === 'pushed' }
    this.speak([...this.voices, voice])
    const result = await this.carryOut(plan, via, job, isSure ? undefined : open)
    this.speak(this.voices.filter((other) => other !== voice))
    this.finish(turn, kind, via, result)
    return result.ok
  }

  /** What became of a turn, or of the line that it was one sentence with. */
  resultFor(turn: string): BodyResult | null {
    return this.results.get(turn) ?? this.results.get(this.lines.linked(turn)) ?? null
  }

  private placeOf(turn: string): number {
    const place = this.places.get(turn) ?? ++this.lastPlace
    this.places.set(turn, place)
    return place
  }

  private speak(voices: readonly PlanVoice[]): void {
    this.voices = voices
    this.host.speaking(voices.at(-1) ?? null)
  }

  private async carryOut(
    plan: BodyPlan,
    via: Via,
    job: AheadJob | null,
    comes?: OnComing,
  ): Promise<StyleResult> {
    const { stylist } = this.host
    try {
      if (plan.kind === 'save') return await saveShown(stylist, plan)
      if (plan.kind === 'discard') return await discardShown(stylist, plan)
      const result = await stylist.run(plan, { job, via: via === 'typed' ? 'typed' : 'said', comes })
      return result ?? failed(worded(plan.lang, 'I couldn’t do that.', '这个我做不到。'))
    } catch (error) {
      return failed(error instanceof Error ? error.message : String(error))
    }
  }

  /** Keeps the result, and tells it to whoever asked. */
  private finish(turn: string, kind: PlanKind, via: Via, { ok, text, cancelled, asks }: StyleResult): void {
    const { host } = this
    const line = cancelled ? 'cancelled' : text
    const result: BodyResult = { handled: true, kind, ok, text: `${ok ? 'Done' : 'Not done'}: ${line}` }
    this.results.set(turn, result)
    const waiting = [...this.delegated].filter((waiter) => this.resultFor(waiter.turn) === result)
    for (const { tell } of waiting) tell(result)
    // Another road that asks about the same words has nothing left to say.
    if (waiting.length > 0) this.results.set(turn, { ...result, isTold: true })
    if (cancelled) return
    if (SUBJECT[kind] === 'clothes') this.reader.dressed(ok)
    this.reader.asks(asks ?? null)
    if (via !== 'call') host.answer(text)
    else if (waiting.length === 0 && host.tellHer(verifiedResult(kind, { ok, text })))
      this.results.set(turn, { ...result, isTold: true })
    host.done(result)
  }

  /** What becomes of a turn. Whoever waits for it tells it: the voice model doesn't hear of it by itself. */
  resultOf(turn: string): Promise<BodyResult> {
    const result = this.resultFor(turn)
    if (result) return Promise.resolve(result)
    return new Promise((resolve) => {
      const tell = (answer: BodyResult) => {
        this.host.cancel(timer)
        this.delegated.delete(waiter)
        resolve(answer)
      }
      const waiter = { turn, tell }
      const timer = this.host.later(() => tell(NO_ANSWER), HAND_OFF_WAITS)
      this.delegated.add(waiter)
    })
  }

  /** Has a turn's plan decided once, whoever asks for it meanwhile. */
  private decide(turn: string, text: string): Promise<BodyPlan | null> {
    const decided = this.plan(text, { turn })
    this.deciding.set(turn, decided)
    void decided.then(() => this.deciding.delete(turn))
    return decided
  }

  private async takeDecided(
    turn: string,
    text: string,
    decided: Promise<BodyPlan | null>,
  ): Promise<BodyResult | null> {
    this.lines.claim(turn, await decided, text)
    const kind = this.lines.kindOf(turn)
    return kind && kind !== 'motion' ? this.resultOf(turn) : null
  }
}
