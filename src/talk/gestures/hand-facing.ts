import { MathUtils, Quaternion, Vector3 } from 'three'
import { type Arm, newPose, poseOf } from '../../hands/arm'
import { squareTo, wrapDegrees } from '../../hands/turns'
import { forearmTurn, newReading, supination } from '../../hands/wrists/forearm-turn'

const STRAIGHT = Object.freeze(new Quaternion())
const pose = newPose()
const reading = newReading()
const fingersNow = new Vector3()
const palmNow = new Vector3()
const palmThen = new Vector3()
const across = new Vector3()
const straighten = new Quaternion()
const bend = new Quaternion()
const roll = new Quaternion()

/**
 * Turns a hand to a facing as an arm does it: the wrist bends, and the forearm rolls through its own range. The
 * shortest turn would now and then lead through half a roll that no forearm makes, and change its way round there.
 */
export class HandFacing {
  /** Degrees that the forearm rolled for it in the last frame; null for a hand that is its own. */
  private rolled: number | null = null

  letGo(): void {
    this.rolled = null
  }

  /** The turn about the wrist that takes the hand so much (0 to 1) of the way, written into `out`. */
  towards(
    arm: Arm,
    { fingers, palm }: { readonly fingers: Vector3; readonly palm: Vector3 },
    share: number,
    out: Quaternion,
  ): Quaternion {
    const { hand } = arm
    const { axis } = forearmTurn(hand, poseOf(arm, pose), reading)
    fingersNow.copy(hand.knuckles.middle).applyQuaternion(pose.hand).normalize()
    straighten.setFromUnitVectors(fingersNow, axis)
    bend.setFromUnitVectors(axis, fingers)
    squareTo(palmNow.copy(hand.palmNormal).applyQuaternion(pose.hand).applyQuaternion(straighten), axis)
    squareTo(palmThen.copy(palm).applyQuaternion(out.copy(bend).invert()), axis)

    const way = supination(hand.side)
    const turns = Math.atan2(across.crossVectors(palmNow, palmThen).dot(axis), palmNow.dot(palmThen))
    let rolls = way * turns * MathUtils.RAD2DEG
    // A nearly straight arm doesn't tell its roll: the shorter way will do.
    if (this.rolled === null && reading.weight > 0) rolls = wrapDegrees(reading.deg + rolls) - reading.deg
    else rolls += 360 * Math.round(((this.rolled ?? 0) - rolls) / 360)
    this.rolled = rolls

    roll.setFromAxisAngle(axis, way * rolls * share * MathUtils.DEG2RAD)
    straighten.slerp(STRAIGHT, 1 - share)
    return out.copy(STRAIGHT).slerp(bend, share).multiply(roll).multiply(straighten)
  }
}
