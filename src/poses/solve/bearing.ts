import type { Vector3 } from 'three'
import { type Bearing, bearingOn, DOWN, LANDED } from '../../skeleton/bearing'
import { perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { JointAngles } from '../body/joint-angles'
import type { PosedBody } from './posed-body'

/** What has her weight in a pose. */
export function bearingOf(posed: PosedBody, angles: JointAngles): Bearing {
  posed.set(angles)
  return bearingOn({
    hips: hipHeight(posed),
    seat: over(posed, posed.lowestOf(posed.capsule('pelvis'))),
    knees: perSide((side) => over(posed, posed.kneeHeight(side))),
    feet: perSide((side) => over(posed, posed.lowestOf(posed.capsule(`foot.${side}`)))),
  })
}

/** Where the knees are that she kneels on. */
export function kneesUnder(posed: PosedBody, angles: JointAngles): Partial<Sides<Vector3>> {
  if (!bearingOf(posed, angles).startsWith('knee')) return {}
  const down = SIDES.filter((side) => isDown(posed, posed.kneeHeight(side)))
  return Object.fromEntries(down.map((side) => [side, posed.knee(side).clone()]))
}

/** Whether no part of her is on the floor. */
export function isInTheAir(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  return !isDown(posed, posed.lowest())
}

/** Her feet that are on the floor. */
export function feetDown(posed: PosedBody, angles: JointAngles): Side[] {
  posed.set(angles)
  return SIDES.filter((side) => isDown(posed, posed.lowestOf(posed.capsule(`foot.${side}`))))
}

/** Whether a foot is on the floor in the pose she is in, and not only near it. */
export const hasLanded = (posed: PosedBody, side: Side): boolean =>
  isDown(posed, posed.lowestOf(posed.capsule(`foot.${side}`)), LANDED)

export const isOnBothFeet = (posed: PosedBody, angles: JointAngles): boolean =>
  feetDown(posed, angles).length === 2

/** In heights of the body. */
const over = ({ volumes: { body } }: PosedBody, height: number): number => (height - body.floor) / body.height

const isDown = (posed: PosedBody, height: number, near = DOWN): boolean => over(posed, height) < near

/** How high her hips are over the floor, by how high they are when she stands. */
function hipHeight({ pose, volumes: { body } }: PosedBody): number {
  const { rest, U, floor } = body
  let [now, standing] = [0, 0]
  for (const side of SIDES) {
    now += pose.at.get(`thigh.${side}`)!.dot(U) - floor
    standing += rest[side].hip.dot(U) - floor
  }
  return now / standing
}
