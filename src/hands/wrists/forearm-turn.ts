import { MathUtils, type Quaternion, Vector3 } from 'three'
import type { AngleRange } from '../../skeleton/angles'
import { smoothstep } from '../../skeleton/easing'
import type { Side } from '../../skeleton/sides'
import type { HandModel } from '../fingers/hand-anatomy'
import { softLimit } from '../soft-limit'
import { makeUnit, squareTo, wrapDegrees } from '../turns'

/** An arm's joints and its hand's rotation, all in one space. */
export interface ArmPose {
  readonly shoulder: Vector3
  readonly elbow: Vector3
  readonly wrist: Vector3
  readonly hand: Quaternion
}

/**
 * How far a forearm is turned about its length, as a physician reads it: with the elbow bent, 0 has the
 * thumb point back along the upper arm, and positive turns the palm up, on either side.
 */
export interface ForearmReading {
  /** -180 to 180. */
  deg: number
  /** 0 to 1: an arm that is nearly straight tells nothing. */
  weight: number
  /** From elbow to wrist, unit. */
  readonly axis: Vector3
  /** The elbow's bend, degrees. */
  flex: number
}

/** A reading that the next one of the same hand follows on from. */
export interface ForearmFollow {
  /** Degrees as read. */
  raw: number
  weight: number
  /** Degrees added so that the hand doesn't jump where the reading does. */
  off: number
}

/** How far a forearm turns, degrees: palm down, palm up. */
export const FOREARM: AngleRange = Object.freeze([-85, 85])
const KNEE = 15
/** Between these distances from 0 (degrees) the turn shown goes back to 0: half a turn has no nearer end. */
const FOLD = Object.freeze([130, 180] as const)
/** The elbow's bend (degrees) from which a reading begins to count, and over how much more it counts in full. */
const BENT = Object.freeze({ from: 15, over: 30 })
/** The same for how far the thumb's side points away from the forearm, as a sine. */
const ASIDE = Object.freeze({ from: 0.35, over: 0.3 })
/** Turns smaller than this aren't made, degrees. */
const NO_TURN = 0.02

export const newReading = (): ForearmReading => ({ deg: 0, weight: 0, axis: new Vector3(), flex: 0 })

/** Which way a positive reading turns about the forearm's axis. */
export const supination = (side: Side): 1 | -1 => (side === 'l' ? -1 : 1)

const back = new Vector3()
const thumb = new Vector3()
const cross = new Vector3()

export function forearmTurn(hand: HandModel, arm: ArmPose, out: ForearmReading): ForearmReading {
  const axis = makeUnit(out.axis.subVectors(arm.wrist, arm.elbow))
  back.subVectors(arm.shoulder, arm.elbow)
  out.flex = 180 - back.angleTo(axis) * MathUtils.RAD2DEG
  thumb.subVectors(hand.knuckles.index, hand.knuckles.pinky).applyQuaternion(arm.hand)
  makeUnit(thumb)
  thumb.addScaledVector(axis, -thumb.dot(axis))
  const aside = thumb.length()
  makeUnit(thumb)
  squareTo(back, axis)
  const weight = ramp(out.flex, BENT) * ramp(aside, ASIDE)
  out.weight = smoothstep(weight)
  out.deg =
    supination(hand.side) *
    Math.atan2(cross.crossVectors(back, thumb).dot(axis), back.dot(thumb)) *
    MathUtils.RAD2DEG
  return out
}

const ramp = (x: number, { from, over }: { from: number; over: number }): number =>
  MathUtils.clamp((x - from) / over, 0, 1)

/** The turn that a reading is shown at, degrees. Continuous all the way round. */
export function forearmShown(deg: number, range: AngleRange = FOREARM): number {
  const turn = wrapDegrees(deg)
  const kept = softLimit(turn, range[0], range[1], KNEE)
  return kept * (1 - smoothstep((Math.abs(turn) - FOLD[0]) / (FOLD[1] - FOLD[0])))
}

/**
 * What is added to a hand's correction so that it never jumps, degrees. A partly counting reading that passes
 * half a turn would throw the hand round; this keeps it where it was, and is gone again once the reading
 * counts in full or not at all.
 */
export function followTurn(
  { deg, weight }: Pick<ForearmReading, 'deg' | 'weight'>,
  shown: number,
  before: ForearmFollow | null,
): number {
  if (!before || weight <= 0 || before.weight <= 0) return 0
  const w = before.weight
  const near = deg + 360 * Math.round((before.raw - deg) / 360)
  const off = before.off + (deg - near) * w
  const from = deg + (shown - deg) * w
  const falls = weight < w
  const to = falls ? deg : shown
  const left = falls ? weight / w : w < 1 ? (1 - weight) / (1 - w) : 1
  return wrapDegrees((wrapDegrees(from + off - to) - (from - to)) * left)
}

/** The turn about the forearm's axis (degrees) that takes a hand to where it is shown; 0 when it is there. */
export function forearmCorrection(reading: ForearmReading, side: Side, shown: number, off: number): number {
  const turn = (shown - reading.deg) * reading.weight + off
  return Math.abs(turn) < NO_TURN ? 0 : turn * supination(side)
}
