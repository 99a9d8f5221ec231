import { type Material, type Mesh, MeshDepthMaterial, RGBADepthPacking } from 'three'
import { copyBefore, type MaterialHook, setHook } from './material-hooks'

/**
 * Puts a layer's shader on everything that draws a mesh, its shadow included. Cheap where it is there already:
 * to be called every frame, because looks and styles bring materials of their own.
 */
export function deformMesh(mesh: Mesh, layer: string, hook: MaterialHook): void {
  hookSurface(mesh, layer, hook)
  mesh.customDepthMaterial ??= new MeshDepthMaterial({ depthPacking: RGBADepthPacking })
  setHook(mesh.customDepthMaterial, layer, hook)
  if (mesh.customDistanceMaterial) setHook(mesh.customDistanceMaterial, layer, hook)
}

/** What lays the meshes that are made of a material. */
const laidBy = new WeakMap<Material, { readonly layer: string; readonly hook: MaterialHook }>()

/**
 * The same for a layer that lays loose things, each by numbers of its own, such as hair and a skirt: a material that two of
 * them share would lay both by those of the first. So the second gets one of its own, by the same name.
 */
export function layMesh(mesh: Mesh, layer: string, hook: MaterialHook): void {
  const { material } = mesh
  if (!Array.isArray(material)) mesh.material = ownMaterial(material, layer, hook)
  else for (let i = 0; i < material.length; i++) material[i] = ownMaterial(material[i], layer, hook)
  deformMesh(mesh, layer, hook)
}

function ownMaterial(material: Material, layer: string, hook: MaterialHook): Material {
  const laid = laidBy.get(material)
  if (laid?.hook === hook) return material
  const own = laid ? copyBefore(laid.layer, material) : material
  laidBy.set(own, { layer, hook })
  return own
}

/** Puts a layer's shader on what is seen of a mesh: its shadow stays as it is. */
export function hookSurface({ material }: Mesh, layer: string, hook: MaterialHook): void {
  if (Array.isArray(material)) for (const one of material as Material[]) setHook(one, layer, hook)
  else setHook(material, layer, hook)
}
