import { MathUtils, type Object3D, Quaternion, Vector3 } from 'three'
import type { Arm } from '../arm'
import { softLimit } from '../soft-limit'
import { turnGroup } from '../turn-group'
import { rollAbout, setLocal, worldPlace, worldTurn } from '../turns'
import { stepsOf, type TwistChain } from './twist-chains'
import { EASY } from './wrist-skin'

/** Degrees. */
const LIMITS = Object.freeze({
  /** How far a hand rolls on a forearm that has no twist bones. */
  bare: 30,
  bareKnee: 10,
  skinKnee: 15,
  /** A roll goes on past half a turn as far as this; further, it is read afresh. */
  wound: 200,
  /** Turns smaller than these aren't made. */
  hand: 0.02,
  elbow: 0.01,
  /** The elbow's bend from which the two limbs stop sharing their roll, and over how much more. */
  bent: 15,
  bentOver: 30,
})

/** A limb as it is now. */
interface Reading {
  /** From joint to joint, unit, in the world. */
  readonly line: Vector3
  /** The rotation that its first bone would have on this line without any roll. */
  readonly frame: Quaternion
  /** How far its end is turned about the line, degrees. */
  roll: number
}
const newReading = (): Reading => ({ line: new Vector3(), frame: new Quaternion(), roll: 0 })
const foreNow = newReading()
const upperNow = newReading()

/**
 * Spreads the roll of a finished arm along its twist bones, so that its skin turns evenly instead of being
 * wrung at the wrist. The joints stay where they are; only a hand rolled further than the skin takes gives way.
 */
export function spreadTwist(arm: Arm): void {
  if (!arm.chains) return
  const { fore, upper, acrossElbow } = arm.chains
  const readFore = fore !== null && readChain(fore, foreNow)
  const readUpper = upper !== null && readChain(upper, upperNow)
  if (readFore && readUpper && acrossElbow) shareElbow(fore, upper)
  if (readFore) {
    const skin = Math.abs(foreNow.roll) > EASY.roll ? arm.safeWrist : null
    if (skin && skin.roll < 180) holdRoll(arm, skin.roll, LIMITS.skinKnee)
    if (fore.bones.length) spread(fore, foreNow)
    else holdRoll(arm, LIMITS.bare, LIMITS.bareKnee)
  }
  if (readUpper) spread(upper, upperNow)
}

const from = new Vector3()
const bone = new Quaternion()
const swing = new Quaternion()
const axis = new Vector3()

function readChain(chain: TwistChain, out: Reading): boolean {
  worldPlace(chain.to, out.line).sub(worldPlace(chain.from, from))
  if (out.line.lengthSq() < 1e-12) return false
  out.line.normalize()
  worldTurn(chain.ref, bone)
  swing.setFromUnitVectors(axis.copy(chain.axis).applyQuaternion(bone), out.line)
  out.frame.multiplyQuaternions(swing, bone)
  worldTurn(chain.end, bone)
  bone.multiply(swing.multiplyQuaternions(out.frame, chain.rel).invert())
  const read = rollAbout(bone, out.line)
  const onwards = read + 360 * Math.round((chain.last - read) / 360)
  out.roll = Math.abs(onwards) <= LIMITS.wound ? onwards : read
  chain.last = out.roll
  return true
}

/** With the elbow straight, shoulder and forearm turn as one: each step of the skin takes as much as the next. */
function shareElbow(fore: TwistChain, upper: TwistChain): void {
  const bend = upperNow.line.angleTo(foreNow.line) * MathUtils.RAD2DEG
  const straight = 1 - MathUtils.smoothstep(bend, LIMITS.bent, LIMITS.bent + LIMITS.bentOver)
  const [foreSteps, upperSteps] = [stepsOf(fore), stepsOf(upper)]
  const share = (upperSteps * foreNow.roll - foreSteps * upperNow.roll) / (upperSteps + foreSteps)
  const turn = straight * share
  if (Math.abs(turn) <= LIMITS.elbow) return
  roll(upper.end, upperNow.line, turn)
  roll(fore.ref, foreNow.line, turn)
  foreNow.frame.premultiply(turnAbout(foreNow.line, turn))
  upperNow.roll += turn
  foreNow.roll -= turn
}

const turnAbout = (line: Vector3, degrees: number): Quaternion =>
  swing.setFromAxisAngle(line, degrees * MathUtils.DEG2RAD)

function roll(node: Object3D, line: Vector3, degrees: number): void {
  writeTurn(node, worldTurn(node, bone).premultiply(turnAbout(line, degrees)))
}

const parent = new Quaternion()
const place = new Vector3()
const scale = new Vector3()

/** Gives a bone a rotation in the world; it stays where it is. */
function writeTurn(node: Object3D, turn: Quaternion): void {
  node.parent!.matrixWorld.decompose(place, parent, scale)
  setLocal(node, turn.premultiply(parent.invert()))
  node.matrixAutoUpdate = false
  node.updateMatrixWorld(true)
}

/** Turns a hand back that is rolled on its forearm by more than `most` degrees. */
function holdRoll({ fromWrist, wrist }: Arm, most: number, knee: number): void {
  const kept = softLimit(foreNow.roll, -most, most, knee)
  const off = kept - foreNow.roll
  if (Math.abs(off) <= LIMITS.hand) return
  turnGroup(fromWrist, worldPlace(wrist, place), turnAbout(foreNow.line, off))
  foreNow.roll = kept
}

function spread({ bones }: TwistChain, { line, frame, roll: degrees }: Reading): void {
  for (const { node, rel, share } of bones) {
    writeTurn(
      node,
      bone
        .copy(turnAbout(line, share * degrees))
        .multiply(frame)
        .multiply(rel),
    )
  }
}
