import type { Frames } from '../skeleton/frames'
import type { Side } from '../skeleton/sides'
import type * as posture from '../talk/clips/talk-posture'
import type { ClipRetargeting, PreparedClip } from './clip'

/** The layers that refine what the clip player shows. Without one of them the frames pass as they are. */
export interface MotionLayers {
  readonly hands?: HandCorrections
  readonly hipContact?: PalmOnHip
  /** Straightens a talking clip that plays whole into her own posture. */
  readonly posture?: typeof posture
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
  foldHands(pose: Frames, clip: PreparedClip, index: number): Frames
}

/** Lays her palm on her hip in the one clip that asks for it. */
export interface PalmOnHip {
  hipContactClip(clipId: string): boolean
  /** `clip` is the clip's own pose, where `pose` has it only in part. */
  apply(pose: Frames, weight: number, clip?: Frames): Frames
}

/** What holds her resting arms while she talks. */
export type RestHook = (
  pose: Frames,
  moment: { base: Frames; now: number },
) => { frames: Frames; share: Record<Side, number> } | null
