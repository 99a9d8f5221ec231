import { MathUtils, Quaternion, Vector3 } from 'three'
import { deepFreeze } from '../../options/artist-gate'
import type { AngleRange } from '../../skeleton/angles'
import { fromRotvec, rotvec, setLocal, wrapDegrees } from '../turns'
import type { HandJoint, HandModel } from './hand-anatomy'
import type { DigitJoint, Finger, ShapeAngles } from './hand-shapes'

/** How far a person's joints go, degrees. Bends are absolute, all else counts from rest. */
export const HAND_RANGES = deepFreeze({
  mcp: { flex: [0, 90], spread: [-20, 20] },
  middleMcp: { flex: [0, 90], spread: [-12, 12] },
  pip: { flex: [0, 110], spread: [-3, 3] },
  dip: { flex: [0, 80], spread: [-3, 3] },
  thumbCmc: { flex: [-30, 45], abd: [-10, 55], twist: [-15, 30] },
  thumbMcp: { flex: [0, 60], spread: [-8, 8], twist: [-18, 18] },
  thumbIp: { flex: [-10, 80], spread: [-4, 4] },
  /** Of every joint that names no twist of its own. */
  twist: [-6, 6],
  /** Bent back and towards the palm; towards the little finger and towards the thumb. */
  wrist: { flex: [-70, 80], dev: [-30, 20] },
} satisfies Record<
  string,
  | AngleRange
  | { flex: AngleRange; spread?: AngleRange; abd?: AngleRange; twist?: AngleRange; dev?: AngleRange }
>)

type JointRange = Readonly<{ flex: AngleRange; spread?: AngleRange; abd?: AngleRange; twist?: AngleRange }>

export function range({ finger, kind }: HandJoint): JointRange {
  if (finger === 'thumb')
    return kind === 'cmc' ? HAND_RANGES.thumbCmc : kind === 'mcp' ? HAND_RANGES.thumbMcp : HAND_RANGES.thumbIp
  if (kind === 'mcp') return finger === 'middle' ? HAND_RANGES.middleMcp : HAND_RANGES.mcp
  return kind === 'pip' ? HAND_RANGES.pip : HAND_RANGES.dip
}

/** Corrections smaller than this aren't written, degrees. */
const TOUCHED = 0.001
/** A fingertip's joint follows two thirds of the one before it; freely within `free` degrees, then at `pull`. */
const COUPLING = Object.freeze({ share: 2 / 3, free: 12, pull: 0.2 })

const axis = new Vector3()
const change = new Quaternion()
const twist = new Quaternion()
const angles: DigitJoint = {}

/** A joint's angles in a rotation of its bone; its present one unless another is given. */
export function measureJoint(joint: HandJoint, out: DigitJoint, q = joint.node.quaternion): DigitJoint {
  change.copy(joint.q0).invert().multiply(q).normalize()
  const { dir } = joint
  const along = change.x * dir.x + change.y * dir.y + change.z * dir.z
  twist.set(dir.x * along, dir.y * along, dir.z * along, change.w)
  // A half turn square to the bone has no twist at all.
  if (twist.lengthSq() < 1e-12) twist.identity()
  else twist.normalize()
  out.twist = joint.twist * wrapDegrees(2 * Math.atan2(along, change.w) * MathUtils.RAD2DEG)
  rotvec(change.multiply(twist.invert()), axis)
  out.flex = joint.restFlex + axis.dot(joint.flex) * MathUtils.RAD2DEG
  out[sideways(joint)] = axis.dot(joint.spread) * MathUtils.RAD2DEG
  return out
}

const FINGER_PARTS = ['flex', 'spread', 'twist'] as const
const CMC_PARTS = ['flex', 'abd', 'twist'] as const

/** The angles that a joint has. */
export const jointParts = ({ kind }: HandJoint): typeof FINGER_PARTS | typeof CMC_PARTS =>
  kind === 'cmc' ? CMC_PARTS : FINGER_PARTS

const sideways = (joint: HandJoint) => jointParts(joint)[1]

/** The bone's own rotation for these angles. Measured again, it gives the same ones. */
export function compose(joint: HandJoint, wanted: Readonly<DigitJoint>, out: Quaternion): Quaternion {
  const bend = ((wanted.flex ?? joint.restFlex) - joint.restFlex) * MathUtils.DEG2RAD
  const side = (wanted[sideways(joint)] ?? 0) * MathUtils.DEG2RAD
  axis.copy(joint.flex).multiplyScalar(bend).addScaledVector(joint.spread, side)
  out.copy(joint.q0).multiply(fromRotvec(axis, change))
  const roll = joint.twist * (wanted.twist ?? 0) * MathUtils.DEG2RAD
  return out.multiply(twist.setFromAxisAngle(joint.dir, roll)).normalize()
}

/**
 * Brings measured angles into the joint's range, in place, and gives the largest correction in degrees.
 * A joint may always stay as bent as it rests. `couple` is the bend of the finger's middle joint, which
 * a fingertip follows.
 */
export function constrain(joint: HandJoint, measured: DigitJoint, couple: number | null = null): number {
  const { flex, spread, abd, twist: turn = HAND_RANGES.twist } = range(joint)
  const before = measured.flex!
  let bend = MathUtils.clamp(before, Math.min(flex[0], joint.restFlex), Math.max(flex[1], joint.restFlex))
  if (joint.kind === 'dip' && couple !== null) bend = followed(bend, couple)
  measured.flex = bend
  return Math.max(
    Math.abs(bend - before),
    hold(measured, sideways(joint), abd ?? spread ?? HAND_RANGES.twist),
    hold(measured, 'twist', turn),
  )
}

function followed(bend: number, couple: number): number {
  const wanted = MathUtils.clamp(couple * COUPLING.share, HAND_RANGES.dip.flex[0], HAND_RANGES.dip.flex[1])
  const off = bend - wanted
  const excess = Math.abs(off) - COUPLING.free
  return excess > 0 ? wanted + Math.sign(off) * (COUPLING.free + excess * COUPLING.pull) : bend
}

function hold(measured: DigitJoint, part: 'spread' | 'abd' | 'twist', range: AngleRange): number {
  const before = measured[part]!
  measured[part] = MathUtils.clamp(before, range[0], range[1])
  return Math.abs(measured[part] - before)
}

/** Brings every finger joint of a hand into its range. Gives the largest correction, degrees. */
export function constrainAll({ joints }: HandModel): number {
  let largest = 0
  let bent: Finger | null = null
  let bend = 0
  for (const joint of joints) {
    const moved = constrain(joint, measureJoint(joint, angles), bent === joint.finger ? bend : null)
    if (joint.kind === 'pip') {
      bent = joint.finger
      bend = angles.flex!
    }
    if (moved > TOUCHED) setLocal(joint.node, compose(joint, angles, composed))
    largest = Math.max(largest, moved)
  }
  return largest
}

const composed = new Quaternion()

/** A hand's shape as it is now, written into `out`. */
export function measureHand({ joints }: HandModel, out: ShapeAngles): ShapeAngles {
  for (const joint of joints) {
    const into = out[joint.finger]?.[joint.kind]
    if (into) measureJoint(joint, into)
  }
  return out
}
