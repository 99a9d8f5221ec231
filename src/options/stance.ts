import type { Box3 } from 'three'
import type { Frames } from './frames'

/** Who has her legs this frame. Set by the page before each frame; an absent mode means "stand". */
export interface FeetSetting {
  readonly mode?: 'stand' | 'walk' | 'free'
  /** Her turn on the stage (radians), about the camera's orbit centre. */
  readonly facing?: number
}

/** A change of pose that her feet step towards. */
export interface FootingGoal {
  /** The change's identity, compared by reference. */
  readonly id: object
  readonly target: Frames
  readonly from: Frames
  /** Page time (ms). */
  readonly start: number
  /** ms */
  readonly duration: number
  /** The blend's eased progress, 0 to 1. */
  readonly u?: number
  /** `from` is what the footing itself drew. */
  readonly drawn?: boolean
  /** The change is between standing poses, which are set on her floor. */
  readonly ground?: boolean
}

/** A walk that is fading in: the foot its first step lifts, and for how long it has been fading (ms). */
export interface WalkIn {
  readonly swing: 'l' | 'r'
  readonly ms: number
}

/** What a caller of `show` says about the frames it shows. */
export interface ShowOptions {
  /** The source: "pose" (the default), "clip:" + clip id + ":" + its start time, or "director". */
  readonly key?: string
  /** The change these frames are part of. */
  readonly goal?: FootingGoal | null
  /** A foot on the floor turns with a spinning clip. */
  readonly swivel?: boolean
  /** The clip wants its own legs once her feet have reached them. */
  readonly release?: boolean
  /** The clip's whole body rises and falls. */
  readonly float?: boolean
  readonly walkIn?: WalkIn | null
  /** Shown at once: her feet are taken where the frames have them. */
  readonly place?: boolean
}

/** What the footing is told about each frame. */
export interface FootingOptions {
  readonly key: string
  readonly goal: FootingGoal | null
  readonly ground: boolean
  readonly swivel: boolean
  readonly release: boolean
  readonly float: boolean
  readonly mode: 'stand' | 'walk' | 'free'
  readonly facing: number | undefined
  /** The axis of facing turns, in her armature's space (metres). */
  readonly pivot: { readonly x: number; readonly z: number } | null
  readonly walkIn: WalkIn | null
}

/** Her feet on the stage. Without one, every frame is shown with its own legs. */
export interface Footing {
  /** The facing (radians) it last turned her to. */
  readonly facing: number | null
  apply(frames: Frames, now: number, options: FootingOptions): Frames
  /** How long her feet need to step from one pose to the other (ms). */
  stepsTime(from: Frames, to: Frames): number
  /** Her feet still need frames though her pose stands still. */
  busy(): boolean
}

/** The blend she is in from one stance to another. */
export interface StanceTransition {
  readonly from: Frames
  readonly target: Frames
  /** Page time (ms). */
  readonly start: number
  /** ms */
  readonly duration: number
  /** The pose at an eased progress from 0 to 1. */
  readonly sample: (progress: number) => Frames
  /** How far her pelvis turns (radians). */
  readonly turnAngle: number
  /** Made by the idle cycle. */
  readonly idle: boolean
  /** Shown exactly as the artist's frames blend: no layer may shape it. */
  readonly authored: boolean
  readonly fromBounds: Box3 | null
  readonly targetBounds: Box3 | null
}
