import type { ChannelWeights, Viseme } from './face/face-channels'
import type { FaceMood } from './face/felt-expressions'

/** A point or a direction in the world: metres, y up, she faces +z. */
export interface WorldPoint {
  readonly x: number
  readonly y: number
  readonly z: number
}

/** What her mouth does in one frame, from the reply's audio or from the plain voice level. */
export interface VoiceSignal {
  /** Absent on the plain voice level, where only the weights are known. */
  readonly viseme?: Viseme
  readonly visemeWeights: Readonly<Partial<Record<Viseme, number>>>
  /** How strongly she articulates, 0..1. */
  readonly intensity: number
  readonly speaking: boolean
  /** Absent on the plain voice level. */
  readonly lipSyncSource?: 'audio-model' | 'fallback'
  readonly rms?: number
  readonly relative?: number
}

/** The whole face of one frame but for the mouth's speech. */
export interface FrameExpression extends FaceMood {
  /** Face channel name to weight, 0..1. */
  readonly channels: ChannelWeights
  /** How much of her attention the felt face takes, 0..1. */
  readonly presence: number
}

/**
 * What one frame asks of the renderer. The page builds one for each frame it draws.
 * Angles are radians; what the page leaves out, the renderer decides itself.
 */
export interface FrameState extends Partial<VoiceSignal> {
  /** The user wants less motion: she holds still. */
  readonly reduce: boolean
  /** Where she looks on the picture, -1..1 each way. */
  readonly gaze: { readonly x: number; readonly y: number }
  /** She keeps eye contact with whoever watches. */
  readonly audienceContact?: boolean
  /** She minds the viewer's side of the screen rather than the viewer's eyes. */
  readonly cameraFocus?: boolean
  readonly lookTarget?: WorldPoint
  /** The chest's scale for breathing, near 1. */
  readonly breathe?: number
  readonly expression?: FrameExpression
  /** Added to the head; a positive pitch looks down. */
  readonly head?: { readonly yaw: number; readonly pitch: number; readonly roll: number }
  /** Lean is positive forwards, sway to her own left. */
  readonly torso?: { readonly lean: number; readonly sway: number }
  /** Replaces her own blinking; 0 open, 1 closed. */
  readonly blink?: { readonly l: number; readonly r: number }
  /** Replaces her own small eye movements; fractions of the distance to the target. */
  readonly eyeOffset?: { readonly x: number; readonly y: number }
  /** Her eyes leave whom she looks at: fractions of the distance, to the camera's right and up. */
  readonly look?: { readonly x: number; readonly y: number }
  readonly brow?: number
  readonly bodyMotion?: boolean
  readonly fitContent?: boolean
  readonly stableFitContent?: boolean
  /** Her height on the screen in device pixels, when it isn't the picture's own. */
  readonly projectedHeight?: number
}
