/*
 * Tests the move into metres on a one-vertex figure in centimetres. It is drawn in a bent pose,
 * straightened, converted and bent again, and has to come out in the same place. In between, the
 * joints, the skin and the bind pose are checked in the model's own space, where its turn on the
 * stage doesn't count.
 */
import {
  Bone,
  BufferGeometry,
  Float32BufferAttribute,
  Group,
  Matrix4,
  Object3D,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { bringIntoMetres } from './in-metres'

/** A finger's tip at 1.5 m, as a file in centimetres has it whose up axis is z. */
function lyingModel() {
  const geometry = new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute([10, -5, 150], 3))
    .setAttribute('skinIndex', new Float32BufferAttribute([0, 0, 0, 0], 4))
    .setAttribute('skinWeight', new Float32BufferAttribute([1, 0, 0, 0], 4))
  const armature = new Group()
  armature.scale.setScalar(0.01)
  // Turns the file's z into y and its y into -z: (10, -5, 150) becomes (0.1, 1.5, 0.05) in metres.
  armature.rotation.x = -Math.PI / 2
  const [wrist, bone] = [new Bone(), new Bone()]
  wrist.position.set(0, 0, 100)
  bone.position.set(0, 0, 40)
  const ring = new Object3D()
  ring.position.set(0, 0, 5)
  const mesh = new SkinnedMesh(geometry)
  const model = new Group().add(armature.add(wrist.add(bone.add(ring)), mesh))
  model.rotation.y = 1 // As she is turned on the stage.
  model.updateMatrixWorld(true)
  const inverse = new Matrix4().makeTranslation(0, 0, -140)
  // The explicit matrix keeps the inverse given above; without one, bind would work the inverses
  // out anew from the bones.
  mesh.bind(new Skeleton([bone], [inverse]), new Matrix4())
  return { model, mesh, bone, ring }
}

it('measures a figure in metres, y up, and draws it where it was', () => {
  const { model, mesh, bone, ring } = lyingModel()
  // The ring hangs from a bone without being one, so this also shows that such things keep their
  // size.
  const drawn = () => [
    ...mesh.getVertexPosition(0, new Vector3()).applyMatrix4(mesh.matrixWorld).toArray(),
    ...ring.localToWorld(new Vector3(1, 2, 3)).toArray(),
  ]
  bone.rotation.x = 0.5
  model.updateMatrixWorld(true)
  const posed = drawn()
  bone.rotation.x = 0
  model.updateMatrixWorld(true)
  const space = bringIntoMetres(model)!
  expect(new Vector3(0, 0, 100).applyMatrix4(space).distanceTo(new Vector3(0, 1, 0))).toBeLessThan(1e-6)
  expect(bone.position.length()).toBeCloseTo(0.4)
  // The vertex keeps the file's numbers, and the bind matrix takes them into metres.
  const tip = new Vector3().fromBufferAttribute(mesh.geometry.attributes.position, 0)
  expect(tip.applyMatrix4(mesh.bindMatrix).distanceTo(new Vector3(0.1, 1.5, 0.05))).toBeLessThan(1e-6)
  // Inverted, a bone's inverse gives its joint at binding: 100 + 40 cm up.
  const joint = new Vector3().setFromMatrixPosition(mesh.skeleton.boneInverses[0].clone().invert())
  expect(joint.distanceTo(new Vector3(0, 1.4, 0))).toBeLessThan(1e-6)
  bone.rotation.x = 0.5
  model.updateMatrixWorld(true)
  drawn().forEach((value, i) => {
    expect(value).toBeCloseTo(posed[i], 6)
  })
})
