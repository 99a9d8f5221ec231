import { MathUtils, type Matrix4, Vector3 } from 'three'
import { ramp } from '../../skeleton/easing'
import { outwards } from '../../skeleton/sides'
import { type ArmBones, opening } from '../arm-bones'

/** How an arm is held. Degrees, in the space that it was read in. */
export interface ArmHold {
  /** The upper arm from the vertical, outwards. */
  open: number
  /** How far the wrist hangs below the shoulder with that opening taken out, in arm lengths: 1 hangs straight. */
  drop: number
  /** How far the elbow is bent. */
  flex: number
  /** How far the forearm leans outwards past the line of the upper arm. */
  splay: number
  /** Metres from shoulder to wrist along the bones. */
  length: number
}

/** None of an arm's repose at the first value, all of it from the second on. */
const REPOSE = Object.freeze({
  drop: [0.6, 0.72],
  flex: [65, 50],
  open: [44, 34],
  splay: [42, 30],
} as const)

const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const upper = new Vector3()
const fore = new Vector3()
const Z = new Vector3(0, 0, 1)

export function readHold(arm: ArmBones, matrices: readonly Matrix4[], out: ArmHold): ArmHold {
  const { side } = arm
  shoulder.setFromMatrixPosition(matrices[arm.shoulder])
  elbow.setFromMatrixPosition(matrices[arm.elbow])
  wrist.setFromMatrixPosition(matrices[arm.hand])
  out.open = opening(shoulder, elbow, side)
  const upright = -outwards(side) * out.open * MathUtils.DEG2RAD
  upper.subVectors(elbow, shoulder).applyAxisAngle(Z, upright)
  fore.subVectors(wrist, elbow).applyAxisAngle(Z, upright)
  const reach = fore.length()
  out.length = upper.length() + reach || 1
  out.drop = -(upper.y + fore.y) / out.length
  out.flex = upper.angleTo(fore) * MathUtils.RAD2DEG
  out.splay = Math.asin(MathUtils.clamp((outwards(side) * fore.x) / (reach || 1), -1, 1)) * MathUtils.RAD2DEG
  return out
}

/** How much an arm hangs at rest by the way it is held, 0 to 1. */
export function lowShare({ drop, flex, open, splay }: ArmHold): number {
  return (
    ramp(drop, REPOSE.drop) * ramp(flex, REPOSE.flex) * ramp(open, REPOSE.open) * ramp(splay, REPOSE.splay)
  )
}
