import { mirror, poseCurves, posed, valuesAt } from '../motion/pose'
import { type Posture, PuppetRig } from '../motion/puppet'
import { ALERT, AT_EASE, CURIOUS, DOWNCAST, LIE, type PuppyPose, SIT, UPRIGHT } from './clips/poses'
import { FACES } from './feelings'
import { PUPPET } from './puppet'
import { EYES } from './skeleton'

type BodyPose = readonly [id: string, label: string, pose: PuppyPose]

/** How she stands about: she goes from one to another by herself, so each is only a small thing. */
const STANCES: readonly BodyPose[] = [
  ['stand-left', 'Standing at ease', AT_EASE],
  [
    'stand-right',
    'Standing relaxed',
    posed(mirror(AT_EASE), { head: { pitch: 3 }, tail: { pitch: 12, tilt: 14 } }),
  ],
  ['stand-alert', 'Standing alert', ALERT],
  ['stand-curious', 'Standing curious', CURIOUS],
]

/** Where a standing hind paw is and how its knee turns, or it would slide aside and back on her way to another pose. */
const hindPaws = (x: number, z: number, swivel: number): PuppyPose => ({
  hindL: { x, z, swivel },
  hindR: { x: -x, z, swivel: -swivel },
})

/** Her body poses: id, the name that menus show, and the pose. */
export const POSES: readonly BodyPose[] = [
  ...STANCES,
  ['sit', 'Sitting', posed(SIT, hindPaws(1.2, 2, 20))],
  ['downcast', 'Downcast', posed(DOWNCAST, hindPaws(1.2, 2, 20))],
  ['lie', 'Lying', posed(LIE, hindPaws(-0.7, 1.6, 8), { body: { y: -5.5 } })],
  ['rear-up', 'On hind legs', posed(UPRIGHT, hindPaws(0, 2.5, 10), { medal: { pitch: 38 } })],
]

/** What the page knows of her besides her looks: the joints that poses and clips control, and her body poses. */
export function library() {
  const joints = PUPPET.joints.filter(({ name }) => !EYES.includes(name))
  const rig = new PuppetRig(PUPPET)
  const poses = POSES.map(([id, label, pose]) => {
    const posture = rig.pose(valuesAt(poseCurves([[0, pose]], 1, true), [], 0), new Map())
    const deltas = Object.fromEntries(
      joints.map(({ name }) => [name, fromRest(rig, posture, rig.find(name))]),
    )
    return { id, label, group: 'body', deltas }
  })
  return {
    version: 1,
    name: 'Puppy',
    rest: Object.fromEntries(joints.map(({ name, at }) => [name, at])),
    poses,
    playback: STANCES.map(([id]) => id),
    expressions: FACES,
  }
}

/** How a pose moves a joint in model space: a matrix in four rows, its shift in metres in the last column. */
function fromRest(rig: PuppetRig, posture: Posture, joint: number): number[][] {
  const turn = posture.turn[joint]
  const shift = posture.at[joint].clone().sub(rig.rest[joint].clone().applyQuaternion(turn))
  const [x, y, z, w] = turn.toArray()
  const rows = [
    [1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w), shift.x],
    [2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w), shift.y],
    [2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y), shift.z],
    [0, 0, 0, 1],
  ]
  return rows.map((row) => row.map((v) => Number(v.toFixed(5))))
}
