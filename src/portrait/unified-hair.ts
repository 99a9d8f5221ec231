/*
 * Merges two or more skinned hair meshes into one hidden mesh beside them, so that their triangles
 * can be sorted together. Each mesh is checked alone and against the first before anything is
 * built, so a refusal changes nothing. Vertex data is copied, while material and skeleton stay
 * shared with the first mesh. The source meshes are left in the scene as they were.
 */
import { BufferAttribute, BufferGeometry, type Mesh, SkinnedMesh } from 'three'
import { isPainted } from '../skin/painted-colours'

/** What single strands are merged from; more would be lost. */
const ATTRIBUTES = ['position', 'normal', 'uv', 'skinIndex', 'skinWeight'] as const

/**
 * Several hair meshes as one, so that all strands can be put into one order. Null when they aren't alike
 * enough, or when something that only they carry would be lost.
 */
export function combineHair(meshes: readonly Mesh[]): SkinnedMesh | null {
  const [first, ...others] = meshes
  if (!others.length || !meshes.every(isPlain) || !others.every((mesh) => isAlike(mesh, first))) return null
  const model = first as SkinnedMesh
  const merged = new SkinnedMesh(joined(meshes.map(({ geometry }) => geometry)), model.material)
  merged.name = 'Portrait hair'
  // Passing the bind matrix keeps three.js from recalculating the shared skeleton's inverses from
  // whatever stance the bones are in now.
  merged.bind(model.skeleton, model.bindMatrix)
  merged.position.copy(model.position)
  merged.quaternion.copy(model.quaternion)
  merged.scale.copy(model.scale)
  merged.frustumCulled = false
  merged.visible = false
  model.parent!.add(merged)
  return merged
}

function isPlain(mesh: Mesh): mesh is SkinnedMesh {
  const { attributes, morphAttributes, index } = mesh.geometry
  return (
    mesh instanceof SkinnedMesh &&
    !Array.isArray(mesh.material) &&
    index !== null &&
    !Object.keys(morphAttributes).length &&
    !('avatarHairRest' in attributes) &&
    // The shade at its vertices.
    !(isPainted(mesh.material.userData) && mesh.material.vertexColors) &&
    ATTRIBUTES.every((name) => name in attributes)
  )
}

function isAlike(mesh: Mesh, first: Mesh): boolean {
  const [one, other] = [mesh as SkinnedMesh, first as SkinnedMesh]
  // Bones must be the same objects in the same order: skin indices are copied unchanged and are
  // then read against the first mesh's skeleton.
  const { bones } = other.skeleton
  return (
    one.material === other.material &&
    one.parent === other.parent &&
    one.matrix.equals(other.matrix) &&
    one.bindMatrix.equals(other.bindMatrix) &&
    one.skeleton.bones.length === bones.length &&
    one.skeleton.bones.every((bone, i) => bone === bones[i])
  )
}

function joined(geometries: readonly BufferGeometry[]): BufferGeometry {
  const whole = new BufferGeometry()
  const count = geometries.reduce((sum, { attributes }) => sum + attributes.position.count, 0)
  for (const name of ATTRIBUTES) {
    const { itemSize } = geometries[0].attributes[name]
    // getComponent turns normalized integers into fractions, so weights need floats here; skin
    // indices stay whole numbers.
    const values = new (name === 'skinIndex' ? Uint16Array : Float32Array)(count * itemSize)
    let at = 0
    for (const { attributes } of geometries)
      for (let vertex = 0; vertex < attributes[name].count; vertex++)
        for (let k = 0; k < itemSize; k++) values[at++] = attributes[name].getComponent(vertex, k)
    whole.setAttribute(name, new BufferAttribute(values, itemSize))
  }
  const triangles = new Uint32Array(geometries.reduce((sum, { index }) => sum + index!.count, 0))
  let [at, first] = [0, 0]
  for (const { index, attributes } of geometries) {
    // Each geometry counts its vertices from zero: after one with 100 vertices, index 2 of the
    // next becomes 102.
    for (let i = 0; i < index!.count; i++) triangles[at++] = first + index!.getX(i)
    first += attributes.position.count
  }
  return whole.setIndex(new BufferAttribute(triangles, 1))
}
