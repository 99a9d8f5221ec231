import type { Avatar3DAppearance } from '../options/avatar3d-appearance'
import type { Avatar3D } from '../renderer/avatar3d'
import { AvatarPortrait } from './avatar3d-portrait'
import { loadAreaTables } from './light-rig'

/** Readies all that the portrait of a character will need from her first frame on at her quality. */
export async function makePortrait(
  avatar: Avatar3D,
): Promise<(avatar: Avatar3D, appearance: Avatar3DAppearance) => AvatarPortrait> {
  // Without them, plain lamps stand in.
  if (avatar.renderProfile.performance !== 'minimal') await loadAreaTables().catch(() => {})
  return (one, appearance) => new AvatarPortrait(one, appearance)
}
