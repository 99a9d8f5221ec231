import { MathUtils, Quaternion, Vector3 } from 'three'
import type { AngleRange } from '../../skeleton/angles'
import type { HandModel } from '../fingers/hand-anatomy'
import { softLimit } from '../soft-limit'
import { fromRotvec, makeUnit, rotvec, squareTo } from '../turns'

/** A wrist's bend in degrees: towards the palm, and towards the thumb. 0 as it rests on its forearm. */
export interface WristAngles {
  flex: number
  dev: number
}

export interface WristRange {
  readonly flex: AngleRange
  readonly dev: AngleRange
}

/** Axes in the hand bone's space: positive turns take the fingers towards the palm, and towards the thumb. */
export interface WristFrame {
  readonly flexAxis: Vector3
  readonly devAxis: Vector3
}

/** A wrist at rest, which its bend is counted from. */
export interface WristRest extends WristFrame {
  /** From elbow to wrist, unit, in the hand bone's space. */
  readonly forearm: Vector3
}

/** How softly the wrist's two bends come to their ends, degrees. */
const KNEE = Object.freeze({ flex: 12, dev: 8 })
/** A bend this near to what is wanted is there, degrees. */
const NEAR = 0.05
/** Far bends change each other a little, so each is put right again. */
const PASSES = 3
/** The scalar part of a turn of about 0.04°, which isn't worth making. */
const NO_TURN = 0.99999995

export function wristFrame({ knuckles, palmNormal }: HandModel): WristFrame {
  const along = makeUnit(knuckles.middle.clone())
  const out = squareTo(palmNormal.clone(), along)
  const thumbwards = squareTo(squareTo(knuckles.index.clone().sub(knuckles.pinky), along), out)
  return {
    flexAxis: makeUnit(along.clone().cross(out)),
    devAxis: makeUnit(along.clone().cross(thumbwards)),
  }
}

/** Elbow, wrist and the hand's rotation in one space, at rest. */
export function wristRest(hand: HandModel, elbow: Vector3, wrist: Vector3, turn: Quaternion): WristRest {
  return { ...wristFrame(hand), forearm: forearmFrom(elbow, wrist, turn, new Vector3()) }
}

const toHand = new Quaternion()

function forearmFrom(elbow: Vector3, wrist: Vector3, turn: Quaternion, out: Vector3): Vector3 {
  return makeUnit(out.subVectors(wrist, elbow)).applyQuaternion(toHand.copy(turn).invert())
}

const now = new Vector3()
const bend = new Vector3()
const swing = new Quaternion()

/** The wrist's bend. How the forearm is turned about its own length doesn't count. */
export function wristAngles(
  rest: WristRest,
  elbow: Vector3,
  wrist: Vector3,
  turn: Quaternion,
  out: WristAngles,
): WristAngles {
  forearmFrom(elbow, wrist, turn, now)
  rotvec(swing.setFromUnitVectors(rest.forearm, now), bend)
  // The forearm moves the other way when seen from the hand.
  out.flex = -bend.dot(rest.flexAxis) * MathUtils.RAD2DEG
  out.dev = -bend.dot(rest.devAxis) * MathUtils.RAD2DEG
  return out
}

const UNBENT: Readonly<WristAngles> = Object.freeze({ flex: 0, dev: 0 })
const measured: WristAngles = { flex: 0, dev: 0 }
const turned = new Quaternion()
const step = new Quaternion()
const part = new Quaternion()
const axis = new Vector3()

/**
 * The turn about the wrist that brings a hand into a range, written into `out`; false when none is needed.
 * Before that the bend is scaled towards `centre`, so that a hand can also be calmed.
 */
export function wristCorrection(
  rest: WristRest,
  elbow: Vector3,
  wrist: Vector3,
  turn: Quaternion,
  range: WristRange,
  out: Quaternion,
  scale = 1,
  centre: Readonly<WristAngles> = UNBENT,
): boolean {
  wristAngles(rest, elbow, wrist, turn, measured)
  const flex = softLimit(
    centre.flex + (measured.flex - centre.flex) * scale,
    range.flex[0],
    range.flex[1],
    KNEE.flex,
  )
  const dev = softLimit(
    centre.dev + (measured.dev - centre.dev) * scale,
    range.dev[0],
    range.dev[1],
    KNEE.dev,
  )
  out.identity()
  for (let pass = 0; pass < PASSES; pass++) {
    const offFlex = flex - measured.flex
    const offDev = dev - measured.dev
    if (Math.abs(offFlex) < NEAR && Math.abs(offDev) < NEAR) break
    turned.copy(out).multiply(turn)
    turnAbout(rest.flexAxis, offFlex, step)
    step.multiply(turnAbout(rest.devAxis, offDev, part))
    out.premultiply(step)
    wristAngles(rest, elbow, wrist, turned.copy(out).multiply(turn), measured)
  }
  return Math.abs(out.w) <= NO_TURN
}

/** A turn about an axis of the hand as it is in `turned`. */
function turnAbout(ofHand: Vector3, degrees: number, into: Quaternion): Quaternion {
  axis.copy(ofHand).applyQuaternion(turned)
  return fromRotvec(axis.multiplyScalar(degrees * MathUtils.DEG2RAD), into)
}
