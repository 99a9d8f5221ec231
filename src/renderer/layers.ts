import { garmentOutfit } from '../looks/garment-outfit'
import { makeFooting } from '../motion/feet/footing'
import { Avatar3DAppearance } from '../options/avatar3d-appearance'
import { Avatar3DOptions } from '../options/avatar3d-options'
import { AvatarArmShape } from '../skin/avatar3d-arm-shape'
import { AvatarClearance } from '../skin/avatar3d-clearance'
import { AvatarClothOcclusion } from '../skin/avatar3d-cloth-occlusion'
import { AvatarHairClearance } from '../skin/avatar3d-hair-clearance'
import { headAttachments } from '../skin/avatar3d-head-attachments'
import { AvatarHipCorrective } from '../skin/avatar3d-hip-corrective'
import { AvatarVolumeSkin } from '../skin/avatar3d-volume'
import { coverMask } from '../skin/cover-mask'
import { hairClearance } from '../skin/hair-capsules'
import type { LayerMakers } from './layer-makers'

/** Every layer of a character, composed with what it needs. */
export const LAYERS: LayerMakers = {
  coverMask,
  resources: async (avatar) => {
    const { AvatarResources } = await import('./textures/residency')
    return new AvatarResources(avatar, LAYERS.fitGarment)
  },
  volumeSkin: (avatar, meshes, options) => new AvatarVolumeSkin(avatar, meshes, options),
  armShape: (avatar, meshes) => new AvatarArmShape(avatar, meshes),
  hipCorrective: (avatar) => new AvatarHipCorrective(avatar),
  clearance: (avatar, config) => new AvatarClearance(avatar, config),
  hairContact: (avatar) => {
    if (avatar.characterId === 'sarah') return new AvatarHairClearance(avatar)
    const config = hairClearance(avatar)
    return config && new AvatarClearance(avatar, config)
  },
  clothOcclusion: (avatar) => new AvatarClothOcclusion(avatar),
  appearance: (avatar) => new Avatar3DAppearance(avatar),
  options: (avatar, library) =>
    new Avatar3DOptions(avatar, library, { makeFooting, composeOutfit: garmentOutfit }),
  headAttachments,
  motion: async (options, library) => {
    const { Avatar3DMotion } = await import('../motion/avatar3d-motion')
    const { ClipHands } = await import('../motion/clip-hands')
    const { HipContact } = await import('../hands/hip-contact')
    const posture = await import('../talk/talk-posture')
    const { avatar } = options
    const layers = { hands: new ClipHands(avatar), palm: new HipContact(avatar), posture }
    return new Avatar3DMotion(options, layers).load(library)
  },
  hands: async (avatar) => {
    const { AvatarHands } = await import('../hands/avatar3d-hands')
    const { AvatarArmJoints } = await import('../skin/avatar3d-arm-joints')
    return new AvatarHands(avatar, new AvatarArmJoints(avatar))
  },
  talk: async (avatar) => {
    const { AvatarTalk } = await import('../talk/avatar-talk')
    const { TalkRest } = await import('../hands/talk-rest')
    return new AvatarTalk(avatar, {
      now: () => performance.now(),
      later: (act, ms) => setTimeout(act, ms),
      resting: avatar.options && new TalkRest(avatar).hold,
    })
  },
  inertia: async (avatar) => {
    const { AvatarInertia } = await import('../hands/avatar3d-inertia')
    return new AvatarInertia(avatar, avatar.handLayer!)
  },
}
