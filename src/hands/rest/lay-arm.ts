import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { turnOf } from '../../skeleton/frames'
import { SIDES } from '../../skeleton/sides'
import { type ArmBones, armBones } from '../arm-bones'
import type { PosedBones } from '../posed-bones'
import { makeUnit, rollAbout } from '../turns'
import { FOREARM } from '../wrists/forearm-turn'
import type { BoneTable } from './body-clearance'

/** How far a hand turns away from where its forearm carries it, degrees. */
const WRIST = 45

/** One of her own arms, its bones by what they move with. */
export interface ArmLimb extends ArmBones {
  readonly upper: readonly number[]
  readonly fore: readonly number[]
  /** The hand and its fingers. */
  readonly end: readonly number[]
}

/** Her own arms; a rig may lack one. */
export function limbsOf(posed: PosedBones): ArmLimb[] {
  const arms = armBones(posed)
  return SIDES.flatMap((side) => {
    const arm = arms[side].find(({ scope }) => !scope)
    if (!arm) return []
    const named = (pattern: RegExp) =>
      posed.bones.flatMap(({ name }, i) => (name.endsWith(`.${side}`) && pattern.test(name) ? [i] : []))
    return [
      {
        ...arm,
        upper: named(/^(c_)?arm/),
        fore: named(/^(c_)?forearm/),
        end: named(/^(c_)?(hand|index|middle|ring|pinky|thumb)/),
      },
    ]
  })
}

/** A pose by the names of its bones. It follows what is read or written there later. */
export const tableOf = ({ bones, matrices }: PosedBones): BoneTable =>
  new Map(bones.map(({ name }, i) => [name, matrices[i]]))

/** Where an arm's joints are, in the model's space. */
export interface ArmPlaces {
  readonly shoulder: Vector3
  readonly elbow: Vector3
  readonly wrist: Vector3
}

export const placesOf = ({ shoulder, elbow, hand }: ArmBones, matrices: readonly Matrix4[]): ArmPlaces => ({
  shoulder: new Vector3().setFromMatrixPosition(matrices[shoulder]),
  elbow: new Vector3().setFromMatrixPosition(matrices[elbow]),
  wrist: new Vector3().setFromMatrixPosition(matrices[hand]),
})

/** What brings each part of an arm from one place to another, in the model's space. */
export interface ArmMoves {
  readonly upper: Matrix4
  readonly fore: Matrix4
  readonly end: Matrix4
}

/** The moves that lay an arm between new joints. The hand turns as wished, as far as wrist and forearm let it. */
export function armMoves(from: ArmPlaces, to: ArmPlaces, hand: Quaternion, wished: Quaternion): ArmMoves {
  const lower = new Vector3().subVectors(to.wrist, to.elbow)
  const swung = turnBetween(new Vector3().subVectors(from.wrist, from.elbow), lower)
  const turned = orientForearm(swung, hand, wished, lower)
  return {
    upper: moveOf(
      from.shoulder,
      to.shoulder,
      turnBetween(
        new Vector3().subVectors(from.elbow, from.shoulder),
        new Vector3().subVectors(to.elbow, to.shoulder),
      ),
    ),
    fore: moveOf(from.elbow, to.elbow, turned.forearm),
    end: moveOf(from.wrist, to.wrist, turned.hand.multiply(hand.clone().invert())),
  }
}

/**
 * Shares a hand's wished rotation out: the forearm takes the twist about its own length, on top of its swing, and the
 * wrist the rest.
 */
export function orientForearm(
  swing: Quaternion,
  hand: Quaternion,
  wished: Quaternion,
  axis: Vector3,
): { readonly forearm: Quaternion; readonly hand: Quaternion } {
  const along = makeUnit(axis.clone())
  const carried = swing.clone().multiply(hand)
  const twist = MathUtils.clamp(rollAbout(wished.clone().multiply(carried.invert()), along), ...FOREARM)
  const forearm = new Quaternion().setFromAxisAngle(along, twist * MathUtils.DEG2RAD).multiply(swing)
  const neutral = forearm.clone().multiply(hand)
  return { forearm, hand: neutral.rotateTowards(wished, WRIST * MathUtils.DEG2RAD) }
}

export const handTurnOf = ({ hand }: ArmBones, matrices: readonly Matrix4[]): Quaternion =>
  turnOf(matrices[hand], new Quaternion())

const turnBetween = (from: Vector3, to: Vector3): Quaternion =>
  new Quaternion().setFromUnitVectors(makeUnit(from), makeUnit(to.clone()))

const moveOf = (from: Vector3, to: Vector3, turn: Quaternion): Matrix4 =>
  new Matrix4()
    .makeRotationFromQuaternion(turn)
    .setPosition(to)
    .multiply(new Matrix4().makeTranslation(-from.x, -from.y, -from.z))
