/*
 * Checks when and where the hip corrective moves skin, and which surfaces it takes. A tiny rig has
 * its bones at the origin and three vertices that hang on the root or the spine, so that turning a
 * thigh changes the corrective's strength but not the plain skinning. What the vertices move by is
 * then the corrective's work alone. The surface is registered on the layer, and each measurement
 * updates the world matrices before the layer reads them.
 */
import { Bone, BufferAttribute, BufferGeometry, Group, Skeleton, SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { listBones } from '../../options/bone-list'
import { bendingTwins } from '../skinning-batch'
import { AvatarHipCorrective } from './avatar3d-hip-corrective'

/**
 * A sample has ten numbers: a place, the offset there and a rotation. These hundred lie on one
 * point at height 1 and push it 0.02 along x.
 */
const SURFACE = {
  version: 1,
  kind: 'hip-surface-v1',
  root: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
  hips: [
    [0, 0, 0, 1],
    [0, 0, 0, 1],
  ],
  samples: Array.from({ length: 100 }, () => [0, 1, 0, 0.02, 0, 0, 0, 0, 0, 1]),
  radius: 0.035,
}

/** Hips with a vertex where the samples lie, one just out of their reach and one that belongs to her chest. */
function hips() {
  const model = new Group()
  const bones = ['root.x', 'c_thigh_twist.l', 'c_thigh_twist.r', 'spine_01.x'].map((name) => {
    const bone = new Bone()
    bone.name = name
    return bone
  })
  const [root, left, right, spine] = bones
  model.add(root.add(left, right), spine)
  // The second vertex is 0.036 from the samples, against a radius of 0.035. The third lies right
  // on them, but its weight is on bone 3, the spine.
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array([0, 1, 0, 0.036, 1, 0, 0, 1, 0]), 3))
    .setAttribute('skinIndex', new BufferAttribute(new Uint8Array([0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 0, 0]), 4))
    .setAttribute(
      'skinWeight',
      new BufferAttribute(new Float32Array([1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0]), 4),
    )
  const mesh = new SkinnedMesh(geometry)
  model.add(mesh)
  model.updateMatrixWorld(true)
  mesh.bind(new Skeleton(bones))
  const names = Object.fromEntries(bones.map(({ name }) => [name, true]))
  const layer = new AvatarHipCorrective({ model, options: { bones: listBones(model, names) } } as never)
  const shifts = () => {
    model.updateMatrixWorld(true)
    layer.beforeRender()
    return [0, 1, 2].map(
      (i) => mesh.getVertexPosition(i, new Vector3()).x - geometry.attributes.position.getX(i),
    )
  }
  return { layer, mesh, left, shifts }
}

it('fills her hips near the reference pose, and there alone', () => {
  const { layer, mesh, left, shifts } = hips()
  expect(shifts()).toEqual([0, 0, 0])
  layer.register(SURFACE)
  // About 14.9 degrees, just within the 15 up to which the whole offset shows.
  left.rotation.x = 0.26
  expect(shifts()).toEqual([expect.closeTo(0.02, 6), 0, 0])
  expect(bendingTwins(mesh)).toBeNull()
  // About 50.4 degrees, just past the 50 from which nothing is left; the mesh then counts as
  // plainly skinned again.
  left.rotation.x = 0.88
  expect(shifts()).toEqual([0, 0, 0])
  expect(bendingTwins(mesh)).toEqual([])
})

it('refuses a damaged surface and still takes the next, which stays', () => {
  const { layer, shifts } = hips()
  const { samples } = SURFACE
  for (const damage of [
    { radius: 0.03 },
    { samples: samples.slice(1) },
    { samples: [...samples, [1, 2, 3]] },
    { root: SURFACE.root.with(0, 100) },
    { hips: [[0, 0, 0, 1]] },
  ]) {
    // A refusal must leave the layer without a surface, or the valid one below would be ignored.
    expect(() => layer.register({ ...SURFACE, ...damage })).toThrow('Invalid hip corrective')
  }
  layer.register(SURFACE)
  layer.register({ ...SURFACE, samples: samples.map((sample) => sample.with(3, 0.5)) })
  // With a surface in place the argument isn't even read, so this doesn't throw.
  layer.register('anything')
  expect(shifts()[0]).toBeCloseTo(0.02, 6)
})
