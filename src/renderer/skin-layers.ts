import { type Mesh, type Object3D, SkinnedMesh } from 'three'
import type { CharacterLibrary } from '../options/character-library'
import { nameOf } from '../skeleton/frames'
import type { Avatar3D } from './avatar3d'
import type { LayerMakers, VolumeSkinOptions } from './layer-makers'

/** A character whose sweater and body are skinned as one. */
const CONNECTED_BODY = 'father'
const CONNECTED_MESHES = ['Base_Body', 'Layered_sweater']
/** Characters whose arms keep their volume unless their library says otherwise. */
const VOLUME_ARMS = new Set([CONNECTED_BODY, 'sarah', 'zov'])
const HIP_CORRECTED = new Set(['sarah', 'seraphim'])

/** The layers that deform her skin, in the order their shaders are chained. */
export function buildSkin(avatar: Avatar3D, library: CharacterLibrary | null, make: LayerMakers): void {
  const id = avatar.characterId
  const volume = volumeMeshes(avatar, library)
  if (volume) avatar.volumeSkin = make.volumeSkin?.(avatar, volume.meshes, volume.options) ?? null
  if (library?.preserveArmShape || id === CONNECTED_BODY) {
    const meshes = id === CONNECTED_BODY ? CONNECTED_MESHES : (library?.preserveVolumeNodes ?? [])
    avatar.armShape = make.armShape?.(avatar, meshes) ?? null
  }
  if (id && HIP_CORRECTED.has(id)) avatar.hipCorrective = make.hipCorrective?.(avatar) ?? null
}

function volumeMeshes(
  { characterId: id, model }: Avatar3D,
  library: CharacterLibrary | null,
): { meshes: readonly string[]; options: VolumeSkinOptions } | null {
  const authored = library?.preserveVolumeNodes
  if (Array.isArray(authored) && authored.length > 0) {
    const options = {
      armOnly: library?.preserveVolumeArmsOnly === true,
      armBlend: library?.preserveVolumeArmBlend,
      segmentBlend: library?.preserveVolumeSegmentBlend === true,
      bones: library?.preserveVolumeBones,
    }
    return { meshes: authored, options }
  }
  const connected = id === CONNECTED_BODY
  // An empty list is an author's "none"; only the connected body overrules it.
  if (!id || !VOLUME_ARMS.has(id) || (Array.isArray(authored) && !connected)) return null
  const meshes = connected ? CONNECTED_MESHES : skinnedMeshNames(model!)
  return { meshes, options: { armOnly: true, segmentBlend: connected } }
}

function skinnedMeshNames(model: Object3D): string[] {
  const names = new Set<string>()
  model.traverse((node) => {
    if (node instanceof SkinnedMesh) names.add(nameOf(node as Mesh))
  })
  return [...names]
}
