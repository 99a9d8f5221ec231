import {
  type DirectionalLightShadow,
  DoubleSide,
  type Material,
  type Mesh,
  MeshBasicMaterial,
  MeshDepthMaterial,
  type Object3D,
  RGBADepthPacking,
} from 'three'
import { type MaterialHook, setHook } from '../skin/material-hooks'
import { materialsOf } from '../skin/materials-of'
import type { AvatarPortrait } from './avatar3d-portrait'
import type { SurfaceBaseline } from './surface-baseline'
import type { SurfaceKind } from './surface-kind'

/** A mesh of hers with what it does outside the studio. */
export interface PortraitMesh {
  readonly mesh: Mesh
  readonly castShadow: boolean
  readonly receiveShadow: boolean
  readonly renderOrder: number
  readonly depthMaterial: Material | undefined
  /** For hair alone: throws the shadow of single strands. */
  readonly shadow?: MeshDepthMaterial
}

/** Sorted strands come after the eyes' reflections. */
export const STRANDS_ORDER = 10

/** Wherever a strand is thinner than this it throws no shadow, whatever the visible hair leaves out. */
const STRAND_SHADOW: MaterialHook = {
  name: 'Hair shadow',
  key: 'avatar-hair-shadow-v1',
  fragment: [['#include <alphatest_fragment>', 'if ( diffuseColor.a < 0.55 ) discard;']],
}

export function readMeshes(
  model: Object3D,
  surfaces: ReadonlyMap<Material, SurfaceBaseline>,
): PortraitMesh[] {
  const meshes: PortraitMesh[] = []
  model.traverse((node) => {
    if (!('isMesh' in node)) return
    const mesh = node as Mesh
    const { castShadow, receiveShadow, renderOrder, customDepthMaterial: depthMaterial } = mesh
    const hair = materialsOf(mesh).some((material) => surfaces.get(material)?.kind === 'hair')
    const shadow = hair ? strandShadow() : undefined
    meshes.push({ mesh, castShadow, receiveShadow, renderOrder, depthMaterial, shadow })
  })
  return meshes
}

function strandShadow(): MeshDepthMaterial {
  const shadow = new MeshDepthMaterial({ depthPacking: RGBADepthPacking, side: DoubleSide, alphaTest: 0.55 })
  setHook(shadow, 'hair-shadow', STRAND_SHADOW)
  return shadow
}

/**
 * Eyes lie in their sockets and lashes on the skin: in the shadow of all of her, they are finer than its blur. Other
 * materials tell so themselves.
 */
const FINE: ReadonlySet<SurfaceKind | undefined> = new Set(['cornea', 'iris', 'lash'])

/** In the studio all of her throws shadows but what nobody would miss there: each mesh is drawn once more for it. */
export function castShadows({ active, authored, meshes, materials }: AvatarPortrait): void {
  for (const { mesh, castShadow, receiveShadow, renderOrder, depthMaterial, shadow } of meshes) {
    const [material] = materialsOf(mesh)
    const kind = materials.get(material)?.kind
    // What no lamp lights is a painted glint or shade.
    const isFine = FINE.has(kind) || material?.userData.avatarShadowless === true
    const throws = !isFine && !(material instanceof MeshBasicMaterial)
    mesh.renderOrder = authored && shadow ? STRANDS_ORDER : renderOrder
    mesh.castShadow = active ? throws : castShadow
    mesh.receiveShadow = active ? kind !== 'cornea' : receiveShadow
    if (shadow) mesh.customDepthMaterial = active ? shadow : depthMaterial
  }
}

/** Makes the shadow as fine as the quality asks; its map is made anew only when its size changes. */
export function sizeShadows(shadow: DirectionalLightShadow, best: boolean): void {
  const size = best ? 2048 : 1024
  shadow.radius = best ? 8 : 4
  shadow.blurSamples = best ? 16 : 8
  if (shadow.mapSize.x === size) return
  shadow.mapSize.set(size, size)
  shadow.dispose()
  shadow.map = null
  shadow.mapPass = null
}
