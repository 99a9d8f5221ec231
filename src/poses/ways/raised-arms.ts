import { smoothstep } from '../../skeleton/easing'
import { SIDES } from '../../skeleton/sides'
import { type JointAngles, lerpShoulder, type SideAngles } from '../body/joint-angles'

/** How an arm passes her shoulder's height: before her, its hand by her face (degrees). */
const FOLDED = Object.freeze({ plane: 25, elbow: 100 })

/** An arm is down when it is raised no higher than the first, and up from the second on (degrees). */
const [DOWN, UP] = [60, 110]

/**
 * Folds each arm that goes up or down between two poses, a part of the way from one to the other (0 to 1): swung round
 * at full length, both hands would leave the picture.
 */
export function foldArms(angles: JointAngles, from: JointAngles, to: JointAngles, t: number): JointAngles {
  const passes = (4 * t * (1 - t)) ** 2
  const [l, r] = SIDES.map((side) => {
    const arm = angles[side]
    return foldedArm(arm, passes * folds(from[side], to[side]))
  })
  return { ...angles, l, r }
}

/** How far an elbow turns on such a way, there and back (degrees). */
export const foldingTurn = (from: JointAngles, to: JointAngles): number =>
  Math.max(
    ...SIDES.map((side) => {
      const [a, b] = [from[side], to[side]]
      return folds(a, b) * Math.max(0, 2 * FOLDED.elbow - a.elbow.flex - b.elbow.flex)
    }),
  )

const folds = (from: SideAngles, to: SideAngles): number => Math.abs(lifted(to) - lifted(from))

const lifted = ({ shoulder }: SideAngles): number => smoothstep((shoulder.raise - DOWN) / (UP - DOWN))

function foldedArm(arm: SideAngles, share: number): SideAngles {
  if (share === 0) return arm
  const { shoulder, elbow } = arm
  const { plane } = FOLDED
  return {
    ...arm,
    shoulder: lerpShoulder(shoulder, { raise: shoulder.raise, plane, rot: 0 }, share),
    elbow: { flex: elbow.flex + share * Math.max(0, FOLDED.elbow - elbow.flex) },
  }
}
