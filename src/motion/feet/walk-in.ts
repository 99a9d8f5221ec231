import { wrapAngle } from '../../skeleton/angles'
import { smoothstep } from '../../skeleton/easing'
import { otherSide, type Side } from '../../skeleton/sides'
import type { FootReading, Spot } from './foot-reading'
import type { Pin } from './foot-state'
import type { Footing, WalkIn } from './footing'
import { forwardOf } from './leg-solver'
import { poseLegs } from './legs'
import { ankleFor } from './pins'
import { FOOTING } from './tuning'

/** The foot that stands while a walk's first step is taken. */
export interface Stride {
  readonly side: Side
  /** Where its ball is. The floor takes it along. */
  pin: Pin
  /** m/s */
  readonly pace: number
  /** When it left the floor (seconds), and how far it was from its source then. */
  left: { readonly t: number; readonly off: Spot } | null
}

/** Over this time a foot that left the floor joins the walk, seconds. */
const JOINS = 0.22

/** Keeps the standing foot on the floor while a walk fades in: mixed with a stance, it would slide. Seconds. */
export function standOnStride(footing: Footing, walkIn: WalkIn | null, t: number, dt: number): void {
  if (footing.keyChanged) footing.stride = walkIn && beginStride(footing, walkIn)
  const { stride, feet, draft, legs } = footing
  if (!stride) return
  const foot = feet[stride.side]
  const { src } = foot
  if (!stride.left) {
    const { x, z } = forwardOf(draft.world, legs)
    const gone = stride.pace * (walkIn ? smoothstep(walkIn.ms / 1000 / FOOTING.WALK_IN) : 1) * dt
    stride.pin = { ...stride.pin, x: stride.pin.x - x * gone, z: stride.pin.z - z * gone }
    const ankle = ankleFor(foot, stride.pin)
    const off = { x: ankle.x - src.x, z: ankle.z - src.z, yaw: wrapAngle(ankle.yaw - src.yaw) }
    if (foot.on) {
      place(footing, stride.side, off, 1)
      return
    }
    stride.left = { t, off }
  }
  const share = 1 - smoothstep((t - stride.left.t) / JOINS)
  if (share > 0) place(footing, stride.side, stride.left.off, share)
  else footing.stride = null
}

function beginStride({ feet }: Footing, { swing, pace }: WalkIn): Stride {
  const side = otherSide(swing)
  const { src } = feet[side]
  const { x, z } = src.ball ?? src
  return { side, pin: { kind: src.ball ? 'ball' : 'heel', x, z, yaw: src.yaw }, pace, left: null }
}

function place(footing: Footing, side: Side, off: Spot, share: number): void {
  const foot = footing.feet[side]
  const { src } = foot
  foot.drawn = {
    x: src.x + off.x * share,
    y: src.y,
    z: src.z + off.z * share,
    yaw: src.yaw + off.yaw * share,
  }
  poseLegs(footing, [side])
}

/**
 * Lifts the foot of a walk's first step while the walk fades in: mixed with a stance, its step would
 * scrape over the floor.
 */
export function liftFirstStep(footing: Footing, { swing, ms }: WalkIn): void {
  const foot = footing.feet[swing]
  const { src } = foot
  if (footing.keyChanged || !footing.walkFloor) footing.walkFloor = src
  const risen = heightOver(src, footing.walkFloor)
  const wanted = clearance(ms / 1000) * footing.unit
  if (wanted <= risen + 1e-6) return
  foot.drawn = { ...src, y: src.y + wanted - risen }
  poseLegs(footing, [swing])
}

/** For legs of the usual length, metres. `t` in seconds since the fade began. */
function clearance(t: number): number {
  const { WALK_LIFT, WALK_RISE, WALK_IN, WALK_FALL } = FOOTING
  const fall = smoothstep((t - WALK_IN + WALK_FALL) / WALK_FALL)
  return WALK_LIFT * smoothstep(t / WALK_RISE) * (1 - fall)
}

function heightOver(foot: FootReading, floor: FootReading): number {
  const heel = foot.y - floor.y
  return foot.ball && floor.ball ? Math.min(heel, foot.ball.y - floor.ball.y) : heel
}
