import { Vector3 } from 'three'
import { smoothstep } from '../../skeleton/easing'
import { otherSide, SIDES, type Side } from '../../skeleton/sides'
import type { Stepping } from './foot-state'
import type { Footing } from './footing'
import { isLow } from './measures'
import { stepSeconds } from './step'

/** Her weight over the foot that stands while the other one steps. Lengths in metres, scaled. */
const BALANCE = Object.freeze({
  /** Her weight is never farther from the middle of the foot that bears her, */
  room: 0.04,
  /** which is so far before its ankle. */
  middle: 0.06,
  /** What of her weight is at her head and at each ankle; the rest is at her hips. */
  head: 0.34,
  foot: 0.07,
  /** Under this share of their height when she stands her hips are down on a knee or the floor. */
  down: 0.6,
  /** A pose that she only passes she is in after this share of the time. */
  passes: 0.75,
  /** On her way down a long step takes her so much lower. */
  lowered: 0.1,
  /** Angular frequency of the spring that takes her there, 1/s: from 10 on she is thrown into a lunge. */
  pace: 9,
  /** It takes her no faster, m/s: over from a foot far behind her she flew. */
  fastest: 0.8,
  /** Below this she is back. */
  back: 1e-4,
})

/** How far her body is off its source. */
export interface Balance {
  /** Metres. Upwards only what is left of a lowered pelvis when the source took her legs. */
  readonly off: Vector3
  /** m/s */
  readonly speed: Vector3
  /** How far it is from there to where it has to be, metres. */
  left: number
}

const aim = new Vector3()
const push = new Vector3()
const from = new Vector3()

/** Moves her weight one frame on, and her body there. True while it is off its source. `t` and `dt` in seconds. */
export function shiftWeight(footing: Footing, t: number, dt: number): boolean {
  const { off, speed } = footing.balance
  const time = aimOf(footing, t, dt)
  const w = BALANCE.pace
  // Exact for a critically damped spring, whatever the frame rate.
  const decay = Math.exp(-w * time)
  from.copy(off)
  off.sub(aim)
  push.copy(speed).addScaledVector(off, w)
  off.addScaledVector(push, time).multiplyScalar(decay)
  speed.addScaledVector(push, -w * time).multiplyScalar(decay)
  const fastest = BALANCE.fastest * footing.unit
  off.add(aim).sub(from)
  off.clampLength(0, fastest * time).add(from)
  speed.clampLength(0, fastest)
  footing.balance.left = off.distanceTo(aim)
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
  balance.left = 0
}

/**
 * Sets `aim` to how far she has to be off her source: not at all, unless one foot steps or is about to, the other bears
 * her, and her weight would be beside it. Answers for how long she has been going there in this frame (seconds).
 */
function aimOf(footing: Footing, t: number, dt: number): number {
  const { draft, feet, natural, rig, unit } = footing
  aim.set(0, 0, 0)
  const step = stepOf(footing, t)
  if (!step) return dt
  // However long she stood still before.
  const time = Math.min(dt, t - step.since)
  const { hold, drawn } = feet[otherSide(step.side)]
  const bears = hold.mode === 'pin' || hold.mode === 'carried'
  if (!drawn || !bears || isLow(natural, draft.world[rig.hips].elements[13], BALANCE.down)) return time
  aim.set(Math.sin(drawn.yaw), 0, Math.cos(drawn.yaw)).multiplyScalar(BALANCE.middle * unit)
  aim.x += drawn.x
  aim.z += drawn.z
  aim.sub(weightOf(footing))
  const far = aim.length()
  aim.multiplyScalar(Math.max(0, 1 - (BALANCE.room * unit) / far))
  keepInReach(footing, step)
  return time
}

interface Leaving extends Pick<Stepping, 'plan' | 'mark'> {
  readonly side: Side
  /** From when on her weight goes, and when the foot is down again: seconds. */
  readonly since: number
  readonly lands: number
}

/** The step that she takes, or is about to take: her weight is off a foot before it leaves the floor. */
function stepOf({ feet, plan: coming, unit }: Footing, t: number): Leaving | null {
  for (const side of SIDES) {
    const { hold } = feet[side]
    if (hold.mode !== 'step') continue
    const { t0, dur, plan, mark } = hold
    return { side, mark, plan, since: t0, lands: t0 + dur }
  }
  const next = coming?.queue[0]
  if (!next) return null
  const { side, mark, length, notBefore, dur = coming.ease * stepSeconds(length, unit) } = next
  return { side, mark, plan: coming, since: coming.start, lands: Math.max(t, notBefore) + dur }
}

/**
 * Takes `aim` back so far that the foot gets down to the floor where it steps to in the end. Else it hangs in the air.
 */
function keepInReach({ natural, unit }: Footing, { side, plan, mark, lands }: Leaving): void {
  if (!mark || !plan?.ends) return
  const [thigh, shin] = natural.legs[side]
  const { first, last } = plan.ends
  const gone = (lands - plan.start) / plan.dur
  hip.lerpVectors(first.hips[side], last.hips[side], smoothstep(plan.passing ? gone / BALANCE.passes : gone))
  const lowered = plan.passing && isLow(natural, last.pelvis) ? BALANCE.lowered * unit : 0
  const height = Math.min(hip.y, last.hips[side].y) - lowered - mark.y
  const reach = Math.sqrt(Math.max(0, (thigh + shin) ** 2 - height ** 2))
  part.set(mark.x - hip.x, 0, mark.z - hip.z).sub(aim)
  const far = part.length()
  if (far > reach) aim.addScaledVector(part, 1 - reach / far)
}

const hip = new Vector3()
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
