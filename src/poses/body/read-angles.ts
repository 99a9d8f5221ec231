/*
 * Reads joint angles in degrees back out of posed frames. The frames become model matrices, each
 * segment's matrix gives its turn from the anatomical position, and that turn is taken relative to
 * the segment its angles are measured from. The relative turn is then split about the segment's
 * own axes and written by kind. The hinge check shares these steps up to the relative turn, but
 * measures what a pure hinge can't explain.
 */
import { type Matrix4, Quaternion, Vector3 } from 'three'
import type { Frames } from '../../skeleton/frames'
import { swingTwist } from '../../skeleton/joint-curves'
import { SIDES } from '../../skeleton/sides'
import type { BodySegment } from './body-segment'
import { DEG, type JointAngles, type TrunkAngles, zeroAngles } from './joint-angles'
import { angleOf, ballRead, decompose3, twistAngle } from './joint-turns'
import type { PoseBody } from './pose-body'

/** The angles of the pose that a set of frames shows. */
export function readAngles(body: PoseBody, frames: Frames): JointAngles {
  const model = body.model(frames)
  const turns = segmentTurns(body, model)
  // Must start fresh for each reading, because the spine and neck angles are added onto what
  // stands here.
  const angles = zeroAngles()
  angles.root = pelvisOffset(body, model)
  for (const segment of body.segments) readJoint(segment, jointTurn(segment, turns), angles)
  return angles
}

/** By how much each elbow and knee bends other than about its hinge (degrees). */
export function hingeErrors(body: PoseBody, frames: Frames): Record<string, number> {
  const turns = segmentTurns(body, body.model(frames))
  const errors: Record<string, number> = {}
  for (const side of SIDES)
    for (const name of [`forearm.${side}`, `shin.${side}`]) {
      const segment = body.byName.get(name)!
      // The twist about the first axis is the bend itself, so the swing left over is the error.
      const { swing } = swingTwist(jointTurn(segment, turns), segment.axes[0])
      errors[name] = angleOf(swing) / DEG
    }
  return errors
}

/** Every segment's turn from the anatomical position. */
function segmentTurns({ segments, restModel }: PoseBody, model: readonly Matrix4[]): Map<string, Quaternion> {
  return new Map(
    segments.map(({ name, primary, Z }) => {
      const fromRest = rotationOf(model[primary]).multiply(rotationOf(restModel[primary]).invert())
      // A segment turned from rest by exactly Z comes out as no turn, so angles count from the
      // anatomical position and not from rest.
      return [name, fromRest.multiply(Z.clone().invert())]
    }),
  )
}

/** A segment's turn against the one its angles are measured from. */
function jointTurn({ name, orient }: BodySegment, turns: ReadonlyMap<string, Quaternion>): Quaternion {
  const own = turns.get(name)!
  // A turn that both segments share cancels out here. The clone matters: `invert` works in place
  // and would spoil the map for later segments.
  return orient ? turns.get(orient.name)!.clone().invert().multiply(own) : own.clone()
}

function pelvisOffset({ byName, restModel }: PoseBody, model: readonly Matrix4[]): JointAngles['root'] {
  const { primary, pivot } = byName.get('pelvis')!
  // Takes the resting pivot into the primary joint's own space and out again through its posed
  // matrix; an unmoved pelvis gives 0, 0, 0.
  const moved = pivot.clone().applyMatrix4(restModel[primary].clone().invert()).applyMatrix4(model[primary])
  return moved.sub(pivot).toArray()
}

function readJoint({ kind, side, sgn, axes }: BodySegment, turn: Quaternion, angles: JointAngles): void {
  if (!side) {
    const [first, second, third] = degrees(decompose3(turn, axes))
    if (kind === 'pelvis') angles.body = { turn: first, lean: second, tilt: third }
    else addTrunk(kind === 'spine' ? angles.spine : angles.neck, first, second, third)
    return
  }
  const own = angles[side]
  if (kind === 'upperArm') {
    const { raise, plane, twist } = ballRead(turn, axes)
    // The sign mirrors the sides: a twist of 10 degrees reads as -10 where `sgn` is 1 and as 10
    // where it is -1.
    own.shoulder = { raise: raise / DEG, plane: plane / DEG, rot: (-sgn * twist) / DEG }
  } else if (kind === 'forearm') {
    // Bending about other axes is dropped here; `hingeErrors` reports it.
    own.elbow.flex = twistAngle(turn, axes[0]) / DEG
  } else if (kind === 'shin') {
    own.knee.flex = twistAngle(turn, axes[0]) / DEG
  } else {
    const [first, second, third] = degrees(decompose3(turn, axes))
    if (kind === 'clavicle') own.clavicle = { elev: first, prot: second }
    else if (kind === 'hand') own.wrist = { pron: first, flex: second, dev: third }
    else if (kind === 'thigh') own.hip = { flex: first, abd: second, rot: third }
    else own.ankle = { abd: first, dorsi: second, inv: third }
  }
}

/** Spine, and neck and head, are told as the sum of their segments' angles. */
function addTrunk(sum: TrunkAngles, twist: number, flex: number, lat: number): void {
  // Three spine segments flexed by 10 degrees each read as 30.
  sum.twist += twist
  sum.flex += flex
  sum.lat += lat
}

const degrees = (angles: readonly number[]): number[] => angles.map((angle) => angle / DEG)

function rotationOf(matrix: Matrix4): Quaternion {
  const q = new Quaternion()
  matrix.decompose(new Vector3(), q, new Vector3())
  return q.normalize()
}
