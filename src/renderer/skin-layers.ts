/*
 * Chooses which meshes each skin layer works on, from the character's traits and library, and
 * stores what the makers return on the avatar. A maker that is absent leaves null in its slot.
 */
import { type Mesh, type Object3D, SkinnedMesh } from 'three'
import type { CharacterLibrary } from '../options/character-library'
import { nameOf } from '../skeleton/frames'
import type { Avatar3D } from './avatar3d'
import type { LayerMakers, VolumeSkinOptions } from './layer-makers'

/** The layers that deform her skin, in the order their shaders are chained. */
export function buildSkin(avatar: Avatar3D, library: CharacterLibrary | null, make: LayerMakers): void {
  const { hipCorrected, joinedMeshes } = avatar.traits
  const volume = volumeMeshes(avatar, library)
  if (volume) avatar.volumeSkin = make.volumeSkin?.(avatar, volume.meshes, volume.options) ?? null
  if (library?.preserveArmShape || joinedMeshes) {
    // Joined meshes go first here, whereas `volumeMeshes` prefers the library's list.
    const meshes = joinedMeshes ?? library?.preserveVolumeNodes ?? []
    avatar.armShape = make.armShape?.(avatar, meshes) ?? null
  }
  if (hipCorrected) avatar.hipCorrective = make.hipCorrective?.(avatar) ?? null
}

/**
 * Takes the library's own list if it names any mesh, then joined meshes, then every skinned mesh
 * where the arms are whole. Null means no volume layer.
 */
function volumeMeshes(
  { traits, model }: Avatar3D,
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
  const { joinedMeshes, wholeArms } = traits
  if (joinedMeshes) return { meshes: joinedMeshes, options: { armOnly: true, segmentBlend: true } }
  // An empty list is an author's "none".
  if (!wholeArms || Array.isArray(authored)) return null
  // Reached only without a list from the library; the model must be loaded by now, as its meshes
  // are looked up.
  return { meshes: skinnedMeshNames(model!), options: { armOnly: true, segmentBlend: false } }
}

function skinnedMeshNames(model: Object3D): string[] {
  // Meshes that share a name are listed once.
  const names = new Set<string>()
  model.traverse((node) => {
    if (node instanceof SkinnedMesh) names.add(nameOf(node as Mesh))
  })
  return [...names]
}
