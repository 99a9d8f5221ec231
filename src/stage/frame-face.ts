import type { ClipExpression } from '../motion/avatar3d-motion'
import { type ChannelWeights, mergeChannels } from '../renderer/face/face-channels'
import type { FaceFrame, FaceMood } from '../renderer/face/felt-expressions'
import type { FrameExpression } from '../renderer/frame-state'

/** She rests with a small smile. */
const RESTING_SMILE = 0.35

/** The strongest of each mood among the felt faces. */
export function strongestMood(faces: readonly FaceFrame[]): FaceMood {
  const strongest = (mood: keyof FaceMood) => Math.max(0, ...faces.map((face) => face.mood[mood]))
  return {
    smile: strongest('smile'),
    sad: strongest('sad'),
    surprise: strongest('surprise'),
    anger: strongest('anger'),
  }
}

/** One frame's face: the playing clip's, raised by what she feels and completed by idle gestures. */
export function frameExpression(
  clip: ClipExpression,
  faces: readonly FaceFrame[],
  mood: FaceMood,
  idle: ChannelWeights,
): FrameExpression {
  const smile = Math.max(clip.smile ?? RESTING_SMILE, mood.smile)
  // A sad or angry face lets go of the resting smile.
  const low = Math.max(mood.sad, mood.anger)
  return {
    smile: low > 0 ? Math.max(mood.smile, smile * (1 - low)) : smile,
    sad: Math.max(clip.sad ?? 0, mood.sad),
    surprise: Math.max(clip.surprise ?? 0, mood.surprise),
    anger: Math.max(clip.anger ?? 0, mood.anger),
    presence: Math.max(0, ...faces.map((face) => face.presence)),
    channels: mergeChannels(clip.channels, ...faces.map((face) => face.channels), idle),
  }
}
