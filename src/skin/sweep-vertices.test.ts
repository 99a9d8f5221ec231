/*
 * Holds the fast sweep over a mesh's vertices against the library's own query for one vertex at a
 * time. A small skinned mesh with two bones is built anew for each case, then given morphs,
 * shifting layers or layouts that the sweep can't read. Where the sweep answers true its places
 * must match the query's, and where it answers false the output must be untouched. The last case
 * checks that a batch cleans up after an error.
 */
import {
  Bone,
  BufferAttribute,
  BufferGeometry,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  Matrix4,
  Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three'
import { expect, it } from 'vitest'
import { withSkinningBatch } from './skinning-batch'
import { shiftPlaces, sweepVertices } from './sweep-vertices'

const floats = (...values: number[]) => new BufferAttribute(new Float32Array(values), 3)

function bentPair(): SkinnedMesh {
  // Vertex 0 hangs wholly on the root; vertex 1 takes 51 / 255 = 0.2 from the root and 0.8 from
  // the tip.
  const geometry = new BufferGeometry()
    .setAttribute('position', floats(0, 0, 0, 0, 1, 0))
    .setAttribute('skinIndex', new BufferAttribute(new Uint8Array([0, 1, 0, 0, 0, 1, 0, 0]), 4))
    .setAttribute('skinWeight', new BufferAttribute(new Uint8Array([255, 0, 0, 0, 51, 204, 0, 0]), 4, true))
  const mesh = new SkinnedMesh(geometry)
  const [root, tip] = [new Bone(), new Bone()]
  mesh.add(root.add(tip))
  mesh.updateMatrixWorld(true)
  mesh.bind(new Skeleton([root, tip]))
  // Turned after binding, or the inverse bind matrices would take in the turn and nothing would
  // bend.
  tip.rotation.z = 1
  mesh.updateMatrixWorld(true)
  return mesh
}

it('reads morphs that replace as well as morphs that add, and skin weights that were changed in place', () => {
  const mesh = bentPair()
  const { geometry } = mesh
  // At half influence, vertex 1 goes to (0.5, 1, 0) if the morph replaces and to (0.5, 1.5, 0) if
  // it adds.
  geometry.morphAttributes.position = [floats(1, 0, 0, 1, 1, 0)]
  mesh.morphTargetInfluences = [0.5]
  const [out, cache, matrix] = [new Float32Array(6), {}, new Matrix4().makeTranslation(0, 0, 2)]
  for (const relative of [false, true]) {
    geometry.morphTargetsRelative = relative
    expect(sweepVertices(mesh, matrix, out, cache)).toBe(true)
    for (const index of [0, 1]) {
      const asked = mesh.getVertexPosition(index, new Vector3()).applyMatrix4(matrix)
      expect(asked.distanceTo(new Vector3().fromArray(out, index * 3))).toBeLessThan(1e-6)
    }
    // The cache is shared by both rounds. Raising the version is what makes the second read the
    // weights again, now wholly the root's.
    geometry.attributes.skinWeight.setXY(1, 1, 0).needsUpdate = true
  }
})

it('moves on what a layer shifts after the skin, and asks vertex by vertex where two do', () => {
  const mesh = bentPair()
  // No longer undoes the bind matrix. As the layer doubles x, the result is right only if this is
  // applied before it.
  mesh.bindMatrixInverse.makeTranslation(1, 0, 0)
  const matrix = new Matrix4().makeRotationX(1)
  const out = new Float32Array(6)
  const away = (index: number, place: Vector3) => place.setX(place.x * 2 + index)
  shiftPlaces(mesh, away)
  expect(sweepVertices(mesh, matrix, out)).toBe(true)
  const asked = mesh.getVertexPosition(1, new Vector3()).applyMatrix4(matrix)
  expect(asked.distanceTo(new Vector3().fromArray(out, 3))).toBeLessThan(1e-6)
  // The mesh now has a query of its own, so the new one carries no `shift` and the sweep must
  // decline.
  shiftPlaces(mesh, away)
  expect(sweepVertices(mesh, matrix, out)).toBe(false)
})

it.each<[string, (mesh: SkinnedMesh) => void]>([
  [
    'interleaved positions',
    ({ geometry }) => {
      const places = new InterleavedBuffer(new Float32Array(6), 3)
      geometry.setAttribute('position', new InterleavedBufferAttribute(places, 3, 0))
    },
  ],
  [
    'a morph that is too short',
    (mesh) => {
      // Three numbers, where two vertices need six.
      mesh.geometry.morphAttributes.position = [floats(1, 0, 0)]
      mesh.morphTargetInfluences = [1]
    },
  ],
  [
    'a layer that moves vertices after the skin',
    (mesh) => {
      mesh.getVertexPosition = (_, target) => target
    },
  ],
  [
    'a layer that bends the skin otherwise',
    (mesh) => {
      // Tells neither where it is linear nor which vertices it bends, so nothing can be swept.
      mesh.applyBoneTransform = ((_: number, target: Vector3) => target) as typeof mesh.applyBoneTransform
    },
  ],
])('leaves %s to the slow way', (_, change) => {
  const mesh = bentPair()
  change(mesh)
  // Sevens show whether anything was written before the sweep gave up.
  const out = new Float32Array(6).fill(7)
  expect(sweepVertices(mesh, new Matrix4(), out)).toBe(false)
  expect([...new Set(out)]).toEqual([7])
})

it('gives a mesh its own query back after a batch, however that ended', () => {
  const mesh = bentPair()
  const query = mesh.applyBoneTransform
  const asked = mesh.getVertexPosition(1, new Vector3())
  const fail = () =>
    withSkinningBatch(mesh, () => {
      // The inner call joins the open batch and must not close it: the query after it still runs
      // inside the outer one.
      withSkinningBatch(mesh, () => {})
      expect(mesh.getVertexPosition(1, new Vector3()).distanceTo(asked)).toBeLessThan(1e-9)
      throw new Error('stopped')
    })
  expect(fail).toThrow('stopped')
  // The batch's query sat on the mesh itself; deleting it uncovers the prototype's again.
  expect(mesh.applyBoneTransform).toBe(query)
})
