import type { Vector3 } from 'three'
import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { JointAngles } from '../body/joint-angles'
import type { PosedBody } from './posed-body'

/** What has her weight in a pose. On a chair and in a squat her feet are under her. */
export type Bearing = 'stance' | 'chair' | 'squat' | 'knees' | 'knee' | 'seat'

/** Heights of her hips as shares of the one when she stands: lower ones don't stand, and are on no chair. */
const HIPS = Object.freeze({ stance: 0.65, chair: 0.5 })

/** A part this near to the floor bears her (heights of the body). */
const DOWN = 0.047

/** And this near it is there: a foot on its way hangs as low for a while. */
const LANDED = 0.012

export function bearingOf(posed: PosedBody, angles: JointAngles): Bearing {
  posed.set(angles)
  const hips = hipHeight(posed)
  if (hips > HIPS.stance) return 'stance'
  // On her heels her thighs are nearly down, but she has her knees under her.
  if (isDown(posed, posed.lowestOf(posed.capsule('pelvis')))) return 'seat'
  const up = SIDES.filter((side) => !isDown(posed, posed.kneeHeight(side)))
  // With that foot in the air she is between both knees and one.
  if (up.length < 2) return up.some((side) => hasLanded(posed, side)) ? 'knee' : 'knees'
  return hips > HIPS.chair ? 'chair' : 'squat'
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

const isDown = ({ volumes: { body } }: PosedBody, height: number, near = DOWN): boolean =>
  height < body.floor + near * body.height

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
