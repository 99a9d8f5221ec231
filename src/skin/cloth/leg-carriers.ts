import { Matrix4, Quaternion, Vector3 } from 'three'
import { limbSwing } from './limb-swing'

/** The joints of a leg at rest, in the model's space. */
export type LegJoints = readonly [hip: Vector3, knee: Vector3, ankle: Vector3]

/** Where the parts of her lower half are that carry cloth: her pelvis, left thigh, right thigh, left shin, right shin. */
export const CARRIERS = 5

const across = new Vector3()
const straight = new Vector3()
const joint = new Vector3()
const swing = new Quaternion()
const turn = new Matrix4()

/**
 * Where her pelvis and her legs have taken what lay about them at rest, without the twist of her limbs: cloth doesn't turn
 * with that.
 */
export class LegCarriers {
  /** From the model's space at rest to now, in the order of `CARRIERS`. */
  readonly matrices: readonly Matrix4[] = Array.from({ length: CARRIERS }, () => new Matrix4())

  /** @param legs Left, then right. */
  constructor(private readonly legs: readonly [LegJoints, LegJoints]) {}

  /**
   * @param pelvis From rest to now.
   * @param lines Where her left thigh, her right thigh, her left and her right shin lead, of length 1.
   */
  update(pelvis: Matrix4, lines: readonly Vector3[]): void {
    this.matrices[0].copy(pelvis)
    across.set(1, 0, 0).transformDirection(pelvis)
    this.legs.forEach(([hip, knee, ankle], side) => {
      const thigh = this.matrices[1 + side]
      straight.subVectors(knee, hip).transformDirection(pelvis)
      limbSwing(straight, lines[side], across, swing)
      about(joint.copy(hip).applyMatrix4(pelvis), thigh).multiply(pelvis)
      // A knee is a hinge: it turns its shin the shortest way.
      straight.subVectors(ankle, knee).transformDirection(thigh)
      swing.setFromUnitVectors(straight, lines[2 + side])
      about(joint.copy(knee).applyMatrix4(thigh), this.matrices[3 + side]).multiply(thigh)
    })
  }
}

/** The swing about a point. */
function about({ x, y, z }: Vector3, out: Matrix4): Matrix4 {
  out.makeRotationFromQuaternion(swing)
  return out.multiply(turn.makeTranslation(-x, -y, -z)).premultiply(turn.makeTranslation(x, y, z))
}
