import { MathUtils } from 'three'
import { smoothstep } from '../../skeleton/easing'
import { otherSide, perSide, SIDES } from '../../skeleton/sides'
import { flat, type Spot, turnAbout } from './foot-reading'
import type { Following, FootState, Planted, Stepping } from './foot-state'
import type { Footing } from './footing'
import { endsLow, isLow } from './measures'
import { ankleAt, ankleFor, drift, pinCarried, pinOf, repin } from './pins'
import type { StepPlan } from './plan'
import { ARRIVED, below, drawFollow, elapsed, follow, goalOf, stepLift, stepSeconds } from './step'
import { inOrder } from './step-order'
import { FOOTING } from './tuning'

/** Metres, scaled. */
const CLEAR = Object.freeze({
  /** A following foot this high is off the floor. */
  off: 0.008,
  /** From this height on it joins its source, */
  joins: 0.004,
  /** and so much higher it has joined it. */
  joined: 0.02,
})
/** Under a source foot this high a planted one goes up bit by bit: metres, scaled. */
const LEFT_BEHIND = 0.04
/** A lifted foot is not planted again before this, seconds. */
const SHORTEST_SWING = 0.06
/** A following foot whose source is slower than this stands still: m/s, scaled. */
const STILL = 0.03
/** A foot that comes down from a height takes so much more time for it than for a way over the floor: it would stamp. */
const LOWERED = 1.5
/** A step lands once its foot is so near to where it goes: metres, scaled. */
const LANDS = 0.01
/** Eased turning from which she steps round on the spot, rad/s. */
const TURNING = 0.3
/** The next step begins once her weight is so near to where it has to be (metres, scaled), or after so long (seconds). */
const LEAVES = Object.freeze({ near: 0.1, latest: 0.2 })
/** While she turns, a leg that would lower her pelvis by this takes its step: metres, scaled. */
const STRAINED = 0.0005

/** Takes her feet one frame on. `t` in seconds. */
export function stepFeet(footing: Footing, t: number): void {
  for (const side of SIDES) {
    const foot = footing.feet[side]
    const { hold } = foot
    if (hold.mode === 'step') advanceStep(footing, foot, hold, t)
    if (hold.mode === 'follow') advanceFollow(footing, foot, hold, t)
  }
  if (footing.plan) carryOut(footing, footing.plan, t)
  else answerSource(footing, t)
}

/** Whether a foot is on its way: while it is, the other one stays. */
export function moving({ hold, speed }: FootState, unit: number): boolean {
  return hold.mode === 'step' || (hold.mode === 'follow' && (hold.k < 1 || speed > STILL * unit))
}

function advanceStep(footing: Footing, foot: FootState, step: Stepping, t: number): void {
  const gone = elapsed(step, t)
  if (gone < 1) {
    // A step after its source fixes its place before it lands. In a jump there is nowhere to land.
    if (gone >= ARRIVED && !step.to && !step.mark && !flies(footing)) step.to = spotOf(foot.src)
    return
  }
  const running = footing.plan !== null && !footing.plan.over
  if (running && endsLow(footing) !== null && isOutOfReach(footing, foot, goalOf(foot, step))) return
  // A foot that comes down by its own steps is as low as this one takes it: waiting brings it no lower.
  const withBlend = step.plan !== null && !foot.turned
  if (withBlend && running && (!foot.on || stillFalling(footing, foot))) return
  if (footing.plan?.ground) footing.plan.ground.feet[foot.side].done++
  if (footing.plan) footing.plan.landed = t
  footing.steps++
  if (withBlend && !foot.on) follow(foot, ankleAt(foot), t)
  else repin(foot, goalOf(foot, step))
}

/** Whether her hips have yet to come down for a foot to get to where it lands: it would drop there in a frame. */
const isOutOfReach = ({ unit }: Footing, { drawn, src }: FootState, goal: Spot): boolean =>
  drawn !== null && Math.hypot(flat(drawn, goal), drawn.y - src.y) > LANDS * unit

const stillFalling = ({ unit }: Footing, { up, falling }: FootState): boolean =>
  falling && up > FOOTING.LAND * unit

const spotOf = ({ x, z, yaw }: Spot): Spot => ({ x, z, yaw })

function advanceFollow(footing: Footing, foot: FootState, swing: Following, t: number): void {
  const { plan, unit } = footing
  const height = foot.up - below(foot, swing, t)
  // As a pose lifts a foot its toes hang down, and may come near the floor again. That doesn't put it down.
  const isHeldUp = plan?.air.has(foot.side)
  if (height > CLEAR.off * unit) swing.upAt ??= t
  if (height > CLEAR.joins * unit) swing.joinsAt ??= t
  else if (isHeldUp) swing.joinsAt = null
  // Nothing slides over the floor while the foot still touches it.
  const risen = smoothstep((height - CLEAR.joins * unit) / (CLEAR.joined * unit))
  const inTime = swing.upAt === null ? 0 : smoothstep((t - swing.upAt) / FOOTING.FOLLOW)
  const least = isHeldUp ? Math.max(FOOTING.FOLLOW, swing.least) : swing.least
  const most = least > 0 ? smoothstep((t - (swing.joinsAt ?? t)) / least) : 1
  swing.k = Math.max(swing.k, Math.min(most, Math.max(risen, inTime)))
  if (!foot.on || isHeldUp || t - swing.t0 <= SHORTEST_SWING) return
  const ankle = drawFollow(foot, swing, t)
  if (flat(ankle, swing.from) > FOOTING.SETTLE * unit) footing.steps++
  repin(foot, ankle)
}

/** Takes the next steps of a change of pose. */
function carryOut(footing: Footing, plan: StepPlan, t: number): void {
  const { draft, feet, natural, rig, unit } = footing
  for (const side of plan.carried)
    if (feet[side].hold.mode === 'pin') feet[side].hold = { mode: 'carried', hand: null, settled: 1 }

  const next = plan.queue[0]
  if (next && t >= next.notBefore && !moving(feet[otherSide(next.side)], unit)) {
    const foot = feet[next.side]
    if (hasHerWeight(footing, plan, t) && (foot.hold.mode === 'follow' || !moving(foot, unit))) {
      plan.queue.shift()
      startStep(footing, foot, next.length, t, { ...next, plan })
    }
  }

  const stands = !isLow(natural, draft.world[rig.hips].elements[13])
  for (const side of plan.air) {
    const foot = feet[side]
    const lifted = !foot.on || foot.lift > CLEAR.joins * unit
    const waits = stands && (moving(feet[otherSide(side)], unit) || plan.queue[0]?.side === otherSide(side))
    if (foot.hold.mode !== 'pin' || !lifted || waits) continue
    follow(foot, ankleAt(foot), t, { left: foot.up })
  }

  const idle = SIDES.every(
    (side) => !moving(feet[side], unit) || (plan.air.has(side) && feet[side].hold.mode === 'follow'),
  )
  if (plan.over && !plan.queue.length && idle) endPlan(footing)
}

/**
 * Whether the foot that landed last has so much of her weight that the other one may leave. Where she goes on at once
 * there is no time to wait for it.
 */
function hasHerWeight({ balance, unit }: Footing, { landed, passing }: StepPlan, t: number): boolean {
  if (passing || landed === null || t - landed > LEAVES.latest) return true
  return t > landed && balance.left < LEAVES.near * unit
}

/** Ends a change of pose. A step in the air still lands where it was going. */
export function endPlan(footing: Footing): void {
  for (const side of SIDES) pinCarried(footing.feet[side])
  footing.plan = null
}

/** Lets planted feet go with a source that lifts them, and steps after one that left them behind. */
function answerSource(footing: Footing, t: number): void {
  const { feet, release } = footing
  if (!release) for (const side of SIDES) pinCarried(feet[side])
  const going = perSide((side) => {
    const foot = feet[side]
    const { hold } = foot
    if (hold.mode !== 'pin') return []
    const drifted = drift(foot, hold.pin)
    if (!foot.on || release || isFar(footing, foot, drifted))
      return [{ side, foot, hold, drifted, to: foot.src }]
    foot.creep = null
    return []
  })
  if (!going.l.length && !going.r.length) return
  const from = perSide((side) => ankleAt(feet[side]))
  for (const { foot, hold, drifted } of inOrder(going, from, footing.unit)) {
    if (!foot.on) leaveWithSource(footing, foot, hold, t)
    else if (release && isNear(footing, drifted)) handBack(foot, hold, t)
    else stepAfter(footing, foot, t)
  }
}

type Drift = ReturnType<typeof drift>

/** Both feet never leave the floor at once, unless she jumps. */
function leaveWithSource(footing: Footing, foot: FootState, { pin }: Planted, t: number): void {
  const { mode } = footing.feet[otherSide(foot.side)].hold
  const stays = mode === 'pin' || (footing.release && mode === 'carried')
  const jumps = flies(footing)
  if (!stays && !jumps) return
  // A source that lifted it while a change of pose still kept it down is far above.
  const above = jumps || !foot.drawn ? 0 : foot.src.y - foot.drawn.y
  const left = above > LEFT_BEHIND * footing.unit ? foot.up + foot.lift - above : null
  follow(foot, ankleFor(foot, pin), t, { left })
}

/** Whether the source is in the air with both feet. */
export const flies = ({ feet, unit }: Footing): boolean =>
  SIDES.every((side) => feet[side].up > FOOTING.CONTACT * unit)

const isNear = ({ unit }: Footing, { distance, turn }: Drift): boolean =>
  distance <= FOOTING.HAND * unit && turn <= FOOTING.HAND_TURN * MathUtils.DEG2RAD

function handBack(foot: FootState, { pin }: Planted, t: number): void {
  foot.hold = { mode: 'carried', hand: { ...ankleFor(foot, pin), t0: t }, settled: 0 }
}

/** Whether the source has left a planted foot so far behind that she steps after it. */
export function isFar(footing: Footing, foot: FootState, { distance, turn }: Drift): boolean {
  const { unit } = footing
  if (distance > FOOTING.SLACK * unit || turn > FOOTING.TURN * MathUtils.DEG2RAD) return true
  return turning(footing) && foot.need > STRAINED * unit
}

const turning = ({ spin }: Footing): boolean => Math.abs(spin) > TURNING

function stepAfter(footing: Footing, foot: FootState, t: number): void {
  const { feet, release, unit } = footing
  const aside = feet[otherSide(foot.side)]
  foot.creep ??= t
  if (moving(aside, unit) || (aside.hold.mode === 'carried' && !release)) return
  const round = turning(footing)
  if (!round && !release && t - foot.creep < FOOTING.HOLD) return
  const from = ankleAt(foot)
  if (!round) {
    startStep(footing, foot, flat(from, foot.src), t, {})
    return
  }
  // Aimed at where her place will be on the stage when the foot comes down.
  const seconds = (to: Spot) => stepSeconds(flat(from, to), unit) * FOOTING.TURN_STEP
  const guess = ahead(footing, foot, seconds(foot.src))
  const dur = seconds(guess)
  const to = ahead(footing, foot, dur)
  startStep(footing, foot, flat(from, to), t, { to, dur, onStage: true })
}

/** Where the source's foot will lie on the stage after so many more seconds of the present turn. */
function ahead({ spin, pivot }: Footing, { src }: FootState, seconds: number): Spot {
  return turnAbout(spotOf(src), -spin * seconds, pivot)
}

function startStep(
  { unit }: Footing,
  foot: FootState,
  length: number,
  t: number,
  {
    to = null,
    mark = null,
    plan = null,
    onStage = false,
    dur = stepSeconds(Math.hypot(length, LOWERED * foot.above), unit) * (plan?.ease ?? 1),
    lift = stepLift(length, unit),
  }: Partial<Stepping>,
): void {
  foot.creep = null
  const [from, pin] = [ankleAt(foot), pinOf(foot)]
  foot.hold = { mode: 'step', from, pin, to, t0: t, dur, lift, plan, mark, onStage }
}
