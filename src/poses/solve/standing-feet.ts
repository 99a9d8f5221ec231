import type { JointedPose, PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES, type Side, sideOf } from '../../skeleton/sides'
import type { EditablePose } from '../body/turned-pose'
import { carryHips } from './limb-moves'

/** What is nearer to the floor than this bears her (metres). */
const DOWN = 0.03
/** Hips lower than this share of their height at rest sit, on whatever it is. */
const STANDS = 0.65
const BELOW = /^(pelvis|thigh|shin|foot)/

/** How high her hips are over the floor, by how high they are at rest. */
export function hipHeight(skeleton: PoseSkeleton, pose: JointedPose): number {
  const { up, ground, byName } = skeleton
  const now = skeleton.solve(skeleton.grounded(pose)).get('pelvis')!.pivot.dot(up)
  return (now - ground) / (byName.get('pelvis')!.pivot.dot(up) - ground)
}

/** The feet that she stands on; none while she sits, kneels or lies. */
export function standingFeet(skeleton: PoseSkeleton, pose: JointedPose): Side[] {
  if (hipHeight(skeleton, pose) < STANDS) return []
  const heights = skeleton.heights(skeleton.grounded(pose))
  const down = skeleton.contacts.filter((_, i) => heights[i] < skeleton.ground + DOWN)
  if (down.some(({ seg }) => !seg.name.startsWith('foot'))) return []
  return SIDES.filter((side) => down.some(({ seg }) => sideOf(seg.name) === side))
}

/**
 * The pose with this foot free to go up: whoever stands on it alone puts both feet down first, as they stand by nature.
 */
export function freeFoot(skeleton: PoseSkeleton, pose: EditablePose, side: Side): EditablePose {
  const [one, other] = standingFeet(skeleton, pose)
  if (one !== side || other) return pose
  // What has no turn is as by nature.
  const above = Object.entries(pose.rotations).filter(([name]) => !BELOW.test(name))
  return { ...pose, root: [0, 0, 0], rotations: Object.fromEntries(above), feet: {} }
}

/** Brings her hips over what she stands on. */
export function balance(skeleton: PoseSkeleton, pose: EditablePose): EditablePose {
  const feet = standingFeet(skeleton, pose)
  if (!feet.length) return pose
  const solved = skeleton.solve(pose)
  const across = (name: string) => solved.get(name)!.pivot.dot(skeleton.left)
  const middle = feet.reduce((sum, side) => sum + across(`foot.${side}`), 0) / feet.length
  const by = skeleton.left.clone().multiplyScalar(middle - across('pelvis'))
  return carryHips(skeleton, pose, by, feet)
}

/** How far her feet are apart, from side to side (metres). */
export function feetApart(skeleton: PoseSkeleton, pose: JointedPose): number {
  const solved = skeleton.solve(pose)
  const [left, right] = SIDES.map((side) => solved.get(`foot.${side}`)!.pivot.dot(skeleton.left))
  return left - right
}
