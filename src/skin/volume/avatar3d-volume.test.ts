/*
 * Checks that skin shared by two bones keeps its radius over a twist, and where it is meant to
 * fall back to plain skinning. A ring of points around the twist axis serves as the limb, as its
 * radius shows any loss of volume directly. The tests turn the tip bone, measure the ring with and
 * without the layer, and compare the two. They also hold the two CPU routes, single vertices and a
 * sweep over the whole mesh, against each other.
 */
import { Bone, BufferAttribute, BufferGeometry, type Object3D, Skeleton, SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { forEachVertex } from '../../renderer/rig/posed-vertices'
import { noRig } from '../../renderer/rig/rig'
import { bendingTwins } from '../skinning-batch'
import { sweepVertices } from '../sweep-vertices'
import { readArmBlend } from './arm-shares'
import { AvatarVolumeSkin } from './avatar3d-volume'

const RADIUS = 0.05
const POINTS = 12

/** A ring about the y axis between two bones, `tip` holding this much of it. */
function ring(held = 0.5) {
  const places: number[] = []
  for (let i = 0; i < POINTS; i++) {
    const angle = (i / POINTS) * 2 * Math.PI
    places.push(RADIUS * Math.cos(angle), 0.1, RADIUS * Math.sin(angle))
  }
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(places), 3))
    .setAttribute('skinIndex', new BufferAttribute(new Uint8Array(places.flatMap(() => [0, 1, 0, 0])), 4))
    .setAttribute(
      'skinWeight',
      new BufferAttribute(new Float32Array(places.flatMap(() => [1 - held, held, 0, 0])), 4),
    )
  const mesh = new SkinnedMesh(geometry)
  mesh.userData.sourceName = 'ring'
  const [root, tip] = [new Bone(), new Bone()]
  mesh.add(root.add(tip))
  mesh.updateMatrixWorld(true)
  mesh.bind(new Skeleton([root, tip]))
  return { mesh, root, tip }
}

function keepVolume(model: SkinnedMesh, arm: Object3D[] = [], armOnly = false): void {
  const { boneGroups } = noRig()
  boneGroups.upperArm.l = arm
  new AvatarVolumeSkin({ model, boneGroups }, ['ring'], { armOnly })
}

/**
 * Distances from the axis as parts of the resting radius, so 1 means that no thickness is lost.
 */
function radii(mesh: SkinnedMesh): number[] {
  mesh.updateMatrixWorld(true)
  const found: number[] = []
  forEachVertex(mesh, ({ x, z }) => found.push(Math.hypot(x, z) / RADIUS))
  return found
}

it('keeps the radius of a ring that two bones share over a twist', () => {
  const { mesh, tip } = ring()
  tip.rotation.y = Math.PI / 2
  // Plain skinning averages two points a quarter turn apart, which leaves cos 45°, about 0.71 of
  // the radius.
  expect(radii(mesh)[0]).toBeCloseTo(Math.SQRT1_2, 4)
  keepVolume(mesh)
  for (const radius of radii(mesh)) expect(radius).toBeCloseTo(1, 4)
  // Past half a turn the two rotations lie on opposite sides; the ring must not turn inside out.
  tip.rotation.y = 1.2 * Math.PI
  for (const radius of radii(mesh)) expect(radius).toBeCloseTo(1, 4)
})

it('keeps volume besides on her arms where the character names the bones', () => {
  // The tip holds 0.9, past the 0.8 from which the usual blend gives the whole share.
  const { mesh, tip } = ring(0.9)
  tip.userData.sourceName = 'knee'
  tip.rotation.y = Math.PI / 2
  // No arm bones are listed here, so the named bone alone must bring the share.
  const { boneGroups } = noRig()
  new AvatarVolumeSkin({ model: mesh, boneGroups }, ['ring'], { armOnly: true, bones: ['knee'] })
  for (const radius of radii(mesh)) expect(radius).toBeCloseTo(1, 4)
})

it('lets skin stretch, whole, where one of its bones does', () => {
  const { mesh, tip } = ring()
  tip.rotation.y = Math.PI / 2
  // The stretch runs along the ring's axis and so leaves the radius alone. The root doesn't
  // stretch, yet the vertices they share go back to plain skinning entirely.
  tip.scale.y = 1.1
  // Must be measured before the layer wraps the mesh's query.
  const plain = radii(mesh)
  keepVolume(mesh)
  expect(radii(mesh)).toEqual(plain.map((radius) => expect.closeTo(radius, 6)))
})

// By the usual blend from 0 to 0.8, a hold of 0.4 is halfway and gives 0.5, while 0.9 is past the
// end and stops at 1.
it.each([
  { held: 0, share: 0 },
  { held: 0.4, share: 0.5 },
  { held: 0.9, share: 1 },
])('gives skin of which the arm holds $held a share of $share', ({ held, share }) => {
  const { mesh, tip } = ring(held)
  tip.rotation.y = Math.PI / 2
  const at = () => mesh.getVertexPosition(0, new Vector3())
  mesh.updateMatrixWorld(true)
  const plain = at()
  // A second ring in the same pose, with the whole effect on every vertex, marks the far end of
  // the blend.
  const full = ring(held)
  full.tip.rotation.y = Math.PI / 2
  full.mesh.updateMatrixWorld(true)
  keepVolume(full.mesh)
  keepVolume(mesh, [tip], true)
  // Only a vertex with a share may be reported as bending away from plain skinning.
  expect(bendingTwins(mesh)!.some(({ bends }) => bends!(mesh)(0))).toBe(share > 0)
  // The share is a straight blend between both results: at 0.5 the vertex lies midway between the
  // plain and the full place.
  const between = plain.lerp(full.mesh.getVertexPosition(0, new Vector3()), share)
  expect(at().distanceTo(between)).toBeLessThan(1e-7)
  const swept = new Float32Array(3 * mesh.geometry.attributes.position.count)
  expect(sweepVertices(mesh, mesh.matrixWorld, swept)).toBe(true)
  // The sweep gives world positions, so the single vertex is taken there before they are compared.
  expect(mesh.localToWorld(at()).distanceTo(new Vector3().fromArray(swept))).toBeLessThan(1e-6)
})

it('works out the shares of geometry that comes later before anybody asks for a vertex', () => {
  const { mesh, tip } = ring()
  keepVolume(mesh, [tip], true)
  tip.rotation.y = Math.PI / 2
  const [radius] = radii(mesh)
  // This geometry has no shares yet, and no render comes before the question; the query itself has
  // to work them out.
  mesh.geometry = ring().mesh.geometry
  const point = mesh.getVertexPosition(0, new Vector3())
  expect(Math.hypot(point.x, point.z) / RADIUS).toBeCloseTo(radius, 6)
})

// In turn: limits in the wrong order, one above 1, three numbers, strings, and nothing. The extra
// brackets keep a pair together as one argument.
it.each([[[0.8, 0.2]], [[0, 1.2]], [[0, 0.5, 1]], [['0', '1']], [undefined]])(
  'takes the usual blend for %j',
  (value) => {
    expect(readArmBlend(value)).toEqual([0, 0.8])
  },
)
