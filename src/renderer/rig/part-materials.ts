import { type Material, type Mesh, MeshDepthMaterial, type Object3D, SkinnedMesh } from 'three'

/**
 * Gives meshes of different kinds materials of their own, by the same name, and each mesh one for its shadow.
 * The rendering library keeps one program ready for a material: shared between a mesh with face shapes and one
 * without, it would be looked up anew for each of them in every frame, which took a third of the frame's script time.
 */
export function partMaterials(model: Object3D): void {
  const kinds = new Map<Material, Map<string, Material>>()
  const own = (material: Material, kind: string): Material => {
    const known = kinds.get(material) ?? new Map<string, Material>()
    kinds.set(material, known)
    const found = known.get(kind) ?? (known.size > 0 ? material.clone() : material)
    // Else it is drawn twice, back and front, and looked up for both. On one dark fringe nobody sees the difference.
    if (material.userData.avatarPortrait === 'lash') found.forceSinglePass = true
    known.set(kind, found)
    return found
  }
  model.traverse((node) => {
    const mesh = node as Partial<Mesh>
    if (!mesh.isMesh || !mesh.material) return
    mesh.customDepthMaterial ??= new MeshDepthMaterial()
    const kind = kindOf(mesh as Mesh)
    mesh.material = Array.isArray(mesh.material)
      ? mesh.material.map((material) => own(material, kind))
      : own(mesh.material, kind)
  })
}

/** All about a mesh that decides which program draws it. */
function kindOf(mesh: Mesh): string {
  const { attributes, morphAttributes } = mesh.geometry
  const tangents = 'tangent' in attributes
  const shapes = Object.keys(morphAttributes)
  return [mesh instanceof SkinnedMesh, attributes.color?.itemSize, tangents, ...shapes].join()
}
