import { type Material, type Mesh, MeshDepthMaterial, RGBADepthPacking } from 'three'
import { type MaterialHook, setHook } from './material-hooks'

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

/** Puts a layer's shader on what is seen of a mesh: its shadow stays as it is. */
export function hookSurface({ material }: Mesh, layer: string, hook: MaterialHook): void {
  if (Array.isArray(material)) for (const one of material as Material[]) setHook(one, layer, hook)
  else setHook(material, layer, hook)
}
