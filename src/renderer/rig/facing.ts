import { type Object3D, Quaternion, Vector3 } from 'three'
import type { Avatar3D } from '../avatar3d'
import { worldRotation } from './world-turn'

const UP = Object.freeze(new Vector3(0, 1, 0))
const QUARTER = Math.PI / 2

const left = new Vector3()
const right = new Vector3()
const model = new Quaternion()

/**
 * Reads off her left and right which way the model was made to look: most look along its z axis, others
 * against it, and are turned round for that at the load. A rig without sides looks along z.
 */
export function readFacing(avatar: Avatar3D): void {
  const { eye, upperArm, hand } = avatar.bones
  const pair = [eye, upperArm, hand].find(({ l, r }) => l && r)
  if (!pair) return
  avatar.root.updateMatrixWorld(true)
  worldRotation(avatar.model!, model).invert()
  placeOf(pair.l!, left).sub(placeOf(pair.r!, right)).applyQuaternion(model)
  // Her front is a quarter turn from her left. Eyes and arms are never quite level: whole quarters will do.
  const quarters = Math.round(Math.atan2(-left.z, left.x) / QUARTER)
  avatar.model!.userData.facing = new Quaternion().setFromAxisAngle(UP, quarters * QUARTER)
}

/** The turn from the world's axes to hers, whose z axis is her front. */
export function herRotation({ model }: Avatar3D, out: Quaternion): Quaternion {
  if (!model) return out.identity()
  const facing: Quaternion | undefined = model.userData.facing
  worldRotation(model, out)
  return facing ? out.multiply(facing) : out
}

const placeOf = (bone: Object3D, out: Vector3): Vector3 => out.setFromMatrixPosition(bone.matrixWorld)
