import { type FrameSource, type Frames, PoseScratch } from '../skeleton/frames'
import type { Side } from '../skeleton/sides'
import type { PostureCorrection } from '../talk/clips/talk-posture'

/** A corner of a box in the model's space, metres. */
export type Corner = readonly [x: number, y: number, z: number]

/**
 * One keyframe: 12 numbers a bone, in the pack's bone order. They are the top three rows of the
 * bone's local matrix, row after row, so the translation stands at offsets 3, 7 and 11.
 */
export type Keyframe = readonly number[] | Float32Array

/** What a retargeting tool left in a clip about how it was made. */
export interface ClipRetargeting {
  /** Metres a second that the clip's steps carry her. */
  forwardSpeed?: number
  /** The root stays as the clip moves it. */
  stationaryRoot?: boolean
  /** Seconds of a lap's end that ease into its start, 0 to 0.2. */
  loopBlendSeconds?: number
  /** The calibration of the hands. */
  wristReference?: string
  [other: string]: unknown
}

/** A greeting: one arm moves, relative to the anchor bone. */
export interface ClipGesture {
  version: 1
  side: Side
  anchor: string
  /** Seconds. */
  blendIn: number
  /** Seconds. */
  blendOut: number
}

/** A motion clip as its file has it, in JSON or in the compact form. */
export interface ClipPack {
  version: 1
  id: string
  /** Authored names of the bones, each once. */
  bones: string[]
  /** 2 to 900 of them. */
  frames: Keyframe[]
  /** Keyframes a second, 1 to 120. */
  fps: number
  loop?: boolean
  /** The space the clip sweeps: least and greatest corner. */
  bounds?: [min: Corner, max: Corner]
  retargeting?: ClipRetargeting
  gesture?: ClipGesture
  hipCorrective?: unknown
}

/** A clip that was checked against her rig and is ready to play. */
export interface PreparedClip {
  readonly id: string
  /** Keyframes in the clip's bone order, without the root's drift. */
  readonly frames: readonly Float32Array[]
  /** For each rig bone, the place of its bone in a keyframe (its numbers start at 12 times that). */
  readonly indices: readonly number[]
  readonly fps: number
  readonly loop: boolean
  readonly bounds: readonly [min: Corner, max: Corner] | null
  readonly gesture: ClipGesture | null
  /** Seconds. */
  readonly loopBlendSeconds: number
  readonly animatesFingers: boolean
  /** Metres a second that the steps carry her; 0 for a clip on the spot. */
  readonly forwardSpeed: number
  /** Degrees that the clip's hands were turned by when it was made; null for a clip that needs no turning back. */
  readonly palm: number | null
  /** The correction of her posture when this clip plays whole, made by the posture module. */
  readonly upright: PostureCorrection | null
  /** Keyframes as poses, with her hands corrected. */
  readonly cache: PoseCache
  /** Keyframes as poses, as the clip has them. */
  readonly rawCache: PoseCache
}

/**
 * Poses kept: the four that a curve reads, a loop's first one, and four of a clip that fades out
 * under it. So none is taken apart twice in a frame.
 */
const KEPT = 10

/**
 * The poses made last, by keyframe. A ring and not a `Map`: a map that is filled and emptied all the
 * time leaves old tables behind that keep every pose alive until the next long garbage collection.
 */
export class PoseCache {
  private readonly keyframes = new Int32Array(KEPT).fill(-1)
  private readonly poses: Frames[] = []
  private readonly scratches = Array.from({ length: KEPT }, () => new PoseScratch())
  private oldest = 0

  /** The pose of a keyframe, made if it isn't kept. The one made longest ago makes room, and ends. */
  get(keyframe: number, make: (source: FrameSource) => Frames): Frames {
    const known = this.keyframes.indexOf(keyframe)
    if (known >= 0) return this.poses[known]
    const pose = make(this.scratches[this.oldest].begin())
    this.keyframes[this.oldest] = keyframe
    this.poses[this.oldest] = pose
    this.oldest = (this.oldest + 1) % KEPT
    return pose
  }
}

/** How long a clip lasts, in seconds. */
export function clipSeconds(clip: Pick<PreparedClip, 'frames' | 'fps'>): number {
  return (clip.frames.length - 1) / clip.fps
}
