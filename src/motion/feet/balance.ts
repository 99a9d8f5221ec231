import { Vector3 } from 'three'
import { SIDES, type Side } from '../../renderer/rig/sides'
import type { Stepping } from './foot-state'
import type { Footing } from './footing'
import { isLow, other } from './measures'

/** Her weight over the foot that stands while the other one steps. Lengths in metres, scaled. */
const BALANCE = Object.freeze({
  /** Her weight is never farther from the middle of the foot that bears her, */
  room: 0.075,
  /** which is so far before its ankle. */
  middle: 0.06,
  /** What of her weight is at her head and at each ankle; the rest is at her hips. */
  head: 0.34,
  foot: 0.07,
  /** Under this share of their height when she stands her hips are down on a knee or the floor. */
  down: 0.6,
  /** Angular frequency of the spring that takes her there, 1/s: from 10 on she is thrown into a lunge. */
  pace: 9,
  /** Below this she is back. */
  back: 1e-4,
})

/** How far her body is off its source. */
export interface Balance {
  /** Metres. Upwards only what is left of a lowered pelvis when the source took her legs. */
  readonly off: Vector3
  /** m/s */
  readonly speed: Vector3
}

const aim = new Vector3()
const push = new Vector3()

/** Moves her weight one frame on, and her body there. True while it is off its source. `t` and `dt` in seconds. */
export function shiftWeight(footing: Footing, t: number, dt: number): boolean {
  const { off, speed } = footing.balance
  const time = aimOf(footing, t, dt)
  const w = BALANCE.pace
  // Exact for a critically damped spring, whatever the frame rate.
  const decay = Math.exp(-w * time)
  off.sub(aim)
  push.copy(speed).addScaledVector(off, w)
  off.addScaledVector(push, time).multiplyScalar(decay)
  speed.addScaledVector(push, -w * time).multiplyScalar(decay)
  off.add(aim)
  if (aim.lengthSq() === 0 && off.length() < BALANCE.back && speed.length() < BALANCE.back) {
    rest(footing)
    return false
  }
  footing.draft.move(off.x, off.y, off.z)
  return true
}

/** Her body is where its source has it. */
export function rest({ balance }: Footing): void {
  balance.off.set(0, 0, 0)
  balance.speed.set(0, 0, 0)
}

/**
 * Sets `aim` to how far she has to be off her source: not at all, unless one foot steps, the other bears her, and her
 * weight would be beside it. Answers for how long she has been going there in this frame (seconds).
 */
function aimOf(footing: Footing, t: number, dt: number): number {
  const { draft, feet, natural, rig, unit } = footing
  aim.set(0, 0, 0)
  const stepping = SIDES.find((side) => feet[side].hold.mode === 'step')
  if (!stepping) return dt
  const step = feet[stepping].hold
  // Her weight leaves with her foot, however long she stood still before.
  const time = step.mode === 'step' ? Math.min(dt, t - step.t0) : dt
  const { hold, drawn } = feet[other(stepping)]
  const bears = hold.mode === 'pin' || hold.mode === 'carried'
  if (!drawn || !bears || isLow(natural, draft.world[rig.hips].elements[13], BALANCE.down)) return time
  aim.set(Math.sin(drawn.yaw), 0, Math.cos(drawn.yaw)).multiplyScalar(BALANCE.middle * unit)
  aim.x += drawn.x
  aim.z += drawn.z
  aim.sub(weightOf(footing))
  const far = aim.length()
  aim.multiplyScalar(Math.max(0, 1 - (BALANCE.room * unit) / far))
  if (step.mode === 'step') keepInReach(footing, stepping, step)
  return time
}

/**
 * Takes `aim` back so far that the foot gets down to the floor where it steps to in the end. Else it hangs in the air.
 * Where she goes on at once she gets lower by herself.
 */
function keepInReach({ natural }: Footing, side: Side, { plan, mark }: Stepping): void {
  if (!mark || !plan?.ends || plan.passing) return
  const [thigh, shin] = natural.legs[side]
  const hip = plan.ends.last.hips[side]
  const reach = Math.sqrt(Math.max(0, (thigh + shin) ** 2 - (hip.y - mark.y) ** 2))
  part.set(mark.x - hip.x, 0, mark.z - hip.z).sub(aim)
  const far = part.length()
  if (far > reach) aim.addScaledVector(part, 1 - reach / far)
}

const weight = new Vector3()
const part = new Vector3()

/** Where on the floor her weight is in the source. */
function weightOf({ draft: { world }, feet, rig }: Footing): Vector3 {
  weight.setFromMatrixPosition(world[rig.hips]).multiplyScalar(1 - BALANCE.head - 2 * BALANCE.foot)
  weight.addScaledVector(part.setFromMatrixPosition(world[rig.chain[rig.chain.length - 1]]), BALANCE.head)
  for (const side of SIDES) {
    const { x, z } = feet[side].drawn ?? feet[side].src
    weight.addScaledVector(part.set(x, 0, z), BALANCE.foot)
  }
  return weight.setY(0)
}
