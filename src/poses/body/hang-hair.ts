import { Matrix4, Quaternion, Vector3 } from 'three'
import { type HangingHair, hangStill } from '../../motion/hanging'
import type { Frame, FrameSource } from '../../options/frames'
import type { BodyJoint } from './bone-map'

/** A joint of her hair, by its place in the list of joints. */
export interface HairJoint {
  readonly i: number
  readonly parent: number
  readonly hair: HangingHair
  /** The joint whose leaning lets it slip off what it lies on; its parent when nothing holds it. */
  readonly slipsBy: number
}

/** Hair hangs from a joint that is posed: a lock without one stays as it is. */
export function findHair(joints: readonly BodyJoint[]): HairJoint[] {
  return joints.flatMap(({ hair, parent }, i) => {
    if (!hair || parent < 0) return []
    const slipsBy = joints.findIndex(({ name }) => name === hair.slips?.joint)
    return [{ i, parent, hair, slipsBy: slipsBy < 0 ? parent : slipsBy }]
  })
}

/**
 * Lets her hair hang still in a pose: writes its joints into `frames`, and into `model`, which has all joints' matrices
 * in the model's space as `rest` has them at rest.
 */
export function hangHair(
  joints: readonly HairJoint[],
  frames: Frame[],
  model: readonly Matrix4[],
  rest: readonly Matrix4[],
  source: FrameSource,
): void {
  for (const { i, parent, hair, slipsBy } of joints) {
    place
      .setFromMatrixPosition(rest[i])
      .applyMatrix4(change.copy(rest[parent]).invert().premultiply(model[parent]))
    carrier.setFromRotationMatrix(change)
    leaning.setFromRotationMatrix(change.copy(rest[slipsBy]).invert().premultiply(model[slipsBy]))
    const turn = hangStill(hair, carrier, leaning, place.y)
    model[i]
      .copy(rest[i])
      .setPosition(0, 0, 0)
      .premultiply(change.makeRotationFromQuaternion(turn))
      .setPosition(place)
    frames[i] = source.next().set(change.copy(model[parent]).invert().multiply(model[i]))
  }
}

const change = new Matrix4()
const place = new Vector3()
const carrier = new Quaternion()
const leaning = new Quaternion()
