import { isChosen } from '../options/artist-gate'
import type { FaceDirector } from '../renderer/face/face-director'
import { EXPRESSIONS, expressionNames, type FaceFrame } from '../renderer/face/felt-expressions'
import { type Timers, withinAwake } from '../renderer/patience'
import { AccountReminders } from './account-reminders'
import { asksToStand, lineMeant } from './asked-motion'
import { CompanionController } from './avatar3d-companion'
import { CallHistory } from './call-history'
import type { CaptionRow } from './caption-row'
import { conversationReaction } from './conversation-reaction'
import type { AskInstinct, DecisionRequest, DecisionResult } from './decisions'
import type { FaceOption } from './face-choice'
import { type FaceRig, FeltFace } from './felt-face'
import { InstinctClient, type ReplySetting } from './instinct-client'
import { type Performance, Performances } from './performances'
import { isAskedFor } from './reaction-slot'
import { replyAvatarAction } from './reply-action'
import type { ReplyDecision } from './reply-question'
import { actionFor, type MovingRig, type RigAction } from './rig-action'

/** The character as her conversation moves her. */
export type InstinctRig = MovingRig & FaceRig

/** What a move of hers answers. */
export interface Answered {
  /** The turn of the user's. */
  readonly turn: string
  /** "action:" and what her reply promised, when it is no mood. */
  readonly promise: string | null
  /** She was asked to get up for it. */
  readonly upright: boolean
}

export interface InstinctOptions {
  readonly decide: AskInstinct
  /** Null before she is here. */
  avatar(): InstinctRig | null
  /** Moves her. False when what she promised was done already. */
  perform(action: RigAction, answered: Answered): unknown
  /** Somebody sees her, so she may act. */
  visible(): boolean
  readonly clock: Timers & { now(): number }
  random(): number
  /** A line for the log. */
  log(text: string): void
  /** A line for the user. */
  notify(text: string): void
  /** She may act at all. Always, unless the host has a switch. */
  enabled?(): boolean
  /** She shows a listener's face. */
  listening?(): boolean
}

/** How long an answer is waited for, ms. Her local face shows meanwhile. */
const WAIT = Object.freeze({ listen: 1100, reply: 1400, warm: 5500 })
const SETTLES = 1200 // ms after her row last grew
const MANUAL = 4000 // ms without moves of her own after somebody moved her
/** She has gone on after a promise for so long, and the service hasn't said what she does, ms. */
const GOES_ON = 700
const READ = 2000 // characters of a row
const EARLIER = 6 // turns

/** How strongly a face shows, by what it was read from. */
const STRENGTH = Object.freeze({ heard: 0.8, saying: 0.7, said: 0.85, decided: 1 })

const FACES: readonly FaceOption[] = Object.freeze(
  expressionNames.map((id) => ({ id, when: EXPRESSIONS[id].when, family: EXPRESSIONS[id].family })),
)

const NO_FACE: FaceFrame = Object.freeze({
  channels: Object.freeze({}),
  mood: Object.freeze({ smile: 0, sad: 0, surprise: 0, anger: 0 }),
  presence: 0,
})

/** Where in the call a question was asked. Its answer counts only while this still holds. */
interface Moment {
  readonly epoch: number
  readonly turn: string
  readonly avatar: InstinctRig
}

/** A promise is made with the end of its sentence, once more follows. */
const WHOLE_SENTENCES = /^.*(?:[.!](?= )|[。！])(?=.*[\p{L}\p{N}])/su

/** A row of hers that may still grow. */
interface OpenRow {
  readonly id: string
  readonly text: string
  readonly timer: number
}

/**
 * Reads a call's caption rows for her face and her body. Local rules give her a face at once; the decision
 * service's answer shows over it when it comes in time. Times are page time in ms.
 */
export class AvatarInstinct {
  companion: CompanionController
  active = false
  /** The decision service can be asked in this call. */
  available = false
  /** The service is being opened. */
  warming = false

  private readonly felt: FeltFace
  private readonly performances: Performances
  private readonly reminders: AccountReminders
  /** The user's own switch for moods in her body outlasts a call. */
  private reactions = true

  private client: InstinctClient
  private history = new CallHistory()
  /** Rises with every call. */
  private sessionEpoch = 0
  /** Rises whenever answers under way lose their meaning. */
  private epoch = 0
  /** The row of the user's that her reply answers. */
  private turn = ''
  private user = { id: '', text: '', start: Number.NEGATIVE_INFINITY }
  private lastRole = ''
  private openRow: OpenRow | null = null
  /** Her newest row, and whether she has moved for it. */
  private newest: { readonly row: CaptionRow; moved: boolean } | null = null
  /** The whole sentences of her row, as far as they were read for promises, and what the service finds none in. */
  private sentences = ''
  private idle = { id: '', text: '' }
  /** The service has left the latest question about a reply of hers without an answer. */
  private isSilent = false
  /** Her last row that was read as finished. */
  private finalized = ''
  /** The newest row that came while the service was being opened. */
  private pendingCaption: CaptionRow | null = null
  private manualUntil = 0
  /** She spoke at the last frame. */
  private speaking = false

  constructor(private readonly options: InstinctOptions) {
    const { clock, random, notify } = options
    this.felt = new FeltFace(clock.now, random)
    this.reminders = new AccountReminders(notify)
    this.performances = new Performances(clock.now, random)
    this.companion = new CompanionController(random)
    this.client = this.createClient()
  }

  /** Her face as the call has it, apart from the faces that the app asks for. */
  get face(): FaceDirector {
    return this.felt.director
  }

  /** A fresh session for a call. Settles once the service has answered or kept her waiting. */
  async start(): Promise<void> {
    this.reset()
    this.active = true
    if (!this.mayAct()) return
    const { sessionEpoch } = this
    this.warming = true
    const answer = await this.inTime(this.options.decide({ kind: 'warm' }), WAIT.warm)
    if (sessionEpoch !== this.sessionEpoch || !this.active) return
    const state = answer?.state ?? 'unavailable'
    this.warming = false
    this.available = state !== 'off'
    this.reminders.notice(state)
    const meanwhile = this.available && state !== 'ready' ? '; retrying each turn, local rules meanwhile' : ''
    this.options.log(`Rulo presentation ${state}${meanwhile}`)
    const { pendingCaption } = this
    this.pendingCaption = null
    if (pendingCaption && this.available) this.receive(pendingCaption)
  }

  /** Forgets the call. What she was asked to play and the user's switch stay. */
  reset(): void {
    this.closeRow()
    this.sessionEpoch++
    this.epoch++
    this.turn = ''
    this.user = { id: '', text: '', start: Number.NEGATIVE_INFINITY }
    this.lastRole = ''
    this.newest = null
    this.finalized = ''
    this.sentences = ''
    this.isSilent = false
    this.pendingCaption = null
    this.active = false
    this.available = false
    this.warming = false
    this.manualUntil = 0
    this.felt.clear()
    this.history = new CallHistory()
    this.companion = new CompanionController(this.options.random)
    this.companion.reactions = this.reactions
    this.client = this.createClient()
  }

  /** Somebody else moves her: what is pending is dropped, and her own moves wait for a while. */
  pause(): void {
    this.epoch++
    this.closeRow()
    this.companion.pendingReaction = null
    this.pendingCaption = null
    if (this.turn) this.companion.performedTurns.add(this.turn)
    this.manualUntil = this.options.clock.now() + MANUAL
  }

  /** One caption event. The same row comes again each time it grows. */
  receive(row: CaptionRow): void {
    const avatar = this.options.avatar()
    if (!this.active || !this.mayAct() || !avatar || !row.id) return
    if (typeof row.text !== 'string' || !row.text.trim()) return
    if (row.role === 'user') this.hearUser(row, avatar)
    else if (row.role === 'assistant') this.hearHer(row, avatar)
  }

  /** Her face now. A reaction that is due moves her; with `blocked` it is held back. */
  frame(now: number, speaking: boolean, blocked: boolean): FaceFrame {
    this.speaking = speaking
    if (!this.active || !this.isEnabled()) return NO_FACE
    const avatar = this.options.avatar()
    if (avatar?.motion && now >= this.manualUntil) this.react(avatar, now, blocked)
    return this.face.frame(now, speaking)
  }

  /** What a reaction comes to on this rig, or null. `last` is the clip that she must not play again. */
  actionFor(reaction: string, avatar: MovingRig, last: string | null = null): RigAction | null {
    return actionFor(reaction, avatar, this.performances, last)
  }

  /** She plays a clip that she was asked for. */
  notePerformed(clip: string): void {
    this.performances.note(clip)
  }

  lastPerformed(): Performance | null {
    return this.performances.last()
  }

  private hearUser(row: CaptionRow, avatar: InstinctRig): void {
    const { id, start_ms: start } = row
    // An older row that grows again changes nothing.
    if (start < this.user.start) return
    // The transcript may be slower than she is: she has answered what was said before she began.
    const reply = this.newest && start < this.newest.row.start_ms ? this.newest : null
    if (id !== this.user.id) {
      this.epoch++
      this.closeRow()
      this.companion.pendingReaction = null
      this.turn = id
      if (reply?.moved) this.companion.performedTurns.add(id)
    }
    const text = row.text.slice(-READ)
    this.user = { id, text, start: Number.isFinite(start) ? start : this.user.start }
    if (this.warming) this.pendingCaption = row
    this.history.note({ id, role: 'user', text })
    if (reply) {
      this.finalized = ''
      this.hearHer(reply.row, avatar)
      return
    }
    this.lastRole = 'user'
    if (this.speaking || this.options.listening?.() === false) return
    this.felt.feel(avatar, text, STRENGTH.heard)
    if (this.available) void this.askListener(text, this.moment(avatar))
  }

  private async askListener(text: string, moment: Moment): Promise<void> {
    const { turn, avatar } = moment
    const context = { history: this.history.without(turn), character: nameOf(avatar) }
    const decision = await this.client.userPartial(turn, text, context)
    if (decision && this.isCurrent(moment) && this.lastRole !== 'assistant') {
      this.felt.follow(avatar, decision, STRENGTH.heard)
    }
  }

  private hearHer(row: CaptionRow, avatar: InstinctRig): void {
    const { id, start_ms: start, end_ms: end } = row
    // It was over before the user began: a correction of what has been answered since.
    if (Number.isFinite(start) && end <= this.user.start) return
    if (this.warming) this.pendingCaption = row
    this.newest = { row, moved: this.newest?.row.id === id && this.newest.moved }
    this.lastRole = 'assistant'
    this.turn ||= id
    const text = row.text.slice(-READ)
    this.felt.feel(avatar, text, STRENGTH.saying)
    const moment = this.moment(avatar)
    const context = this.replyContext(id, avatar)
    const asked = this.history.without(this.user.id).filter(({ role }) => role === 'user')
    const earlier = asked.map((line) => line.text).reverse()
    const user = lineMeant(this.user.text, context.clips, earlier)
    const reply = { id, text, user, moment, context }
    // Her hand goes up with her hello, not when she has introduced herself.
    if (this.saysHello && conversationReaction('', text, null) === 'greeting') this.apply(null, reply, true)
    if (this.available) void this.askAhead(reply)
    this.readAhead(reply)
    if (this.openRow) this.options.clock.cancel(this.openRow.timer)
    const timer = this.options.clock.later(() => void this.finish(reply), SETTLES)
    this.openRow = { id, text, timer }
  }

  /** Asks about a reply that she is still saying. */
  private async askAhead(reply: Reply): Promise<void> {
    const { id, moment, user, text, context } = reply
    const decision = await this.client.assistantPartial(moment.turn, user, text, context)
    if (!decision) return
    if (!decision.suggestion) this.idle = { id, text }
    this.apply(decision, reply, decision.suggestion !== null)
  }

  /** Nobody waits for her last word to see her do what her first ones promise, whether or not the service answers. */
  private readAhead(reply: Reply): void {
    const { id, text } = reply
    const [said = ''] = WHOLE_SENTENCES.exec(text) ?? []
    const sentences = `${id}\n${said}`
    if (!said || sentences === this.sentences) return
    this.sentences = sentences
    if (!promises(reply, said)) return
    const keep = () => {
      const { idle, newest } = this
      const now = newest?.row.id === id ? newest.row.text.slice(-READ) : text
      // She may have taken it back meanwhile.
      const isMeant = !(idle.id === id && idle.text.startsWith(said)) && promises(reply, now)
      if (isMeant) this.apply(null, { ...reply, text: now }, true)
    }
    this.options.clock.later(keep, this.available && !this.isSilent ? GOES_ON : 0)
  }

  /** Her row has stopped growing. */
  private async finish(reply: Reply): Promise<void> {
    const { id, text, user, moment, context } = reply
    this.closeRow()
    const row = `${id}\n${text}`
    if (!this.isCurrent(moment) || row === this.finalized) return
    this.finalized = row
    this.felt.feel(moment.avatar, text, STRENGTH.said)
    if (this.isSilent && promises(reply, text)) this.apply(null, reply, true)
    const answer = await this.client.assistantFinal(user, text, context)
    if (answer !== 'superseded') this.apply(answer.decision, reply, true)
  }

  /** Shows a decision about her reply and, when it may move her, hands the reply on. */
  private apply(
    decision: ReplyDecision | null,
    { text, user, moment, context }: Reply,
    moves: boolean,
  ): void {
    if (!this.isCurrent(moment)) return
    if (decision) this.felt.follow(moment.avatar, decision, STRENGTH.decided)
    const now = this.options.clock.now()
    if (!moves || now < this.manualUntil) return
    this.companion.consider(user, text, decision?.suggestion ?? null, now, {
      clips: context.clips,
      turnID: moment.turn,
      reaction: decision?.reaction,
      ranking: decision?.ranking,
      performed: this.lastPerformed(),
    })
  }

  /** Hands the due reaction to her face, to the user's switch or to her body. */
  private react(avatar: InstinctRig, now: number, blocked: boolean): void {
    const { companion } = this
    const { motion, options } = avatar
    const pending = companion.pendingReaction
    if (!motion || !pending) return
    const asked = isAskedFor(pending)
    const isHello = this.saysHello && pending.kind === 'greeting' && motion.active?.talk !== true
    const busy = !asked && !isHello && isPlaying(motion)
    const hasProp = isChosen(options?.selection.prop)
    const due = companion.takeReaction(now, motion.clips, blocked || busy, { hasProp })
    if (!due) return
    if (due === 'action:smile' || due === 'action:laugh') {
      this.felt.show(avatar, due.slice('action:'.length), STRENGTH.decided)
      return
    }
    if (due === 'action:reactions-on' || due === 'action:reactions-off') {
      this.reactions = due === 'action:reactions-on'
      companion.reactions = this.reactions
      return
    }
    const last = pending.fresh ? (this.lastPerformed()?.id ?? null) : null
    const action = this.actionFor(due, avatar, last)
    if (!action) return
    const upright = asked && asksToStand(this.user.text)
    void this.perform(action, { turn: pending.turnID, promise: asked ? due : null, upright })
  }

  private async perform(action: RigAction, answered: Answered): Promise<void> {
    const clip = answered.promise && action.startsWith('motion:') ? action.slice('motion:'.length) : ''
    try {
      const done = this.options.perform(action, answered)
      if (answered.promise && this.newest) this.newest.moved = true
      if (done !== false) this.notePerformed(clip)
      await done
    } catch {
      this.options.log('Rulo motion unavailable')
    }
  }

  /** Her open row stays known, though nothing more comes of it: the user has answered it. */
  private closeRow(): void {
    const { openRow } = this
    if (!openRow) return
    const { id, text, timer } = openRow
    this.options.clock.cancel(timer)
    this.openRow = null
    this.history.note({ id, role: 'assistant', text })
  }

  /** She is saying her first line of the call. */
  private get saysHello(): boolean {
    return this.history.without().every(({ role }) => role === 'user')
  }

  private replyContext(id: string, avatar: InstinctRig): ReplySetting {
    return {
      clips: avatar.motion?.clips ?? new Map(),
      character: nameOf(avatar),
      history: this.history.without(this.user.id, id).slice(-EARLIER),
    }
  }

  private moment(avatar: InstinctRig): Moment {
    return { epoch: this.epoch, turn: this.turn, avatar }
  }

  private isCurrent({ epoch, turn, avatar }: Moment): boolean {
    const same = epoch === this.epoch && turn === this.turn && avatar === this.options.avatar()
    return same && this.active && this.mayAct()
  }

  private isEnabled(): boolean {
    return this.options.enabled?.() ?? true
  }

  private mayAct(): boolean {
    return this.isEnabled() && this.options.visible()
  }

  private createClient(): InstinctClient {
    return new InstinctClient({
      decide: (request) => this.decide(request),
      active: () => this.active && this.available && this.mayAct(),
      faces: FACES,
      now: this.options.clock.now,
    })
  }

  /** A question whose answer comes in time or not at all. */
  private async decide(request: DecisionRequest): Promise<DecisionResult | null> {
    const limit = request.kind === 'listen' ? WAIT.listen : WAIT.reply
    const result = await this.inTime(this.options.decide(request), limit)
    if (request.kind === 'reply') this.isSilent = result === null
    if (result) this.reminders.notice(result.state)
    return result
  }

  /** What comes later is dropped. */
  private inTime(answer: Promise<DecisionResult | null>, ms: number): Promise<DecisionResult | null> {
    return withinAwake(ms, answer, 'No answer', { timers: this.options.clock }).catch(() => null)
  }
}

/** A row of hers with all that its answers need. */
interface Reply {
  readonly id: string
  readonly text: string
  /** The line of the user's that it answers. */
  readonly user: string
  readonly moment: Moment
  readonly context: ReplySetting
}

/** Whether words of hers promise a move by themselves. */
const promises = ({ user, context }: Reply, words: string): boolean =>
  replyAvatarAction(user, words, null, context.clips) !== null

/** A talking clip stays for a while after her words, held and unseen. It keeps nothing from showing. */
const isPlaying = ({ active, pending }: NonNullable<InstinctRig['motion']>): boolean =>
  pending !== null || (active !== null && !(active.talk && active.rate === 0))

const nameOf = ({ options }: InstinctRig): string => options?.data.name ?? ''
