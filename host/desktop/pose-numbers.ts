import type { FootPlace, Triple } from '../../src/poses/body/body-numbers'
import type { GenerationState } from '../../src/poses/written/fit-numbers'
import type { ArmNumbers, GeneratedGeometry } from '../../src/poses/written/pose-in-numbers'
import type { PoseChange } from '../poses/change'

/** How far one wish goes: lengths of her leg or of an arm, and degrees. */
const STEP = Object.freeze({
  feet: 0.07,
  knees: 0.15,
  hips: 0.06,
  lean: 12,
  turn: 14,
  elbows: 0.2,
})

type Change = (geometry: GeneratedGeometry, amount: number) => GeneratedGeometry

const plus = (at: Triple, by: Triple): Triple => [at[0] + by[0], at[1] + by[1], at[2] + by[2]]

const hips =
  (...by: Triple): Change =>
  (geometry, amount) => {
    const [x, y, z] = by.map((way) => way * amount * STEP.hips)
    return { ...geometry, pelvis: plus(geometry.pelvis, [x, y, z]) }
  }

const torso =
  (...by: Triple): Change =>
  (geometry, amount) => {
    const [x, y, z] = by.map((way) => way * amount)
    return { ...geometry, torso: plus(geometry.torso, [x, y, z]) }
  }

const feet =
  (apart: number): Change =>
  (geometry, amount) => {
    const moved = (foot: FootPlace, out: number): FootPlace => ({
      ...foot,
      position: plus(foot.position, [out * apart * amount * STEP.feet, 0, 0]),
      // Her knees go with her feet.
      kneeOut: Math.max(0, foot.kneeOut + apart * amount * STEP.knees),
    })
    return { ...geometry, leftFoot: moved(geometry.leftFoot, 1), rightFoot: moved(geometry.rightFoot, -1) }
  }

const elbows =
  (out: number): Change =>
  (geometry, amount) => {
    const moved = (arm: ArmNumbers, k: number): ArmNumbers => ({
      ...arm,
      elbow: plus(arm.elbow, [k * out * amount * STEP.elbows, 0, 0]),
    })
    return { ...geometry, leftArm: moved(geometry.leftArm, 1), rightArm: moved(geometry.rightArm, -1) }
  }

/** The changes to how she stands or sits that numbers tell, by their names. */
const CHANGES: ReadonlyMap<string, Change> = new Map([
  ['elbows out', elbows(1)],
  ['elbows in', elbows(-1)],
  ['foot out', feet(1)],
  ['foot in', feet(-1)],
  ['torso up', torso(-STEP.lean, 0, 0)],
  ['torso down', torso(STEP.lean, 0, 0)],
  ['torso left', torso(0, 2 * STEP.turn, 0)],
  ['torso right', torso(0, -2 * STEP.turn, 0)],
  ['torso tilted left', torso(0, 0, -STEP.lean)],
  ['torso tilted right', torso(0, 0, STEP.lean)],
  ['hips left', hips(1, 0, 0)],
  ['hips right', hips(-1, 0, 0)],
  ['hips down', hips(0, -1, 0)],
  ['hips up', hips(0, 1, 0)],
])

const TIMES = { little: 0.5, some: 1, lot: 2 }

/** How to carry out a change to her pose in numbers; null for one that numbers don't tell. */
export function inNewNumbers({
  what,
  side,
  amount,
}: PoseChange): ((state: GenerationState) => GeneratedGeometry) | null {
  // One foot or elbow by itself is for her joints.
  const change = side === 'both' ? CHANGES.get(what) : undefined
  return change ? ({ current }) => change(current, TIMES[amount]) : null
}
