import { MathUtils, type Matrix4, Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import { SIDES, type Side } from '../../skeleton/sides'
import type { FootState, Stepping } from './foot-state'
import type { Footing } from './footing'
import { endsLow, isLow, lengthsOf, type PoseReading } from './measures'
import { elapsed, goalOf } from './step'
import { moving } from './step-feet'
import { FOOTING } from './tuning'

/** How far her pelvis is lowered so that her legs reach their feet. */
export interface Lowering {
  /** Metres down. */
  x: number
  /** m/s */
  v: number
  /** Where it is going, metres. */
  want: number
}

/**
 * Of the height of her hips when she stands: under the first share they lie on the floor or on her heels, from the
 * second on they can come down.
 */
const DOWN = Object.freeze({ none: 0.35, all: 0.45 })

/** The end of a step to come asks for no leg that is straighter. A share of its length. */
const LONGEST_AHEAD = 0.9997
/** The same on her way down: as she goes on, a knee would leap out of a leg that is all but straight. */
const BENT_AHEAD = 0.95
/** On her way down a long step takes her this share of the rest of it sooner: taken there at once, she would halt. */
const SOONER = 0.5
/** By this share of a step her pelvis is down for its landing. */
const DOWN_BY = 0.4
/** The longest time that the spring is stepped by, seconds. */
const SUBSTEP = 1 / 60
/** Lengths below this are rounding, metres. */
const ROUNDING = 1e-6

/** A leg's length, and how far it may reach: out of a straighter one a knee leaps as it bends. Metres. */
interface Reach {
  readonly length: number
  readonly longest: number
}

const hip = new Vector3()

/**
 * Moves the lowering one frame on. Feet that even the lowered pelvis can't reach are raised off the
 * floor by what is missing. `dt` is in seconds; 0 puts her at once where her legs reach.
 */
export function lowerPelvis(footing: Footing, t: number, dt: number): void {
  const { feet, lowering, plan, unit } = footing
  const { world } = footing.draft
  const goesDown = endsLow(footing)
  const lowest = roomBelow(footing)
  // On the floor she has nowhere to go.
  const { hip: stands, ankle: floor } = footing.natural
  const height = (world[footing.rig.hips].elements[13] - floor) / (stands - floor)
  const most = lowest * smoothstep((height - DOWN.none) / (DOWN.all - DOWN.none))
  /** How far her legs need her down, and how far soon. */
  let now = 0
  let soon = 0
  for (const side of SIDES) {
    const foot = feet[side]
    const reach = reachOf(footing, foot, world)
    hip.setFromMatrixPosition(world[foot.leg.thigh[0]])
    const drawn = foot.drawn!
    foot.need = drop(hip, drawn.x, drawn.y, drawn.z, reach.longest, most)
    now = Math.max(now, foot.need)
    const landing = foot.hold.mode === 'step' ? landingNeed(footing, foot, foot.hold, reach, t) : 0
    soon = Math.max(soon, foot.need, landing)
  }
  if (soon < ROUNDING * unit) soon = 0
  if (now < ROUNDING * unit) now = 0
  lowering.want = soon

  const before = lowering.x
  const unseen = plan?.own ? FOOTING.RATE_CHANGE : FOOTING.RATE
  const rate = goesDown === null ? unseen : FOOTING.DOWN
  if (dt > 0) spring(lowering, soon, dt, rate * unit)
  else Object.assign(lowering, { x: now, v: 0 })
  // She never rises during a step.
  if (dt > 0 && lowering.x < before && SIDES.some((side) => moving(feet[side], unit))) stay(lowering, before)
  if (lowering.x < 0) stay(lowering, 0)
  if (lowering.x < now) lowering.v = Math.max(0, lowering.v)
  if (lowering.x > lowest) stay(lowering, lowest)
  for (const side of SIDES) {
    const { drawn, need } = feet[side]
    const short = need - lowering.x
    if (short > 1e-9) feet[side].drawn = { ...drawn!, y: drawn!.y + short }
  }
  if (soon === 0 && lowering.x < 1e-6 && Math.abs(lowering.v) < 1e-5) stay(lowering, 0)
}

/** How far her pelvis can be lowered now, metres. */
export function roomBelow(footing: Footing): number {
  const furthest = FOOTING.MAX_LOWER * footing.unit
  const end = endsLow(footing)
  return end === null ? furthest : MathUtils.clamp(SOONER * (footing.hips.elements[13] - end), 0, furthest)
}

function stay(lowering: Lowering, x: number): void {
  lowering.x = x
  lowering.v = 0
}

/** A critically damped spring with a top speed, in substeps that a slow frame rate can't upset. */
function spring(lowering: Lowering, target: number, dt: number, top: number): void {
  const count = Math.ceil(dt / SUBSTEP - 1e-6)
  const h = dt / count
  const w = FOOTING.PELVIS_W
  for (let i = 0; i < count; i++) {
    const v = lowering.v + (w * w * (target - lowering.x) - 2 * w * lowering.v) * h
    lowering.v = Math.min(top, Math.max(-top, v))
    lowering.x += lowering.v * h
  }
}

/** A source leg that is straighter than the usual reach keeps its own. */
function reachOf({ natural }: Footing, { side, leg }: FootState, world: readonly Matrix4[]): Reach {
  const own = lengthsOf(world, leg)
  const length = Math.max(own[0], natural.legs[side][0]) + Math.max(own[1], natural.legs[side][1])
  return { length, longest: Math.max(FOOTING.REACH * length, ankleDistance(world, leg)) }
}

const ankle = new Vector3()

function ankleDistance(world: readonly Matrix4[], { thigh, foot }: FootState['leg']): number {
  hip.setFromMatrixPosition(world[thigh[0]])
  return hip.distanceTo(ankle.setFromMatrixPosition(world[foot[0]]))
}

/** How far a hip must come down for a leg that reaches so far to get to a point, at most `most`. Metres. */
function drop(from: Vector3, x: number, y: number, z: number, reach: number, most: number): number {
  const beside = Math.hypot(x - from.x, z - from.z)
  // Lower than the ankle the hip would be no nearer.
  const spare = Math.sqrt(Math.max(0, reach ** 2 - beside ** 2))
  return MathUtils.clamp(from.y - y - spare, 0, most)
}

/** What a step will ask for when it lands. She is down for it in time, not when the foot is there. */
function landingNeed(footing: Footing, foot: FootState, step: Stepping, reach: Reach, t: number): number {
  const { unit } = footing
  const { x, z } = goalOf(foot, step)
  const most = FOOTING.MAX_LOWER * unit
  const phase = smoothstep(elapsed(step, t) / DOWN_BY)
  const { plan } = step
  if (plan?.overStops) return 0
  if (!plan?.ends) return phase * drop(hip, x, foot.src.y, z, reach.longest, most)

  const { first, last } = plan.ends
  const { side } = foot
  const k = smoothstep((step.t0 + step.dur - plan.start) / plan.dur)
  const mix = (a: number, b: number) => a + (b - a) * k
  const stretch = mix(stretchOf(first, side), stretchOf(last, side))
  const straight = Math.min(LONGEST_AHEAD * reach.length, Math.max(FOOTING.REACH * reach.length, stretch))
  const longest = isLow(footing.natural, last.pelvis) ? BENT_AHEAD * reach.length : straight
  hip.lerpVectors(first.hips[side], last.hips[side], k).add(footing.balance.off)
  return phase * drop(hip, x, mix(first.feet[side].y, last.feet[side].y), z, longest, most)
}

/** From hip joint to ankle in a pose, metres. */
function stretchOf(pose: PoseReading, side: Side): number {
  const { x, y, z } = pose.feet[side]
  return pose.hips[side].distanceTo(ankle.set(x, y, z))
}
