import { type Matrix4, Vector3 } from 'three'
import { SIDES, type Side } from '../../renderer/rig/sides'
import type { Footing } from './footing'
import { forwardOf } from './leg-solver'
import { isLow, other } from './measures'

/** Her weight over the foot that stands while the other one steps. Lengths in metres, scaled. */
const BALANCE = Object.freeze({
  /** So far beside the standing foot her hips may stay: a step is too short to fall. */
  beside: 0.05,
  /** Her hips never leave the source's by more. */
  most: 0.04,
  /** Angular frequency of the spring that takes them there, 1/s. */
  pace: 12,
  /** Below this they are back. */
  back: 1e-5,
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
  const side = SIDES.find((side) => footing.feet[side].hold.mode === 'step')
  aimOf(footing, footing.draft.world, side)
  const hold = side && footing.feet[side].hold
  // Her weight leaves with her foot, however long she stood still before.
  const time = hold?.mode === 'step' ? Math.min(dt, t - hold.t0) : dt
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

/** Sets `aim` to where her weight belongs: nowhere else, unless one foot takes a planned step and the other bears her. */
function aimOf(
  { feet, legs, natural, rig, unit }: Footing,
  world: readonly Matrix4[],
  stepping: Side | undefined,
): void {
  aim.set(0, 0, 0)
  const hips = world[rig.hips].elements
  if (!stepping || isLow(natural, hips[13])) return
  const { hold, drawn } = feet[other(stepping)]
  if (!drawn || (hold.mode !== 'pin' && hold.mode !== 'carried')) return
  const { x, z } = forwardOf(world, legs)
  const beside = (drawn.x - hips[12]) * z - (drawn.z - hips[14]) * x
  const far = Math.min(BALANCE.most * unit, Math.max(0, Math.abs(beside) - BALANCE.beside * unit))
  aim.set(z, 0, -x).multiplyScalar(Math.sign(beside) * far)
}
