import { MathUtils, Matrix4, type Object3D, SkinnedMesh, Vector3 } from 'three'
import { nameOf } from '../skeleton/frames'
import type { CharacterLibrary, PropSwing } from './character-library'

/** Known props whose rest shape needs turning about a bone of their own. */
const SWINGS: Readonly<Record<string, PropSwing>> = Object.freeze({
  Ac_Dodid_Bag: { bone: 'shoulder.r', z: -9, x: -7 },
})

/**
 * Moves props to where the library wants them at rest: only their bind matrices change, each once.
 * Expects a checked library.
 */
export function attachProps(
  nodes: ReadonlyMap<string, readonly Object3D[]>,
  { propRestOffsets = {}, propRestSwings = {} }: CharacterLibrary,
): void {
  const moved = new Set<SkinnedMesh>()
  for (const [name, offset] of Object.entries(propRestOffsets)) {
    const shift = new Matrix4().makeTranslation(...(offset as [number, number, number]))
    for (const mesh of skinnedMeshes(nodes, [name])) {
      if (moved.has(mesh)) continue
      moved.add(mesh)
      mesh.bindMatrix.premultiply(shift)
    }
  }
  const swung = new Set<SkinnedMesh>()
  for (const [name, swing] of Object.entries({ ...SWINGS, ...propRestSwings })) {
    for (const mesh of skinnedMeshes(nodes, [name])) {
      const turn = swung.has(mesh) ? null : swingAbout(mesh, swing)
      if (!turn) continue
      swung.add(mesh)
      mesh.bindMatrix.premultiply(turn)
    }
  }
}

/** Every skinned mesh at or below the nodes of these names. */
export function skinnedMeshes(
  nodes: ReadonlyMap<string, readonly Object3D[]>,
  names: readonly string[],
): SkinnedMesh[] {
  const meshes = new Set<SkinnedMesh>()
  for (const node of names.flatMap((name) => nodes.get(name) ?? [])) {
    node.traverse((child) => {
      if (child instanceof SkinnedMesh) meshes.add(child)
    })
  }
  return [...meshes]
}

/** The turn about the bone's bind place, or nothing when the mesh hasn't that bone. */
function swingAbout({ skeleton }: SkinnedMesh, { bone, x, z }: PropSwing): Matrix4 | null {
  const index = skeleton.bones.findIndex((candidate) => nameOf(candidate) === bone)
  const inverse = skeleton.boneInverses[index]
  if (!inverse) return null
  const pivot = new Vector3().setFromMatrixPosition(inverse.clone().invert())
  return new Matrix4()
    .makeTranslation(pivot)
    .multiply(new Matrix4().makeRotationX(MathUtils.degToRad(x)))
    .multiply(new Matrix4().makeRotationZ(MathUtils.degToRad(z)))
    .multiply(new Matrix4().makeTranslation(pivot.negate()))
}
