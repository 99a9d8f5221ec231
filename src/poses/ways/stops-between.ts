import { wrapAngle } from '../../skeleton/angles'
import type { Bearing } from '../../skeleton/bearing'
import { clamp } from '../../skeleton/easing'
import { PACES } from '../../skeleton/paces'
import { SIDES } from '../../skeleton/sides'
import { DEG, type JointAngles, lerpAngles } from '../body/joint-angles'
import { bearingOf, isInTheAir, isOnBothFeet } from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { setFeetDown } from './free-foot'
import {
  ahead,
  frontFoot,
  holdsFootUp,
  keepFeet,
  OFF_BOTH_KNEES,
  ONTO_BOTH_KNEES,
  ontoKnees,
  overKnees,
  sitsOnToes,
  standingUp,
  upToStride,
} from './on-her-knees'
import { isAside, lies, offHerKnees, offHerSide, offOneKnee, onHerSeat, partlyUp } from './on-her-seat'
import { ARMS, onBothFeet, PASSING, type PassingPose, type PassingTrunk, passing } from './passing-poses'
import type { Station } from './route'
import {
  ankle,
  backwards,
  bearingFoot,
  end,
  movedOver,
  onKnees,
  placed,
  risesByLegs,
  type Stop,
  spot,
  standsClose,
} from './way-stops'

/** She turns by no more while she gets up from a knee (degrees). */
const MOST_TURN = 48

/** Further than this she turns in two steps of each foot (degrees). */
const ROUND = 75

/** Up to here she turns the way on which her face is seen (degrees). */
const ABOUT = 210

/** Nor does she lift an arm any higher meanwhile (degrees). */
const MOST_RAISED = 70

/** So far she turns on her seat, where that spares her steps (degrees). */
const SWIVEL = 25

/** So much of the way up from her side is done once the arm that lay over her is down. */
const ARM_FIRST = 0.15

/** Feet this near to each other's place may slide there under a squat (heights of the body). */
const NEAR = 0.1

/** A foot this near to its next place needs no step there (heights of the body). */
const THERE = 0.03

const { jump: JUMP } = PACES

/** The poses on the way from one to another, both included, each where the one before it leaves her. */
export function stopsBetween(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const [wasUp, getsUp] = [from, to].map((angles) => isInTheAir(posed, angles))
  if (getsUp && !wasUp) return jump(posed, from, to)
  if (wasUp && !getsUp) return landing(posed, from, to)
  const [a, b] = [from, to].map((angles) => bearingOf(posed, angles))
  if (onKnees(a) && onKnees(b) && (a !== b || holdsFootUp(posed, from)))
    return overKnees(posed, from, to, b === 'knees' ? ONTO_BOTH_KNEES : OFF_BOTH_KNEES)
  if (a === 'seat' && b === 'seat') return onHerSeat(posed, from, to)
  const on = sameGround(a, b)
  if (on !== undefined) return [{ angles: from, bears: on }, end(to)]
  if (a === 'knee' && b === 'seat') return offOneKnee(posed, from, to)
  if (a === 'seat' && b === 'knee') return backwards(offOneKnee(posed, to, from))
  if (risesByLegs(a) && onKnees(b)) return ontoKnees(posed, from, to, b)
  if (onKnees(a) && risesByLegs(b)) return backwards(ontoKnees(posed, to, from, a))
  if (a === 'knees' && b === 'seat') return offHerKnees(posed, from, to)
  if (a === 'seat' && b === 'knees') return backwards(offHerKnees(posed, to, from))
  return overHerFeet(posed, from, a, to, b)
}

/** Up onto her feet, and down from there. */
export function overHerFeet(
  posed: PosedBody,
  from: JointAngles,
  a: Bearing,
  to: JointAngles,
  b: Bearing,
): Stop[] {
  const up = gettingUp(posed, from, a, to)
  const down = gettingUp(posed, to, b, from)
  const between = onKnees(a) || onKnees(b) ? null : meet(posed, up, down)
  return [...up.slice(0, -1), { ...up[up.length - 1], bears: between }, ...backwards(down)]
}

/** The same way, with one more step of each foot where she turns far on them: in one her legs would cross. */
export const roundInSteps = (posed: PosedBody, stops: readonly Stop[]): Stop[] =>
  stops.flatMap((stop, i) => {
    const { angles, bears } = stop
    const next = stops[i + 1]?.angles ?? angles
    // Round by her front where both ways are about as long.
    const ahead = next.body.turn - angles.body.turn
    const turn = Math.abs(ahead) < ABOUT ? ahead : wrapAngle(ahead * DEG) / DEG
    if (bears || Math.abs(turn) < ROUND) return stop
    const halfway = onBothFeet(angles.body.turn + turn / 2, lerpAngles(angles, next, 0.5), 1)
    const up = placed(posed, halfway, angles, 'feet')
    if (!isOnBothFeet(posed, angles) || standsClose(posed, angles)) return [stop, end(up)]
    // Out of a wide stance the foot that bears her stays.
    const side = bearingFoot(posed, angles, 'l')
    return [stop, end(movedOver(posed, up, ankle(posed, angles, side).sub(ankle(posed, up, side))))]
  })

/** What bears her all the way between two poses that need none in between; undefined when they do. */
function sameGround(a: Bearing, b: Bearing): Station['bears'] | undefined {
  if (a !== b) return undefined
  if (a.startsWith('knee')) return 'knee'
  return a === 'seat' ? 'seat' : null
}

/** Off the floor: she crouches where she is to be in the air, and springs up from there. */
function jump(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = to.body
  const crouch = placed(posed, passing(PASSING.crouch, turn), to, 'feet')
  const stretched = placed(posed, onBothFeet(turn, to, ARMS.jumps), crouch, 'feet')
  return [
    ...stopsBetween(posed, from, crouch).slice(0, -1),
    { angles: crouch, bears: 'feet', lasts: JUMP.push },
    { angles: stretched, bears: 'air', lasts: JUMP.flight },
    end(to),
  ]
}

/** Out of the air onto both feet: her knees give, and she goes on from there. */
function landing(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const landed = placed(posed, onBothFeet(turn, from, ARMS.jumps), from, 'feet')
  const crouch = placed(posed, passing(PASSING.crouch, turn), landed, 'feet')
  return [
    { angles: from, bears: 'air', lasts: JUMP.fall },
    { angles: landed, bears: 'feet', lasts: JUMP.give },
    ...stopsBetween(posed, crouch, to),
  ]
}

/** From a pose on the floor onto her feet; a pose that she stands in is there already. */
export function gettingUp(posed: PosedBody, low: JointAngles, on: Bearing, next: JointAngles): Stop[] {
  const aside = on === 'seat' && isAside(low)
  const stops = aside ? offHerSide(posed, low) : [end(low)]
  const begins = stops[stops.length - 1].angles.body.turn
  const turn = on === 'seat' ? swivelled(begins, next.body.turn) : begins
  const go = (bears: NonNullable<Station['bears']>, pose: JointAngles, hands?: PassingTrunk['hands']) => {
    const before = stops.pop()!
    stops.push({ ...before, bears }, { ...end(placed(posed, pose, before.angles, bears)), hands })
  }
  const pass = (bears: NonNullable<Station['bears']>, pose: PassingPose) =>
    go(bears, passing(pose, turn), pose.hands)
  if (on === 'seat') {
    if (!aside && lies(posed, low) === 'side')
      go('seat', partlyUp(posed, low, passing(PASSING.drawnUp, turn), ARM_FIRST))
    if (aside) {
      // Straight from beside her to before her, her feet would swing round high over the floor.
      const begun = partlyUp(posed, stops[stops.length - 1].angles, passing(PASSING.drawnUp, turn), 0.5)
      go('seat', begun, PASSING.besideHeels.hands)
      setFeetDown(posed, stops[stops.length - 1].angles)
    }
    pass('seat', PASSING.drawnUp)
    pass('feet', PASSING.lowered)
    pass('feet', PASSING.onOneHand)
    pass('feet', PASSING.squat)
  }
  if (on === 'chair' || on === 'squat') pass('feet', PASSING.leaning)
  const onToes = on === 'knees' && sitsOnToes(posed, low)
  if (onToes) {
    pass('toes', PASSING.leaning)
    keepFeet(posed, stops[stops.length - 1].angles, low)
  } else if (on === 'knees')
    for (const pose of ahead(posed, low, [...OFF_BOTH_KNEES, PASSING.oneKnee])) pass('knee', pose)
  if (on === 'seat' || on === 'chair' || on === 'squat' || onToes)
    go('feet', onBothFeet(turn, next, ARMS.stands))
  // Nobody gets up from a knee onto one leg, turns round or lifts her arms on the way, or steps with the foot before her.
  else if (on !== 'stance') {
    const kneeling = stops.pop()!
    stops.push({ ...kneeling, bears: 'feet' }, ...upToStride(posed, kneeling.angles))
    const turns = Math.abs(next.body.turn - turn) > MOST_TURN
    const lifts = SIDES.some((side) => next[side].shoulder.raise > MOST_RAISED)
    const { side: front, at } = frontFoot(posed, kneeling.angles, 'knee')
    const steps = ankle(posed, next, front).distanceTo(at) > THERE * posed.volumes.body.height
    if (turns || lifts || steps || !isOnBothFeet(posed, next) || bearingFoot(posed, next, front) !== front)
      stops.push(end(standingUp(posed, kneeling.angles, next)))
  }
  return stops
}

/** How she is turned once her feet are drawn up: on her seat she turns a little further towards where she goes. */
const swivelled = (turn: number, towards: number): number =>
  turn + clamp(towards - turn, -SWIVEL, SWIVEL) * Number(Math.abs(towards - turn) > MOST_TURN)

/**
 * Leaves out standing straight between two ways that both come from a squat in the same place, or from a stance there.
 * Gives what bears her between them.
 */
function meet(posed: PosedBody, up: Stop[], down: Stop[]): Station['bears'] {
  const [a, b] = [up, down].map((stops) => stops[stops.length - 2] ?? stops[0])
  const stands = ({ angles, bears }: Stop) => bears === 'feet' || (!bears && standsClose(posed, angles))
  if (!stands(a) || !stands(b) || Math.abs(a.angles.body.turn - b.angles.body.turn) > MOST_TURN) return null
  const apart = spot(posed, a.angles, 'feet').distanceTo(spot(posed, b.angles, 'feet'))
  if (apart > NEAR * posed.volumes.body.height) return null
  for (const stops of [up, down]) if (stops.length > 1) stops.pop()
  return 'feet'
}
