import { Vector3 } from 'three'
import { perSide } from '../../motion/feet/measures'
import { wrapAngle } from '../../options/angles'
import { clamp, unit } from '../../options/easing'
import { SIDES, type Side, type Sides } from '../../renderer/rig/sides'
import { turnAngle } from '../body/body-turn'
import { angleDistance, DEG, type JointAngles, lerpAngles } from '../body/joint-angles'
import { decompose3 } from '../body/joint-turns'
import {
  type Bearing,
  bearingOf,
  feetDown,
  hasLanded,
  isInTheAir,
  isOnBothFeet,
  kneesUnder,
} from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { type HandHold, holdNow, holdUnder } from './hand-hold'
import {
  ON_HANDS,
  overLegs,
  PASSING,
  type PassingPose,
  type PassingTrunk,
  passing,
  upright,
} from './passing-poses'
import { Route, type Station } from './route'

/** She turns by no more while she gets up from a knee (degrees). */
const MOST_TURN = 48

/** Further than this she turns in two steps of each foot (degrees). */
const ROUND = 75

/** Up to here she turns the way on which her face is seen (degrees). */
const ABOUT = 210

/** Nor does she lift an arm any higher meanwhile (degrees). */
const MOST_RAISED = 70

/** How far her arms are then on their way to the next pose: she still steps. In a jump they fly. */
const ARMS = Object.freeze({ stands: 0.25, jumps: 0.4 })

/** So far she turns on her seat, where that spares her steps (degrees). */
const SWIVEL = 25

/** Feet this near to each other's place may slide there under a squat (heights of the body). */
const NEAR = 0.1

/** A foot this near to its next place needs no step there (heights of the body). */
const THERE = 0.03

/** To a place no farther off she gets on her seat (heights of the body). */
const FAR = 0.12

/** Feet no farther apart can be squatted on (heights of the body). */
const CLOSE = 0.25

/**
 * How far apart her feet are in both strides that she gets down on a knee from, and how far it is from that knee to her
 * toes (heights of the body).
 */
const STRIDE = Object.freeze({ short: 0.3, long: 0.55, shin: 0.3, rounds: 3 })

/** So far she turns to her right as she sits down beside what she knelt on (degrees). */
const TURNS = Object.freeze({ besideHeels: 18, besideHeel: 8 })

/** Her upper back is no higher when she lies (heights of the body). */
const LYING = 0.1

/** A hand on the floor stays in its place while the next pose has it no farther off (heights of the body). */
const STAYS = 0.15

/**
 * How fast she goes from one passing pose to the next: ms, and ms for each degree of the joint that turns farthest.
 * Over the floor she takes her time, and gets up with a swing.
 */
const PACE = Object.freeze({
  /** From one pose straight to the next. */
  straight: { base: 500, perDegree: 9 },
  /** On her seat or on a hand, and at the beginning and the end of a way. */
  onSeat: { base: 300, perDegree: 5 },
  onFeet: { base: 260, perDegree: 3.6 },
  onKnee: { base: 170, perDegree: 3 },
  /** At least, for each of her heights that her hips go up or down. */
  perRise: 2500,
  /** The same for the hand that goes farthest: one that she leant on flew from behind her onto her knee. */
  perReach: 1500,
  /** At most for her steps, where she goes on: each foot takes only one. */
  steps: 1000,
})

/** Nobody waits longer for a pose (ms), */
const LONGEST = 3400

/**
 * unless that took less than this share of the way's own time: up, round and down again in the middle of another way,
 * her hands flew.
 */
const HURRIED = 0.6

/** A jump: until her legs are straight, and from there on; down again until her feet are on the floor, and until her knees have given (ms). */
const JUMP = Object.freeze({ push: 400, flight: 560, fall: 330, give: 280 })

/** How long her steps take from one pose to another (ms). */
export type StepsTime = (from: JointAngles, to: JointAngles) => number

/** A pose, and what bears her on the way to the next one. */
type Stop = Pick<Station, 'angles' | 'bears'> & Partial<Pick<Station, 'lasts'>> & Pick<PassingTrunk, 'hands'>

/**
 * The way from one pose to another. Down to the floor, up from it and from one seat there to another it leads over
 * poses in which her weight is over what bears her: a foot is under her before it goes up.
 */
export function routeBetween(
  posed: PosedBody,
  from: JointAngles,
  to: JointAngles,
  stepsTime: StepsTime,
): Route {
  const stops = roundInSteps(posed, stopsTo(posed, from, to))
  const holds = holdsOn(posed, stops)
  const stations = stops.map(({ angles, bears, lasts: given }, i) => {
    const hands = holds[i]
    const next = stops[i + 1]?.angles
    if (!next) return { angles, bears, hands, lasts: 0 }
    const turn = distance(posed, angles, next)
    const paced = ({ base, perDegree }: (typeof PACE)['straight']) => base + perDegree * turn
    const isOnSeat = bears === 'seat' || bears === 'thighs'
    const isOnHand = stops[i].hands && stops[i + 1].hands
    const passes = i > 0 && i < stops.length - 2 && !isOnSeat && !isOnHand
    const between = !passes ? 'onSeat' : bears === 'knee' ? 'onKnee' : 'onFeet'
    const pace = stops.length > 2 ? between : 'straight'
    const { rise, reach } = travels(posed, angles, next)
    const lasts = Math.max(paced(PACE[pace]), PACE.perRise * rise, PACE.perReach * reach)
    const steps = bears ? 0 : Math.min(stepsTime(angles, next), i < stops.length - 2 ? PACE.steps : Infinity)
    return { angles, bears, hands, lasts: given ?? Math.max(lasts, steps) }
  })
  return new Route(inTime(stations), posed)
}

/** The same way, hurried where it would take too long. Nobody falls faster. */
function inTime(stations: readonly Station[]): readonly Station[] {
  const lasting = (some: readonly Station[]) => some.reduce((sum, { lasts }) => sum + lasts, 0)
  const flight = lasting(stations.filter(({ bears }) => bears === 'air'))
  const share = Math.max(HURRIED, (LONGEST - flight) / (lasting(stations) - flight))
  if (share >= 1) return stations
  return stations.map((station) =>
    station.bears === 'air' ? station : { ...station, lasts: share * station.lasts },
  )
}

/** The largest change of a joint between two poses, or of how her body is turned (degrees). */
const distance = ({ volumes: { body } }: PosedBody, a: JointAngles, b: JointAngles): number =>
  Math.max(angleDistance({ ...a, body: b.body }, b), turnAngle(body, a.body, b.body))

/** How far her hips go up or down between two poses, and how far the hand goes that goes farthest (heights of the body). */
function travels(posed: PosedBody, ...ends: [JointAngles, JointAngles]): { rise: number; reach: number } {
  const [from, to] = ends.map((angles) => {
    posed.set(angles)
    const hands = SIDES.map((side) => posed.pose.at.get(`hand.${side}`)!.clone())
    return { hips: posed.height(posed.capsule('pelvis').a), hands }
  })
  const { height } = posed.volumes.body
  return {
    rise: Math.abs(to.hips - from.hips) / height,
    reach: Math.max(...from.hands.map((hand, i) => hand.distanceTo(to.hands[i]))) / height,
  }
}

/**
 * Where her hands are on the floor, pose by pose. One that stays near its place stays on it, also from the pose that
 * she comes from and to the one that she ends in.
 */
function holdsOn(posed: PosedBody, stops: readonly Stop[]): Partial<Sides<HandHold>>[] {
  const last = stops.length - 1
  const holds = stops.map(({ angles, hands }, i) => {
    posed.set(angles)
    const here: Partial<Sides<HandHold>> = {}
    for (const side of SIDES) {
      const hold = hands?.includes(side) ? holdUnder(posed, side) : i % last === 0 && holdNow(posed, side)
      if (hold) here[side] = hold
    }
    return here
  })
  for (const side of SIDES) {
    const near = (a?: HandHold, b?: HandHold) => a && b && apart(a, b) < STAYS * posed.volumes.body.height
    for (let i = 1; i < last; i++) {
      const before = holds[i - 1][side]
      if (near(before, holds[i][side])) holds[i][side] = before
    }
    const [first, leant, end] = [0, last - 1, last].map((i) => holds[i][side])
    if (near(leant, end) && leant !== first)
      for (const here of holds) if (here[side] === leant) here[side] = end
    if (holds[last - 1][side] !== end) delete holds[last][side]
    if (holds[1][side] !== first) delete holds[0][side]
  }
  return holds
}

const apart = (a: HandHold, b: HandHold): number =>
  Math.hypot(...a.wrist.map((metres, axis) => metres - b.wrist[axis]))

/**
 * A pose moved over the floor to where she can take it: the knees that bear her both before and in it stay where they
 * are, and so does her seat on the floor, also before and after she kneels, and her feet as she sits down there, or gets
 * up onto a chair or onto one foot.
 */
export function whereSheIs(posed: PosedBody, angles: JointAngles, before: JointAngles): JointAngles {
  const [was, gets] = [before, angles].map((pose) => bearingOf(posed, pose))
  const off = new Vector3()
  const standing = gets === 'stance' && was !== 'stance' && onlyFoot(posed, angles)
  const fromFeet = isLow(was) || (was === 'stance' && isOnBothFeet(posed, before))
  if (standing) {
    const stops = stopsBetween(posed, before, angles)
    off.add(ankle(posed, stops[stops.length - 2].angles, standing)).sub(ankle(posed, angles, standing))
  } else if ((fromFeet && gets === 'seat') || (was === 'seat' && isLow(gets))) {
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
  } else if (onKnees(gets) && isLow(was)) {
    const { side, at } = frontFoot(posed, angles, gets)
    off.add(ankle(posed, before, side)).sub(at)
  } else if (onKnees(was) && isLow(gets)) {
    const { side, at } = frontFoot(posed, before, was)
    off.add(at).sub(ankle(posed, angles, side))
  } else {
    const [were, are] = [before, angles].map((pose) => kneesUnder(posed, pose))
    const sides = SIDES.filter((side) => were[side] && are[side])
    for (const side of sides) off.add(were[side]!).sub(are[side]!)
    off.divideScalar(sides.length || 1)
  }
  return moved(posed, angles, off)
}

/** Where she first sits on her way from her knees to a seat on the floor. */
const besideKnees = (posed: PosedBody, kneeling: JointAngles, seat: JointAngles): Vector3 =>
  spot(posed, stopsBetween(posed, kneeling, seat)[1].angles, 'seat')

/** The foot that she stands on, if it is only one. */
function onlyFoot(posed: PosedBody, angles: JointAngles): Side | null {
  const [side, other] = feetDown(posed, angles)
  return other ? null : (side ?? null)
}

const isLow = (on: Bearing): boolean => on === 'chair' || on === 'squat'

const onKnees = (on: Bearing): boolean => on === 'knee' || on === 'knees'

function ankle(posed: PosedBody, angles: JointAngles, side: Side): Vector3 {
  posed.set(angles)
  return posed.pose.at.get(`foot.${side}`)!.clone()
}

/** The foot that she gets off her knees over, and where its ankle is then. */
function frontFoot(posed: PosedBody, low: JointAngles, on: Bearing): { side: Side; at: Vector3 } {
  const oneKnee = on === 'knees' ? overOneKnee(posed, low) : low
  posed.set(oneKnee)
  const side = posed.kneeHeight('l') > posed.kneeHeight('r') ? 'l' : 'r'
  return { side, at: ankle(posed, oneKnee, side) }
}

/** On her right knee, where she kneels on both. */
const overOneKnee = (posed: PosedBody, low: JointAngles): JointAngles =>
  placed(posed, passing(PASSING.oneKnee, low.body.turn), low, 'knee')

/** Where her feet are when she gets up from a pose to take another one. */
function feetUnder(posed: PosedBody, angles: JointAngles, on: Bearing, next: JointAngles): Vector3 {
  const stops = gettingUp(posed, angles, on, next)
  return spot(posed, stops[Math.max(0, stops.length - 2)].angles, 'feet')
}

/** The poses from one to another, each in its place. To sit down elsewhere on the floor she gets up: she would skate there. */
function stopsTo(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const [a, b] = [from, to].map((angles) => bearingOf(posed, angles))
  const isDown = (on: Bearing) => on === 'seat' || onKnees(on)
  if (isDown(a) && isDown(b) && (a === 'seat' || b === 'seat')) {
    const off = new Vector3(...to.root).sub(new Vector3(...whereSheIs(posed, to, from).root))
    if (off.projectOnPlane(posed.volumes.body.U).length() > FAR * posed.volumes.body.height)
      return overHerFeet(posed, from, a, to, b)
  }
  return stopsBetween(posed, from, to)
}

function stopsBetween(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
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
  if (isLow(a) && onKnees(b)) return ontoKnees(posed, from, to, b)
  if (onKnees(a) && isLow(b)) return backwards(ontoKnees(posed, to, from, a))
  if (a === 'knees' && b === 'seat') return offHerKnees(posed, from, to)
  if (a === 'seat' && b === 'knees') return backwards(offHerKnees(posed, to, from))
  return overHerFeet(posed, from, a, to, b)
}

/** Up onto her feet, and down from there. */
function overHerFeet(posed: PosedBody, from: JointAngles, a: Bearing, to: JointAngles, b: Bearing): Stop[] {
  const up = gettingUp(posed, from, a, to)
  const down = gettingUp(posed, to, b, from)
  const between = onKnees(a) || onKnees(b) ? null : meet(posed, up, down)
  return [...up.slice(0, -1), { ...up[up.length - 1], bears: between }, ...backwards(down)]
}

const end = (angles: JointAngles): Stop => ({ angles, bears: null })

/** The same way, with one more step of each foot where she turns far on them: in one her legs would cross. */
const roundInSteps = (posed: PosedBody, stops: readonly Stop[]): Stop[] =>
  stops.flatMap((stop, i) => {
    const { angles, bears } = stop
    const next = stops[i + 1]?.angles ?? angles
    // Round by her front where both ways are about as long.
    const ahead = next.body.turn - angles.body.turn
    const turn = Math.abs(ahead) < ABOUT ? ahead : wrapAngle(ahead * DEG) / DEG
    if (bears || Math.abs(turn) < ROUND) return stop
    const halfway = upright(angles.body.turn + turn / 2, lerpAngles(angles, next, 0.5), 1)
    const up = placed(posed, halfway, angles, 'feet')
    if (!isOnBothFeet(posed, angles) || standsClose(posed, angles)) return [stop, end(up)]
    // Out of a wide stance the foot that bears her stays.
    const side = bearingFoot(posed, angles, 'l')
    return [stop, end(moved(posed, up, ankle(posed, angles, side).sub(ankle(posed, up, side))))]
  })

/** The pose elsewhere on the floor. */
const moved = (posed: PosedBody, angles: JointAngles, by: Vector3): JointAngles => {
  const root = by
    .projectOnPlane(posed.volumes.body.U)
    .add(new Vector3(...angles.root))
    .toArray()
  return { ...angles, root }
}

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
  const stretched = placed(posed, upright(turn, to, ARMS.jumps), crouch, 'feet')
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
  const landed = placed(posed, upright(turn, from, ARMS.jumps), from, 'feet')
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
  const turn = on === 'seat' ? swivelled(low.body.turn, next.body.turn) : low.body.turn
  const go = (bears: NonNullable<Station['bears']>, pose: JointAngles, hands?: PassingTrunk['hands']) => {
    const before = stops.pop()!
    stops.push({ ...before, bears }, { ...end(placed(posed, pose, before.angles, bears)), hands })
  }
  const pass = (bears: NonNullable<Station['bears']>, pose: PassingPose) =>
    go(bears, passing(pose, turn), pose.hands)
  if (on === 'seat') {
    pass('seat', PASSING.drawnUp)
    pass('feet', PASSING.lowered)
    pass('feet', PASSING.onOneHand)
    pass('feet', PASSING.squat)
  }
  if (on === 'chair' || on === 'squat') pass('feet', PASSING.leaning)
  if (on === 'knees')
    for (const pose of ahead(posed, low, [...OFF_BOTH_KNEES, PASSING.oneKnee])) pass('knee', pose)
  if (on === 'seat' || on === 'chair' || on === 'squat') go('feet', upright(turn, next, ARMS.stands))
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

function leansOnHand(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  return SIDES.some((side) => holdNow(posed, side))
}

/** Her left foot comes through under her when she gets off one of her knees, and goes back there. */
const OFF_BOTH_KNEES = [PASSING.kneeling, PASSING.drawnUnder, PASSING.through]
const ONTO_BOTH_KNEES = OFF_BOTH_KNEES.toReversed()

/** What she still passes of these poses. Called back with that foot in the air, she goes on from there. */
function ahead(posed: PosedBody, angles: JointAngles, poses: readonly PassingPose[]): readonly PassingPose[] {
  if (!holdsFootUp(posed, angles)) return poses
  const { hip, knee } = angles.l
  const off = poses.map(({ l }) => Math.hypot(l[0] - hip.flex, l[1] - knee.flex))
  return poses.slice(Math.min(off.indexOf(Math.min(...off)) + 1, poses.length - 1))
}

function holdsFootUp(posed: PosedBody, angles: JointAngles): boolean {
  posed.set(angles)
  return !hasLanded(posed, 'l')
}

/** How she is turned once her feet are drawn up: on her seat she turns a little further towards where she goes. */
const swivelled = (turn: number, towards: number): number =>
  turn + clamp(towards - turn, -SWIVEL, SWIVEL) * Number(Math.abs(towards - turn) > MOST_TURN)

/** A pose over the foot before her as she kneels on the other knee: it bears her there and back, so it stays in its place. */
function overFrontFoot(posed: PosedBody, kneeling: JointAngles, pose: JointAngles): JointAngles {
  const { U, floor } = posed.volumes.body
  posed.set(kneeling)
  const { a, b } = posed.capsule(`foot.${posed.kneeHeight('l') > posed.kneeHeight('r') ? 'l' : 'r'}`)
  const place = b.clone()
  const ahead = b.clone().sub(a).projectOnPlane(U)
  posed.set(pose)
  const now = b.clone().sub(a).projectOnPlane(U)
  const further = Math.atan2(now.clone().cross(ahead).dot(U), now.dot(ahead)) / DEG
  const turned = { ...pose, body: { ...pose.body, turn: pose.body.turn + further } }
  posed.set(turned)
  const off = place.sub(b)
  off.addScaledVector(U, floor - posed.lowestBearing('legs') - off.dot(U))
  return { ...turned, root: off.add(new Vector3(...turned.root)).toArray() }
}

/** On both feet where they are as she kneels on one knee. */
function stride(posed: PosedBody, kneeling: JointAngles): JointAngles {
  const { body } = posed.volumes
  const { turn } = kneeling.body
  const places = perSide((side) => ankle(posed, kneeling, side))
  const behind = posed.kneeHeight('l') > posed.kneeHeight('r') ? 'r' : 'l'
  const far = places.l.distanceTo(places.r) / body.height
  const share = unit((far - STRIDE.short) / (STRIDE.long - STRIDE.short))
  const onLeft = lerpAngles(passing(PASSING.stride, turn), passing(PASSING.longStride, turn), share)
  const angles = behind === 'r' ? onLeft : { ...onLeft, l: onLeft.r, r: onLeft.l }
  let placed = overFrontFoot(posed, kneeling, angles)
  for (let i = 0; i < STRIDE.rounds; i++) {
    const off = places[behind].clone().sub(ankle(posed, placed, behind))
    const at = (joint: string) => posed.height(posed.pose.at.get(`${joint}.${behind}`)!)
    const [leg, shin] = [(at('thigh') - body.floor) * DEG, body.height * STRIDE.shin * DEG]
    const [left, right] = SIDES.map((side) => posed.lowestOf(posed.capsule(`foot.${side}`)))
    const { hip, knee } = angles[behind]
    hip.abd += ((behind === 'l' ? 1 : -1) * off.dot(body.turned(posed.pose, 'pelvis', body.L, aside))) / leg
    hip.flex += off.dot(body.turned(posed.pose, 'pelvis', body.F, aside)) / leg
    knee.flex -= (behind === 'l' ? left - right : right - left) / shin
    placed = overFrontFoot(posed, kneeling, angles)
  }
  return placed
}

const aside = new Vector3()

/** From one knee to that. Off a hand on the floor she straightens up on the knee first. */
function upToStride(posed: PosedBody, kneeling: JointAngles): Stop[] {
  if (!leansOnHand(posed, kneeling)) return [end(stride(posed, kneeling))]
  const straight = straightened(posed, kneeling)
  return [{ angles: straight, bears: 'feet' }, end(stride(posed, straight))]
}

/** How she holds herself on one knee before she leans on a hand: farther forward she would fall onto it. */
const STRAIGHT: PassingTrunk = { ...PASSING.oneKnee, lean: 0, bend: 10 }

/** Her trunk upright over the legs that she kneels on. */
function straightened(posed: PosedBody, kneeling: JointAngles): JointAngles {
  const { body } = posed.volumes
  const turnOf = (name: string) => posed.pose.P.get(name)!.clone()
  posed.set(kneeling)
  const thighs = perSide((side) => turnOf(`thigh.${side}`))
  // One hip stays as much higher than the other, or the foot before her would come off the floor.
  const tilt = -Math.asin(posed.height(body.turned(posed.pose, 'pelvis', body.L, aside))) / DEG
  const angles = overLegs({ ...STRAIGHT, tilt }, kneeling, kneeling.body.turn)
  posed.set(angles)
  const hips = turnOf('pelvis').invert()
  for (const side of SIDES) {
    const joint = thighs[side].premultiply(hips)
    const [flex, abd, rot] = decompose3(joint, body.byName.get(`thigh.${side}`)!.axes).map(
      (angle) => angle / DEG,
    )
    angles[side].hip = { flex, abd, rot }
  }
  return overFrontFoot(posed, kneeling, angles)
}

/** Where she first stands up from one knee. */
const standingUp = (posed: PosedBody, kneeling: JointAngles, next: JointAngles): JointAngles =>
  overFrontFoot(posed, kneeling, upright(kneeling.body.turn, next, ARMS.stands))

/** From a chair or a squat onto a knee, or both: one foot stays, and the other one goes back unless it is there. */
function ontoKnees(posed: PosedBody, from: JointAngles, to: JointAngles, on: Bearing): Stop[] {
  const kneeling = on === 'knees' ? overOneKnee(posed, to) : to
  const down = on === 'knees' ? overKnees(posed, kneeling, to, ONTO_BOTH_KNEES) : [end(to)]
  if (!standsClose(posed, from)) return [{ angles: from, bears: 'feet' }, ...down]
  const leaning = placed(posed, passing(PASSING.leaning, from.body.turn), from, 'feet')
  const back = backwards([{ angles: kneeling, bears: 'feet' }, ...upToStride(posed, kneeling)]).slice(0, -1)
  return [{ angles: from, bears: 'feet' }, end(leaning), ...back, ...down]
}

/** Between one knee and both. */
function overKnees(
  posed: PosedBody,
  from: JointAngles,
  to: JointAngles,
  poses: readonly PassingPose[],
): Stop[] {
  const stops: Stop[] = [{ angles: from, bears: 'knee' }]
  for (const pose of ahead(posed, from, poses)) {
    const before = stops[stops.length - 1].angles
    stops.push({ angles: placed(posed, passing(pose, from.body.turn), before, 'knee'), bears: 'knee' })
  }
  return [...stops, end(to)]
}

/** From both knees to the floor beside her heels, and with her legs before her one after the other. */
function offHerKnees(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const beside = placed(posed, passing(PASSING.besideHeels, from.body.turn - TURNS.besideHeels), from, 'knee')
  const stops: Stop[] = [
    { angles: from, bears: 'thighs' },
    { angles: beside, bears: 'seat', hands: PASSING.besideHeels.hands },
  ]
  if (lies(posed, to) === 'side') return [...stops, end(to)]
  return [...stops, ...onHerSeat(posed, legsUp(posed, beside), to, PASSING.oneKneeUp.hands)]
}

/** From one knee to the floor beside that heel: back onto it first, unless a hand is down already. */
function offOneKnee(posed: PosedBody, from: JointAngles, to: JointAngles): Stop[] {
  const { turn } = from.body
  const beside = placed(posed, passing(PASSING.besideHeel, turn - TURNS.besideHeel), from, 'knee')
  const sits = onHerSeat(posed, beside, to, PASSING.besideHeel.hands)
  if (leansOnHand(posed, from)) return [{ angles: from, bears: 'thighs' }, ...sits]
  const onHeel = placed(posed, passing(PASSING.onHeel, turn), from, 'knee')
  return [{ angles: from, bears: 'knee' }, { angles: onHeel, bears: 'thighs' }, ...sits]
}

const legsUp = (posed: PosedBody, before: JointAngles): JointAngles =>
  placed(posed, passing(PASSING.oneKneeUp, before.body.turn), before, 'seat')

/** From one seat on the floor to another. Onto her back she lets herself down on both hands, onto her side with her feet drawn up. */
function onHerSeat(
  posed: PosedBody,
  from: JointAngles,
  to: JointAngles,
  hands?: PassingTrunk['hands'],
): Stop[] {
  const [was, gets] = [from, to].map((angles) => lies(posed, angles))
  const start: Stop = { angles: from, bears: 'seat', hands }
  const over = was && gets ? null : (was ?? gets)
  if (!over) return [start, end(to)]
  const legs = lerpAngles(from, to, 0.5)
  const angles =
    over === 'back'
      ? overLegs(ON_HANDS, legs, legs.body.turn)
      : placed(posed, passing(PASSING.drawnUp, (was ? to : from).body.turn), from, 'seat')
  const leant = over === 'back' ? ON_HANDS.hands : PASSING.drawnUp.hands
  return [start, { angles, bears: 'seat', hands: hands ?? leant }, end(to)]
}

/** What she lies on; null when she sits. */
function lies(posed: PosedBody, angles: JointAngles): 'back' | 'side' | null {
  posed.set(angles)
  if (posed.trunkHeights().upper - posed.volumes.body.floor > LYING * posed.volumes.body.height) return null
  return Math.abs(angles.body.tilt) > 45 ? 'side' : 'back'
}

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

/** Whether she stands on both feet, and can squat on them as they are. */
function standsClose(posed: PosedBody, angles: JointAngles): boolean {
  if (!isOnBothFeet(posed, angles)) return false
  const [l, r] = SIDES.map((side) => posed.capsule(`foot.${side}`).b)
  return l.distanceTo(r) < CLOSE * posed.volumes.body.height
}

/** The foot that has most of her weight in a stance; this one where they stand together. */
function bearingFoot(posed: PosedBody, angles: JointAngles, usual: Side): Side {
  if (standsClose(posed, angles)) return usual
  const { U } = posed.volumes.body
  const hips = posed.pose.at.get('pelvis')!
  const far = (side: Side) => posed.capsule(`foot.${side}`).b.clone().sub(hips).projectOnPlane(U).length()
  const [first = usual, second = first] = feetDown(posed, angles)
  return far(second) < far(first) ? second : first
}

/** The same way the other way round. */
const backwards = (stops: readonly Stop[]): Stop[] =>
  stops.map((_, i) => {
    const { angles, hands } = stops[stops.length - 1 - i]
    return { angles, hands, bears: stops[stops.length - 2 - i]?.bears ?? null }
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
