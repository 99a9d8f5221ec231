import { Vector3 } from 'three'
import type { Bearing } from '../../skeleton/bearing'
import { SIDES, type Side } from '../../skeleton/sides'
import type { JointAngles } from '../body/joint-angles'
import { bearingOf, feetDown, isOnBothFeet, kneesUnder } from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { frontFoot, overOneKnee, standingUp } from './on-her-knees'
import { gettingUp, stopsBetween } from './stops-between'
import { ankle, bearingFoot, movedOver, onKnees, risesByLegs, spot } from './way-stops'

/**
 * A pose moved over the floor to where she can take it: the knees that bear her both before and in it stay where they
 * are, and so does her seat on the floor, also before and after she kneels, her feet as she sits down there, or gets up
 * onto a chair or onto one foot, and the foot that stays down when she lifts the other one.
 */
export function whereSheIs(posed: PosedBody, angles: JointAngles, before: JointAngles): JointAngles {
  const [was, gets] = [before, angles].map((pose) => bearingOf(posed, pose))
  const off = new Vector3()
  const standing = gets === 'stance' && onlyFoot(posed, angles)
  const canStay = standing && (was !== 'stance' || feetDown(posed, before).includes(standing))
  const fromFeet = risesByLegs(was) || (was === 'stance' && isOnBothFeet(posed, before))
  if (canStay) {
    const stops = stopsBetween(posed, before, angles)
    off.add(ankle(posed, stops[stops.length - 2].angles, standing)).sub(ankle(posed, angles, standing))
  } else if ((fromFeet && gets === 'seat') || (was === 'seat' && risesByLegs(gets))) {
    off.add(feetUnder(posed, before, was, angles)).sub(feetUnder(posed, angles, gets, before))
  } else if (was === 'seat' && gets === 'seat') {
    off.add(spot(posed, before, 'seat')).sub(spot(posed, angles, 'seat'))
  } else if (onKnees(was) && gets === 'seat') {
    off.add(besideKnees(posed, before, angles)).sub(spot(posed, angles, 'seat'))
  } else if (was === 'seat' && onKnees(gets)) {
    off.add(spot(posed, before, 'seat')).sub(besideKnees(posed, angles, before))
  } else if (onKnees(gets) && was === 'stance') {
    const front = frontFoot(posed, angles, gets).side
    const side = bearingFoot(posed, before, front)
    const up = standingUp(posed, gets === 'knees' ? overOneKnee(posed, angles) : angles, before)
    off.add(ankle(posed, before, side)).sub(ankle(posed, up, side))
  } else if (onKnees(gets) && risesByLegs(was)) {
    const { side, at } = frontFoot(posed, angles, gets)
    off.add(ankle(posed, before, side)).sub(at)
  } else if (onKnees(was) && risesByLegs(gets)) {
    const { side, at } = frontFoot(posed, before, was)
    off.add(at).sub(ankle(posed, angles, side))
  } else {
    const [were, are] = [before, angles].map((pose) => kneesUnder(posed, pose))
    const sides = SIDES.filter((side) => were[side] && are[side])
    for (const side of sides) off.add(were[side]!).sub(are[side]!)
    off.divideScalar(sides.length || 1)
  }
  return movedOver(posed, angles, off)
}

/** Where she first sits on her way from her knees to a seat on the floor. */
const besideKnees = (posed: PosedBody, kneeling: JointAngles, seat: JointAngles): Vector3 =>
  spot(posed, stopsBetween(posed, kneeling, seat).find(({ bears }) => bears === 'seat')!.angles, 'seat')

/** Where her feet are when she gets up from a pose to take another one. */
function feetUnder(posed: PosedBody, angles: JointAngles, on: Bearing, next: JointAngles): Vector3 {
  const stops = gettingUp(posed, angles, on, next)
  return spot(posed, stops[Math.max(0, stops.length - 2)].angles, 'feet')
}

/** The foot that she stands on, if it is only one. */
function onlyFoot(posed: PosedBody, angles: JointAngles): Side | null {
  const [side, other] = feetDown(posed, angles)
  return other ? null : (side ?? null)
}
