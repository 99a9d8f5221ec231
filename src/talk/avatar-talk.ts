import type { AvatarHands } from '../hands/avatar3d-hands'
import { isChosen } from '../options/artist-gate'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { Frames } from '../options/frames'
import { POSE_KEYS } from '../options/look-selection'
import { Spring, Springs } from '../options/talk-smooth'
import type { Avatar3D } from '../renderer/avatar3d'
import type { FrameState } from '../renderer/frame-state'
import { SIDES, type Side, type Sides } from '../renderer/rig/sides'
import { dropClip, keepBaseClip, natural, TALK_CLIPS, weighBaseClip } from './base-clip'
import { beatArm } from './beat-arm'
import { type BeatSample, type BeatStroke, stillSample } from './beat-strokes'
import { type BodyFrame, bodyFrame, newBodyFrame } from './body-frame'
import { enterNatural, isBusy, leaveNatural } from './body-owner'
import type { ClipSegment } from './clip-phrases'
import type { GestureEntry, QueuedGesture } from './gesture-entry'
import { countUp, queueGestures } from './gesture-queue'
import { HeldPoseWatch, type ReplyTurn } from './held-pose'
import { placeGestures, trimQueue } from './meaning-frame'
import type { RestingArms } from './resting-arms'
import { ShapeScheduler } from './shape-scheduler'
import { BeatPlanner } from './talk-beats'
import { TalkClips, type TalkClock } from './talk-clips'
import { DEFAULT_MODE, MODES, type TalkMode } from './talk-modes'
import { type ClauseKind, DEFAULT_STYLE, STYLES, type TalkStyle, type Tone } from './talk-motions'
import type { RhythmAnalysis, SpeechPause } from './talk-rhythm'
import { TalkingHand } from './talking-hand'
import { WarpPlayer } from './time-warp'
import { HEARD } from './voice-times'
import { ClauseMarks, isUntouched, keepWholeClips, motionChoices } from './whole-clips'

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
  | 'characterId'
>

export interface TalkSettings extends TalkClock {
  /** Uniform in [0, 1). All of her choices draw from it. */
  random?(): number
  resting?: RestingArms | null
}

/** What talking adds to her head and does with her torso, radians. A positive pitch nods down; sway goes to her left. */
export interface TalkOutput {
  readonly head: { pitch: number; yaw: number; roll: number }
  readonly torso: { lean: number; sway: number }
}

/** One frame, as every part of the talk layer sees it. */
export interface TalkFrame {
  /** Page time, ms, and the same in seconds. */
  now: number
  t: number
  /** Since the last frame, seconds. */
  dt: number
  /** She is speaking. */
  talking: boolean
  /** She spoke a moment ago. */
  recent: boolean
  /** Something else has her body. */
  busy: boolean
  reduce: boolean
  /** Her arms are the talk layer's. */
  free: boolean
}

/** The longest step that springs take, and the first one, seconds. */
const STEP = Object.freeze({ most: 0.1, first: 1 / 60 })
/** How quickly things follow, a second. */
const OMEGA = Object.freeze({ presence: 6, clip: 4, legs: 2.5, output: 40 })
/** Where a clip moves her by itself, beats add only this much. */
const OVER_PHRASES = Object.freeze({ head: 0.5, torso: 0.4 })
/** The slow sway of somebody who is present, radians. */
const SWAY = Object.freeze({ sway: 0.012, lean: 0.006, roll: 0.01 })
/** Presence below this, and below this speed, is stillness. */
const STILL = Object.freeze({ x: 0.01, v: 0.02 })

/** A talking wrist keeps this much less of its bend. */
const CALM = 0.45
/** A clip at this weight holds her hands up. */
const HELD = 0.5
/** A cat's arms are legs: they beat less. */
const CAT = 0.6
/** A syllable is taken for a stressed one from here on. */
const LIKELY = 0.6
const STRESSES = 200
/** Syllables a second at which clips play as they are, and how much they follow. */
const RATE = Object.freeze({ usual: 4, least: 0.85, most: 1.15 })

const TAIL = /(^|:)c?_?tail/i

/**
 * Her body while she speaks: a talking clip under everything, strokes on her stressed syllables and a
 * gesture for what a clause means. It takes her arms only while nothing else has them; otherwise she nods.
 * Times are seconds of the page's clock, except where `now` says milliseconds.
 */
export class AvatarTalk {
  readonly options: Avatar3DOptions
  readonly random: () => number
  readonly resting: RestingArms | null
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

  // Her hands, and whole clips.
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
  private readonly springs = new Springs(OMEGA.output)
  private readonly beats: BeatSample = stillSample()
  private readonly body = newBodyFrame()
  private readonly output = { head: { pitch: 0, yaw: 0, roll: 0 }, torso: { lean: 0, sway: 0 } }
  private readonly frame: TalkFrame = {
    now: 0,
    t: Number.NEGATIVE_INFINITY,
    dt: STEP.first,
    talking: false,
    recent: false,
    busy: false,
    reduce: false,
    free: false,
  }

  constructor(
    readonly avatar: TalkHost,
    { now, later, random = Math.random, resting = null }: TalkSettings,
  ) {
    if (!avatar.options) throw new Error('She has no body to talk with')
    this.options = avatar.options
    this.now = now
    this.random = random
    this.resting = resting
    this.cat = avatar.characterId === 'cute-cat' || this.options.bones.some(({ name }) => TAIL.test(name))
    this.shapes = new ShapeScheduler({ random })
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
    const next = this.wantedStyle === 'clips' && !this.clips.some ? DEFAULT_STYLE : this.wantedStyle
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

  /** She is heard at `t`. */
  voice(t: number): void {
    if (this.speakingSince === 0 || t - this.lastVoice > HEARD.stretch) this.speakingSince = t
    this.lastVoice = t
  }

  /** She pauses. */
  pause(pause: SpeechPause): void {
    this.planner.rest(pause)
    this.boundary(pause.start)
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
    this.springs.clear()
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
    natural(this)
    this.preload()
    if (!this.avatar.motion || this.prefetched) return
    this.prefetched = true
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
    const frame = this.begin(now, reduce)
    const whole = this.style === 'clips'
    trimQueue(this, frame.t)
    if (whole) keepWholeClips(this, frame)
    else keepBaseClip(this, frame)
    if (frame.busy !== this.wasBusy) this.avatar.inertia?.mark('synchronized')
    this.wasBusy = frame.busy
    if (!whole) weighBaseClip(this, frame)

    const presence = clamp(this.presence.step(frame.recent && !whole ? 1 : 0, frame.dt))
    if (hands) hands.talking = frame.free ? presence : 0
    this.moveTrunk(frame, presence)
    // Over a whole clip only a number is shown.
    if (hands && frame.free && (!whole || this.countUp(frame.t))) this.moveArms(frame, presence, hands)
    else for (const side of SIDES) this.hands[side].letGo(this.avatar)
    return reduce ? null : this.output
  }

  /** Beats and gestures on her arms, and the shapes of her hands. */
  private moveArms(frame: TalkFrame, presence: number, hands: AvatarHands): void {
    hands.dirty = true
    this.avatar.root.updateMatrixWorld(true)
    const body = this.bodyFrame()
    const countsOnly = this.style === 'clips'
    const clip = countsOnly ? 1 : clamp(this.clipSpring.x)
    if (!countsOnly) this.calmWrists(hands, clip * presence)
    if (!body) return
    const held = clamp(clip / HELD)
    placeGestures(this, frame, { body, presence, held, countsOnly }, this.output)
    // Where a clip leads her arms, its own strokes are the beats.
    if (this.style !== 'procedural') return
    for (const side of SIDES) {
      const { arm } = this.hands[side]
      if (arm) beatArm(arm, this.beats[side], body, this.cat ? CAT : 1)
    }
  }

  /** The wrists of a talker mostly follow. */
  private calmWrists(hands: AvatarHands, talking: number): void {
    for (const hand of hands.primary) {
      const calm = CALM * talking * (1 - this.restShare(hand.side))
      if (calm > 0.002) hands.calmWrist(hand, 1 - calm)
    }
  }

  /** Her upper body now, in the world; null without both arms. The same object every time. */
  bodyFrame(): BodyFrame | null {
    return bodyFrame(this.avatar, this.body)
  }

  /** How much of an arm the talking clip holds at rest, 0 to 1. */
  restShare(side: Side): number {
    const clip = this.avatar.motion?.active
    return clamp((clip?.talk && clip.restShare?.[side]) || 0)
  }

  /** Whether a hand shows a number at `t`, or is on its way to or from one. */
  countUp(t: number): boolean {
    return countUp(this, t)
  }

  private begin(now: number, reduce: boolean): TalkFrame {
    const { frame, options } = this
    const t = now / 1000
    frame.dt = Number.isFinite(frame.t) ? Math.min(STEP.most, Math.max(0, t - frame.t)) : STEP.first
    frame.now = now
    frame.t = t
    frame.talking = t - this.lastVoice < HEARD.speaking
    frame.recent = t - this.lastVoice < HEARD.lately
    frame.reduce = reduce
    const { standing, transition } = options
    // The page takes her to Natural as a conversation begins; speech may also come without one.
    if (frame.talking && standing && !transition && POSE_KEYS.some((key) => isChosen(standing[key]))) {
      this.enterNatural(now)
    }
    frame.busy = this.busy()
    frame.free = !frame.busy && !reduce
    return frame
  }

  /** Beats and presence on her head and torso, each channel eased. */
  private moveTrunk({ t, dt, busy, reduce }: TalkFrame, presence: number): void {
    const { planner, beats, output, springs } = this
    planner.prune(t)
    const { head, torso } = planner.sample(t, beats)
    const still = reduce || this.style === 'clips'
    if (this.style === 'motion') {
      for (const channel of HEAD) head[channel] *= OVER_PHRASES.head
      for (const channel of TORSO) torso[channel] *= OVER_PHRASES.torso
    }
    torso.sway += presence * SWAY.sway * Math.sin(1.3 * t + 1.7 * Math.sin(0.37 * t))
    torso.lean += presence * SWAY.lean * Math.sin(0.9 * t + 1)
    head.roll += presence * SWAY.roll * Math.sin(0.7 * t + 2)
    for (const channel of HEAD) {
      output.head[channel] = springs.step(channel, still ? 0 : head[channel], dt)
    }
    for (const channel of TORSO) {
      output.torso[channel] = springs.step(channel, still || busy ? 0 : torso[channel], dt)
    }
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

const HEAD = ['pitch', 'yaw', 'roll'] as const
const TORSO = ['lean', 'sway'] as const

const clamp = (value: number) => Math.min(1, Math.max(0, value))
