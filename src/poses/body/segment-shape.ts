import { Matrix4, Quaternion, Vector3 } from 'three'
import type { Side } from '../../skeleton/sides'
import type { BodyRest } from './body-rest'
import type { BodySegment } from './body-segment'
import { DEG } from './joint-angles'

type Shape = Pick<BodySegment, 'Frest' | 'F0' | 'end' | 'hinge' | 'toeDir' | 'handLength'>
type Stub = Pick<BodySegment, 'name' | 'kind' | 'side' | 'sgn' | 'pivot'>
type PivotOf = (segment: string) => Vector3 | undefined

/** A joint bent by less at rest (degrees) doesn't show its hinge. */
const BENT = { elbow: 5, knee: 3.5 }

/** The length of a hand, by the distance from the wrist to the middle finger's root, or by the forearm. */
const HAND_LENGTH = { palm: 1.9, forearm: 0.42 }

/** The axes and the far end of a segment, from where her joints stand at rest. */
export function restShape(segment: Stub, body: BodyRest, pivotOf: PivotOf): Shape {
  const { kind, side } = segment
  if (!side) return { ...uprightFrames(body), end: trunkEnd(segment, body, pivotOf) }
  const { shoulder, elbow, wrist, hip, knee, ankle } = body.rest[side]
  switch (kind) {
    case 'clavicle':
      return { ...uprightFrames(body), end: shoulder }
    case 'upperArm':
      return armShape(shoulder, elbow, elbowHinge(body, side), body)
    case 'forearm':
      return armShape(elbow, wrist, elbowHinge(body, side), body)
    case 'hand':
      return handShape(segment, side, body)
    case 'thigh':
      return legShape(hip, knee, kneeHinge(body, side), body)
    case 'shin':
      return legShape(knee, ankle, kneeHinge(body, side), body)
    default:
      return footShape(side, body)
  }
}

/**
 * The axis that a joint folds about, given the directions (unit) of the two bones that meet there.
 * A joint that is straight, or bent the wrong way, gets the axis of a human one, which folds towards `folds`.
 */
export function hinge(Y1: Vector3, Y2: Vector3, folds: Vector3, minDeg: number): Vector3 {
  const inward = orth(folds, Y1)
  const bend = new Vector3().crossVectors(Y1, Y2)
  if (Y1.angleTo(Y2) > minDeg * DEG && bend.lengthSq() > 1e-8) {
    bend.normalize()
    if (new Vector3().crossVectors(bend, Y1).normalize().dot(inward) > 0.3) return bend
  }
  return new Vector3().crossVectors(Y1, inward).normalize()
}

function elbowHinge({ rest, F }: BodyRest, side: Side): Vector3 {
  const { shoulder, elbow, wrist } = rest[side]
  return hinge(direction(shoulder, elbow), direction(elbow, wrist), F, BENT.elbow)
}

function kneeHinge({ rest, F }: BodyRest, side: Side): Vector3 {
  const { hip, knee, ankle } = rest[side]
  return hinge(direction(hip, knee), direction(knee, ankle), F.clone().negate(), BENT.knee)
}

/** Trunk, collarbones and feet measure their angles from how they rest. */
function uprightFrames({ L, U, F }: BodyRest): Pick<Shape, 'Frest' | 'F0'> {
  const Frest = basis(L, U, F)
  return { Frest, F0: Frest.clone() }
}

function trunkEnd({ name, kind, pivot }: Stub, { U, height, headTop }: BodyRest, pivotOf: PivotOf): Vector3 {
  if (kind === 'head') return headTop
  if (kind === 'neck') return pivotOf('head')!
  if (kind === 'spine') {
    const next = `spine${Number(name.slice('spine'.length)) + 1}`
    return pivotOf(next) ?? pivotOf('neck') ?? pivot
  }
  const waist = pivotOf('spine1')!
  return waist.distanceTo(pivot) < 1e-4 ? pivot.clone().addScaledVector(U, 0.05 * height) : waist
}

function armShape(from: Vector3, end: Vector3, fold: Vector3, { L, U, F }: BodyRest): Shape {
  return { end, hinge: fold, Frest: along(direction(from, end), fold), F0: basis(negated(L), negated(U), F) }
}

function legShape(from: Vector3, end: Vector3, fold: Vector3, { L, U, F }: BodyRest): Shape {
  return { end, hinge: fold, Frest: along(direction(from, end), fold), F0: basis(L, negated(U), negated(F)) }
}

function handShape({ sgn, pivot }: Stub, side: Side, body: BodyRest): Shape {
  const { L, U } = body
  const { elbow, wrist, middle1, index1, pinky1, middle3 } = body.rest[side]
  if (!middle1 || !index1 || !pinky1) {
    const arm = armShape(elbow, wrist, elbowHinge(body, side), body)
    const handLength = HAND_LENGTH.forearm * elbow.distanceTo(wrist)
    const end = pivot.clone().addScaledVector(direction(elbow, wrist), handLength)
    return { Frest: arm.Frest, F0: arm.F0, handLength, end }
  }
  const Y = direction(wrist, middle1)
  const palm = new Vector3().crossVectors(Y, orth(index1.clone().sub(pinky1), Y)).multiplyScalar(sgn)
  palm.normalize()
  // Resting fingers bend towards the palm: if they don't, the normal came out at the back of the hand.
  if (middle3) {
    const finger = middle3.clone().sub(middle1)
    if (finger.dot(palm) < -0.25 * finger.length()) palm.negate()
  }
  const handLength = HAND_LENGTH.palm * wrist.distanceTo(middle1)
  const inwards = L.clone().multiplyScalar(-sgn)
  return {
    Frest: basis(new Vector3().crossVectors(Y, palm), Y, palm),
    F0: basis(new Vector3().crossVectors(inwards, U), negated(U), inwards),
    handLength,
    end: pivot.clone().addScaledVector(Y, handLength),
  }
}

function footShape(side: Side, { U, rest }: BodyRest): Shape {
  const { ankle, toe } = rest[side]
  const toeDir = orth(toe.clone().sub(ankle), U)
  const Frest = basis(new Vector3().crossVectors(U, toeDir), U, toeDir)
  return { Frest, F0: Frest.clone(), toeDir, end: toe }
}

/** The axes of a limb's bone: y along it, x its hinge. */
function along(Y: Vector3, fold: Vector3): Quaternion {
  const X = orth(fold, Y)
  return basis(X, Y, new Vector3().crossVectors(X, Y))
}

const negated = (v: Vector3): Vector3 => v.clone().negate()

const direction = (from: Vector3, to: Vector3): Vector3 => to.clone().sub(from).normalize()

/** The direction of `v` square to the unit vector `to`. */
const orth = (v: Vector3, to: Vector3): Vector3 => v.clone().addScaledVector(to, -v.dot(to)).normalize()

const basis = (x: Vector3, y: Vector3, z: Vector3): Quaternion =>
  new Quaternion().setFromRotationMatrix(new Matrix4().makeBasis(x, y, z))
