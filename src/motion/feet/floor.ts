import { Matrix4, Quaternion, Vector3 } from 'three'
import { unit as clamped, smoothstep } from '../../skeleton/easing'
import { turnOf } from '../../skeleton/frames'
import { perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import { takeReading } from './contact'
import { footOf, type Leg, raisedFoot, type Spot, spotBetween } from './foot-reading'
import type { FootState } from './foot-state'
import type { Footing, FootingGoal, FootingOptions } from './footing'
import { moveAbout } from './leg-solver'
import { type FootHeights, floorOf, overNatural, type PoseReading, tilt } from './measures'
import { elapsed, risen, travel } from './step'
import { FOOTING, SAME } from './tuning'

/** The share of a step's time in which toes that she knelt on come off the floor. */
const TOES_FREE = 0.25

/** The floor under a change of pose. Heights in metres over Natural's floor. */
export interface FloorChange {
  /** The floors it begins and ends on. Frames of a clip have none: they are never set on hers. */
  readonly from: number
  readonly to: number
}

/** How high one foot is over her floor during a change of pose. */
interface FootRise {
  readonly from: FootHeights
  readonly to: FootHeights
  /** How it is turned at both ends. */
  readonly sole: { readonly from: Quaternion; readonly to: Quaternion }
  /** The end of its way at which it lies on its back, if only one does. */
  readonly lies: 'from' | 'to' | null
  /** Where it points at both ends. */
  readonly heading: { readonly from: Spot; readonly to: Spot }
  /** How far the step had come that it was taking when the change began, 0 to 1. */
  readonly begun: number
  /** How many steps it takes on the way, with what was left of that one; and how many have landed. */
  readonly steps: number
  done: number
  /** It has no step of its own and is off the floor at one end. */
  readonly free: boolean
  /** It stays as flat as it stood until it is held up, also where it steps out of the other one's way first. */
  readonly aside: boolean
}

/** The floor under a plan of steps. */
export interface PlanFloor {
  readonly change: FloorChange
  readonly feet: Sides<FootRise>
}

/**
 * Takes the feet of a source, and sets one of her own poses on Natural's floor: her body and, during a
 * change, each foot by itself.
 */
export function setOnFloor(footing: Footing, options: FootingOptions, t: number): void {
  const { draft } = footing
  const down = options.mode === 'stand' ? bodyFloor(footing, draft.world, options, t) : 0
  if (Math.abs(down) > SAME) draft.move(0, -down, 0)
  takeFeet(footing, options, t)
}

/** The height that her body is set down by. Frames of a clip stay where they are. */
function bodyFloor(
  footing: Footing,
  world: readonly Matrix4[],
  { goal, key, ground }: FootingOptions,
  t: number,
): number {
  const change = goal && changeOf(footing, goal, key)
  if (!ground) return 0
  if (goal && change) return change.from + (change.to - change.from) * progress(goal, t)
  if (!goal && footing.plan?.ground) return footing.plan.ground.change.to
  const { natural, legs, rig } = footing
  return floorOf(
    natural,
    world[rig.hips].elements[13],
    perSide((side) => footOf(world, legs[side])),
  )
}

function takeFeet(footing: Footing, { goal, key, mode }: FootingOptions, t: number): void {
  const { draft, natural, legs } = footing
  const { world } = draft
  footing.keyChanged = footing.key !== key
  const begins = isFresh(footing, goal) && !footing.plan?.passing
  const changes = mode === 'stand' && !begins && (goal !== null || !footing.keyChanged)
  const planned = changes ? footing.plan?.ground : null
  footing.key = key
  for (const side of SIDES) {
    const foot = footing.feet[side]
    const rise = planned?.feet[side]
    const share = rise ? shareOf(footing, foot, rise, goal, t) : 0
    const turned = rise !== undefined && (!rise.free || (rise.aside && share < 1))
    const taken = turned !== foot.turned
    foot.turned = turned
    if (rise && turned) {
      draft.touch(legs[side])
      turnSole(world, legs[side], rise, share)
    }
    turnOf(world[legs[side].foot[0]], foot.sole)
    const read = footOf(world, legs[side])
    // Held up at the end, its heading there says nothing: led to it, a foot spun round on its tips.
    const reading = rise && turned && !rise.aside ? { ...read, yaw: headingAt(rise, share) } : read
    const by = rise ? missing(foot, rise, overNatural(natural, side, reading), share, t) : 0
    takeReading(footing, foot, raisedFoot(reading, by), by)
    // Read in another way, it has not turned.
    if (taken) foot.prevSrc = { ...foot.prevSrc, yaw: reading.yaw }
  }
}

/** How far a goal's blend is, 0 to 1. `t` in seconds. */
function progress({ u, start, duration }: FootingGoal, t: number): number {
  return u === undefined ? smoothstep((t * 1000 - start) / duration) : clamped(u)
}

/** The floor under a goal's change: measured on its first frame. Null when there is nothing to start from. */
function changeOf(footing: Footing, goal: FootingGoal, key: string): FloorChange | null {
  if (footing.change?.id === goal.id) return footing.change.floor
  const floor = measureChange(footing, goal, footing.key !== key)
  footing.change = { id: goal.id, floor }
  return floor
}

function measureChange(footing: Footing, goal: FootingGoal, shown: boolean): FloorChange | null {
  const { first, last } = footing.ends(goal)
  if (!first) return null
  // What was drawn is where she is, be it in the air.
  return goal.ground ? { from: shown || goal.drawn ? 0 : first.floor, to: last.floor } : { from: 0, to: 0 }
}

/** Whether this is the first frame of a change, whose plan is still to be made. */
export const isFresh = ({ planId }: Footing, goal: FootingGoal | null): boolean =>
  goal !== null && goal.id !== planId

/** How far one foot has come in a plan's change, 0 to 1: by its steps, else with the blend; one that waits, once it rises. */
function shareOf(
  { planId }: Footing,
  { hold }: FootState,
  { aside, steps, done, begun }: FootRise,
  goal: FootingGoal | null,
  t: number,
): number {
  if (aside) return hold.mode === 'follow' ? risen(hold, t) : 0
  // Her last steps may land after the change is over.
  if (!steps) return goal && goal.id === planId ? progress(goal, t) : 1
  const gone = hold.mode === 'step' ? travel(hold, t) : 0
  return Math.min(1, (done + gone - begun) / steps)
}

/** A foot tilted further than this lies on its back or its side, radians. */
const LIES = 1.2
/** On its way to where it lies a foot stays as it stood for so much of it. */
const FLAT_UNTIL = 0.3

const sole = new Quaternion()
const turn = new Quaternion()
const move = new Matrix4()
const ankle = new Vector3()

/**
 * Turns the source's foot to where its own steps have it between both poses. A blend turns it with her
 * shin: she would get up from her knees on the tips of her toes.
 */
function turnSole(
  world: readonly Matrix4[],
  { foot }: Leg,
  { sole: { from, to }, lies, aside }: FootRise,
  share: number,
): void {
  turnOf(world[foot[0]], sole)
  turn.slerpQuaternions(from, aside ? sole : to, rolled(share, lies)).multiply(sole.invert())
  ankle.setFromMatrixPosition(world[foot[0]])
  moveAbout(ankle, ankle, move.makeRotationFromQuaternion(turn))
  for (const i of foot) world[i].premultiply(move)
}

/**
 * How far a foot has rolled over. It does so beside where it lies: on its tips under her hips it would fold her leg up,
 * and throw her knee.
 */
function rolled(share: number, lies: FootRise['lies']): number {
  if (lies === 'to') return clamped((share - FLAT_UNTIL) / (1 - FLAT_UNTIL))
  return lies === 'from' ? clamped(share / (1 - FLAT_UNTIL)) : share
}

/** A foot that rolls over on its way has no heading of its own then: it goes from one end's to the other's. */
const headingAt = ({ heading: { from, to } }: FootRise, share: number): number =>
  spotBetween(from, to, share).yaw

/** How far the source's foot must be moved up to be where the change has it, metres. */
function missing(
  { hold }: FootState,
  { from, to, free }: FootRise,
  over: FootHeights,
  share: number,
  t: number,
): number {
  const onto = ({ heel, ball, edge }: FootHeights) =>
    Math.max(heel - over.heel, ball - over.ball, edge - over.edge)
  // Off the floor the blend has it; it is only kept out of the floor.
  if (free) return hold.mode === 'pin' || hold.mode === 'step' ? onto(from) : Math.max(0, onto(FLAT))
  return onto({
    heel: from.heel + (to.heel - from.heel) * share,
    ball: from.ball + (to.ball - from.ball) * share,
    edge: from.edge + (to.edge - from.edge) * (from.edge < to.edge ? Math.max(share, freed(hold, t)) : share),
  })
}

/** How far a step has got the toes that she knelt on off the floor, 0 to 1: before it travels, or they would drag. */
const freed = (hold: FootState['hold'], t: number): number =>
  hold.mode === 'step' ? smoothstep(elapsed(hold, t) / TOES_FREE) : 0

const FLAT: FootHeights = Object.freeze({ heel: 0, ball: 0, edge: 0 })

/** The floor under a plan that has so many steps for each foot and lets the target hold some up. `t` in seconds. */
export function planFloor(
  { natural, unit, feet: now, plan }: Footing,
  change: FloorChange,
  first: PoseReading,
  last: PoseReading,
  planned: Sides<number>,
  air: ReadonlySet<Side>,
  t: number,
): PlanFloor {
  const feet = perSide((side) => {
    const lies = (sole: Quaternion) => tilt(sole, natural.soles[side]) > LIES
    const { hold, src } = now[side]
    // A step towards a pose that she only passed goes on from where it is.
    const late = hold.mode === 'step' && plan?.passing === true
    const start = late ? src : raisedFoot(first.feet[side], -stepHeight(now[side]))
    const sole = late ? now[side].sole.clone() : first.soles[side]
    const from = restingOn(overNatural(natural, side, start), change.from)
    const to = restingOn(overNatural(natural, side, last.feet[side]), change.to)
    const begun = hold.mode === 'step' ? travel(hold, t) : 0
    const steps = planned[side] + (hold.mode === 'step' ? 1 - begun : 0)
    const aside = air.has(side) && (planned[side] > 0 || hold.mode === 'pin')
    const free = aside || (!steps && (air.has(side) || from.heel > FOOTING.CONTACT * unit))
    return {
      from,
      to,
      sole: { from: sole, to: last.soles[side] },
      lies: aside ? null : lyingEnd(lies(sole), lies(last.soles[side])),
      heading: { from: start, to: last.feet[side] },
      begun,
      steps,
      done: 0,
      free,
      aside,
    }
  })
  return { change, feet }
}

const lyingEnd = (from: boolean, to: boolean): FootRise['lies'] => (from === to ? null : from ? 'from' : 'to')

/** How high a step had a foot one frame ago, metres. Its landing takes that back, not the change. */
export const stepHeight = ({ hold, drawn, prevSrc }: FootState): number =>
  hold.mode === 'step' && drawn ? drawn.y - prevSrc.y : 0

/** A foot stands as high as its lower part. Under a kneeling leg it lies: each part as low as it is. */
function restingOn({ heel, ball, edge }: FootHeights, floor: number): FootHeights {
  const low = Math.min(heel, ball) - floor
  const stands = low >= 0
  const [up, toes] = [stands ? low : 0, edge - floor]
  return {
    heel: stands ? low : Math.min(0, heel - floor),
    ball: stands ? low : Math.min(0, ball - floor),
    edge: Math.min(up, toes),
  }
}
