import type { Box3 } from 'three'
import type { FootingGoal, WalkIn } from '../motion/footing'
import type { Frames } from './frames'

/** Who has her legs this frame. Set by the page before each frame; an absent mode means "stand". */
export interface FeetSetting {
  readonly mode?: 'stand' | 'walk' | 'free'
  /** Her turn on the stage (radians), about the camera's orbit centre. */
  readonly facing?: number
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
