import { Vector3 } from 'three'
import { SIDES } from '../renderer/rig/sides'
import { type Bearing, bearingOf, isInTheAir, isOnBothFeet, kneesUnder } from './bearing'
import { angleDistance, DEG, type JointAngles } from './joint-angles'
import { PASSING, type PassingPose, passing, upright } from './passing-poses'
import type { PosedBody } from './posed-body'
import { Route, type Station } from './route'

/** She turns by no more while she gets up from a knee (degrees). */
const MOST_TURN = 45

/** Feet this near to each other's place may slide there under a squat (heights of the body). */
const NEAR = 0.1

/**
 * How fast she goes from one passing pose to the next: ms, and ms for each degree of the joint that turns farthest.
 * Over the floor she takes her time, and gets up with a swing.
 */
const PACE = Object.freeze({
  onSeat: { base: 380, perDegree: 5.6 },
  onLegs: { base: 230, perDegree: 4.1 },
})

/** A jump: until her legs are straight, and from there on; down again until her feet are on the floor, and until her knees have given (ms). */
const JUMP = Object.freeze({ push: 400, flight: 560, fall: 330, give: 280 })

/** How long she takes from one pose to another when she stands (ms). */
export type TimeOf = (from: JointAngles, to: JointAngles) => number

/** A pose, and what bears her on the way to the next one. */
type Stop = Pick<Station, 'angles' | 'bears'> & Partial<Pick<Station, 'lasts'>>

/**
 * The way from one pose to another. Down to the floor, up from it and from one seat there to another it leads over
 * poses in which her weight is over what bears her: a foot is under her before it goes up.
 */
export function routeBetween(posed: PosedBody, from: JointAngles, to: JointAngles, timeOf: TimeOf): Route {
  const stops = stopsBetween(posed, from, to)
  const stations = stops.map(({ angles, bears, lasts: given }, i) => {
    const next = stops[i + 1]?.angles
    if (!next) return { angles, bears, lasts: 0 }
    const { base, perDegree } = PACE[bears === 'seat' || bears === 'thighs' ? 'onSeat' : 'onLegs']
    const lasts =
      bears && stops.length > 2 ? base + perDegree * angleDistance(angles, next) : timeOf(angles, next)
    return { angles, bears, lasts: given ?? lasts }
  })
  return new Route(stations, posed)
}

/** A pose moved over the floor so that the knees that bear her both before and in it stay where they are. */
export function overItsKnees(posed: PosedBody, angles: JointAngles, before: JointAngles): JointAngles {
  const were = kneesUnder(posed, before)
  const are = kneesUnder(posed, angles)
  const sides = SIDES.filter((side) => were[side] && are[side])
  const off = new Vector3()
  for (const side of sides) off.add(were[side]!).sub(are[side]!)
  off.divideScalar(sides.length || 1).projectOnPlane(posed.volumes.body.U)
  return { ...angles, root: off.add(new Vector3(...angles.root)).toArray() }
}

function stopsBetween(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const [wasUp, getsUp] = [from, to].map((angles) => isInTheAir(posed, angles))
  if (getsUp && !wasUp) return jump(posed, from, to)
  if (wasUp && !getsUp) return landing(posed, from, to)
  const [a, b] = [from, to].map((angles) => bearingOf(posed, angles))
  if (a === 'knee' && b === 'knees') return ontoBothKnees(posed, from, to)
  if (a === 'knees' && b === 'knee') return backwards(ontoBothKnees(posed, to, from))
  const on = sameGround(a, b)
  if (on !== undefined) return [{ angles: from, bears: on }, end(to)]
  if (a === 'knee')
    return [end(from), end(overFrontFoot(posed, from, to)), ...backwards(gettingUp(posed, to, b, from))]
  if (a === 'knees' && b === 'seat') return offHerKnees(posed, from, to)
  if (a === 'seat' && b === 'knees') return backwards(offHerKnees(posed, to, from))
  const up = gettingUp(posed, from, a, to)
  if (b === 'knee' && a !== 'stance') return [...up, end(overFrontFoot(posed, to, from)), end(to)]
  const down = gettingUp(posed, to, b, from)
  const between = meet(posed, up, down)
  return [...up.slice(0, -1), { ...up[up.length - 1], bears: between }, ...backwards(down)]
}

const end = (angles: JointAngles): Stop => ({ angles, bears: null })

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
  const stretched = placed(posed, upright(turn, to), crouch, 'feet')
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
  const landed = placed(posed, upright(turn, from), from, 'feet')
  const crouch = placed(posed, passing(PASSING.crouch, turn), landed, 'feet')
  return [
    { angles: from, bears: 'air', lasts: JUMP.fall },
    { angles: landed, bears: 'feet', lasts: JUMP.give },
    ...stopsBetween(posed, crouch, to),
  ]
}

/** From a pose on the floor onto her feet; a pose that she stands in is there already. */
function gettingUp(posed: PosedBody, low: JointAngles, on: Bearing, next: JointAngles): Stop[] {
  const stops: Stop[] = [end(low)]
  const { turn } = low.body
  const go = (bears: NonNullable<Station['bears']>, pose: JointAngles) => {
    const before = stops.pop()!
    stops.push({ ...before, bears }, end(placed(posed, pose, before.angles, bears)))
  }
  const pass = (bears: NonNullable<Station['bears']>, pose: PassingPose) => go(bears, passing(pose, turn))
  if (on === 'seat') {
    pass('seat', PASSING.drawnUp)
    pass('feet', PASSING.push)
    pass('feet', PASSING.squat)
  }
  if (on === 'seat' || on === 'chair' || on === 'squat') pass('feet', PASSING.leaning)
  if (on === 'knees') {
    pass('knee', PASSING.kneeling)
    pass('knee', PASSING.drawnUnder)
    pass('knee', PASSING.through)
    pass('knee', PASSING.oneKnee)
  }
  if (on === 'seat' || on === 'chair' || on === 'squat') go('feet', upright(turn, next))
  // Nobody gets up from a knee onto one leg, or turns round on the way.
  else if (on !== 'stance' && (Math.abs(next.body.turn - turn) > MOST_TURN || !isOnBothFeet(posed, next)))
    stops.push(end(upright(turn, next)))
  return stops
}

/**
 * Where she first stands up from one knee. The foot before her bears her, so it stays in its place, and the other one
 * comes beside it.
 */
function overFrontFoot(posed: PosedBody, kneeling: JointAngles, next: JointAngles): JointAngles {
  const { U, floor } = posed.volumes.body
  posed.set(kneeling)
  const { a, b } = posed.capsule(`foot.${posed.kneeHeight('l') > posed.kneeHeight('r') ? 'l' : 'r'}`)
  const place = b.clone()
  const ahead = b.clone().sub(a).projectOnPlane(U)
  const { turn } = kneeling.body
  posed.set(upright(turn, next))
  const now = b.clone().sub(a).projectOnPlane(U)
  const further = Math.atan2(now.clone().cross(ahead).dot(U), now.dot(ahead)) / DEG
  const standing = upright(turn + further, next)
  posed.set(standing)
  const off = place.sub(b)
  off.addScaledVector(U, floor - posed.lowestBearing('legs') - off.dot(U))
  return { ...standing, root: off.add(new Vector3(...standing.root)).toArray() }
}

/** From one knee onto both: the foot before her goes back under her. */
function ontoBothKnees(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const stops: Stop[] = [{ angles: from, bears: 'knee' }]
  for (const pose of [PASSING.through, PASSING.drawnUnder, PASSING.kneeling]) {
    const before = stops[stops.length - 1].angles
    stops.push({ angles: placed(posed, passing(pose, from.body.turn), before, 'knee'), bears: 'knee' })
  }
  return [...stops, end(to)]
}

/** From both knees to the floor beside her heels, up with her knees before her, and on from there. */
function offHerKnees(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const beside = placed(posed, passing(PASSING.besideHeels, turn), from, 'knee')
  const drawnUp = placed(posed, passing(PASSING.drawnUp, turn), beside, 'seat')
  return [
    { angles: from, bears: 'thighs' },
    { angles: beside, bears: 'seat' },
    { angles: drawnUp, bears: 'seat' },
    end(to),
  ]
}

/** Leaves out standing up between two ways that both come from a squat in the same place. Gives what bears her between them. */
function meet(posed: PosedBody, up: Stop[], down: Stop[]): Station['bears'] {
  const [a, b] = [up, down].map((stops) => stops[stops.length - 2])
  if (a?.bears !== 'feet' || b?.bears !== 'feet') return null
  const apart = spot(posed, a.angles, 'feet').distanceTo(spot(posed, b.angles, 'feet'))
  if (apart > NEAR * posed.volumes.body.height) return null
  up.pop()
  down.pop()
  return 'feet'
}

/** The same way the other way round. */
const backwards = (stops: readonly Stop[]): Stop[] =>
  stops.map((_, i) => {
    const { angles } = stops[stops.length - 1 - i]
    return { angles, bears: stops[stops.length - 2 - i]?.bears ?? null }
  })

/** The pose on the floor, where the one before it is: what bears her stays in its place. */
function placed(
  posed: PosedBody,
  angles: JointAngles,
  before: JointAngles,
  bears: NonNullable<Station['bears']>,
): JointAngles {
  const { U, floor } = posed.volumes.body
  const off = spot(posed, before, bears).sub(spot(posed, angles, bears))
  off.addScaledVector(U, floor - posed.lowestBearing(bears === 'seat' ? 'seat' : 'legs') - off.dot(U))
  return { ...angles, root: off.add(new Vector3(...angles.root)).toArray() }
}

function spot(posed: PosedBody, angles: JointAngles, bears: Station['bears']): Vector3 {
  posed.set(angles)
  if (bears === 'seat') return posed.capsule('pelvis').a.clone()
  // Her left foot comes forward when she gets up from her knees.
  if (bears === 'knee') return posed.knee('r').clone()
  return posed.capsule('foot.l').b.clone().lerp(posed.capsule('foot.r').b, 0.5)
}
