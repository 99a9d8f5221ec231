import { Matrix4, Mesh, SkinnedMesh, Vector3 } from 'three'

const point = new Vector3()
const toWorld = new Matrix4()

/**
 * Visits every vertex of a mesh where it is drawn, in world metres. The vector is the same one each time.
 * World matrices are the caller's to refresh.
 */
export function forEachVertex(mesh: Mesh, visit: (at: Vector3, index: number) => void): void {
  const count = mesh.geometry.getAttribute('position')?.count ?? 0
  toWorld.copy(mesh.matrixWorld)
  if (!isPlainSkin(mesh)) {
    for (let index = 0; index < count; index++) {
      visit(mesh.getVertexPosition(index, point).applyMatrix4(toWorld), index)
    }
    return
  }
  // As the mesh itself does it, but with each bone's matrices multiplied once and not for every vertex.
  const bones = boneMaps(mesh)
  toWorld.multiply(mesh.bindMatrixInverse)
  for (let index = 0; index < count; index++) {
    Mesh.prototype.getVertexAttribute.call(mesh, 'position', index, point)
    visit(moveByBones(point, mesh, index, bones).applyMatrix4(toWorld), index)
  }
}

/** The steps of a vertex's way, which a layer that moves it further puts its own in place of. */
const STEPS = ['getVertexPosition', 'getVertexAttribute', 'applyBoneTransform']

const isPlainSkin = (mesh: Mesh): mesh is SkinnedMesh =>
  mesh instanceof SkinnedMesh && !STEPS.some((step) => Object.hasOwn(mesh, step))

const boneMaps = ({ skeleton, bindMatrix }: SkinnedMesh): readonly (readonly number[])[] =>
  skeleton.bones.map(
    ({ matrixWorld }, index) =>
      new Matrix4().multiplyMatrices(matrixWorld, skeleton.boneInverses[index]).multiply(bindMatrix).elements,
  )

/** Moves a vertex as the skin does, given the matrix elements that each bone of the skeleton moves its skin by. */
export function moveByBones(
  at: Vector3,
  { geometry }: SkinnedMesh,
  index: number,
  bones: readonly (readonly number[])[],
): Vector3 {
  const { skinIndex, skinWeight } = geometry.attributes
  const { x, y, z } = at
  at.set(0, 0, 0)
  for (let slot = 0; slot < 4; slot++) {
    const weight = skinWeight.getComponent(index, slot)
    if (weight === 0) continue
    const e = bones[skinIndex.getComponent(index, slot)]
    at.x += weight * (e[0] * x + e[4] * y + e[8] * z + e[12])
    at.y += weight * (e[1] * x + e[5] * y + e[9] * z + e[13])
    at.z += weight * (e[2] * x + e[6] * y + e[10] * z + e[14])
  }
  return at
}
