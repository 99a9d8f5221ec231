import { MathUtils, Quaternion, Vector3 } from 'three'
import { deepFreeze } from '../../options/artist-gate'
import type { AngleRange } from '../../skeleton/angles'
import { decay } from '../../skeleton/talk-smooth'
import { type Arm, newPose, poseOf } from '../arm'
import type { AvatarHands } from '../avatar3d-hands'
import { HAND_RANGES } from '../fingers/joint-angles'
import { leaning } from '../leaning'
import { softLimit } from '../soft-limit'
import { turnGroup } from '../turn-group'
import { wrapDegrees } from '../turns'
import {
  FOREARM,
  followTurn,
  forearmCorrection,
  forearmShown,
  forearmTurn,
  newReading,
} from '../wrists/forearm-turn'
import { type WristRange, wristAngles, wristCorrection } from '../wrists/wrist'
import { EASY } from '../wrists/wrist-skin'
import type { ForearmGuardState } from './arm-memory'

/** The wrist of somebody who talks, degrees. */
const TALK_WRIST: WristRange = deepFreeze({ flex: [-40, 22], dev: [-12, 16] })

/** Hands that hang relaxed while she stands, degrees. */
const IDLE_WRIST = deepFreeze({
  flex: [-20, 8],
  dev: [-14, 0],
  /** The bend of a relaxed hand, and how much of what goes beyond it is kept. */
  centre: { flex: -6, dev: -6 },
  scale: 0.5,
  /** Her palms face her thighs. */
  turn: [-30, 15],
} satisfies WristRange & { centre: object; scale: number; turn: AngleRange })

/** A weight below this counts for nothing. */
const SLIGHT = 0.001

/** A correction that leaps by more than this (degrees) is eased into, at this rate (radians a second). */
const LEAP = Object.freeze({ degrees: 40, omega: 36 })
/** Turns smaller than this aren't made, degrees. */
const NO_TURN = 0.02

const pose = newPose()
const turn = new Quaternion()
const angles = { flex: 0, dev: 0 }
const limits = { flex: [0, 0] as [number, number], dev: [0, 0] as [number, number] }

/** The wrist's range now: narrower while she talks or stands idle, and never past what her skin takes. */
function wristLimits({ talkWrist, idleWrist }: AvatarHands, skin: WristRange | null): WristRange {
  for (const bend of ['flex', 'dev'] as const) {
    const range = limits[bend]
    for (const end of [0, 1] as const) {
      range[end] = HAND_RANGES.wrist[bend][end]
      range[end] = MathUtils.lerp(range[end], TALK_WRIST[bend][end], weightOf(talkWrist.x))
      range[end] = MathUtils.lerp(range[end], IDLE_WRIST[bend][end], weightOf(idleWrist.x))
    }
    if (!skin) continue
    range[0] = Math.max(range[0], skin[bend][0])
    range[1] = Math.min(range[1], skin[bend][1])
  }
  return limits
}

const weightOf = (value: number): number => (value > SLIGHT ? value : 0)

/** Keeps the wrist's bend inside its range. */
export function wristGuard(hands: AvatarHands, arm: Arm): void {
  const idle = weightOf(hands.idleWrist.x)
  bendWrist(hands, arm, 1 - (1 - IDLE_WRIST.scale) * idle, idle ? IDLE_WRIST.centre : undefined)
}

/** Keeps only a part of the wrist's bend, 0 to 1: the wrist of a talker mostly follows. */
export function calmWrist(hands: AvatarHands, arm: Arm, scale: number): void {
  if (scale < 0.999) bendWrist(hands, arm, scale)
}

function bendWrist(
  hands: AvatarHands,
  arm: Arm,
  scale: number,
  centre?: { flex: number; dev: number },
): void {
  const { elbow, wrist, hand } = poseOf(arm, pose)
  const { flex, dev } = wristAngles(arm.wristRef, elbow, wrist, hand, angles)
  // Measuring her skin takes long, and would hold up her first picture.
  const skin = Math.max(Math.abs(flex), Math.abs(dev)) > EASY.bend ? arm.safeWrist : null
  if (wristCorrection(arm.wristRef, elbow, wrist, hand, wristLimits(hands, skin), turn, scale, centre)) {
    turnGroup(arm.fromWrist, wrist, turn.slerp(UNTURNED, leaning(arm.hand)))
  }
}

const UNTURNED = Object.freeze(new Quaternion())
const reading = newReading()
const range: [number, number] = [0, 0]

/**
 * Keeps the hand's turn on its forearm inside its range, following the reading from frame to frame: the hand
 * neither jumps where a reading wraps round, nor lags behind.
 */
export function forearmGuard(hands: AvatarHands, arm: Arm, guard: ForearmGuardState): void {
  const { side } = arm.hand
  const idle = weightOf(hands.idleWrist.x)
  range[0] = MathUtils.lerp(FOREARM[0], IDLE_WRIST.turn[0], idle)
  range[1] = MathUtils.lerp(FOREARM[1], IDLE_WRIST.turn[1], idle)
  forearmTurn(arm.hand, poseOf(arm, pose), reading)
  let wanted = 0
  if (reading.weight > 0) {
    const shown = forearmShown(reading.deg, range)
    const off = followTurn(reading, shown, guard.before)
    wanted = forearmCorrection(reading, side, shown, off)
    guard.before ??= { raw: 0, weight: 0, off: 0 }
    guard.before.raw = reading.deg
    guard.before.weight = reading.weight
    guard.before.off = off
  } else guard.before = null

  const made = eased(guard, wanted, hands.guardDt) * (1 - leaning(arm.hand))
  if (Math.abs(made) >= NO_TURN) turnHand(arm, made)
}

/** The correction to make now: the wanted one, but for what is left of a leap. */
function eased(guard: ForearmGuardState, wanted: number, dt: number): number {
  const [off, speed] = decay(guard.off, guard.speed, dt, LEAP.omega)
  guard.off = off
  guard.speed = speed
  if (guard.wanted !== null && Math.abs(wrapDegrees(wanted - guard.wanted)) > LEAP.degrees) {
    guard.off = wrapDegrees(guard.made - wanted)
    guard.speed = 0
  }
  guard.wanted = wanted
  guard.made = wanted + guard.off
  return guard.made
}

const line = new Vector3()

/** Turns a hand on its forearm, `pose` being where the arm is; the forearm's helpers go along. */
function turnHand({ fromWrist, followers }: Arm, degrees: number): void {
  line.subVectors(pose.wrist, pose.elbow).normalize()
  turnGroup(fromWrist, pose.wrist, turn.setFromAxisAngle(line, degrees * MathUtils.DEG2RAD))
  for (const { roots, share } of followers) {
    turnGroup(roots, pose.elbow, turn.setFromAxisAngle(line, share * degrees * MathUtils.DEG2RAD))
  }
}

/** An arm that its clothes let rise this far (degrees) isn't held. */
const FREE_ARM = 175
const ARM_KNEE = 12
const down = new Vector3()
const upperArm = new Vector3()
const axis = new Vector3()

/**
 * Keeps an arm, while she talks, no higher than the clothes over its shoulder allow. A clip that she plays for
 * its own sake keeps its arms.
 */
export function shoulderGuard(hands: AvatarHands, arm: Arm): void {
  const talking = weightOf(hands.talkWrist.x)
  if (!talking) return
  const highest = arm.safeShoulder?.elevation ?? 180
  if (highest >= FREE_ARM) return
  const { shoulder, elbow } = poseOf(arm, pose)
  down.set(0, -1, 0).transformDirection(hands.avatar.model!.matrixWorld)
  upperArm.subVectors(elbow, shoulder)
  const raised = upperArm.angleTo(down) * MathUtils.RAD2DEG
  const lowered = raised - softLimit(raised, -180, MathUtils.lerp(180, highest, talking), ARM_KNEE)
  axis.crossVectors(upperArm, down)
  if (lowered < 0.01 || axis.lengthSq() < 1e-8) return
  turn.setFromAxisAngle(axis.normalize(), lowered * MathUtils.DEG2RAD)
  turnGroup(arm.fromShoulder, shoulder, turn)
}
