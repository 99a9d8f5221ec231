import { smoothstep } from '../../skeleton/easing'
import { smoother } from '../../skeleton/talk-smooth'
import { type Ankle, arc, flat, type Spot, spotBetween } from './foot-reading'
import type { Carried, Following, FootState, Stepping } from './foot-state'
import { ankleFor, at, pinOf } from './pins'
import { FOOTING } from './tuning'

/** The time and lift of steps, for legs of 0.87 m. Shorter steps take less. */
const STEP = Object.freeze({
  /** Seconds: the shortest step, and what the longest adds. */
  least: 0.25,
  more: 0.35,
  /** From this length on a step takes the longest time, metres. */
  long: 0.3,
  /** From this length on it has its full lift, metres. */
  high: 0.08,
  /** The part of its time in which it moves over the floor. */
  begin: 0.1,
  travel: 0.75,
})

/** No foot goes a long way faster, m/s. */
const FASTEST = 1.2

/** The time of a step (seconds) of a length in metres, for legs `unit` times the usual. */
export function stepSeconds(length: number, unit: number): number {
  const usual = STEP.least + STEP.more * Math.min(1, length / (STEP.long * unit))
  return Math.max(usual, length / (FASTEST * unit))
}

/** The peak height of a step, metres. */
export function stepLift(length: number, unit: number): number {
  return unit * Math.max(FOOTING.LIFT * Math.min(1, length / (STEP.high * unit)), FOOTING.MIN_LIFT)
}

/** How many equal steps a move takes (metres). */
export const stepCount = (length: number, unit: number): number =>
  Math.ceil(length / (FOOTING.MAX_STEP * unit))

/** How much of a step's time is over, 0 to 1. `t` in seconds. */
export const elapsed = ({ t0, dur }: Stepping, t: number): number => Math.min(1, Math.max(0, (t - t0) / dur))

/** How far a step has come over the floor, 0 to 1: the foot rises first, and lands without a slide. */
export const travel = (step: Stepping, t: number): number =>
  smoother((elapsed(step, t) - STEP.begin) / STEP.travel)

/** A step no longer changes its place from here on, as a share of its time. */
export const ARRIVED = STEP.begin + STEP.travel

/** Where a step ends: on its mark, else at its target, else where the source has the foot now. */
export function goalOf({ src }: FootState, { mark, to }: Stepping): Spot {
  return mark ?? to ?? src
}

/** Where the ankle of a foot that left the floor would be, had the foot only rolled on its spot. */
const leftAt = (foot: FootState, { from, pin }: Following | Stepping): Spot =>
  pin ? ankleFor(foot, pin) : from

/** Lets a foot join its source's swing from where its ankle is. `t` in seconds. */
export function follow(foot: FootState, from: Spot, t: number, joined: Partial<Following> = {}): void {
  const least = Math.hypot(flat(from, foot.src), above(foot, joined.left ?? null)) / FASTEST
  foot.hold = {
    mode: 'follow',
    from,
    pin: pinOf(foot),
    t0: t,
    k: 0,
    upAt: null,
    joinsAt: null,
    least,
    left: null,
    ...joined,
  }
}

/** The same for a foot that is in the source's air already. */
export const joinInAir = (foot: FootState, from: Spot, t: number): void =>
  follow(foot, from, t, { k: 1, upAt: t })

export function drawStep(foot: FootState, step: Stepping, t: number): Ankle {
  const place = spotBetween(leftAt(foot, step), goalOf(foot, step), travel(step, t))
  // A source that took over in the middle of a step has the foot in the air already.
  const lift = Math.max(0, step.lift * arc(elapsed(step, t)) - foot.above)
  return at(place, foot.src.y + lift)
}

/** Where a lifted foot is drawn: on its way from where it left to its place in the source. */
export function drawFollow(foot: FootState, follow: Following, t: number): Ankle {
  const raised = follow.left === null ? 0 : foot.lift - below(foot, follow, t)
  return at(spotBetween(leftAt(foot, follow), foot.src, follow.k), foot.src.y + raised)
}

/** How much lower a foot still is than the blend has it, which held it up while it stood: it rises there bit by bit. Metres. */
export const below = (foot: FootState, follow: Following, t: number): number =>
  above(foot, follow.left) * (1 - risen(follow, t))

/** How far a foot has come up from where it stood to its source, 0 to 1. */
export const risen = ({ t0, least }: Following, t: number): number =>
  smoothstep((t - t0) / Math.max(FOOTING.FOLLOW, least))

/** How far up the blend has a foot from where it was let go, metres. */
const above = ({ up, lift }: FootState, left: Following['left']): number =>
  left === null ? 0 : Math.max(0, up + lift - left)

/** A foot handed to its source settles onto it. */
export function drawCarried({ src }: FootState, hold: Carried, t: number): Ankle {
  if (!hold.hand || hold.settled === 1) return src
  hold.settled = smoothstep((t - hold.hand.t0) / FOOTING.HAND_EASE)
  return at(spotBetween(hold.hand, src, hold.settled), src.y)
}
