import { add, mix3, type Vec3 } from '../forms/vec3'
import type { Core } from '../rig/heat-weights'
import { type Joint, rightName } from '../rig/skeleton'
import { type Landmarks, TRUNK } from './skeleton'

/**
 * The lines inside a person from which her bones carry the flesh. The pelvis and the chest are wide: without
 * lines of their own at the sides, their flesh would follow the thighs and the arms.
 */
export function bodyCores(joints: readonly Joint[], marks: Landmarks): Core[] {
  const at = new Map(joints.map((joint) => [joint.name, joint.at]))
  const chain = (names: readonly string[], end: Vec3, radius: number): Core[] =>
    names.map((bone, i) => ({ bone, from: at.get(bone)!, to: at.get(names[i + 1] ?? '') ?? end, radius }))

  const trunk = chain(TRUNK, marks.trunk.at(-1)!, 0.03)
  /** A line that starts off the middle beside a joint; both ends are given from that joint. */
  const beside = (bone: string, from: Vec3, to: Vec3, radius = 0.03): Core => ({
    bone,
    from: add(at.get(bone)!, from),
    to: add(at.get(bone)!, to),
    radius,
  })
  const hip = marks.hip[0]
  const left: Core[] = [
    // The belly down to the groin, where a raised thigh folds.
    beside('root.x', [0.02, 0.02, 0.042], [hip, 0.03, 0.037], 0.035),
    beside('root.x', [0, -0.04, 0.042], [0.04, -0.01, 0.047], 0.025),
    // The back of the pelvis and the seat.
    beside('root.x', [0.03, 0.01, -0.038], [hip, 0.025, -0.018]),
    beside('root.x', [0.03, -0.04, -0.058], [hip - 0.01, -0.02, -0.058], 0.02),
    // The ribs. The uppermost hold the armpit: a raised arm would draw the breast along, and what she wears there.
    beside('spine_05.x', [0.03, 0.01, 0.002], [0.112, 0.025, 0.008], 0.036),
    beside('spine_04.x', [0.03, 0.025, 0.002], [0.07, 0.035, 0.042]),
    beside('spine_03.x', [0.03, 0.025, -0.004], [0.07, 0.025, 0.006]),
    {
      bone: 'shoulder.l',
      from: at.get('shoulder.l')!,
      to: add(marks.shoulder, [-0.03, 0.005, 0]),
      radius: 0.015,
    },
    ...chain(['c_arm_twist.l', 'c_arm_twist_2.l', 'c_arm_stretch.l'], marks.elbow, 0.02),
    ...chain(['c_forearm_stretch.l', 'c_forearm_twist_2.l', 'c_forearm_twist.l'], marks.wrist, 0.015),
    ...chain(['c_thigh_twist.l', 'c_thigh_twist_2.l', 'c_thigh_stretch.l'], marks.knee, 0.04),
    ...chain(['c_leg_stretch.l', 'c_leg_twist_2.l', 'c_leg_twist.l'], marks.ankle, 0.025),
    { bone: 'foot.l', from: marks.ankle, to: marks.ball, radius: 0.01 },
    { bone: 'foot.l', from: marks.ankle, to: add(marks.ankle, [0, -0.03, -0.035]), radius: 0.02 },
    { bone: 'toes_01.l', from: marks.ball, to: marks.toe, radius: 0.01 },
    ...marks.fingers.flatMap(({ name, points }) => {
      const bones = [0, 1, 2].map((i) => ({
        bone: `${name}${i + 1}.l`,
        from: points[i]!,
        to: points[i + 1]!,
        radius: 0.006,
      }))
      // The palm belongs to the hand, up to a little before each knuckle.
      const palm = {
        bone: 'hand.l',
        from: marks.wrist,
        to: mix3(marks.wrist, points[0]!, 0.9),
        radius: 0.006,
      }
      return name === 'thumb' ? bones : [palm, ...bones]
    }),
  ]
  const right = left.map(({ bone, from, to, radius }) => ({
    bone: rightName(bone),
    from: mirrored(from),
    to: mirrored(to),
    radius,
  }))
  return [...trunk, ...left, ...right]
}

const mirrored = ([x, y, z]: Vec3): Vec3 => [-x, y, z]
