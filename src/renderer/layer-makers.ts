import type { Material } from 'three'
import type { AvatarHands } from '../hands/avatar3d-hands'
import type { AvatarInertia } from '../hands/inertia/avatar3d-inertia'
import type { Avatar3DMotion } from '../motion/avatar3d-motion'
import type { Avatar3DAppearance } from '../options/avatar3d-appearance'
import type { Avatar3DOptions } from '../options/avatar3d-options'
import type { CharacterLibrary } from '../options/character-library'
import type { AvatarPoseDirector } from '../poses/avatar-pose-director'
import type { ClearanceConfig } from '../skin/cloth/clearance-config'
import type { AvatarTalk } from '../talk/avatar-talk'
import type { Avatar3D } from './avatar3d'
import type * as slots from './slots'
import type { AvatarResources } from './textures/residency'

/** Which vertices of a mesh keep their volume when a limb bends. */
export interface VolumeSkinOptions {
  armOnly?: boolean
  armBlend?: readonly [low: number, high: number]
  segmentBlend?: boolean
  /** Names of further bones that count when only her arms do. */
  bones?: readonly string[]
}

/**
 * What makes each layer of a character. A layer without a maker leaves its slot empty
 * and the character lives without it. Those given as promises load their code on first use.
 */
export interface LayerMakers {
  /** Compiles what shows of her while the rest of her is built. */
  preparePrograms?(avatar: Avatar3D): void
  resources?(avatar: Avatar3D): Promise<AvatarResources>
  /** Lets an alpha-cutout material fade at its edges. */
  coverMask?(material: Material): void
  /** Null for clothes that fit as they come. */
  garmentFit?(clothes: string | undefined): Promise<slots.GarmentFit> | null
  volumeSkin?(avatar: Avatar3D, meshes: readonly string[], options: VolumeSkinOptions): slots.AvatarVolumeSkin
  armShape?(avatar: Avatar3D, meshes: readonly string[]): slots.AvatarArmShape
  hipCorrective?(avatar: Avatar3D): slots.AvatarHipCorrective
  clearance?(avatar: Avatar3D, config: ClearanceConfig): slots.AvatarClearance
  /** Null for a character whose hair has no joints that hang. */
  hangingHair?(avatar: Avatar3D): slots.AvatarHangingHair | null
  /** Her hair's own clearance, or null when her hair needs none. */
  hairContact?(avatar: Avatar3D): slots.AvatarHairClearance | slots.AvatarClearance | null
  clothOcclusion?(avatar: Avatar3D): slots.AvatarClothOcclusion
  appearance?(avatar: Avatar3D): Promise<Avatar3DAppearance>
  options?(avatar: Avatar3D, library: CharacterLibrary): Avatar3DOptions
  /** Null for a character whose hair hangs from her head. */
  headAttachments?(avatar: Avatar3D): slots.AvatarHeadAttachments | null
  motion?(options: Avatar3DOptions, library: string): Promise<Avatar3DMotion>
  hands?(avatar: Avatar3D): Promise<AvatarHands>
  talk?(avatar: Avatar3D): Promise<AvatarTalk>
  inertia?(avatar: Avatar3D): Promise<AvatarInertia>
  poseDirector?(avatar: Avatar3D): Promise<AvatarPoseDirector>
}
