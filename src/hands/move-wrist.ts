import { MathUtils, Quaternion, Vector3 } from 'three'
import { type Arm, newPose, poseOf } from './arm'
import { turnGroup } from './turn-group'

/** How far an elbow folds, degrees. */
export const FOLD = 145
/** An arm is never quite straight, metres. */
const SLACK = 0.0001

const pose = newPose()
const upper = new Vector3()
const fore = new Vector3()
const hinge = new Vector3()
const from = new Vector3()
const to = new Vector3()
const turn = new Quaternion()

/** How far a wrist is from its shoulder with the elbow folded all the way, metres. */
export function foldedSpan(upperLength: number, foreLength: number): number {
  const inside = (180 - FOLD) * MathUtils.DEG2RAD
  return Math.sqrt(upperLength ** 2 + foreLength ** 2 - 2 * upperLength * foreLength * Math.cos(inside))
}

/**
 * Brings a wrist to a point of the world, or as near as the arm allows: the elbow opens or closes in its own
 * plane and the arm swings about its shoulder. The hand stays as it is on its forearm. An elbow that is folded
 * further than it should be is only opened when `unfold` says so.
 */
export function moveWrist(arm: Arm, goal: Vector3, unfold = false): void {
  const { shoulder, elbow, wrist } = poseOf(arm, pose)
  upper.subVectors(elbow, shoulder)
  fore.subVectors(wrist, elbow)
  hinge.crossVectors(upper, fore)
  if (hinge.lengthSq() > 1e-10) {
    const [l1, l2, span] = [upper.length(), fore.length(), wrist.distanceTo(shoulder)]
    const folded = foldedSpan(l1, l2)
    const wanted = MathUtils.clamp(
      goal.distanceTo(shoulder),
      unfold ? folded : Math.min(folded, span),
      l1 + l2 - SLACK,
    )
    // The hinge points so that a positive turn closes the elbow.
    const close = insideAngle(l1, l2, span) - insideAngle(l1, l2, wanted)
    if (Math.abs(close) > 1e-6) {
      turnGroup(arm.fromElbow, elbow, turn.setFromAxisAngle(hinge.normalize(), close))
    }
  }
  poseOf(arm, pose)
  from.subVectors(wrist, shoulder).normalize()
  to.subVectors(goal, shoulder).normalize()
  turnGroup(arm.fromShoulder, shoulder, turn.setFromUnitVectors(from, to))
}

/** The elbow's angle between its two limbs for a span from shoulder to wrist, radians. */
function insideAngle(l1: number, l2: number, span: number): number {
  return Math.acos(MathUtils.clamp((l1 * l1 + l2 * l2 - span * span) / (2 * l1 * l2), -1, 1))
}
