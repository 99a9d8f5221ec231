import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES, type Side } from '../../skeleton/sides'
import { alongHer, type BodyNumbers, placeBody, type Triple, torsoTurn } from '../body/body-numbers'
import type { FingerCurls } from '../body/pose-edit'
import type { EditablePose } from '../body/turned-pose'
import { armLength, layArm } from './arm-kinds'

/** An arm in numbers: lengths of the arm from its shoulder, before her torso turns, and directions. */
export interface ArmNumbers {
  readonly wrist: Triple
  readonly elbow: Triple
  /** Where the fingers point, and where the palm looks. */
  readonly fingers: Triple
  readonly palm: Triple
  readonly curl: FingerCurls
}

/** A whole pose in numbers that fit anybody, as whoever makes up poses writes it. */
export interface GeneratedGeometry extends BodyNumbers {
  /** Degrees: pitch, yaw and roll. */
  readonly head: Triple
  readonly leftArm: ArmNumbers
  readonly rightArm: ArmNumbers
}

export const armNumbers = ({ leftArm, rightArm }: GeneratedGeometry, side: Side): ArmNumbers =>
  side === 'l' ? leftArm : rightArm

/** A hand may miss its place by this, metres. */
const MISS = 0.015

/** The pose that numbers tell, from her natural stance. Throws, in words for whoever wrote them, for limbs that can't. */
export function takeGeometry(
  skeleton: PoseSkeleton,
  natural: EditablePose,
  geometry: GeneratedGeometry,
): EditablePose {
  const turn = torsoTurn(skeleton, geometry.torso)
  const way = (numbers: Triple) => alongHer(skeleton, numbers).applyQuaternion(turn)
  let pose = placeBody(skeleton, natural, geometry)
  for (const side of SIDES) {
    const { wrist, elbow, fingers, palm } = armNumbers(geometry, side)
    const goal = way(wrist)
    if ((goal.length() - 1) * armLength(skeleton, side) > MISS)
      throw new Error('The generated hand position is out of reach.')
    const looks = { looks: way(palm), fingers: way(fingers) }
    pose = layArm(skeleton, pose, side, { wrist: goal, elbow: way(elbow), palm: looks })
  }
  return { ...pose, fingers: { l: geometry.leftArm.curl, r: geometry.rightArm.curl } }
}
