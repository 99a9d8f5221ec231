import type { Box3, Matrix4 } from 'three'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import { type GuidedWay, startStance } from '../options/stance'
import { smoothstep } from '../skeleton/easing'
import { type Frame, type Frames, PoseScratch } from '../skeleton/frames'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import type { Side } from '../skeleton/sides'
import { SpeechPresence } from '../skeleton/speech-presence'
import type { PostureRig } from '../talk/clips/talk-posture'
import type { ArmGesture, ArmRequest } from './arm-gesture'
import { type ArmTriple, armTriples } from './arm-triples'
import { clipSeconds, type PreparedClip } from './clip'
import { faceOf } from './clip-face'
import { getsDown } from './feet/clip-feet'
import type { FootingGoal } from './feet/footing'
import { KickFeet } from './feet/kick-feet'
import { walks } from './feet/measures'
import type { SeatedMove } from './in-seat'
import { loadLibrary, prepare } from './load-clips'
import { isMidway } from './midway'
import type { ClipEntry } from './motion-library'
import { BLEND, clockOf, momentOf, onFloor, showClip } from './show-clip'
import type { MotionLayers, RestHook } from './slots'
import { makeAction } from './start-clip'
import { TalkingTorso, type TrunkBend } from './talking-torso'
import { mapTorso, type TorsoRig } from './torso-rig'

/** How a clip is asked for. All of it may be left out. */
export interface PlayOptions {
  /** Overrules the clip file. */
  loop?: boolean
  /** Page time of the start, ms. */
  now?: number
  reverse?: boolean
  /** 0 to 1. */
  weight?: number
  /** Where to begin, seconds. */
  offset?: number
  /** The talk layer owns the clip. */
  talk?: boolean
  /** The stance that a talking clip plays over. */
  base?: Frames | null
  /** 0 to 1: how much of the clip's lower body she takes over `base`. */
  legs?: number
  /** Where a talking phrase stops and holds, seconds. */
  until?: number | null
  /** Crossfade, ms. */
  blend?: number | null
  /** Exactly as authored. */
  untouched?: boolean
  arm?: ArmRequest | null
  rest?: RestHook | null
  /** Only as she does it where she sits: she doesn't get up for it. */
  stays?: boolean
  /** Told before the clip takes all of her: whoever holds her in a pose lets go. */
  takesOver?(): void
}

/** A greeting on her: which bones move, and what puts the arm's own roots on her shoulder. By bone. */
export interface Greeting {
  readonly mask: readonly boolean[]
  readonly corrections: readonly (Matrix4 | null)[]
}

/** The clip being played. The talk layer writes `weight`, `legs` and `bend`; everybody else only reads. */
export interface MotionAction {
  /** The talking clip that plays on under the crossfade. */
  prev: MotionAction | null
  readonly id: string
  readonly clip: PreparedClip
  readonly loop: boolean
  /** The way back from a lap's end when the clip ends turned away from its start. */
  readonly loopReturn: { duration: number; sample(t: number): Frames } | null
  readonly reverse: boolean
  /** Page time it began, ms. */
  readonly start: number
  /** Page time from which the clip runs on from `seconds`, ms. */
  clockAt: number
  /** Page time at which a clip that waited begins to gather pace, ms; null once it has it. */
  setsOff: number | null
  /** Clip time at `clockAt`. */
  seconds: number
  /** Clip seconds a page second, 0 to 3. */
  rate: number
  /** Where it stops and holds, seconds; such an action never ends by itself. */
  until: number | null
  /** The crossfade asked for, ms. */
  readonly blend: number | null
  /** The length of the blend into it, ms, fixed by the first frame. */
  span: number | null
  /** What she was shown in when it began. */
  readonly from: Frames
  /** It began while something else moved her: she can't stay in `from`. */
  readonly midway: boolean
  /** Fingers that keep what they hold, by bone. */
  readonly hands: readonly (Frame | null)[]
  weight: number
  readonly talk: boolean
  readonly base: Frames | null
  legs: number
  /** What her words do with her trunk while the clip moves her arms. */
  readonly bend: TrunkBend
  readonly untouched: boolean
  readonly rest: RestHook | null
  /** How much of each arm the rest hook held in the latest frame. */
  restShare: Record<Side, number> | null
  readonly fromBounds: Box3 | null
  /** World space, united with her bounds at rest. */
  readonly bounds: Box3 | null
  /** The camera was framed on `bounds`. */
  framed: boolean
  /** Fingers of the hand poses that the clip's entry names, by bone. */
  readonly authoredHands: readonly (Frame | null)[] | null
  readonly gesture: Greeting | null
  readonly arm: ArmGesture | null
  /** What she does of the clip where she sits; null when it has all of her. */
  readonly seat: SeatedMove | null
  /** The change that her feet step towards. */
  goal: FootingGoal | null
  /** How she gets to where the clip begins while her feet step there. */
  readonly way: Approach | null
  /** The foot that a walk's first step lifts. */
  swing: Side | null
  /** Since when something else waits for her to be on her feet, page time in ms; null while nothing does. */
  wantedAt: number | null
  /** It was stopped in the middle of a jump or a kick, and ends once she is on her feet. */
  ends: boolean
}

/** The way to a clip's first pose. Where she gets up on it, it leads round herself and over the floor. */
export type Approach = Pick<GuidedWay, 'sample'> & Partial<GuidedWay>

/** A clip's face for one moment: moods and face channels, 0 to 1. Empty when nothing plays. */
export interface ClipExpression {
  smile?: number
  sad?: number
  surprise?: number
  anger?: number
  channels?: Record<string, number>
}

interface Settings extends MotionLayers {
  /** How many clips stay prepared besides the pinned ones, 1 to 4. */
  cacheLimit?: number
  /** Page time, ms. */
  clock?: () => number
}

/**
 * Plays her motion clips, one at a time. Every frame goes through the options library, which plants
 * her feet and writes her bones. Times are page time in milliseconds, clip times are seconds.
 */
export class Avatar3DMotion {
  /** In the library's order. Others only read it. */
  readonly clips = new Map<string, ClipEntry>()
  active: MotionAction | null = null
  /** Set while a clip that was asked for is not playing yet. */
  pending: number | null = null
  /** The clip that last played to its end; never one that was stopped or replaced. */
  lastFinished: MotionAction | null = null
  /** The library's block as read, unchecked. */
  idleFace: unknown = null

  /** Counts `play` and `stop`: only the newest takes effect. */
  generation = 0
  readonly cacheLimit: number
  cacheClock = 0
  /** Clips that stay prepared whatever else is played. */
  pinned: ReadonlySet<string> = new Set()
  readonly clock: () => number

  /** What refines the frames on their way. A missing one leaves them as they are. */
  readonly layers: MotionLayers

  /** What the clip's poses are made in, anew in every frame. */
  readonly scratch = new PoseScratch()

  /** Who waits until she is on her feet. */
  private readonly landing: ((now: number) => void)[] = []
  private torsoMap: TorsoRig | null | undefined
  private triples: ArmTriple[] | null = null
  private talkingTorso: TalkingTorso | null = null
  private jointed: PoseSkeleton | null | undefined
  private postureMap: PostureRig | null | undefined
  private kicking: KickFeet | null | undefined
  private readonly speech = new SpeechPresence()

  constructor(
    readonly options: Avatar3DOptions,
    { cacheLimit = 4, clock = () => performance.now(), ...layers }: Settings = {},
  ) {
    this.cacheLimit = Math.min(4, Math.max(1, cacheLimit))
    this.layers = layers
    this.clock = clock
  }

  /** Reads the character's motion library. */
  async load(address: string): Promise<this> {
    await loadLibrary(this, address)
    return this
  }

  /** A clip ready to play, read and checked on first use. */
  prepare(id: string): Promise<PreparedClip> {
    return prepare(this, id)
  }

  /** Keeps exactly these clips prepared, beside the few that are kept anyway. */
  pin(ids: Iterable<string> = []): void {
    this.pinned = new Set(ids)
  }

  /**
   * Plays a clip as soon as it is ready; until then she goes on as she is. True once it is her
   * active clip, false when something newer came first or this rig cannot do it.
   */
  async play(id: string, options: PlayOptions = {}): Promise<boolean> {
    const asked = this.clock()
    const own = ++this.generation
    this.pending = own
    try {
      const clip = await this.prepare(id)
      // The clip begins when it is there: loading takes nothing off its start.
      let start = (options.now ?? asked) + this.clock() - asked
      if (own === this.generation) start = await this.landed(start)
      if (own !== this.generation) return false
      const action = makeAction(this, this.clips.get(id)!, clip, options, start)
      if (!action) return false
      this.options.transition = null
      this.active = action
      // Broken off down there she gets up on a way of her own, which takes a body that is measured.
      if (getsDown(this, clip)) this.options.avatar.poseDirector?.measure()
      // What waited for her to land goes on: the clip she was in is gone.
      this.letIn(start)
      if (!action.talk) this.options.avatar.inertia?.mark('synchronized')
      return true
    } finally {
      if (this.pending === own) this.pending = null
    }
  }

  /**
   * Ends the clip and whatever is still loading. She returns to her stance, once she is on her feet, or stays in the
   * frames she is in.
   */
  stop({ immediate = false, now = this.clock() }: { immediate?: boolean; now?: number } = {}): void {
    this.generation++
    this.pending = null
    const { active } = this
    if (!active) return
    if (immediate || !this.isMidway(now)) this.release(now, immediate)
    else {
      active.ends = true
      active.wantedAt ??= now
    }
  }

  /** Whether she is in the middle of a jump or a kick, and something else must wait. */
  isMidway(now: number): boolean {
    return isMidway(this, now)
  }

  /** Waits until something else can take her, not in the middle of a jump or a kick. Answers when that is, page time in ms. */
  async landed(now = this.clock()): Promise<number> {
    if (!this.active || !this.isMidway(now)) return now
    this.active.wantedAt ??= now
    return new Promise((land) => this.landing.push(land))
  }

  /** A clip came to its end. One that is still loading will follow it. */
  finish(now: number, { immediate = false } = {}): void {
    this.lastFinished = this.active
    this.release(now, immediate)
  }

  /** Shows the playing clip's frame. False when something else must move her body. */
  update(now: number, reduce = false): boolean {
    if (reduce && (this.active || this.pending !== null)) this.stop({ now })
    if (this.active?.wantedAt != null && !this.isMidway(now)) this.land(this.active, now)
    return this.active ? showClip(this, this.active, now) : false
  }

  /** The playing clip's face. Once a frame. */
  expression(now: number, reduce = false, speaking = false): ClipExpression {
    const speech = this.speech.at(now, speaking)
    if (!this.active || reduce) return {}
    const face = this.clips.get(this.active.id)?.expression
    return faceOf(this.active, face, this.elapsed(now), speech)
  }

  /** Clip time, seconds; 0 without a clip. */
  elapsed(now: number): number {
    return this.active ? clockOf(this.active, now) : 0
  }

  /**
   * What the playing clip will show her in at a clip time (seconds): on her way to its start, out of what she was doing,
   * or its own pose. Good while her next few frames are made.
   */
  poseAt(seconds: number): Frames {
    const action = this.active!
    const { way, start, span, clockAt, from, weight } = action
    const share = smoothstep((clockAt + 1000 * seconds - start) / (span ?? BLEND.in))
    if (seconds < 0 && way) return way.sample(share)
    const { pose } = momentOf(this, action, 0, Math.max(0, seconds))
    return way ? pose : onFloor(this, from, pose, share * weight)
  }

  /** Moves the end of a talking phrase, never to before where she is. */
  extend(until: number, now = this.clock()): void {
    if (!this.active || !Number.isFinite(until)) return
    this.setClock(this.active, now)
    const end = Math.min(until, clipSeconds(this.active.clip))
    this.active.until = Math.max(end, this.active.seconds)
  }

  /** Clip seconds a page second, held to 0 to 3. The clip never jumps; 0 holds it. */
  setPlaybackRate(rate: number, now = this.clock()): void {
    if (!this.active || !Number.isFinite(rate)) return
    this.setClock(this.active, now)
    this.active.rate = Math.min(3, Math.max(0, rate))
  }

  isPortraitGesture(id: string): boolean {
    return this.clips.get(id)?.portraitGesture === true
  }

  /** Her rig by role, or null where her bones don't tell. */
  torsoRig(): TorsoRig | null {
    if (this.torsoMap === undefined) this.torsoMap = mappedTorso(this.options)
    return this.torsoMap
  }

  /** Her own arms, to read how their hands are turned. */
  get armTriples(): readonly ArmTriple[] {
    // The hand layer is built after the player.
    if (!this.triples && this.options.avatar.handLayer) this.triples = armTriples(this.options.avatar)
    return this.triples ?? []
  }

  /** What keeps her body her own under talking clips, or null where her bones don't tell. */
  get torso(): TalkingTorso | null {
    const rig = this.torsoRig()
    if (rig) this.talkingTorso ??= new TalkingTorso(this.options.bones, rig, this.scratch)
    return this.talkingTorso
  }

  dispose(): void {
    this.stop({ immediate: true })
    this.clips.clear()
  }

  /** Her jointed body, or null where every blend goes bone by bone. */
  get skeleton(): PoseSkeleton | null {
    if (this.jointed === undefined) this.jointed = jointedBody(this.options)
    return this.jointed
  }

  /** What puts the feet of kick clips right, or null for a rig whose feet it can't read. */
  get kickFeet(): KickFeet | null {
    if (this.kicking === undefined) {
      const rig = this.torsoRig()
      const { bones, idle } = this.options
      this.kicking = rig && walks(rig) ? KickFeet.make(rig, bones, idle) : null
    }
    return this.kicking
  }

  /** Her rig as the posture module reads it. */
  postureRig(): PostureRig | null {
    if (this.postureMap === undefined) {
      this.postureMap = this.layers.posture?.postureRig(this.torsoRig(), this.options.bones) ?? null
    }
    return this.postureMap
  }

  /** A pose of a clip in her own posture, when the clip was measured for it. */
  straightened(clip: PreparedClip, pose: Frames, position: number | null): Frames {
    const { posture } = this.layers
    if (!clip.upright || !posture) return pose
    return posture.upright(this.postureRig(), clip.upright, pose, position)
  }

  private setClock(action: MotionAction, now: number): void {
    action.seconds = clockOf(action, now)
    action.clockAt = Math.max(now, action.clockAt)
    action.setsOff = null
  }

  private land(action: MotionAction, now: number): void {
    action.wantedAt = null
    if (action.ends) this.release(now, false)
    else this.letIn(now)
  }

  private letIn(now: number): void {
    for (const go of this.landing.splice(0)) go(now)
  }

  private release(now: number, immediate: boolean): void {
    this.active = null
    // A clip may end before she is on her feet.
    this.letIn(now)
    if (immediate) return
    startStance(this.options, this.options.restPose(), now)
  }
}

function mappedTorso({ bones, avatar }: Avatar3DOptions): TorsoRig | null {
  try {
    return mapTorso(bones, avatar)
  } catch (error) {
    const reason = (error as Error).message
    console.warn(`Talking torso: this rig cannot be mapped (${reason}); her torso follows the talking clips.`)
    return null
  }
}

function jointedBody({ bones, idle }: Avatar3DOptions): PoseSkeleton | null {
  try {
    return new PoseSkeleton(bones, idle)
  } catch {
    return null
  }
}
