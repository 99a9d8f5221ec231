import { type Arm, newPose, poseOf } from './arm'
import { forearmTurn, newReading } from './wrists/forearm-turn'
import { wristAngles } from './wrists/wrist'

/** A test or a tool that watches her arms leaves a record here, and each step of the frame is noted in it. */
export interface HandDebug {
  poses?: boolean
  [key: string]: unknown
}

/** A reading that counts less isn't told. */
const CERTAIN = 0.99

export function twistNow(arm: Arm): number | null {
  const { deg, weight } = forearmTurn(arm.hand, poseOf(arm, newPose()), newReading())
  return weight >= CERTAIN ? deg : null
}

/** Elbow and wrist (metres), the hand's rotation (x, y, z, w), and the wrist's bend and deviation (degrees). */
export function probeArm(arm: Arm): number[] {
  const { elbow, wrist, hand } = poseOf(arm, newPose())
  const { flex, dev } = wristAngles(arm.wristRef, elbow, wrist, hand, { flex: 0, dev: 0 })
  return [...elbow.toArray(), ...wrist.toArray(), ...hand.toArray(), flex, dev]
}
