/*
 * Checks that a pinched sleeve gets its thickness back along the forearm, and that the layer stays
 * out of the way on an incomplete rig. A small model is built with straight arms and a mesh that
 * hangs wholly on one helper bone. The tests squeeze that helper, update the world matrices and
 * ask the mesh for vertex positions, which go through the query that the layer has wrapped. No
 * renderer is needed for this.
 */
import {
  Bone,
  BufferAttribute,
  BufferGeometry,
  Group,
  type Object3D,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { noRig } from '../../renderer/rig/rig'
import { AvatarArmShape } from './avatar3d-arm-shape'

/** Arms along x with a sleeve of one radius, whose skin hangs on helper bones beside the joints. */
function sleeve(places: readonly number[]) {
  const model = new Group()
  const joint = (x: number, parent: Object3D = model) => {
    const bone = new Bone()
    bone.position.x = x
    parent.add(bone)
    return bone
  }
  const { bones, boneGroups } = noRig()
  for (const [side, sign] of [
    ['l', 1],
    ['r', -1],
  ] as const) {
    bones.upperArm[side] = joint(0.2 * sign)
    bones.lowerArm[side] = joint(0.5 * sign)
    bones.hand[side] = joint(0.8 * sign)
  }
  // It stands at the left elbow and counts as a bone of that forearm, so what it carries belongs
  // to the shaft from 0.5 to 0.8.
  const helper = joint(0.5)
  boneGroups.lowerArm.l = [bones.lowerArm.l!, helper]
  const mesh = new SkinnedMesh(
    new BufferGeometry()
      .setAttribute('position', new BufferAttribute(new Float32Array(places.flatMap((x) => [x, 0.05, 0])), 3))
      .setAttribute('skinIndex', new BufferAttribute(new Uint8Array(places.length * 4), 4))
      .setAttribute(
        'skinWeight',
        new BufferAttribute(new Float32Array(places.flatMap(() => [1, 0, 0, 0])), 4),
      ),
  )
  mesh.name = 'sleeve'
  model.add(mesh)
  model.position.z = 1
  // Binding takes the mesh's and the bones' world matrices as the rest pose, so they must be up to
  // date first.
  model.updateMatrixWorld(true)
  mesh.bind(new Skeleton([helper]))
  return { model, mesh, helper, bones, boneGroups }
}

it('holds a forearm at its own thickness between its joints, and leaves the joints alone', () => {
  const { model, mesh, helper, bones, boneGroups } = sleeve([0.65, 0.505, 0.796])
  new AvatarArmShape({ model, bones, boneGroups }, ['sleeve'])
  // The helper pinches the sleeve; the hand has moved outwards by as much as the forearm is long.
  helper.scale.set(1, 0.5, 0.5)
  // The shaft now runs from 0.5 to 1.1. The vertex at 0.65 was halfway along it and so belongs at
  // 0.8.
  bones.hand.l!.position.x = 1.1
  model.position.z = 3
  model.updateMatrixWorld(true)
  const [middle, elbow, wrist] = [0, 1, 2].map((i) => mesh.getVertexPosition(i, new Vector3()).toArray())
  expect(middle).toEqual([expect.closeTo(0.8, 6), expect.closeTo(0.05, 6), expect.closeTo(0, 6)])
  // Half of 0.05: this close to a joint the helper's pinch stays as plain skinning gives it.
  expect(elbow[1]).toBeCloseTo(0.025, 6)
  expect(wrist[1]).toBeCloseTo(0.025, 6)
})

it('does nothing on a rig that lacks a hand', () => {
  const { model, mesh, helper, bones, boneGroups } = sleeve([0.65])
  // The left arm is still whole, yet it isn't held either: the vertex keeps the pinched 0.025.
  bones.hand.r = null
  new AvatarArmShape({ model, bones, boneGroups }, ['sleeve'])
  helper.scale.y = 0.5
  model.updateMatrixWorld(true)
  expect(mesh.getVertexPosition(0, new Vector3()).y).toBeCloseTo(0.025, 6)
})
