import { Matrix4, Quaternion, Vector3 } from 'three'
import { type Frame, type Frames, parts } from '../../options/frames'
import { swingTwist } from '../../options/joint-curves'
import { type BodyKinematics, carried } from './body-kinematics'
import type { BodyFollower, BodySegment } from './body-segment'
import type { BodyMember } from './bone-map'
import { hangHair } from './hang-hair'
import type { PoseBody } from './pose-body'

const IDENTITY = new Quaternion()

/**
 * A posed body as frames in the joints' order. Bones that neither belong to a segment nor
 * follow one, such as fingers and toes, keep the template's own frames; her hair hangs.
 */
export function framesOf(body: PoseBody, template: Frames, pose: BodyKinematics): Frame[] {
  const { joints, restModel, memberOf, follow, hair } = body
  const frames = [...template]
  const model: Matrix4[] = []
  for (const i of body.order) {
    const parent = model[joints[i].parent] ?? joints[i].base ?? new Matrix4()
    const own = memberOf.get(i)
    const follower = follow.get(i)
    if (own) {
      const { segment, member } = own
      const turn = memberTurn(body, pose, segment, member)
      model[i] = moved(restModel[i], segment.pivot, turn, pose.at.get(segment.name)!)
    } else if (follower) {
      model[i] = followed(body, pose, follower, restModel[i])
    } else {
      model[i] = parent.clone().multiply(template[i].m)
      continue
    }
    frames[i] = parts(parent.clone().invert().multiply(model[i]))
  }
  hangHair(hair, frames, model, restModel)
  return frames
}

/** The turn of a segment's bone from its rest: a twist bone takes part of a twist, and some of the hand's or foot's. */
export function memberTurn(
  { byName }: Pick<PoseBody, 'byName'>,
  { D }: BodyKinematics,
  { name, kind, side, orient, restAxis }: BodySegment,
  { share, carry }: BodyMember,
): Quaternion {
  const turn = D.get(name)!.clone()
  if (share < 1 && orient) {
    const parent = D.get(orient.name)!
    const { swing, twist } = swingTwist(parent.clone().invert().multiply(turn), restAxis)
    turn
      .copy(parent)
      .multiply(swing)
      .multiply(new Quaternion().slerpQuaternions(IDENTITY, twist, share))
  }
  const end = carry > 0 && byName.get(`${kind === 'forearm' ? 'hand' : 'foot'}.${side}`)
  if (!end) return turn
  const { twist } = swingTwist(D.get(name)!.clone().invert().multiply(D.get(end.name)!), restAxis)
  return turn.multiply(new Quaternion().slerpQuaternions(IDENTITY, twist, carry))
}

/** A loose bone such as a skirt's: with its segment, or between a thigh and the pelvis as cloth over a hip hangs. */
function followed(
  { byName }: PoseBody,
  pose: BodyKinematics,
  { segment, toPelvis }: BodyFollower,
  rest: Matrix4,
): Matrix4 {
  const from = new Vector3().setFromMatrixPosition(rest)
  const to = carried(pose, segment, from)
  const turn = pose.D.get(segment.name)!.clone()
  if (toPelvis > 0) {
    to.lerp(carried(pose, byName.get('pelvis')!, from), toPelvis)
    turn.slerp(pose.D.get('pelvis')!, toPelvis)
  }
  return moved(rest, from, turn, to)
}

/** A rest matrix turned about a point that comes to lie elsewhere. */
function moved(rest: Matrix4, pivot: Vector3, turn: Quaternion, to: Vector3): Matrix4 {
  const back = new Matrix4().makeTranslation(-pivot.x, -pivot.y, -pivot.z)
  return new Matrix4().makeRotationFromQuaternion(turn).setPosition(to).multiply(back).multiply(rest)
}
