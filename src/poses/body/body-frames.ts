import { Matrix4, Quaternion, Vector3 } from 'three'
import type { Frame, FrameSource, Frames } from '../../skeleton/frames'
import { swingTwist } from '../../skeleton/joint-curves'
import { type BodyKinematics, carried } from './body-kinematics'
import type { BodyFollower, BodySegment } from './body-segment'
import type { BodyMember } from './bone-map'
import type { PoseBody } from './pose-body'

const IDENTITY = new Quaternion()
const ORIGIN = new Matrix4()

/** From 150 degrees on a twist bone takes ever less: at half a turn it would leap to the other side of the limb. */
const SIDED = 4

/** By joint, in the model's space: filled again by each pose. */
const model: Matrix4[] = []
const turn = new Quaternion()
const part = new Quaternion()
const swing = new Quaternion()
const twist = new Quaternion()
const from = new Vector3()
const to = new Vector3()
const beside = new Vector3()
const change = new Matrix4()

/**
 * A posed body as frames in the joints' order. Bones that neither belong to a segment nor
 * follow one, such as fingers and toes, keep the template's own frames.
 */
export function framesOf(
  body: PoseBody,
  template: Frames,
  pose: BodyKinematics,
  source: FrameSource,
): Frame[] {
  const { joints, restModel, memberOf, follow } = body
  const frames = [...template]
  while (model.length < joints.length) model.push(new Matrix4())
  for (const i of body.order) {
    const parent = model[joints[i].parent] ?? joints[i].base ?? ORIGIN
    const own = memberOf.get(i)
    const follower = follow.get(i)
    if (own) {
      const { segment, member } = own
      turnMember(body, pose, segment, member)
      move(restModel[i], segment.pivot, pose.at.get(segment.name)!, model[i])
    } else if (follower) {
      carryFollower(body, pose, follower, restModel[i], model[i])
    } else {
      model[i].multiplyMatrices(parent, template[i].m)
      continue
    }
    frames[i] = source.next().set(change.copy(parent).invert().multiply(model[i]))
  }
  return frames
}

/**
 * Sets `turn` to that of a segment's bone from its rest: a twist bone takes part of a twist, and some of the hand's or
 * foot's.
 */
function turnMember(
  { byName }: Pick<PoseBody, 'byName'>,
  { D }: BodyKinematics,
  { name, kind, side, orient, restAxis }: BodySegment,
  { share, carry }: BodyMember,
): void {
  const whole = D.get(name)!
  turn.copy(whole)
  if (share < 1 && orient) {
    const parent = D.get(orient.name)!
    swingTwist(part.copy(parent).invert().multiply(whole), restAxis, swing, twist)
    turn
      .copy(parent)
      .multiply(swing)
      .multiply(part.slerpQuaternions(IDENTITY, twist, share * Math.min(1, SIDED * Math.abs(twist.w))))
  }
  const end = carry > 0 && byName.get(`${kind === 'forearm' ? 'hand' : 'foot'}.${side}`)
  if (!end) return
  swingTwist(part.copy(whole).invert().multiply(D.get(end.name)!), restAxis, swing, twist)
  turn.multiply(part.slerpQuaternions(IDENTITY, twist, carry))
}

/** A loose bone such as a skirt's: with its segment, or between a thigh and the pelvis as cloth over a hip hangs. */
function carryFollower(
  { byName }: PoseBody,
  pose: BodyKinematics,
  { segment, toPelvis }: BodyFollower,
  rest: Matrix4,
  out: Matrix4,
): void {
  carried(pose, segment, from.setFromMatrixPosition(rest), to)
  turn.copy(pose.D.get(segment.name)!)
  if (toPelvis > 0) {
    to.lerp(carried(pose, byName.get('pelvis')!, from, beside), toPelvis)
    turn.slerp(pose.D.get('pelvis')!, toPelvis)
  }
  move(rest, from, to, out)
}

/** A rest matrix turned by `turn` about a point that comes to lie elsewhere. */
function move(rest: Matrix4, pivot: Vector3, place: Vector3, out: Matrix4): void {
  beside.setFromMatrixPosition(rest).sub(pivot)
  out.copy(rest).setPosition(beside).premultiply(change.makeRotationFromQuaternion(turn).setPosition(place))
}
