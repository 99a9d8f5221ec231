/*
 * Compares the positions that forEachVertex hands out with those three.js works out for one vertex
 * at a time. The strip combines a shape, blended weights, turned bones and a moved mesh, so
 * leaving out one of these steps shows up as a distance.
 */
import { Bone, BufferAttribute, BufferGeometry, Skeleton, SkinnedMesh, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { forEachVertex } from './posed-vertices'

/** A strip on two bones, bound away from the middle of the world, with a shape of its own. */
function strip(): SkinnedMesh {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(new Float32Array([0, 0, 0, 0, 1, 0, 1, 2, 0]), 3))
  geometry.setAttribute(
    'skinIndex',
    new BufferAttribute(new Uint8Array([0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 0]), 4),
  )
  // Normalised bytes: the middle vertex hangs by 51 / 255 = 0.2 on the root and by 204 / 255 = 0.8
  // on the tip.
  const weights = new Uint8Array([255, 0, 0, 0, 51, 204, 0, 0, 255, 0, 0, 0])
  geometry.setAttribute('skinWeight', new BufferAttribute(weights, 4, true))
  geometry.morphAttributes.position = [new BufferAttribute(new Float32Array([0, 0, 1, 0, 0, 1, 0, 0, 1]), 3)]
  geometry.morphTargetsRelative = true
  const mesh = new SkinnedMesh(geometry)
  const [root, tip] = [new Bone(), new Bone()]
  tip.position.y = 1
  mesh.add(root.add(tip))
  mesh.position.set(3, 0, -1)
  mesh.updateMatrixWorld(true)
  // Binding takes the mesh's world matrix as it is now, so this must come after the update above
  // and before the pose below.
  mesh.bind(new Skeleton([root, tip]))
  mesh.morphTargetInfluences = [0.5]
  root.rotation.x = 0.4
  tip.rotation.z = 1
  mesh.position.x = 5
  mesh.updateMatrixWorld(true)
  return mesh
}

it('finds vertices where the mesh itself says they are, also when a layer moves them further', () => {
  const mesh = strip()
  const asked = (index: number) => mesh.getVertexPosition(index, new Vector3()).applyMatrix4(mesh.matrixWorld)
  const check = () => {
    let visited = 0
    forEachVertex(mesh, (at, index) => {
      expect(at.distanceTo(asked(index))).toBeLessThan(1e-6)
      visited++
    })
    // Without this count, a sweep that visits nothing would pass.
    expect(visited).toBe(3)
  }
  check()
  // The override shifts vertices 1 and 2 but not 0, and `asked` goes through it too.
  mesh.getVertexPosition = (index, target) =>
    SkinnedMesh.prototype.getVertexPosition.call(mesh, index, target).addScalar(index)
  check()
})
