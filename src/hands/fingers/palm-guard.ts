import { Matrix4, Quaternion, Vector3 } from 'three'
import { setLocal } from '../turns'
import type { HandModel, MovingJoint } from './hand-anatomy'
import { fingertip } from './hand-points'
import type { DigitJoint } from './hand-shapes'
import { compose, measureJoint } from './joint-angles'

/** A palm's soft part, on which fingertips rest: a share of its width, and the least (metres). */
const FLESH = Object.freeze({ share: 0.12, least: 0.004 })
/** The palm ends a little before the knuckles. */
const PALM = 0.95
/** Halvings of how far a finger is opened again. */
const STEPS = 8

const toHand = new Matrix4()
const tip = new Vector3()
const q = new Quaternion()
const measured: DigitJoint[] = Array.from({ length: 4 }, () => ({}))

/** The joints of each finger that curl its tip towards the palm. */
export function curlingFingers({ joints }: HandModel): MovingJoint[][] {
  const curling = joints.filter(({ kind }) => kind !== 'cmc')
  const fingers = new Set(curling.map(({ finger }) => finger))
  return [...fingers].map((finger) => curling.filter((joint) => joint.finger === finger))
}

/** Opens each of these fingers whose tip is in the palm, by just as much as it needs. */
export function palmGuard(hand: HandModel, fingers: readonly (readonly MovingJoint[])[]): void {
  hand.hand.updateWorldMatrix(false, true)
  toHand.copy(hand.hand.matrixWorld).invert()
  for (const joints of fingers) {
    if (!isInPalm(hand, joints)) continue
    for (let i = 0; i < joints.length; i++) measureJoint(joints[i], measured[i])
    let [out, inside] = [0, 1]
    for (let step = 0; step < STEPS; step++) {
      const share = (out + inside) / 2
      curl(joints, share)
      if (isInPalm(hand, joints)) inside = share
      else out = share
    }
    curl(joints, out)
  }
}

function isInPalm({ palmNormal, palmLength, palmWidth }: HandModel, joints: readonly MovingJoint[]): boolean {
  fingertip(joints[joints.length - 1], tip).applyMatrix4(toHand)
  const height = tip.dot(palmNormal)
  if (height >= Math.max(FLESH.least, FLESH.share * palmWidth)) return false
  return tip.addScaledVector(palmNormal, -height).length() < PALM * palmLength
}

/** Bends joints by a share of what they were measured at, counted from rest. */
function curl(joints: readonly MovingJoint[], share: number): void {
  joints.forEach((joint, i) => {
    const { flex, spread, twist } = measured[i]
    wanted.flex = joint.restFlex + (flex! - joint.restFlex) * share
    wanted.spread = spread
    wanted.twist = twist
    setLocal(joint.node, compose(joint, wanted, q))
  })
  joints[0].node.updateMatrixWorld(true)
}

const wanted: DigitJoint = {}
