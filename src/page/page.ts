import type { AvatarInstinct } from '../companion/avatar-instinct'
import type { AskInstinct } from '../companion/decisions'
import { isChosen } from '../options/artist-gate'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import { FaceDirector } from '../renderer/face/face-director'
import { AvatarIdleFace } from '../renderer/face/idle-face'
import type { FrameState, VoiceSignal } from '../renderer/frame-state'
import { SeenMotion } from '../renderer/view/seen-motion'
import { changePrograms } from '../renderer/warm-up'
import { createMotionQueue } from '../stage/agent-command'
import { FrameCount } from '../stage/frame-count'
import { FrameHealth } from '../stage/frame-health'
import { FrameLoop } from '../stage/frame-loop'
import { MoodFace } from '../stage/mood-face'
import { MoodDirector } from '../stage/moods'
import { allowLevel, BUDGETS, type Quality } from '../stage/quality'
import { ReplyVoice } from '../stage/reply-voice'
import { ShiftedWeight } from '../stage/shifted-weight'
import type { StageView } from '../stage/view'
import type { TalkMode } from '../talk/talk-modes'
import type { TalkStyle } from '../talk/talk-motions'
import { DEFAULT_MOTIONS, DEFAULT_STYLE, PreviewQueue } from '../talk/talk-motions'
import type { TurnBreaks } from '../talk/turn-breaks'
import type { TalkFeed } from '../talk/words/talk-feed'
import type { PageAddress, ProposedLook } from './address'
import { automaticAction, sits, sitsDown } from './agent'
import { createAskInstinct } from './ask-instinct'
import { decisionService, messageOf, post, tellUser } from './bridge'
import { Call } from './call'
import type { Collaborators } from './collaborators'
import { DISPLAY } from './display'
import { DoubleTap } from './double-tap'
import { standIn } from './mood-pose'
import type { Owed } from './owed-look'
import { paint, signals } from './paint'
import { Pictures } from './pictures'
import { keepPromise } from './promises'
import { nextFrame, sleep } from './sleep'
import { createSpeechPlayer } from './speech-player'
import { createView } from './stage-view'
import { Studios } from './studios'
import { TalkStep } from './talk-step'
import { restingLook } from './usual-look'

/** A face sadder than this is no face for gestures, 0..1. */
const GRIEVES = 0.3

export interface TalkChoices {
  mode: TalkMode
  style: TalkStyle
  motions: readonly string[]
}

/**
 * The stage page's state: one character and everything that lives as long as the page.
 * Collaborators that are not here are null and skipped.
 */
export class Page {
  /** Null until she has loaded. */
  avatar: Avatar3D | null = null
  /** The app shows the page. Nothing is drawn before it says so. */
  visible = false
  quality: Quality
  usualLook: ProposedLook = {}
  /** What she wore, with all its files there, before the latest choice. */
  wholeLook: LookSelection = {}
  /** The look that the app keeps for her next start, now and before the latest choice; null for none. */
  kept: ProposedLook | null = null
  wholeKept: ProposedLook | null = null
  /** What of the look that she was to come in is still missing, now and before the latest choice. */
  owed: readonly Owed[] = []
  wholeOwed: readonly Owed[] = []
  /** A prop that came with the stance she was put in, and goes with it. One chosen by itself she takes along. */
  stanceProp: string | null = null
  /** Start-up is over: frames may be drawn. */
  private started = false

  readonly face = new FaceDirector()
  readonly moodFace = new MoodFace()
  readonly idleFace = new AvatarIdleFace()
  readonly shiftedWeight = new ShiftedWeight()
  /** The motion library's block that the idle face is set up with. */
  idleFaceBlock: unknown = null
  /** How many frames a second her idle gesture is worth. */
  gestureRate = 0
  readonly seenMotion = new SeenMotion()
  readonly talk: TalkChoices = { mode: 'expressive', style: DEFAULT_STYLE, motions: DEFAULT_MOTIONS }

  view: StageView = createView(this)
  readonly pictures = new Pictures(this)
  readonly touch = new DoubleTap(this)

  readonly askInstinct: AskInstinct
  readonly instinct: AvatarInstinct | null
  readonly talkFeed: TalkFeed | null
  readonly turnBreaks: TurnBreaks | null
  readonly previews = new PreviewQueue()
  readonly call: Call
  readonly talkFrame = new TalkStep(this)
  readonly studios: Studios
  readonly queue = createMotionQueue({ now: () => performance.now(), sleep })
  /** Nobody has seen her since the frame before. */
  unseen = false
  readonly health = new FrameHealth((line) => post('health', { line }))
  readonly frameCount: FrameCount | null
  readonly voice = new ReplyVoice(
    () => performance.now(),
    () => createSpeechPlayer((status) => post('lipsync', { status })),
  )
  readonly moods: MoodDirector
  readonly loop: FrameLoop

  /** This tick's voice, and the state the last frame was drawn with. */
  voiceNow: VoiceSignal = { speaking: false, intensity: 0, visemeWeights: {} }
  lastFrameState: FrameState | null = null
  /** When she was last heard, ms. */
  spokeAt = Number.NEGATIVE_INFINITY
  hasShown = false

  private readonly motionQuery = matchMedia('(prefers-reduced-motion: reduce)')
  /** The web view's own colour scheme, or that of the frame that holds this page. */
  private readonly darkQuery = matchMedia('(prefers-color-scheme: dark)')

  constructor(
    readonly address: PageAddress,
    readonly collaborators: Partial<Collaborators>,
  ) {
    this.quality = address.quality
    this.kept = address.look
    this.wholeKept = address.look
    this.askInstinct = createAskInstinct(decisionService, collaborators.styling ?? null)
    this.instinct = this.createInstinct()
    this.talkFeed =
      collaborators.talkFeed?.({
        talk: () => this.avatar?.talkLayer ?? null,
        decide: this.askInstinct,
        rulo: () => this.call.on,
      }) ?? null
    this.turnBreaks = collaborators.turnBreaks?.() ?? null
    this.call = new Call(this)
    this.studios = new Studios(this)
    this.frameCount = address.countFrames ? new FrameCount((report) => post('frames', report)) : null
    this.moods = this.createMoods()
    this.loop = this.createLoop()
  }

  /** The user wants less motion. */
  get reduce(): boolean {
    return this.motionQuery.matches
  }

  /** The app shows her on a dark stage. */
  get dark(): boolean {
    return this.darkQuery.matches
  }

  /** A feeling is on her face, or on its way there or off. */
  get feels(): boolean {
    return this.face.active || this.instinct?.face.active === true
  }

  /** She stands as she does by herself, and not in a pose that somebody chose for her. */
  get atEase(): boolean {
    const { options, poseDirector } = this.avatar ?? {}
    if (poseDirector?.held || poseDirector?.transition || this.studios.poses?.state.busy) return false
    const { body } = options?.selection ?? {}
    return !isChosen(body) || body === options?.data.naturalPose || body === this.usualLook.body
  }

  /** The canvas in device pixels. */
  get pixelSize(): { width: number; height: number } {
    const ratio = Math.min(BUDGETS[this.quality].pixelRatio, devicePixelRatio || 1)
    const side = (points: number) => Math.max(64, Math.round(points * ratio))
    return { width: side(innerWidth), height: side(innerHeight) }
  }

  /** Tells the renderer what the quality level allows this character. */
  qualify(avatar: Avatar3D): void {
    allowLevel(avatar, this.quality, BUDGETS[this.quality].textures)
  }

  /** Takes her over to another level; her textures follow. */
  requalify(avatar: Avatar3D): void {
    const left = new Set(avatar.renderer.info.programs)
    this.qualify(avatar)
    avatar.options?.select({ ...avatar.options.selection, performance: this.quality })
    const { width, height } = this.pixelSize
    avatar.resize(width, height)
    this.loop.repaint()
    this.refine(height)
    // Before she is seen, her start does as much.
    if (this.started) void changePrograms(avatar, left, nextFrame)
  }

  /** The web view has another size. */
  resize(): void {
    if (!this.avatar) return
    const { width, height } = this.pixelSize
    const { view } = this
    const wasChanged = view.changed()
    view.resized()
    this.avatar.resize(width, height)
    this.loop.repaint()
    // She shows whole again, or the app's button for that would stay.
    if (wasChanged) post('view', { changed: view.changed() })
  }

  /** Fetches what she needs at this height in pixels, without waiting; she is drawn again when it is there. */
  refine(height: number): void {
    const { resources } = this.avatar ?? {}
    resources?.update(this.quality, height, true).then(
      () => this.loop.repaint(),
      () => {}, // She keeps the textures she has.
    )
  }

  /** Puts a whole look on her, with this phone's own settings. */
  wear(options: Avatar3DOptions, look: ProposedLook): void {
    const resting = restingLook(options, look, this.usualLook.body)
    options.select({ ...resting, playTransitions: 'false', followCursor: 'false', performance: this.quality })
  }

  /** Start-up is over: she lives from here on. */
  begin(): void {
    this.started = true
    this.moods.begin()
    this.loop.schedule()
  }

  private createInstinct(): AvatarInstinct | null {
    const { instinct } = this.collaborators
    return (
      instinct?.({
        decide: this.askInstinct,
        avatar: () => this.avatar,
        perform: (action, { promise, upright }) =>
          promise ? keepPromise(this, action, promise, upright) : automaticAction(this, action),
        visible: () => this.visible && !document.hidden,
        clock: DISPLAY,
        random: Math.random,
        log: (message) => post('notice', { message }),
        notify: tellUser,
      }) ?? null
    )
  }

  private createMoods(): MoodDirector {
    return new MoodDirector({
      now: () => performance.now(),
      random: Math.random,
      player: () => this.avatar?.motion ?? null,
      voice: () => (this.voice.queued(performance.now()) ? 1 : this.voice.level),
      atEase: () => this.atEase,
      feels: () => this.feels,
      awaits: () => this.studios.stylist?.awaits === true,
      grieves: () => (this.lastFrameState?.expression?.sad ?? 0) > GRIEVES,
      stand: (pose) => standIn(this, pose),
      sits: () => sits(this),
      sitsDown: () => sitsDown(this),
      takeOver: () => {
        const { held, transition } = this.avatar?.poseDirector ?? {}
        // A way that she is still on would go on after the clip.
        if (held || transition) this.studios.releasePoseControl()
      },
      gestures: () => this.talk.mode !== 'off' && this.avatar?.talkLayer?.leadsArms === true,
      post,
      schedule: () => this.loop.schedule(),
      repaint: () => this.loop.repaint(),
      started: () => {
        // A frame on its way will show it; forcing that one would draw two frames a refresh apart.
        if (!this.loop.pending) this.loop.repaint()
      },
    })
  }

  private createLoop(): FrameLoop {
    return new FrameLoop(
      DISPLAY,
      {
        awake: () => this.started && this.visible && !document.hidden,
        tick: (now) => {
          this.voice.tick(now)
          this.voiceNow = this.voice.signal(now)
          if (this.voiceNow.speaking) this.spokeAt = now
        },
        load: (now) => ({
          ...signals(this, now),
          quality: this.quality,
          characterId: this.avatar?.characterId,
        }),
        draw: (now, tick) => paint(this, now, tick),
        untilBlink: (now) => this.avatar?.attention.untilBlink(now) ?? Number.POSITIVE_INFINITY,
        failed: (error) => post('warning', { message: messageOf(error) }),
        paused: () => {
          this.health.end()
          this.unseen = true
        },
      },
      this.address.hz,
    )
  }
}
