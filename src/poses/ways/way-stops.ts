import { Vector3 } from 'three'
import type { Bearing } from '../../skeleton/bearing'
import { SIDES, type Side } from '../../skeleton/sides'
import type { JointAngles } from '../body/joint-angles'
import { feetDown, isOnBothFeet } from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { liftFeet } from './free-foot'
import type { PassingTrunk } from './passing-poses'
import type { Station } from './route'

/** Feet no farther apart can be squatted on (heights of the body). */
const CLOSE = 0.25

/** Her feet are in no floor that she sits on: they would leap out of it as they take her weight. */
const ON_FLOOR = Object.freeze({ l: 0, r: 0 })

/** A pose, and what bears her on the way to the next one. */
export type Stop = Pick<Station, 'angles' | 'bears'> &
  Partial<Pick<Station, 'lasts'>> &
  Pick<PassingTrunk, 'hands'>

/** Where a way ends, or steps lead on from. */
export const end = (angles: JointAngles): Stop => ({ angles, bears: null })

/** The same way the other way round. */
export const backwards = (stops: readonly Stop[]): Stop[] =>
  stops.map((_, i) => {
    const { angles, hands } = stops[stops.length - 1 - i]
    return { angles, hands, bears: stops[stops.length - 2 - i]?.bears ?? null }
  })

/** Whether she gets onto her feet from there by straightening her legs. */
export const risesByLegs = (on: Bearing): boolean => on === 'chair' || on === 'squat'

/** On one or both. */
export const onKnees = (on: Bearing): boolean => on === 'knee' || on === 'knees'

/** The pose on the floor, where the one before it is: what bears her stays in its place. */
export function placed(
  posed: PosedBody,
  angles: JointAngles,
  before: JointAngles,
  bears: NonNullable<Station['bears']>,
): JointAngles {
  const { U, floor } = posed.volumes.body
  const off = spot(posed, before, bears).sub(spot(posed, angles, bears))
  off.addScaledVector(U, floor - posed.lowestBearing(bears === 'seat' ? 'seat' : 'legs') - off.dot(U))
  const there = { ...angles, root: off.add(new Vector3(...angles.root)).toArray() }
  if (bears === 'seat') liftFeet(posed, there, ON_FLOOR)
  return there
}

/** The pose elsewhere on the floor. */
export const movedOver = (posed: PosedBody, angles: JointAngles, by: Vector3): JointAngles => {
  const root = by
    .projectOnPlane(posed.volumes.body.U)
    .add(new Vector3(...angles.root))
    .toArray()
  return { ...angles, root }
}

/** Where what bears her lies in a pose. */
export function spot(posed: PosedBody, angles: JointAngles, bears: Station['bears']): Vector3 {
  posed.set(angles)
  if (bears === 'seat') return posed.capsule('pelvis').a.clone()
  // Her left foot comes forward when she gets up from her knees.
  if (bears === 'knee') return posed.knee('r').clone()
  return posed.capsule('foot.l').b.clone().lerp(posed.capsule('foot.r').b, 0.5)
}

/** Where that ankle is in a pose. */
export function ankle(posed: PosedBody, angles: JointAngles, side: Side): Vector3 {
  posed.set(angles)
  return posed.pose.at.get(`foot.${side}`)!.clone()
}

/** Whether she stands on both feet, and can squat on them as they are. */
export function standsClose(posed: PosedBody, angles: JointAngles): boolean {
  if (!isOnBothFeet(posed, angles)) return false
  const [l, r] = SIDES.map((side) => posed.capsule(`foot.${side}`).b)
  return l.distanceTo(r) < CLOSE * posed.volumes.body.height
}

/** The foot that has most of her weight in a stance; this one where they stand together. */
export function bearingFoot(posed: PosedBody, angles: JointAngles, usual: Side): Side {
  if (standsClose(posed, angles)) return usual
  const { U } = posed.volumes.body
  const hips = posed.pose.at.get('pelvis')!
  const far = (side: Side) => posed.capsule(`foot.${side}`).b.clone().sub(hips).projectOnPlane(U).length()
  const [first = usual, second = first] = feetDown(posed, angles)
  return far(second) < far(first) ? second : first
}
