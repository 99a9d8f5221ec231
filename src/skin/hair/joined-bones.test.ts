/*
 * Checks on small hand-built rigs that dependent bones turn by the right amount: an elbow by half
 * its forearm's bend, loose hair by the head's whole turn. Each test records the rest pose, turns
 * a joint, refreshes the world matrices, runs the code under test and compares the result with
 * that rest.
 */
import {
  Bone,
  BufferAttribute,
  BufferGeometry,
  Group,
  type Object3D,
  Quaternion,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { listBones } from '../../options/bone-list'
import type { Avatar3D } from '../../renderer/avatar3d'
import { noRig } from '../../renderer/rig/rig'
import { AvatarArmJoints } from '../volume/avatar3d-arm-joints'
import { headAttachments } from './avatar3d-head-attachments'

function bone(name: string, parent: Object3D, x = 0): Bone {
  const made = new Bone()
  made.name = name
  made.position.x = x
  parent.add(made)
  return made
}

it('bends an elbow of its own half as far as the forearm, on the side that has one', () => {
  const model = new Group()
  const [upper, other] = [bone('c_arm_stretch.l', model), bone('c_arm_stretch.r', model)]
  const [fore, lone] = [bone('forearm.l', upper, 0.3), bone('forearm.r', other, -0.3)]
  const elbow = bone('father_elbow_share.l', fore)
  elbow.rotation.set(0.3, 1, 0)
  // Read before the forearm turns, because the expected pose is built on it.
  const rest = elbow.getWorldQuaternion(new Quaternion())
  const { bones } = noRig()
  bones.lowerArm.l = fore
  bones.lowerArm.r = lone
  const names = ['c_arm_stretch.l', 'c_arm_stretch.r', 'forearm.l', 'forearm.r', 'father_elbow_share.l']
  const options = { bones: listBones(model, Object.fromEntries(names.map((name) => [name, true]))) }
  const joints = new AvatarArmJoints({ traits: { flattenedArms: true }, bones, options } as never)

  fore.rotation.y = Math.PI / 2
  lone.rotation.y = 1
  // The forearm turns 90° and nothing above it is turned, so the elbow should stand 45° from its
  // rest; multiplying from the left makes that turn about the world's Y, not the elbow's tilted
  // one.
  const half = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), Math.PI / 4).multiply(rest)
  // The second pass starts from an elbow already turned: an update that added to its own result
  // would overshoot 45°.
  for (let again = 0; again < 2; again++) {
    model.updateMatrixWorld(true)
    joints.update()
    expect(elbow.getWorldQuaternion(new Quaternion()).angleTo(half)).toBeLessThan(1e-6)
  }
})

it('carries loose hair by the turn of the head alone, and puts it back', () => {
  const root = new Group()
  const head = bone('head.x', root)
  head.position.y = 1.5
  const loose = bone('spline_01', root, 0.1)
  const [tip, own, stray] = [bone('spline_02', loose, 0.1), bone('spline_03', head), bone('spline_04', root)]
  const hair = new SkinnedMesh(
    new BufferGeometry()
      .setAttribute('skinIndex', new BufferAttribute(new Uint8Array([0, 1, 2, 0]), 4))
      .setAttribute('skinWeight', new BufferAttribute(new Float32Array([0.5, 0.5, 1e-5, 0]), 4)),
  )
  hair.name = 'Long_Hair'
  hair.bind(new Skeleton([tip, own, stray]))
  root.add(hair)
  root.updateMatrixWorld(true)
  const { bones } = noRig()
  bones.head = head
  const avatar = { traits: { looseHair: true }, model: root, root, bones } as unknown as Avatar3D
  const layer = headAttachments(avatar)!
  // Only the first skinned bone yields a root, its topmost ancestor below the model: the second
  // hangs from the head and turns with it anyway, and the third weighs just 1e-5.
  expect(layer.roots).toEqual([loose])

  const before = tip.getWorldPosition(new Vector3())
  // worldToLocal changes the vector it is given, and the rest position is needed again at the end.
  const inHead = head.worldToLocal(before.clone())
  layer.capture()
  head.rotation.y = 0.5
  root.updateMatrixWorld(true)
  layer.apply()
  expect(head.worldToLocal(tip.getWorldPosition(new Vector3())).distanceTo(inHead)).toBeLessThan(1e-6)
  layer.restore()
  root.updateMatrixWorld(true)
  expect(tip.getWorldPosition(new Vector3()).distanceTo(before)).toBeLessThan(1e-6)
  expect(headAttachments({ ...avatar, traits: {} } as Avatar3D)).toBeNull()
})
