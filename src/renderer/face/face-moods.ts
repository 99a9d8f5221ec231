import { blinkOf } from '../../options/look-expression'
import { unit } from '../../skeleton/easing'
import { addChannels, type FaceWeights } from './face-channels'
import type { FaceMood } from './felt-expressions'

/** Her mouth's corners at rest: 0 is the rig's neutral, which reads as stern, 1 a full smile. */
const RESTING_SMILE = 0.35

const SMILE = Object.freeze({
  mouthSmileLeft: 0.5,
  mouthSmileRight: 0.5,
  cheekSquintLeft: 0.3,
  cheekSquintRight: 0.3,
  smile: 0.5,
})
const SAD = Object.freeze({ mouthFrownLeft: 0.35, mouthFrownRight: 0.35, browInnerUp: 0.4, sorrow: 0.4 })
const WIDE = Object.freeze({ eyeWideLeft: 0.4, eyeWideRight: 0.4 })
const SURPRISE = Object.freeze({
  browInnerUp: 0.3,
  browOuterUpLeft: 0.3,
  browOuterUpRight: 0.3,
})
const ANGER = Object.freeze({
  browDownLeft: 0.5,
  browDownRight: 0.5,
  noseSneerLeft: 0.2,
  noseSneerRight: 0.2,
  angry: 0.4,
})
const BROWS_UP = Object.freeze({ browInnerUp: 0.45, browOuterUpLeft: 0.35, browOuterUpRight: 0.35 })
const BROWS_DOWN = Object.freeze({ browDownLeft: 0.4, browDownRight: 0.4 })

/** Adds her mood. She smiles a little by nature, unless she is sad or angry. Wide eyes give way to a blink. */
export function addMood(weights: FaceWeights, mood: Partial<FaceMood> = {}): void {
  const sad = unit(mood.sad)
  const anger = unit(mood.anger)
  const smile = Math.max(0, RESTING_SMILE - sad - anger, unit(mood.smile))
  addChannels(weights, SMILE, smile)
  addChannels(weights, SAD, sad)
  addChannels(weights, SURPRISE, unit(mood.surprise))
  addChannels(weights, WIDE, unit(mood.surprise) * (1 - blinkOf(weights)))
  addChannels(weights, ANGER, anger)
}

/** Raises her brows (up to 1) or lowers them (down to -1). */
export function addBrow(weights: FaceWeights, brow = 0): void {
  addChannels(weights, BROWS_UP, unit(brow))
  addChannels(weights, BROWS_DOWN, unit(-brow))
}
