import { MathUtils, Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { Side } from '../../skeleton/sides'
import type { Avatar3D } from '../avatar3d'
import { herRotation } from './facing'
import type { BoneGroups, RigBones } from './rig'

/** Where the segments of a resting arm point, in her own axes: down, `out` to the arm's side, `front` forwards. */
const HANGING = Object.freeze({
  upperArm: { out: 0.16, front: 0.04 },
  lowerArm: { out: 0.05, front: 0.12 },
})
/** An upper arm this near to straight down was posed by its artist: the whole arm stays. */
const HANGS = 22 // degrees

const DOWN = new Vector3(0, -1, 0)
const pivotAt = new Vector3()
const endAt = new Vector3()
const direction = new Vector3()
const target = new Vector3()
const facing = new Quaternion()
const rotation = new Quaternion()
const turn = new Matrix4()
const world = new Matrix4()
const away = new Matrix4()

/** Lowers the arms of a rig that stands in an A or a T, and of every other rig in the model. */
export function relaxArms(avatar: Avatar3D): void {
  for (const rig of [avatar, ...avatar.secondaryBoneRigs]) {
    relaxArm(avatar, rig, 'l')
    relaxArm(avatar, rig, 'r')
  }
}

function relaxArm(avatar: Avatar3D, rig: { bones: RigBones; boneGroups: BoneGroups }, side: Side): void {
  const { upperArm, lowerArm, hand } = rig.bones
  const [shoulder, elbow, wrist] = [upperArm[side], lowerArm[side], hand[side]]
  if (!shoulder || !elbow) return
  const { upperArm: uppers, lowerArm: lowers, hand: hands, finger: fingers } = rig.boneGroups
  const below = [...lowers[side], ...hands[side], ...fingers[side]]
  const lowered = hang(avatar, [...uppers[side], ...below], shoulder, elbow, HANGING.upperArm, side, HANGS)
  if (lowered && wrist) hang(avatar, below, elbow, wrist, HANGING.lowerArm, side, 0)
}

function hang(
  avatar: Avatar3D,
  group: readonly Object3D[],
  pivot: Object3D,
  end: Object3D,
  { out, front }: (typeof HANGING)['upperArm'],
  side: Side,
  within: number,
): boolean {
  herRotation(avatar, facing)
  target.set(side === 'l' ? out : -out, -1, front).normalize()
  return rotateGroupAbout(avatar, group, pivot, end, target.applyQuaternion(facing), DOWN, within)
}

/**
 * Turns a group of bones as one rigid piece about `pivot`, so that `end` lies in the
 * direction `to` from it. World axes. Exporters that flatten twist and stretch helpers
 * into siblings of the arm so keep its length. Does nothing, and answers false, when
 * the segment already lies within so many degrees of `rest`.
 */
export function rotateGroupAbout(
  avatar: Avatar3D,
  group: readonly Object3D[],
  pivot: Object3D,
  end: Object3D,
  to: Vector3,
  rest: Vector3,
  within: number,
): boolean {
  avatar.model!.updateWorldMatrix(true, true)
  pivotAt.setFromMatrixPosition(pivot.matrixWorld)
  direction.subVectors(endAt.setFromMatrixPosition(end.matrixWorld), pivotAt)
  if (direction.lengthSq() < 1e-10) return false
  direction.normalize()
  if (direction.angleTo(rest) < within * MathUtils.DEG2RAD) return false

  turn.makeRotationFromQuaternion(rotation.setFromUnitVectors(direction, to))
  turn.premultiply(away.makeTranslation(pivotAt)).multiply(away.makeTranslation(pivotAt.negate()))
  const members = new Set(group)
  const topmost = group.filter((bone) => !hasAncestorIn(bone, members))
  for (const bone of topmost) {
    world.multiplyMatrices(turn, bone.matrixWorld)
    if (bone.parent) world.premultiply(away.copy(bone.parent.matrixWorld).invert())
    world.decompose(bone.position, bone.quaternion, bone.scale)
    avatar.baseQuaternions.get(bone)?.copy(bone.quaternion)
  }
  avatar.model!.updateWorldMatrix(true, true)
  return topmost.length > 0
}

function hasAncestorIn(bone: Object3D, members: ReadonlySet<Object3D>): boolean {
  for (let node = bone.parent; node; node = node.parent) if (members.has(node)) return true
  return false
}
