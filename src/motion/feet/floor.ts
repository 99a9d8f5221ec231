import type { Matrix4 } from 'three'
import { unit as clamped, smoothstep } from '../../options/easing'
import type { Frames } from '../../options/frames'
import { SIDES, type Side, type Sides } from '../../renderer/rig/sides'
import { takeReading } from './contact'
import { footOf, raisedFoot } from './foot-reading'
import type { Footing, FootingGoal, FootingOptions } from './footing'
import { lift, raiseWorld } from './legs'
import { overNatural, type PoseReading, perSide, type SoleHeights } from './measures'
import { travel } from './step'
import { FOOTING } from './tuning'

/** Below this a height is rounding, metres. */
const SAME = 1e-9

/** The floor under a change of pose. Heights in metres over Natural's floor. */
export interface FloorChange {
  /** The floor it begins on: none under frames that a clip showed, which are never set on hers. */
  readonly from: number
  readonly to: number
}

/** How high one foot is over her floor during a change of pose. */
interface FootRise {
  readonly from: SoleHeights
  readonly to: SoleHeights
  /** How many steps the plan has for it, and how many have landed. */
  readonly steps: number
  done: number
  /** It has no step of its own and is off the floor at one end. */
  readonly free: boolean
}

/** The floor under a plan of steps. */
export interface PlanFloor {
  readonly change: FloorChange
  readonly feet: Sides<FootRise>
}

/**
 * Takes the feet of a source, and sets one of her own poses on Natural's floor: her body and, during a
 * change, each foot by itself. Answers the frames as they stand then; `world` holds their matrices.
 */
export function setOnFloor(
  footing: Footing,
  source: Frames,
  world: readonly Matrix4[],
  { goal, key, ground, mode }: FootingOptions,
  t: number,
): Frames {
  const { natural, legs } = footing
  const set = ground && mode === 'stand'
  const down = set ? sourceFloor(footing, goal, key, footing.floorUnder(world), t) : 0
  const moved = Math.abs(down) > SAME
  if (moved) raiseWorld(world, -down)
  const planned = set && !isFresh(footing, goal) ? footing.plan?.ground : null
  const share = shareOf(footing, goal, t)
  footing.keyChanged = footing.key !== key
  footing.key = key
  for (const side of SIDES) {
    const reading = footOf(world, legs[side])
    const by = planned ? riseOf(footing, planned, side, overNatural(natural, side, reading), share, t) : 0
    takeReading(footing.feet[side], raisedFoot(reading, by), by, footing.keyChanged)
  }
  return moved ? lift(footing, source, -down) : source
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
  return { from: shown ? 0 : first.floor, to: last.floor }
}

/**
 * The height that one of her own poses is set down by, so that she stands on Natural's floor.
 * `lowest` is how high its lower foot stands over that.
 */
function sourceFloor(
  footing: Footing,
  goal: FootingGoal | null,
  key: string,
  lowest: number,
  t: number,
): number {
  const change = goal && changeOf(footing, goal, key)
  if (change) return change.from + (change.to - change.from) * progress(goal!, t)
  const planned = isFresh(footing, goal) ? null : footing.plan?.ground
  return planned ? planned.change.to : lowest
}

/** Whether this is the first frame of a change, whose plan is still to be made. */
export const isFresh = ({ planId }: Footing, goal: FootingGoal | null): boolean =>
  goal !== null && goal.id !== planId

/** How far a plan's change is, 0 to 1. Her last steps may land after it is over. */
function shareOf({ planId }: Footing, goal: FootingGoal | null, t: number): number {
  return goal && goal.id === planId ? progress(goal, t) : 1
}

/** How far the source's foot must be moved up to be where the change has it, metres. `k` is the change's share. */
function riseOf(
  footing: Footing,
  ground: PlanFloor,
  side: Side,
  over: SoleHeights,
  k: number,
  t: number,
): number {
  const { from, to, steps, done, free } = ground.feet[side]
  const { hold } = footing.feet[side]
  const onto = ({ heel, ball }: SoleHeights) => Math.max(heel - over.heel, ball - over.ball)
  if (free) {
    if (hold.mode === 'pin') return onto(from)
    // Off the floor the blend has it; it is only kept out of the floor.
    return Math.max(0, onto(FLAT))
  }
  const under = hold.mode === 'step' && hold.plan === footing.plan ? travel(hold, t) : 0
  const share = steps ? Math.min(1, (done + under) / steps) : k
  return onto({
    heel: from.heel + (to.heel - from.heel) * share,
    ball: from.ball + (to.ball - from.ball) * share,
  })
}

const FLAT: SoleHeights = Object.freeze({ heel: 0, ball: 0 })

/** The floor under a plan that has so many steps for each foot. */
export function planFloor(
  { natural, unit }: Footing,
  change: FloorChange,
  first: PoseReading,
  last: PoseReading,
  steps: Sides<number>,
): PlanFloor {
  const feet = perSide((side) => {
    const from = restingOn(overNatural(natural, side, first.feet[side]), change.from)
    const to = restingOn(overNatural(natural, side, last.feet[side]), change.to)
    const free = !steps[side] && Math.max(from.heel, to.heel) > FOOTING.CONTACT * unit
    return { from, to, steps: steps[side], done: 0, free }
  })
  return { change, feet }
}

/** A foot stands as high as its lower part. Under a kneeling leg it lies: each part as low as it is. */
function restingOn({ heel, ball }: SoleHeights, floor: number): SoleHeights {
  const low = Math.min(heel, ball) - floor
  return low >= 0
    ? { heel: low, ball: low }
    : { heel: Math.min(0, heel - floor), ball: Math.min(0, ball - floor) }
}
