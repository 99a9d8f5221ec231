import { Vector3 } from 'three'
import { HEAD_RADIUS } from '../../hands/rest/body-clearance'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { outwards, type Side } from '../../skeleton/sides'
import {
  alongHer,
  asTriple,
  type BodyNumbers,
  type FootPlace,
  legLength,
  type Triple,
  torsoTurn,
} from '../body/body-numbers'
import type { FingerCurls } from '../body/pose-edit'
import { type EditablePose, TurnedPose } from '../body/turned-pose'
import { armLength } from './arm-kinds'
import type { ArmNumbers } from './pose-in-numbers'

/** An arm's measures from its shoulder, in lengths of the arm. */
export interface ArmMeasures {
  /** Metres. */
  readonly length: number
  /** From the wrist to the middle knuckle, and to the fingertips. */
  readonly palmLength: number
  readonly handLength: number
  /** Places on her skin that a hand may go to, and one beside her hip that is clear of it. */
  readonly landmarks: Readonly<Record<'abdomenFront' | 'chestFront' | 'hipSide' | 'hipClearance', Triple>>
  readonly hip: Triple
  readonly head: Triple
  readonly wrist: Triple
  readonly elbow: Triple
}

/** Her proportions as she stands by nature: places in lengths of her leg. */
export interface BodyMeasures {
  /** Metres. */
  readonly legLength: number
  readonly root: Triple
  readonly hips: Readonly<Record<'left' | 'right', Triple>>
  readonly feet: Readonly<Record<'left' | 'right', Triple>>
  readonly arms: Readonly<Record<'left' | 'right', ArmMeasures>>
}

/** Metres of a body whose head has the usual size. */
const SKIN = Object.freeze({
  abdomen: 0.165,
  chest: 0.18,
  hip: [0.115, 0.025, 0.015] as Triple,
  clear: 0.05,
  fingertip: 0.016,
})
/** Where her abdomen is between hips and chest, and the middle of her head over its joint (metres). */
const ABDOMEN = 0.18
const HEAD = 0.12

/** Measures her for whoever writes poses in numbers. `natural` is her natural stance with its hands clear of her. */
export function measureFor(skeleton: PoseSkeleton, natural: EditablePose, headRadius: number): BodyMeasures {
  const leg = legLength(skeleton)
  const solved = skeleton.solve(natural)
  const inLegs = (name: string) => asTriple(skeleton, solved.get(name)!.pivot.clone().divideScalar(leg))
  const both = <T>(of: (side: Side) => T) => ({ left: of('l'), right: of('r') })
  return {
    legLength: leg,
    root: inLegs('pelvis'),
    hips: both((side) => inLegs(`thigh.${side}`)),
    feet: both((side) => inLegs(`foot.${side}`)),
    arms: both((side) => measureArm(skeleton, natural, side, headRadius / HEAD_RADIUS)),
  }
}

function measureArm(skeleton: PoseSkeleton, natural: EditablePose, side: Side, scale: number): ArmMeasures {
  const { joint } = places(skeleton, natural)
  const length = armLength(skeleton, side)
  const shoulder = joint(`upperArm.${side}`)
  const from = (point: Vector3) => asTriple(skeleton, point.clone().sub(shoulder).divideScalar(length))
  const off = (point: Vector3, [out, up, ahead]: Triple) =>
    point.clone().add(alongHer(skeleton, [out * outwards(side) * scale, up * scale, ahead * scale]))
  const [root, chest] = [joint('pelvis'), joint('spine5')]
  const wristRest = skeleton.byName.get(`hand.${side}`)!.pivot
  const finger = (n: number) =>
    skeleton.worldRest(`c_middle${n}.${side}`) ?? skeleton.worldRest(`middle${n}.${side}`) ?? wristRest
  const hipSide = off(root, SKIN.hip)
  return {
    length,
    palmLength: finger(1).distanceTo(wristRest) / length,
    handLength: (finger(3).distanceTo(wristRest) + SKIN.fingertip * scale) / length,
    landmarks: {
      abdomenFront: from(off(root.clone().lerp(chest, ABDOMEN), [0, 0, SKIN.abdomen])),
      chestFront: from(off(chest, [0, 0, SKIN.chest])),
      hipSide: from(hipSide),
      hipClearance: from(off(hipSide, [SKIN.clear, 0, 0])),
    },
    hip: from(joint(`thigh.${side}`)),
    head: from(off(joint('head'), [0, HEAD, 0])),
    wrist: from(joint(`hand.${side}`)),
    elbow: from(joint(`forearm.${side}`)),
  }
}

function places(skeleton: PoseSkeleton, pose: EditablePose) {
  const solved = skeleton.solve(pose)
  return { joint: (name: string): Vector3 => solved.get(name)!.pivot }
}

const UPRIGHT: Triple = [0, 0, 0]

/** Her natural stance in numbers, with no arms yet: what a pose in numbers begins from. */
export function neutralBody(skeleton: PoseSkeleton, natural: EditablePose): BodyNumbers {
  const solved = skeleton.solve(natural)
  const foot = (side: Side): FootPlace => ({
    position: [solved.get(`foot.${side}`)!.pivot.dot(skeleton.left) / legLength(skeleton), 0, 0],
    pitch: 0,
    kneeOut: 0.16,
  })
  return { pelvis: UPRIGHT, torso: UPRIGHT, support: 'none', leftFoot: foot('l'), rightFoot: foot('r') }
}

/** How a pose has an arm, in numbers. `torso` is how its upper body turns. */
export function armIn(skeleton: PoseSkeleton, pose: EditablePose, side: Side, torso: Triple): ArmNumbers {
  const turned = new TurnedPose(skeleton, pose)
  const hand = `hand.${side}`
  const back = torsoTurn(skeleton, torso).invert()
  const numbers = (way: Vector3) => asTriple(skeleton, way.applyQuaternion(back))
  const shoulder = turned.joint(`upperArm.${side}`)
  const from = (name: string) =>
    numbers(turned.joint(name).clone().sub(shoulder).divideScalar(armLength(skeleton, side)))
  const { fingers, across } = turned.segment(hand)
  const along = turned.direction(hand, fingers!)
  const palm = across
    ? turned.direction(hand, across).cross(along).multiplyScalar(-outwards(side))
    : along.clone()
  return {
    wrist: from(hand),
    elbow: from(`forearm.${side}`),
    fingers: numbers(along),
    palm: numbers(palm.normalize()),
    curl: pose.fingers?.[side] ?? RESTING,
  }
}

/** Fingers of a hand that nothing is asked of. */
const RESTING: FingerCurls = [0.2, 0.12, 0.2, 0.28, 0.36]

/** How a hand may lie off the side of her hip and still rest there, in lengths of the arm. */
const ON_HIP = Object.freeze({ away: 0.15, ahead: 0.1, up: 0.12, out: 0.04, palm: -0.55, middle: 0.55 })

/** Whether an arm's palm lies on the side of her hip. */
export function restsOnHip(
  side: Side,
  { wrist, fingers, palm }: ArmNumbers,
  { palmLength, landmarks }: ArmMeasures,
): boolean {
  const middle = new Vector3(...fingers).setLength(palmLength * ON_HIP.middle).add(new Vector3(...wrist))
  const off = middle.sub(new Vector3(...landmarks.hipSide))
  return (
    off.length() <= ON_HIP.away &&
    Math.abs(off.z) <= ON_HIP.ahead &&
    Math.abs(off.y) <= ON_HIP.up &&
    outwards(side) * off.x >= ON_HIP.out &&
    outwards(side) * new Vector3(...palm).normalize().x <= ON_HIP.palm
  )
}
