import type { FootingGoal } from '../motion/feet/footing'
import type { Frames } from '../skeleton/frames'
import type { JointAngles } from './body/joint-angles'
import type { HandCurls } from './body/pose-edit'
import type { EditablePose } from './body/turned-pose'
import type { PoseSpec } from './solve/pose-spec'
import type { SolveReport } from './solve/solve-report'

/** How a pose has her head, added to what her neck does (radians). */
export interface HeadTurn {
  readonly yaw: number
  readonly pitch: number
  readonly roll: number
}

export const HEAD_AHEAD: HeadTurn = Object.freeze({ yaw: 0, pitch: 0, roll: 0 })

interface Held {
  /** The pose's name. */
  readonly description: string
  /** A tag of whoever had it held, such as "studio" for a preview. */
  readonly source: string
  /** Held by itself, not because somebody asked: it goes again soon. */
  readonly automatic: boolean
}

/** A pose that was solved on her own body. */
export interface HeldAnatomical extends Held {
  readonly body: 'anatomical'
  readonly angles: JointAngles
  readonly spec: PoseSpec | null
  readonly report: SolveReport | null
  readonly fingers: HandCurls
}

/** A pose made of joint turns. */
export interface HeldJointed extends Held {
  readonly body: 'jointed'
  readonly pose: EditablePose
  /** What bears her; her feet when absent. */
  readonly support?: string
  /** The expression of the pose that it was changed from. */
  readonly face?: string
}

export type HeldPose = HeldAnatomical | HeldJointed

/** The expression that goes with a pose, if any. */
export const faceOf = (held: HeldPose | null): string | undefined =>
  held?.body === 'anatomical' ? held.spec?.face : held?.face

/** Where she was, to go back to. */
export interface Place {
  readonly frames: Frames
  readonly head: HeadTurn
}

/** A part of a way, in shares of its time (0 to 1). */
export interface PathPart {
  readonly from: number
  readonly to: number
  readonly start: Frames
  /** The pose that it ends in, by which her feet are set down. */
  readonly stop: Frames
  readonly stands: boolean
}

/** A way from one pose to another. */
export interface PosePath {
  readonly from: Frames
  /** Shown exactly at the end. */
  readonly target: Frames
  /** ms */
  readonly duration: number
  /** The pose at a part of the time, 0 to 1. */
  readonly sample: (t: number) => Frames
  /** What she passes, evenly in time, as far as that is known yet: the picture makes room for it. */
  readonly passes?: () => readonly Frames[]
  /** What her feet step along with, one after the other; the whole way when absent. */
  readonly parts?: readonly PathPart[]
}

/** The way that she is on. */
export interface RunningPath extends PosePath {
  /** Page time (ms). */
  readonly start: number
  readonly headFrom: HeadTurn
  readonly headTo: HeadTurn
  /** What her feet step towards, one after the other, while she stands. */
  readonly steps: readonly FootingGoal[]
}

/** What she was in or on her way to. */
export interface PoseSnapshot extends Place {
  readonly held: HeldPose | null
  readonly base: Place | null
}
