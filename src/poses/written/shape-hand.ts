/*
 * Gives a hand the finger pose of another set of frames, by moving the fingers in model space and
 * then turning them back into frames.
 */
import { framer, modelMatrices } from '../../options/authored-pose'
import type { BoneRecord, Frames } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'

const FINGER = /^(?:c_)?(thumb|index|middle|ring|pinky)/

const fingersOf = (bones: readonly BoneRecord[], side: Side): number[] =>
  bones.flatMap(({ name }, i) => (FINGER.test(name) && name.endsWith(`.${side}`) ? [i] : []))

/** Frames with one hand's fingers as an authored hand has them about its wrist, wherever hers is now. */
export function takeHand(bones: readonly BoneRecord[], frames: Frames, authored: Frames, side: Side): Frames {
  const wrist = bones.findIndex(({ name }) => name === `hand.${side}`)
  const model = modelMatrices(bones, frames)
  const made = modelMatrices(bones, authored)
  // Takes the authored wrist exactly onto hers, so fingers multiplied by it keep their place about
  // the wrist. The clones matter, as multiply and invert change a matrix in place.
  const onto = model[wrist].clone().multiply(made[wrist].clone().invert())
  const fingers = fingersOf(bones, side)
  for (const i of fingers) model[i] = onto.clone().multiply(made[i])
  const frameAt = framer(bones, model)
  const shaped = [...frames]
  for (const i of fingers) shaped[i] = frameAt(i)
  return shaped
}
