import { headBallOf } from '../../hands/rest/clear-resting-hands'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BodyNumbers } from '../body/body-numbers'
import { DEG } from '../body/joint-angles'
import type { EditablePose } from '../body/turned-pose'
import { clearHands } from '../solve/clear-hands'
import { fitLegs } from '../solve/fit-legs'
import { armIn, type BodyMeasures, measureFor, neutralBody, restsOnHip } from './body-measures'
import { bodyNumbersOf } from './build-from-words'
import { fitArms } from './fit-geometry'
import type { JointedPoses } from './jointed-poses'
import { armNumbers, type GeneratedGeometry, takeGeometry } from './pose-in-numbers'
import { AS_SHE_IS, type MadePoseSpec } from './pose-in-words'

/** What whoever writes poses in numbers begins from. */
export interface GenerationState {
  readonly measurements: BodyMeasures
  /** The pose that she is in. */
  readonly current: GeneratedGeometry
}

/** How far a hand may be moved out of her without a word, metres; one that hangs lower than so many arms further. */
const GIVES_WAY = Object.freeze({ most: 0.025, hanging: 0.065, low: -0.8 })

/**
 * Her proportions, and the pose in words that she is in as numbers. Throws, in words for the user, while she is
 * stuck on the way to one.
 */
export function generationState(poses: JointedPoses, { body }: MadePoseSpec): GenerationState {
  if (poses.director.held && poses.director.lastError) {
    throw new Error(
      'The previous transition stopped before completion. Return to your resting pose before generating another adjustment.',
    )
  }
  const { skeleton, surface, natural, avatar } = poses
  const clear = clearHands(surface, natural).pose
  const numbers = bodyNumbersOf(body)
  const { torso } = numbers ?? UPRIGHT
  // As she idles a hand may rest on the other one, or on a hip that leaves it.
  const pose = numbers && poses.director.held ? poses.current() : clear
  return {
    measurements: measureFor(skeleton, clear, headBallOf(avatar).radius),
    current: {
      ...neutralBody(skeleton, clear),
      ...numbers,
      head: [0, 0, 0],
      leftArm: armIn(skeleton, pose, 'l', torso),
      rightArm: armIn(skeleton, pose, 'r', torso),
    },
  }
}

const UPRIGHT = { torso: [0, 0, 0] } as const

/**
 * Makes numbers ones that she can take, close to those given: her legs clear of each other unless only her arms were
 * changed, and her hands clear of her. Hands that rest on her hips stay there. Throws, in words for whoever wrote
 * the numbers, when there are none.
 */
export function fitGenerated(
  poses: JointedPoses,
  { measurements, current }: GenerationState,
  told: GeneratedGeometry,
): GeneratedGeometry {
  const { skeleton, natural, avatar } = poses
  const sameLegs = ['pelvis', 'torso', 'leftFoot', 'rightFoot'].every(
    (part) => told[part as keyof BodyNumbers] === current[part as keyof BodyNumbers],
  )
  const geometry = sameLegs ? told : fitLegs(skeleton, natural, headBallOf(avatar), told).geometry
  const onHips = (tried: GeneratedGeometry) =>
    restsOnHip('l', tried.leftArm, measurements.arms.left) &&
    restsOnHip('r', tried.rightArm, measurements.arms.right)
  const rest = onHips(current)
  const validate = (tried: GeneratedGeometry) => {
    if (rest && !onHips(tried))
      throw new Error('The adjusted hand would lose contact with the side of the hip.')
    assertHandsClear(poses, tried)
  }
  return fitArms(geometry, validate, rest)
}

function assertHandsClear({ skeleton, surface, natural }: JointedPoses, geometry: GeneratedGeometry): void {
  const pose = skeleton.grounded(takeGeometry(skeleton, natural, geometry))
  const clear = clearHands(surface, pose).pose
  const at = (posed: EditablePose, side: Side) => skeleton.solve(posed).get(`hand.${side}`)!.pivot
  for (const side of SIDES) {
    const hangs = armNumbers(geometry, side).wrist[1] < GIVES_WAY.low
    const most = hangs ? GIVES_WAY.hanging : GIVES_WAY.most
    if (at(pose, side).distanceTo(at(clear, side)) <= most) continue
    throw new Error(
      `The generated ${side === 'l' ? 'left' : 'right'} hand would penetrate the body. Place the palm outside the supplied body surface landmarks with a small clearance gap, keeping the requested hand height and direction.`,
    )
  }
}

/** The pose of numbers, with her head as they have it. Her hands keep the shapes of the pose before. */
export function inNumbers(geometry: GeneratedGeometry, { arms }: MadePoseSpec): MadePoseSpec {
  const [pitch, yaw, roll] = geometry.head
  const { l, r } = AS_SHE_IS.arms
  return {
    arms: { l: { ...l, hand: arms.l.hand }, r: { ...r, hand: arms.r.hand } },
    body: { kind: 'numbers', geometry },
    head: { pitch: pitch * DEG, yaw: yaw * DEG, roll: roll * DEG },
  }
}
