import type { Material, Mesh, Object3D } from 'three'

/** A node's materials; none for one that is no mesh. */
export function materialsOf(node: Object3D): readonly Material[] {
  const { material } = node as Partial<Mesh>
  if (!material) return []
  return Array.isArray(material) ? material : [material]
}
