import type { Frames } from '../options/frames'
import type { Side } from '../renderer/rig/sides'
import type { MotionAction } from './avatar3d-motion'
import type { ClipPack, ClipRetargeting, PreparedClip } from './clip'
import type { FootingGoal } from './feet/footing'
import type { TorsoRig } from './torso-rig'

/** The layers that refine what the clip player shows. Without one of them the frames pass as they are. */
export interface MotionLayers {
  readonly torso?: TalkingTorso
  readonly hands?: HandCorrections
  readonly arms?: ArmGestures
  readonly feet?: ClipFeet
  readonly palm?: PalmOnHip
  readonly posture?: TalkPosture
}

/** What a talking clip over her stance is blended from, for one moment. */
export interface TalkingMoment {
  /** The stance she talks from. */
  base: Frames
  /** 0 to 1: how much of the clip's sway her lower body takes. */
  legs: number
  /** Page time, ms. */
  now: number
}

/** Keeps her own torso and legs while a talking clip drives her arms. */
export interface TalkingTorso {
  /** `base` with the clip's sway about the clip's own mean. */
  lowerOf(base: Frames, pose: Frames, clip: PreparedClip): Frames
  /** `pose` with her own torso, on hips and legs that follow `lower`. */
  keep(pose: Frames, lower: Frames, moment: TalkingMoment): Frames
}

/** Turns a clip's hands back into the range of her forearms. */
export interface HandCorrections {
  /** Degrees that the hands of such a clip were turned by, or null. */
  palmTurn(retargeting: ClipRetargeting | undefined): number | null
  /** Reads the clip's forearms once, ahead of playing. */
  measure(clip: PreparedClip): void
  /** For a keyframe shown exactly as the clip has it. */
  turnPalms(pose: Frames, clip: PreparedClip): Frames
  /** For every other keyframe. */
  fold(pose: Frames, clip: PreparedClip, index: number): Frames
  /** `blended` with each hand's turn on its forearm mixed as an angle between `a` and `b`. */
  blend(a: Frames, b: Frames, blended: Frames, t: number): Frames
}

/** What is asked for when one arm of a clip plays as a gesture of its own. Seconds. */
export interface ArmRequest {
  side: Side
  from?: number
  to?: number
  in?: number
  out?: number
}

/** A one-arm gesture under way. Seconds of the clip. */
export interface ArmGesture {
  side: Side
  from: number
  to: number
  in: number
  out: number
  /** Where the clip's arm begins; made with the first frame. */
  start: Frames | null
}

/** Plays one arm of a clip over the stance she is in. */
export interface ArmGestures {
  /** Null when this rig or this stretch of the clip gives no gesture. */
  make(request: ArmRequest, clip: PreparedClip): Omit<ArmGesture, 'start'> | null
  /** `from` with the clip's arm on her own shoulder, `weight` of the way. */
  show(from: Frames, pose: Frames, arm: ArmGesture, weight: number): Frames
}

/** Tells her feet where a clip wants them. */
export interface ClipFeet {
  /** Where the clip has her feet when her steps land. */
  landing(action: MotionAction, seconds: number): FootingGoal
  /** The foot that is off the floor in this pose. */
  lifted(pose: Frames): Side | null
  /** A keyframe with the feet of a kick put right. */
  kick(pose: Frames, clip: PreparedClip): Frames
}

/** Lays her palm on her hip in the one clip that asks for it. */
export interface PalmOnHip {
  serves(clipId: string): boolean
  apply(pose: Frames, weight: number): Frames
}

/** Straightens a talking clip that plays whole into her own posture. */
export interface TalkPosture {
  uprightClip(id: string, retargeting: ClipPack['retargeting']): boolean
  postureRig(rig: TorsoRig | null, bones: readonly unknown[]): unknown
  uprightOf(rig: unknown, stance: Frames, clip: Pick<PreparedClip, 'frames' | 'indices' | 'fps'>): unknown
  upright(rig: unknown, correction: unknown, pose: Frames, keyframe: number | null): Frames
}

/** What holds her resting arms while she talks. */
export type RestHook = (
  pose: Frames,
  moment: { base: Frames; now: number },
) => { frames: Frames; share: Record<Side, number> } | null
