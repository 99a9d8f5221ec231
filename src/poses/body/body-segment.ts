import type { Quaternion, Vector3 } from 'three'
import type { Side } from '../../skeleton/sides'
import type { BodyMember } from './bone-map'
import type { JointAxes } from './joint-turns'

export type SegmentKind =
  | 'pelvis'
  | 'spine'
  | 'neck'
  | 'head'
  | 'clavicle'
  | 'upperArm'
  | 'forearm'
  | 'hand'
  | 'thigh'
  | 'shin'
  | 'foot'

/** A rigid part of the body, as it is at rest. Positions and turns are in the model's space (metres). */
export interface BodySegment {
  /** Such as "pelvis", "spine1" or "upperArm.l". */
  readonly name: string
  readonly kind: SegmentKind
  readonly side: Side | null
  /** -1 on the right, else 1. */
  readonly sgn: 1 | -1
  /** Whose anatomical frame its angles are measured in. */
  readonly orient: BodySegment | null
  /** What carries its joint: a raised collarbone lifts the shoulder without turning the arm. */
  readonly place: BodySegment | null
  /** The joint index of the bone that shows its whole turn. */
  readonly primary: number
  /** Where it turns. */
  readonly pivot: Vector3
  /** Its far end. */
  readonly end: Vector3
  readonly members: readonly BodyMember[]
  /** Its anatomical axes at rest: x, y along its length, z. */
  readonly Frest: Quaternion
  /** The same axes when she stands upright, arms down, palms to her thighs. */
  readonly F0: Quaternion
  /** From the one to the other: all that differs from rig to rig. */
  readonly Z: Quaternion
  /** The direction of its length. */
  readonly restAxis: Vector3
  /** What its angles turn about, in the anatomical position. */
  readonly axes: JointAxes
  /** The fraction of the whole spine's or neck's turn that happens here. */
  readonly part: number
  /** On upper arm, forearm, thigh and shin: what its elbow or knee folds about. */
  readonly hinge?: Vector3
  /** On a foot: level, from heel to toes. */
  readonly toeDir?: Vector3
  /** On a hand: from the wrist to the fingertips (metres). */
  readonly handLength?: number
}

/** How a bone outside the segments moves, such as the first of a skirt. */
export interface BodyFollower {
  readonly segment: BodySegment
  /** How much of the way from the segment's turn to the pelvis's it stays behind; 0 follows the segment alone. */
  readonly toPelvis: number
}
