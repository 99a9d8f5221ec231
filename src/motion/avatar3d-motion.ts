import type { Box3, Matrix4 } from 'three'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { Frame, Frames } from '../options/frames'
import type { FootingGoal } from '../options/stance'
import type { PreparedClip } from './clip'
import type { ClipEntry } from './motion-library'
import type { ArmGesture, ArmRequest, RestHook, Side, TalkPosture, TorsoRig } from './slots'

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
}

/** The clip being played. The talk layer writes `weight` and `legs`; everybody else only reads. */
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
  /** Page time at which `seconds` was set, ms. */
  clockAt: number
  /** Clip time at `clockAt`. */
  seconds: number
  /** Clip seconds a page second, 0 to 3. */
  rate: number
  /** Where it stops and holds, seconds; such an action never ends by itself. */
  until: number | null
  /** The crossfade asked for, ms. */
  readonly blend: number | null
  /** The crossfade's length, ms, fixed on the first frame. */
  span: number | null
  /** What she was shown in when it began. */
  readonly from: Frames
  /** Fingers that keep what they hold, by bone. */
  readonly hands: readonly (Frame | null)[]
  weight: number
  readonly talk: boolean
  readonly base: Frames | null
  legs: number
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
  /** A greeting: the bones that move, and what puts the arm on her own shoulder. */
  readonly gesture: { mask: readonly boolean[]; corrections: readonly (Matrix4 | null)[] } | null
  readonly arm: ArmGesture | null
  /** The change that her feet step towards. */
  goal: FootingGoal | null
  /** The foot that a walk's first step lifts. */
  swing: Side | null
}

/** A clip's face for one moment: moods and face channels, 0 to 1. Empty when nothing plays. */
export interface ClipExpression {
  smile?: number
  sad?: number
  surprise?: number
  anger?: number
  channels?: Record<string, number>
}

/** Plays her motion clips, one at a time, over the options library. */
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
  /** Counts calls of `play` and `stop`, so that only the newest takes effect. */
  generation = 0
  readonly cacheLimit: number

  constructor(
    readonly options: Avatar3DOptions,
    settings: { cacheLimit?: number; posture?: TalkPosture | null } = {},
  ) {
    this.cacheLimit = Math.min(4, Math.max(1, settings.cacheLimit ?? 4))
  }

  async load(_address: string): Promise<this> {
    throw new Error('Motion library unavailable')
  }

  async prepare(_id: string): Promise<PreparedClip> {
    throw new Error('This motion is not installed')
  }

  /** Keeps exactly these clips prepared, beside the few that are kept anyway. */
  pin(_ids?: Iterable<string>): void {}

  /** True once the clip is her active clip, false when something newer came first. */
  async play(id: string, _options: PlayOptions = {}): Promise<boolean> {
    await this.prepare(id)
    return false
  }

  /** Back to her stance, or, at once, left in the frames she is in. */
  stop(_options: { immediate?: boolean; now?: number } = {}): void {}

  /** One frame of the playing clip. False when nothing was shown. */
  update(_now: number, _reduce = false): boolean {
    return false
  }

  expression(_now: number, _reduce = false, _speaking = false): ClipExpression {
    return {}
  }

  /** Clip time, seconds. */
  elapsed(_now: number): number {
    return 0
  }

  /** Moves the end of a talking phrase, seconds. */
  extend(_until: number, _now?: number): void {}

  /** Clip seconds a page second, held to 0 to 3. */
  setPlaybackRate(_rate: number, _now?: number): void {}

  torsoRig(): TorsoRig | null {
    return null
  }

  dispose(): void {}
}
