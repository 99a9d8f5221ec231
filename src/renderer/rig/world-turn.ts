import { type Euler, type Object3D, Quaternion } from 'three'
import type { Avatar3D } from '../avatar3d'

const turn = new Quaternion()
const parent = new Quaternion()

/**
 * Turns a bone in world axes, on top of the rotation its pose gives it. Never on top of
 * what the last frame added. A bone that is not turned procedurally stays as it is.
 */
export function applyWorldRotation(avatar: Avatar3D, bone: Object3D, rotation: Euler): void {
  const base = avatar.baseQuaternions.get(bone)
  if (!base) return
  turn.setFromEuler(rotation)
  setWorldTurn(bone, turn, base)
}

/** Takes off again what the last frame turned: her head may still look at somebody beside her, which is no part of her pose. */
export function takeTurnsOff({ baseQuaternions }: Pick<Avatar3D, 'baseQuaternions'>): void {
  for (const [bone, base] of baseQuaternions) bone.quaternion.copy(base)
}

/** Sets a bone's rotation to a turn in world axes on top of a local rotation. */
export function setWorldTurn(bone: Object3D, worldTurn: Quaternion, base: Quaternion): void {
  if (bone.parent) worldRotation(bone.parent, parent)
  else parent.identity()
  bone.quaternion.copy(parent).invert().multiply(worldTurn).multiply(parent).multiply(base)
}

/**
 * A node's rotation in the world as it stands now, also when no matrix has followed yet:
 * several bones above each other are turned in one frame, and matrices are dear.
 */
export function worldRotation(node: Object3D, out: Quaternion): Quaternion {
  out.copy(node.quaternion)
  for (let above = node.parent; above; above = above.parent) out.premultiply(above.quaternion)
  return out
}
