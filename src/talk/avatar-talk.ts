import type { RestHook } from '../motion/slots'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { Avatar3D } from '../renderer/avatar3d'
import type { FrameState } from '../renderer/frame-state'
import { unit } from '../skeleton/easing'
import type { Frames } from '../skeleton/frames'
import { SIDES, type Side, type Sides } from '../skeleton/sides'
import { Spring } from '../skeleton/talk-smooth'
import { type BodyFrame, bodyFrame, newBodyFrame } from './body-frame'
import { enterNatural, isBusy, leaveNatural } from './body-owner'
import { dropClip, keepBaseClip, natural, TALK_CLIPS, weighBaseClip } from './clips/base-clip'
import type { ClipSegment } from './clips/clip-phrases'
import { TalkClips, type TalkClock } from './clips/talk-clips'
import { hasTail } from './clips/talk-posture'
import { WarpPlayer } from './clips/time-warp'
import { applyClips, ClauseMarks, isUntouched, motionChoices } from './clips/whole-clips'
import type { BeatStroke } from './gestures/beat-strokes'
import type { GestureEntry, QueuedGesture } from './gestures/gesture-entry'
import { countUp, queueGestures } from './gestures/gesture-queue'
import { ShapeScheduler } from './gestures/shape-scheduler'
import { BeatPlanner } from './gestures/talk-beats'
import { moveArms } from './gestures/talking-arms'
import { TalkingHand } from './gestures/talking-hand'
import { TalkingTrunk, type TalkOutput } from './gestures/talking-trunk'
import { TalkingHead } from './head/talking-head'
import { HeldPoseWatch, type ReplyTurn } from './held-pose'
import { trimQueue } from './meaning-frame'
import type { RhythmAnalysis, SpeechPause } from './rhythm/talk-rhythm'
import { beginFrame, newTalkFrame } from './talk-frame'
import { DEFAULT_MODE, MODES, type TalkMode } from './talk-modes'
import { type ClauseKind, DEFAULT_STYLE, STYLES, type TalkStyle, type Tone } from './talk-motions'
import { HEARD, SOUND } from './voice-times'

/** What the talk layer reads of the renderer. */
export type TalkHost = Pick<
  Avatar3D,
  | 'options'
  | 'motion'
  | 'handLayer'
  | 'inertia'
  | 'poseDirector'
  | 'bones'
  | 'boneGroups'
  | 'model'
  | 'root'
  | 'traits'
>

export interface TalkSettings extends TalkClock {
  /** Uniform in [0, 1). All of her choices draw from it. */
  random?(): number
  /** Holds an arm at rest that a talking clip leaves hanging. */
  resting?: RestHook | null
}

/** How quickly things follow, a second. */
const OMEGA = Object.freeze({ presence: 6, clip: 4, legs: 2.5 })
/** Presence below this, and below this speed, is stillness. */
const STILL = Object.freeze({ x: 0.01, v: 0.02 })

/** A syllable is taken for a stressed one from here on. */
const LIKELY = 0.6
const STRESSES = 200
/** Syllables a second at which clips play as they are, and how much they follow. */
const RATE = Object.freeze({ usual: 4, least: 0.85, most: 1.15 })

/**
 * Her body while she speaks: a talking clip under everything, strokes on her stressed syllables and a
 * gesture for what a clause means. It takes her arms only while nothing else has them; otherwise she nods.
 * Times are seconds of the page's clock, except where `now` says milliseconds.
 */
export class AvatarTalk {
  readonly options: Avatar3DOptions
  readonly random: () => number
  readonly restHook: RestHook | null
  /** It has a tail: its arms are legs. */
  readonly cat: boolean

  mode: TalkMode = DEFAULT_MODE
  style: TalkStyle = DEFAULT_STYLE
  tone: Tone = 'calm'
  /** How fast the procedural style plays its clips. */
  rate = 1
  /** The ids that the user ticked; none for the usual ones. */
  chosen: readonly string[] = []

  lastVoice = -1
  /** When the present stretch of her speech began. */
  speakingSince = 0
  /** What she says is a reply, which moves her body, and no mere sound. */
  replies = false
  /** Stressed syllables, heard and coming, in order. */
  stressTimes: number[] = []
  readonly planner: BeatPlanner
  readonly shapes: ShapeScheduler
  /** Gestures to come and under way, by the start of their clause. */
  readonly meaning: QueuedGesture[] = []

  // Her base clip.
  readonly clips: TalkClips
  clip: { readonly id: string; readonly started: number; readonly blend: number | null } | null = null
  phrase: ClipSegment | null = null
  /** What the clip plays over. */
  stance: Frames | null = null
  lastClip = ''
  /** A play of hers is on its way. */
  pending = false
  kind: ClauseKind = 'explaining'
  /** Keys of the phrases played last. */
  readonly recent: string[] = []
  readonly warp = new WarpPlayer()
  readonly clipSpring = new Spring(OMEGA.clip)
  readonly legsSpring = new Spring(OMEGA.legs)
  /** How much she is talking now, 0 to 1. */
  readonly presence = new Spring(OMEGA.presence)

  // Her head and hands, and whole clips.
  readonly trunk = new TalkingTrunk()
  readonly head: TalkingHead
  /** How sad a thing they talk about, 0 to 1. */
  sorrow = 0
  readonly hands: Sides<TalkingHand>
  readonly marks = new ClauseMarks()
  /** The whole clips played last, oldest first. */
  readonly played: string[] = []

  /** Who walks with her legs. */
  yielded: string | null = null

  private readonly now: () => number
  private allowed = true
  private wantedStyle: TalkStyle = DEFAULT_STYLE
  private givenMotions: unknown = null
  private readonly heldPose = new HeldPoseWatch()
  private wasBusy: boolean | null = null
  private readonly body = newBodyFrame()
  private readonly frame = newTalkFrame()

  constructor(
    readonly avatar: TalkHost,
    { now, later, random = Math.random, resting = null }: TalkSettings,
  ) {
    if (!avatar.options) throw new Error('She has no body to talk with')
    this.options = avatar.options
    this.now = now
    this.random = random
    this.restHook = resting
    this.cat = avatar.traits.cat === true || hasTail(this.options.bones)
    this.shapes = new ShapeScheduler({ random })
    this.head = new TalkingHead({ random })
    this.planner = new BeatPlanner({
      random,
      style: DEFAULT_MODE,
      planned: (stroke) => this.shapes.stroke(stroke),
    })
    this.hands = { l: new TalkingHand(avatar, 'l'), r: new TalkingHand(avatar, 'r') }
    this.clips = new TalkClips(avatar, this, { now, later })
  }

  /** Her talking moves her body at all. */
  active(): boolean {
    return this.mode !== 'off' && this.allowed
  }

  /** She has arms that a talking clip can lead; otherwise she only nods as she speaks. */
  get leadsArms(): boolean {
    return this.clips.measurable
  }

  /**
   * A talking clip leads her arms, so that gestures and beats leave them to it. One that can play counts from her first
   * word on: an arm that set out before it would be called back half-way.
   */
  get clipLeads(): boolean {
    return this.style === 'motion' && (this.clips.anyMeasured || this.avatar.motion?.active?.talk === true)
  }

  // Settings. The page repeats them in every frame.

  setMode(mode: unknown): void {
    const next = MODES.find((known) => known === mode) ?? DEFAULT_MODE
    if (next === this.mode) return
    this.mode = next
    this.planner.setStyle(next)
    if (next === 'off') this.release()
    this.renewClips()
  }

  setStyle(style: unknown): void {
    this.wantedStyle = STYLES.find((known) => known === style) ?? DEFAULT_STYLE
    this.syncStyle()
  }

  /** The talking motions that the user ticked; anything but a list stands for the usual ones. */
  setMotions(motions: unknown): void {
    if (motions === this.givenMotions) return
    this.givenMotions = motions
    const chosen: readonly string[] = Array.isArray(motions) ? [...motions] : []
    if (chosen.join() === this.chosen.join()) return
    this.chosen = chosen
    this.syncStyle()
    this.renewClips()
  }

  setAllowed(on: boolean): void {
    if (this.allowed && !on) this.release()
    this.allowed = on
  }

  setTone(tone: unknown): void {
    if (tone === 'calm' || tone === 'excited' || tone === 'angry') this.tone = tone
  }

  /** Whole clips need clips: until hers are listed she talks in the usual style. */
  private syncStyle(): void {
    const next = this.wantedStyle === 'clips' && !this.clips.clipsReady ? DEFAULT_STYLE : this.wantedStyle
    if (next === this.style) return
    this.style = next
    this.release()
    this.preload()
  }

  private renewClips(): void {
    this.clips.changed()
    if (this.clips.begun) this.preload()
  }

  // Her voice.

  /** She is heard at `t`. `goesOn` tells that she has more to say than a mere sound. */
  voice(t: number, goesOn = false): void {
    if (this.speakingSince === 0 || t - this.lastVoice > HEARD.stretch) {
      this.speakingSince = t
      this.replies = false
    }
    this.lastVoice = t
    this.replies ||= goesOn || t - this.speakingSince > SOUND
  }

  /** She pauses. */
  pause(pause: SpeechPause): void {
    this.planner.rest(pause)
    this.boundary(pause.start)
  }

  /** She was interrupted: her gestures end with her voice. Now in ms. */
  cutOff(now: number): void {
    const t = now / 1000
    this.planner.cutOff(t)
    this.head.cutOff(t)
    const { meaning } = this
    for (let i = meaning.length - 1; i >= 0; i--) {
      if (meaning[i].apex > t) meaning.splice(i, 1)
      else meaning[i].t1 = Math.min(meaning[i].t1, t)
    }
    this.stressTimes = this.stressTimes.filter((at) => at <= t)
  }

  /** Queues gestures; gives the queued copy of each, null for one that she doesn't make. */
  gestures(entries: readonly GestureEntry[]): (QueuedGesture | null)[] {
    return this.active() ? queueGestures(this, entries) : entries.map(() => null)
  }

  /** Takes a queued gesture back. */
  withdraw(entry: QueuedGesture): void {
    const place = this.meaning.indexOf(entry)
    if (place >= 0) this.meaning.splice(place, 1)
  }

  /** The first words of an answer of hers are here, a moment before they are heard. */
  answers(text: string): void {
    if (this.active()) this.head.answer(text, this.now() / 1000, this.sorrow)
  }

  /** She says a clause, with or without a gesture. */
  says(clause: GestureEntry): void {
    this.boundary(clause.t0)
    if (this.active()) this.head.hear(clause, this.now() / 1000, this.sorrow)
  }

  /** A clause or a phrase begins at `t`. */
  boundary(t: number): void {
    this.marks.boundary(t, this.now() / 1000)
  }

  /** The whole clips that may be ranked for her words; none while there is nothing to choose. */
  motionChoices(): string[] {
    return motionChoices(this)
  }

  /** Her clips in order of preference for what she says in a span of time. */
  rankMotions(ids: readonly string[], span: { readonly t0: number; readonly t1: number }): void {
    const enabled = this.clips.enabledIds()
    this.marks.rank(
      [...new Set(ids)].filter((id) => enabled.includes(id)),
      span,
      this.now() / 1000,
    )
  }

  /** Plans the strokes of a sentence that is heard from `at` on. */
  plan(analysis: RhythmAnalysis, at: number): BeatStroke[] {
    if (!this.active()) return []
    this.heard(analysis.stresses.map(({ t }) => t + at))
    for (const { start } of analysis.pauses) this.boundary(start + at)
    return this.planner.plan(analysis, at, { earliest: this.now() / 1000 })
  }

  /** A syllable begins that may be stressed: her stroke can still meet it. */
  onset(
    { likely, apex }: { readonly likely: number; readonly apex: number },
    now: number,
  ): BeatStroke | null {
    if (!this.active() || likely < LIKELY) return null
    this.heard([apex])
    return this.planner.add(apex, Math.min(1, likely), { earliest: now, live: true })
  }

  /** How fast she speaks, syllables a second. */
  setRate(syllables: number): void {
    if (syllables > 0) this.rate = Math.min(RATE.most, Math.max(RATE.least, syllables / RATE.usual))
  }

  private heard(times: readonly number[]): void {
    const since = this.now() / 1000 - 1
    const stresses = [...this.stressTimes.filter((t) => t > since), ...times.filter(Number.isFinite)]
    this.stressTimes = stresses.sort((a, b) => a - b).slice(-STRESSES)
  }

  // Her body.

  /** Something else has her body: the talk layer has neither her arms nor her hands. */
  busy(): boolean {
    return isBusy(this)
  }

  /** Takes her to the stance she talks from. Now in ms. */
  enterNatural(now: number): boolean {
    return enterNatural(this, now)
  }

  /** Brings back the pose that she was in before. Now in ms. */
  leaveNatural(now: number): boolean {
    return leaveNatural(this, now)
  }

  /** Whether a pose that is held for her gives way now, and of which kind it is. Now in ms. */
  poseToLeave(now: number, turn: ReplyTurn = {}): 'automatic' | 'made' | null {
    return this.heldPose.toLeave(this, now, turn)
  }

  /** Hands her legs to a walk, or takes them back with null. Answers who has them. */
  yieldTo(owner: string | null): string | null {
    const { motion, inertia } = this.avatar
    const newly = owner !== null && this.yielded === null
    this.yielded = owner
    if (newly) {
      if (motion?.active?.talk || (this.pending && !motion?.active)) motion?.stop({ now: this.now() })
      this.release()
      inertia?.mark('synchronized')
    }
    return this.yielded
  }

  /** Lets go of her body. She blends back to her stance. */
  release(now = this.now()): void {
    dropClip(this, now)
    this.meaning.length = 0
    this.planner.clear()
    this.shapes.clear()
    this.trunk.clear()
    this.head.clear()
    this.marks.clear()
    for (const side of SIDES) this.hands[side].clear(this.avatar)
  }

  // Her clips, ahead of her words.

  /** Set once `prefetch` has done its work. */
  prefetched = false

  /** Reads her talking clips in the background. */
  preload(): void {
    if (this.style === 'procedural') this.clips.stopLoading()
    else this.clips.preload()
  }

  /** For a quiet moment after start-up. */
  prefetch(): void {
    if (this.prefetched) return
    this.prefetched = true
    natural(this)
    this.preload()
    if (this.style === 'procedural') this.clips.prepareSome(TALK_CLIPS.calm)
  }

  // The frame.

  /** Her body's step for a frame, after her pose and before her hands. Null when talking does nothing to her. */
  apply(now: number, { reduce }: Pick<FrameState, 'reduce'>): TalkOutput | null {
    const { handLayer: hands } = this.avatar
    if (!this.active()) {
      if (hands) hands.talking = 0
      return null
    }
    const { frame } = this
    beginFrame(this, frame, now, reduce)
    trimQueue(this, frame.t)
    const whole = this.style === 'clips'
    if (whole) applyClips(this, frame)
    else keepBaseClip(this, frame)
    if (frame.busy !== this.wasBusy) this.avatar.inertia?.mark('synchronized')
    this.wasBusy = frame.busy
    if (!whole) weighBaseClip(this, frame)

    const presence = unit(this.presence.step(frame.recent && !whole ? 1 : 0, frame.dt))
    if (hands) hands.talking = frame.free ? presence : 0
    const output = this.trunk.step(this, frame, presence)
    moveArms(this, frame, presence)
    return reduce ? null : output
  }

  /** Her upper body now, in the world; null without both arms. The same object every time. */
  bodyFrame(): BodyFrame | null {
    this.avatar.root.updateMatrixWorld(true)
    return bodyFrame(this.avatar, this.body)
  }

  /** How much of an arm the talking clip holds at rest, 0 to 1. */
  restShare(side: Side): number {
    const clip = this.avatar.motion?.active
    return unit((clip?.talk && clip.restShare?.[side]) || 0)
  }

  /** Whether a hand shows a number at `t`, or is on its way to or from one. */
  countUp(t: number): boolean {
    return countUp(this, t)
  }

  /** Nothing of her moves because of her talking. Now in ms. */
  quiet(now: number): boolean {
    if (!this.active()) return true
    return !this.stirs(now / 1000) && !this.avatar.motion?.active?.talk
  }

  /** Her talking still needs frames. Now in ms. */
  animating(now: number): boolean {
    if (!this.active()) return false
    const clip = this.avatar.motion?.active
    const moves = clip?.talk && (clip.untouched || this.clipSpring.x > STILL.x)
    return this.stirs(now / 1000) || moves === true || this.avatar.handLayer?.moving(now) === true
  }

  private stirs(t: number): boolean {
    const { x, v } = this.presence
    return (
      t - this.lastVoice < HEARD.settling ||
      this.planner.strokes.some(({ apex, recoil }) => apex + recoil > t) ||
      this.meaning.length > 0 ||
      Math.abs(v) > STILL.v ||
      x > STILL.x
    )
  }

  /** A talking clip shows exactly as authored. Now in ms. */
  untouched(now: number): boolean {
    return isUntouched(this, now)
  }
}
