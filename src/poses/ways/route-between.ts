import { Vector3 } from 'three'
import { wrapDegrees } from '../../hands/turns'
import type { Bearing } from '../../skeleton/bearing'
import { PACES } from '../../skeleton/paces'
import { SIDES, type Sides } from '../../skeleton/sides'
import { turnAngle } from '../body/body-turn'
import { angleDistance, type JointAngles } from '../body/joint-angles'
import { bearingOf } from '../solve/bearing'
import type { PosedBody } from '../solve/posed-body'
import { type HandHold, holdNow, holdUnder } from './hand-hold'
import { foldingTurn } from './raised-arms'
import { Route, type Station } from './route'
import { overHerFeet, roundInSteps, stopsBetween } from './stops-between'
import { onKnees, type Stop } from './way-stops'
import { whereSheIs } from './where-she-is'

/** A hand on the floor stays in its place while the next pose has it no farther off (heights of the body). */
const STAYS = 0.15

/** She turns no farther on her seat over a hand that stays (degrees): it came to lie across her back, and flipped over. */
const ROUND = 60

/** To a place no farther off she gets on her seat (heights of the body). */
const FAR = 0.12

const { joints: PACE, way: WAY } = PACES

/** How long her steps take from one pose to another (ms). */
export type StepsTime = (from: JointAngles, to: JointAngles) => number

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
    const turn = Math.max(distance(posed, angles, next), bears ? 0 : foldingTurn(angles, next))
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

/** The same way, hurried where it would take too long. Nobody falls faster. */
function inTime(stations: readonly Station[]): readonly Station[] {
  const lasting = (some: readonly Station[]) => some.reduce((sum, { lasts }) => sum + lasts, 0)
  const flight = lasting(stations.filter(({ bears }) => bears === 'air'))
  const share = Math.max(WAY.hurried, (WAY.most - flight) / (lasting(stations) - flight))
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
 * she comes from and to the one that she ends in. While her feet come in to her seat, or go out from it, a hand that
 * bears her at that end stays as well: she would balance there.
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
  const sits = (i: number) => [i - 1, i].every((leg) => stops[leg]?.bears === 'seat')
  const turn = (i: number) => Math.abs(wrapDegrees(stops[i + 1].angles.body.turn - stops[i].angles.body.turn))
  for (const side of SIDES) {
    const near = (a?: HandHold, b?: HandHold) => a && b && apart(a, b) < STAYS * posed.volumes.body.height
    for (let i = 1; i < last; i++) {
      const before = holds[i - 1][side]
      if (near(before, holds[i][side])) holds[i][side] = before
    }
    if (sits(1) && turn(0) < ROUND) holds[1][side] ??= holds[0][side]
    if (sits(last - 1) && turn(last - 1) < ROUND) holds[last - 1][side] ??= holds[last][side]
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
