import { MathUtils, Vector3 } from 'three'
import { wrapAngle } from '../../skeleton/angles'
import { otherSide, perSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import { type PlanFloor, planFloor, stepHeight } from './floor'
import { carry, type FootReading, flat, raisedFoot, type Spot, spotBetween } from './foot-reading'
import type { FootState, Stepping } from './foot-state'
import type { Footing, FootingGoal, Lifts } from './footing'
import { footFloor, isLow, overNatural, type PoseReading } from './measures'
import { ankleAt, pinCarried, repin, takeHeading } from './pins'
import { follow, stepCount, stepSeconds, travel } from './step'
import { inOrder, isBeyond, passes, roomIn } from './step-order'
import { FOOTING } from './tuning'

/** A step still to be taken. */
export interface QueuedStep {
  readonly side: Side
  /** Metres. */
  readonly length: number
  readonly to: Spot
  /** Only a foot's last step ends on its mark. */
  readonly mark: FootReading | null
  /** Before this the foot stays on the floor. Seconds. */
  readonly notBefore: number
  /** Seconds and metres; by its length when absent. */
  readonly dur?: number
  readonly lift?: number
}

/** The steps by which her feet take part in a change of pose. */
export interface StepPlan {
  readonly queue: QueuedStep[]
  /** Feet that have so little to go that the blend takes them along. */
  readonly carried: ReadonlySet<Side>
  /** Feet that the target holds up. */
  readonly air: ReadonlySet<Side>
  /** The target's feet, set on her floor. */
  readonly marks: Sides<FootReading>
  /** The poses at both ends of the change, by which her pelvis comes down in time. */
  readonly ends: { readonly first: PoseReading; readonly last: PoseReading } | null
  /** Seconds. */
  readonly start: number
  readonly dur: number
  /** How much longer than usual its steps take: her feet don't hurry ahead of her body. */
  readonly ease: number
  /** She goes on from its target without a halt, and so without a frame that has her feet as they are drawn. */
  readonly passing: boolean
  /** She goes over other poses, which bring her hips down in time by themselves. */
  readonly overStops: boolean
  readonly ground: PlanFloor | null
  /** It leads from one of her own standing poses to another. */
  readonly own: boolean
  /** When the last step landed, if any did: the next one waits for her weight. Seconds. */
  landed: number | null
  /** The change itself is done; her last steps may still be landing. */
  over: boolean
}

interface Move {
  readonly foot: FootState
  readonly from: Spot
  readonly to: FootReading
  /** Metres. */
  readonly length: number
}

/** Plans how her feet get to a goal's pose in straight steps. */
export function makePlan(footing: Footing, goal: FootingGoal, float: boolean, t: number): StepPlan {
  const { feet, unit } = footing
  const { first, last } = footing.ends(goal)
  for (const side of SIDES) {
    pinCarried(feet[side])
    takeHeading(feet[side])
    callBack(feet[side], t)
  }
  // What she is drawn in already has her pelvis lowered.
  if (goal.drawn) footing.lowering.x = footing.lowering.v = 0

  const marks = perSide((side) => raisedFoot(last.feet[side], goal.ground ? -last.floor : 0))
  const moves = perSide((side) => moveOf(feet[side], marks[side]))
  const carried = new Set<Side>()
  const air = new Set<Side>()
  const steps: Record<Side, QueuedStep[]> = { l: [], r: [] }
  const [start, dur] = [goal.start / 1000, goal.duration / 1000]
  const { wait, least, mostOf } = allowance(footing, goal, first, last)
  const base = float ? Math.min(...SIDES.map((side) => footFloor(footing.natural, side, marks[side]))) : 0
  const lifts = goal.lifts === 'by turns' ? byTurns(moves, least) : goal.lifts
  for (const side of SIDES) {
    const move = moves[side]
    if (footFloor(footing.natural, side, move.to) - base > FOOTING.CONTACT * unit) air.add(side)
    else if (move.length > least)
      steps[side] = lifts
        ? [stepIn(move, lifts[side], start, dur)]
        : stepsOf(move, unit, mostOf(move.foot), start + dur * wait)
    else if (goal.drawn === false && !goal.passing && isHeldUp(move.foot))
      steps[side] = stepsOf(move, unit, 1, start)
    else if (goal.passing || goal.drawn === false) stay(move)
    else if (move.foot.hold.mode === 'step') {
      if (!aimAt(move.foot, move.foot.hold, move.to, t)) steps[side] = stepsOf(move, unit, 1, t)
    }
    // A clip that floats plays on: its feet are handed over once she is in it.
    else if (!float) {
      if (flat(move.from, move.foot.src) <= FOOTING.SETTLE * unit) carried.add(side)
      else steps[side] = stepsOf(move, unit, 1, start)
    }
  }
  for (const side of air) cutShort(footing, feet[side], t)

  const from = perSide((side) => moves[side].from)
  for (const side of air)
    if (!goal.lifts) steps[side] = outOfTheWay(footing, side, steps[otherSide(side)].at(-1), from)
  const counts = perSide((side) => steps[side].length)
  const change = footing.change?.id === goal.id ? footing.change.floor : null
  const leads = first && firstToStep(footing, from, marks, last)
  const queue = order(footing, steps, from, marks, leads).toSorted((a, b) => a.notBefore - b.notBefore)
  return {
    queue,
    carried,
    air,
    marks,
    ends: first && { first, last },
    start,
    dur,
    ease: easeOf(queue, start + dur - Math.max(t, queue[0]?.notBefore), unit),
    passing: Boolean(goal.passing),
    overStops: Boolean(goal.lifts),
    ground: first && change && planFloor(footing, change, first, last, counts, air, t),
    own: goal.ground === true,
    landed: null,
    over: false,
  }
}

/**
 * What steps a change has room for: from which share of its time on, from which length on (metres), and how many of
 * them for a foot.
 */
function allowance(footing: Footing, goal: FootingGoal, first: PoseReading | null, last: PoseReading) {
  const { natural, unit } = footing
  // Into a lunge and out of it she steps as she goes down or up: her hips are so high that her feet get there.
  const [wasLow, getsLow] = [first, last].map(
    (pose) => pose !== null && isLow(natural, pose.pelvis, FOOTING.CROUCH),
  )
  const onKnee = wasLow ? goal.passing : getsLow
  const shuffle = goal.duration / 1000 < BRIEF ? Number.POSITIVE_INFINITY : SHUFFLE
  return {
    wait: onKnee ? HIPS_FIRST : first ? kneesFirst(first, last, unit) : 0,
    least: (goal.passing && (goal.lifts || onKnee) ? shuffle : FOOTING.SETTLE) * unit,
    // Between her feet and a knee there is time for one step: later on the knee is on the floor, and would go along.
    mostOf: (foot: FootState) => (onKnee || goal.passing ? 1 : mostSteps(footing, foot, first, last)),
  }
}

/** Her hips are so much nearer to the foot that bears her, metres, scaled. */
const LEANS = 0.1

/** The foot that steps first because the other one has her weight, or will have it in the end; null when it doesn't matter. */
function firstToStep(
  { draft, rig, unit }: Footing,
  from: Sides<Spot>,
  marks: Sides<Spot>,
  last: PoseReading,
): Side | null {
  const lighter = ({ l, r }: Sides<Spot>, { x, z }: Vector3) => flat(l, { x, z }) - flat(r, { x, z })
  const now = lighter(from, hips.setFromMatrixPosition(draft.world[rig.hips]))
  const left = now - lighter(marks, hips.lerpVectors(last.hips.l, last.hips.r, 0.5))
  if (Math.abs(left) < LEANS * unit) return null
  return left > 0 ? 'l' : 'r'
}

const hips = new Vector3()

/** Steps take up to so much longer in a change that has time for it, and fill so much of it. */
const EASE = Object.freeze({ most: 1.6, share: 0.75 })

/** @param left How long the change still takes (seconds). */
function easeOf(queue: readonly QueuedStep[], left: number, unit: number): number {
  const usual = queue.reduce((sum, { length }) => sum + stepSeconds(length, unit), 0)
  return usual && MathUtils.clamp((EASE.share * left) / usual, 1, EASE.most)
}

/**
 * The step of a foot that will be held up, but stands where the other one has to get past: to a place beside that one's
 * way. Below its own place in the air it may point backwards, and her leg would turn through the other.
 */
function outOfTheWay(
  { feet, natural, unit }: Footing,
  side: Side,
  last: QueuedStep | undefined,
  from: Sides<Spot>,
): QueuedStep[] {
  const across = otherSide(side)
  if (!last || feet[side].hold.mode !== 'pin' || passes(from[across], last.to, from[side], unit)) return []
  const { [side]: own, [across]: theirs } = natural.feet
  // In the air a foot may point anywhere.
  const start = feet[across].hold.mode === 'pin' ? from[across] : { ...from[across], yaw: last.to.yaw }
  const places = BESIDE.map((share) => {
    const { x, z, yaw } = spotBetween(start, last.to, share)
    return { ...carry(theirs, own, { x, z, yaw }), yaw: own.yaw + wrapAngle(yaw - theirs.yaw) }
  })
  const room = places.map((to) => roomIn([{ side, to }, last], from, unit))
  const to = places[room.indexOf(Math.max(...room))]
  return [{ side, length: flat(from[side], to), to, mark: null, notBefore: last.notBefore }]
}

/** Shares of another foot's way beside which there may be room for a foot. */
const BESIDE = [0, 0.25, 0.5, 0.75, 1]

/**
 * The steps by turns. A foot in the air comes down first: no other can leave the floor before it. Where it would
 * come down beyond the foot that stands, it lands on its own side instead and takes one more step.
 */
function order(
  { feet, unit }: Footing,
  steps: Readonly<Record<Side, QueuedStep[]>>,
  from: Sides<Spot>,
  marks: Sides<Spot>,
  leads: Side | null,
): QueuedStep[] {
  const isUp = ({ hold, up }: FootState) => hold.mode === 'follow' || up > FOOTING.CONTACT * unit
  const up = SIDES.find((side) => isUp(feet[side]) && steps[side].length)
  if (!up) return [...inOrder(steps, from, unit, leads)]
  const stands = otherSide(up)
  const [down, ...later] = steps[up]
  const told = down.dur !== undefined
  if (told || !steps[stands].length || !isBeyond(up, down.to, from[stands]))
    return [down, ...inOrder({ ...steps, [up]: later }, { ...from, [up]: down.to }, unit)]
  const { yaw } = marks[up]
  const turn = wrapAngle(from[stands].yaw - marks[stands].yaw)
  const beside = { ...carry(marks[stands], marks[up], from[stands]), yaw: yaw + turn }
  const landing = { ...down, to: beside, mark: null, length: flat(from[up], beside) }
  const rest = { ...steps, [up]: [{ ...down, length: flat(beside, down.to) }, ...later] }
  return [landing, ...inOrder(rest, { ...from, [up]: beside }, unit)]
}

/** So far a foot may be from where a pose has it that she only passes getting up: nobody shuffles there. Metres, scaled. */
const SHUFFLE = 0.09
/** Nor is there time for a step in less than this, seconds. */
const BRIEF = 0.25

/** Metres, scaled. */
const HEELS = Object.freeze({
  /** Whoever has an ankle this near to its hip sits on her heels, */
  seat: 0.35,
  /** and kneels once her hips are so high. */
  kneeling: 0.45,
})

/**
 * The share of a change's time in which her hips go ahead of her feet. Up from one knee the foot behind her comes in one
 * step after that; on the way down to it a long step wouldn't reach the floor under hips that are still up.
 */
const HIPS_FIRST = 0.3

/** The share of a change's time in which she gets from her heels onto her knees: under low hips no foot can be set up. */
function kneesFirst(first: PoseReading, last: PoseReading, unit: number): number {
  const onHeels = SIDES.some((side) => {
    const { x, y, z } = first.feet[side]
    return first.hips[side].distanceTo(ankle.set(x, y, z)) < HEELS.seat * unit
  })
  const kneeling = HEELS.kneeling * unit
  if (!onHeels || first.pelvis >= kneeling || last.pelvis <= kneeling) return 0
  const share = (kneeling - first.pelvis) / (last.pelvis - first.pelvis)
  // When an eased blend has come so far.
  return 0.5 - Math.sin(Math.asin(1 - 2 * share) / 3)
}

const ankle = new Vector3()

/** A change that lasted no longer was only on the way to the next one, seconds. */
const REPLACED = 0.1

/** Takes back the step of a change that was replaced at once, while its foot is on its spot: low hips would be dragged after it. */
function callBack(foot: FootState, t: number): void {
  const { hold } = foot
  if (hold.mode !== 'step' || !hold.plan || t - hold.plan.start > REPLACED) return
  if (travel(hold, t) === 0) repin(foot, ankleAt(foot))
}

/** Straight above its mark it is still not there. */
const isHeldUp = ({ hold, on }: FootState): boolean => hold.mode === 'follow' && !on

/** A foot that is all but there already stays, or lands where it was going. */
function stay({ foot, from }: Move): void {
  if (foot.hold.mode !== 'step') repin(foot, from)
}

/** Lets a step land on a mark close to where it was going. False when it is too far gone: its foot would slide there. */
function aimAt(foot: FootState, step: Stepping, mark: FootReading, t: number): boolean {
  const gone = travel(step, t)
  if (gone > 0.5) return false
  foot.hold = { ...step, from: spotBetween(mark, ankleAt(foot), 1 / (1 - gone)), pin: null, mark }
  return true
}

function moveOf(foot: FootState, mark: FootReading): Move {
  const { hold } = foot
  const from = (hold.mode === 'step' && hold.to) || ankleAt(foot)
  return { foot, from, to: mark, length: flat(from, mark) }
}

/** Hips this low lie on the floor, metres, scaled. */
const SEATED = 0.2

/** A heel so much higher than the ball of its foot is on the point of leaving the floor, metres, scaled. */
const ON_TOES = 0.05

/**
 * How many steps a foot may take in a change that begins with this pose. One in the air can't come down halfway to its
 * mark. Who sits on the floor draws her feet near before she rises over them, and then has one step left for each.
 */
function mostSteps(
  { natural, unit }: Footing,
  foot: FootState,
  first: PoseReading | null,
  last: PoseReading,
): number {
  if (!first) return Number.POSITIVE_INFINITY
  if (first.pelvis < SEATED * unit) return 2
  // Off a chair onto a knee nobody stops half-way.
  if ([first, last].every(({ pelvis }) => isLow(natural, pelvis))) return 1
  const { heel, ball } = overNatural(natural, foot.side, first.feet[foot.side])
  const height = footFloor(natural, foot.side, first.feet[foot.side]) - stepHeight(foot)
  return height > FOOTING.CONTACT * unit || heel - ball > ON_TOES * unit ? 1 : Number.POSITIVE_INFINITY
}

/** The part of a change's time in which feet step that take turns. */
const TURNS = Object.freeze({ from: 0.05, to: 0.95 })
/** No foot has less of it than this share. */
const LEAST_TURN = 0.35

/** From here on the order of her feet matters to a turn, radians. */
const ROUND = 0.35

/**
 * Gives each foot its part of the time, her left one first, or the outer one as she turns to her left: her shins would
 * cross. More for the longer step, all of it to a foot that steps alone.
 */
function byTurns({ l, r }: Sides<Move>, least: number): Lifts {
  const [left, right] = [l, r].map(({ length }) => (length > least ? length : 0))
  if (!left || !right) return { l: TURNS, r: TURNS }
  const rightFirst = wrapAngle(l.to.yaw - l.from.yaw) > ROUND
  const first = (rightFirst ? right : left) / (left + right)
  const share = MathUtils.clamp(first, LEAST_TURN, 1 - LEAST_TURN)
  const middle = MathUtils.lerp(TURNS.from, TURNS.to, share)
  const [before, after] = [
    { ...TURNS, to: middle },
    { ...TURNS, from: middle },
  ]
  return rightFirst ? { l: after, r: before } : { l: before, r: after }
}

/** The one step of a foot whose time is told. */
function stepIn(
  { foot: { side }, to, length }: Move,
  { from, to: end, lift }: Lifts[Side],
  start: number,
  dur: number,
): QueuedStep {
  return { side, length, to, mark: to, notBefore: start + dur * from, dur: dur * (end - from), lift }
}

function stepsOf(
  { foot: { side }, from, to: mark, length }: Move,
  unit: number,
  most: number,
  notBefore: number,
): QueuedStep[] {
  const count = Math.min(most, stepCount(length, unit))
  return Array.from({ length: count }, (_, i) => ({
    side,
    length: length / count,
    to: spotBetween(from, mark, (i + 1) / count),
    mark: i + 1 === count ? mark : null,
    notBefore,
  }))
}

/** Ends a step towards an earlier pose when the new one holds the foot up. */
function cutShort(footing: Footing, foot: FootState, t: number): void {
  if (foot.hold.mode !== 'step') return
  const ankle = ankleAt(foot)
  if (foot.on) {
    repin(foot, ankle)
    footing.steps++
  } else follow(foot, ankle, t)
}
