import { MathUtils, type Object3D, Quaternion, Vector3 } from 'three'
import type { Arm } from '../../hands/arm'
import { rootsOf, turnGroup } from '../../hands/turn-group'
import { worldPlace, worldTurn } from '../../hands/turns'
import type { BodyFrame } from '../body-frame'
import type { ArmBeat } from './beat-strokes'

/** Beats smaller than this aren't made, degrees. */
const NO_BEAT = 0.05
/** An elbow bends this far, degrees: 0 is a straight arm. */
const FOLD = Object.freeze({ least: 3, most: 145, /** A straighter arm doesn't tell its plane. */ plain: 4 })

const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const upper = new Vector3()
const fore = new Vector3()
const axis = new Vector3()
const out = new Vector3()
const palm = new Vector3()
const across = new Vector3()
const turn = new Quaternion()
const second = new Quaternion()

const about = (by: Quaternion, unit: Vector3, degrees: number) =>
  by.setFromAxisAngle(unit, degrees * MathUtils.DEG2RAD)

/** The unit axis about which a direction turns towards another. */
function safeAxis(direction: Vector3, goal: Vector3): Vector3 {
  axis.crossVectors(direction, goal)
  return axis.lengthSq() > 1e-8 ? axis.normalize() : axis.set(1, 0, 0)
}

/** Adds a stroke's beat to an arm as it stands. `size` scales all of it. */
export function beatArm(arm: Arm, beat: ArmBeat, { fwd, left }: BodyFrame, size: number): void {
  if (Math.abs(beat.out) + Math.abs(beat.fwd) > NO_BEAT) {
    worldPlace(arm.shoulder, shoulder)
    upper.subVectors(worldPlace(arm.elbow, elbow), shoulder).normalize()
    out.copy(left).multiplyScalar(arm.hand.side === 'l' ? 1 : -1)
    about(turn, safeAxis(upper, fwd), beat.fwd * size)
    about(second, safeAxis(upper, out), beat.out * size)
    turnGroup(arm.fromShoulder, shoulder, turn.premultiply(second))
  }
  if (Math.abs(beat.elbow) > NO_BEAT) bendElbow(arm, beat.elbow * size, fwd)
  if (Math.abs(beat.pron) > NO_BEAT) turnPalm(arm, beat.pron * size)
  if (Math.abs(beat.wrist) > NO_BEAT) {
    worldTurn(arm.wrist, second)
    fore.copy(arm.hand.knuckles.middle).applyQuaternion(second)
    palm.copy(arm.hand.palmNormal).applyQuaternion(second)
    about(turn, axis.crossVectors(fore, palm).normalize(), beat.wrist * size)
    turnGroup(arm.fromWrist, worldPlace(arm.wrist, wrist), turn)
  }
}

/** Folds an elbow by so many degrees, as far as it can. */
function bendElbow(arm: Arm, degrees: number, fwd: Vector3): void {
  worldPlace(arm.elbow, elbow)
  upper.subVectors(elbow, worldPlace(arm.shoulder, shoulder)).normalize()
  fore.subVectors(worldPlace(arm.wrist, wrist), elbow).normalize()
  const fold = upper.angleTo(fore) * MathUtils.RAD2DEG
  const bend = MathUtils.clamp(fold + degrees, FOLD.least, FOLD.most) - fold
  // A straight arm bends to her front.
  if (fold > FOLD.plain) axis.crossVectors(upper, fore)
  else axis.crossVectors(fore, fwd)
  if (axis.lengthSq() < 1e-8) return
  turnGroup(arm.fromElbow, elbow, about(turn, axis.normalize(), bend))
}

/** Turns a palm up by so many degrees, its forearm following along its length. */
export function turnPalm(arm: Arm, degrees: number): void {
  const { hand } = arm
  axis.subVectors(worldPlace(arm.wrist, wrist), worldPlace(arm.elbow, elbow)).normalize()
  // Read from the hand itself: the sign then holds in every place of the arm.
  worldTurn(arm.wrist, second)
  palm.copy(hand.palmNormal).applyQuaternion(second)
  across.subVectors(hand.knuckles.index, hand.knuckles.pinky).applyQuaternion(second)
  const up = fore.crossVectors(axis, palm).dot(across)
  const sign = Math.sign(up) || (hand.side === 'l' ? -1 : 1)
  turnGroup(arm.fromWrist, wrist, about(turn, axis, sign * degrees))
  followForearm(arm, axis, sign * degrees)
}

/** Lets the forearm's helpers follow a turn of the hand about the forearm, each by its share. */
export function followForearm(arm: Arm, along: Vector3, degrees: number): void {
  worldPlace(arm.elbow, elbow)
  for (const { roots, share } of arm.followers) {
    turnGroup(roots, elbow, about(turn, along, degrees * share))
  }
}

/** A shoulder that shrugs: the collarbone, and what turns about it. */
export interface Shoulder {
  readonly collarbone: Object3D
  readonly roots: readonly Object3D[]
}

export function shoulderOf(arm: Arm, collarbone: Object3D): Shoulder {
  return { collarbone, roots: rootsOf([collarbone], arm.fromShoulder) }
}

/** Lifts a shoulder, with the arm that hangs from it, by so many degrees. */
export function shrugShoulder(arm: Arm, { collarbone, roots }: Shoulder, degrees: number, up: Vector3): void {
  worldPlace(collarbone, shoulder)
  upper.subVectors(worldPlace(arm.shoulder, elbow), shoulder).normalize()
  axis.crossVectors(upper, up)
  if (axis.lengthSq() < 1e-6) return
  turnGroup(roots, shoulder, about(turn, axis.normalize(), degrees))
}
