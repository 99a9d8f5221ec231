/*
 * Supplies the table of makers from which a character's layers are built, tying each class to the
 * avatar state it needs. The surface layers use code imported along with the table, while motion,
 * hands, talk, inertia and the pose director share one module that is imported dynamically. The
 * order of calls matters: the garment fit has to be on the avatar before the clearance and
 * appearance makers run, since both read it there.
 */
import { garmentOutfit } from '../looks/garment-outfit'
import { makeFooting } from '../motion/feet/footing'
import { type AppearanceLayers, Avatar3DAppearance } from '../options/avatar3d-appearance'
import { Avatar3DOptions } from '../options/avatar3d-options'
import { wantsPortrait } from '../options/surfaces'
import { AvatarFace } from '../portrait/avatar3d-face'
import { AvatarClearance } from '../skin/cloth/avatar3d-clearance'
import { AvatarClothOcclusion } from '../skin/cloth/avatar3d-cloth-occlusion'
import { coverMask } from '../skin/cover-mask'
import { garmentFit } from '../skin/fits/garment-fit'
import { AvatarHairClearance } from '../skin/hair/avatar3d-hair-clearance'
import { hangingHair } from '../skin/hair/avatar3d-hanging-hair'
import { headAttachments } from '../skin/hair/avatar3d-head-attachments'
import { hairClearance } from '../skin/hair/hair-capsules'
import { AvatarArmShape } from '../skin/volume/avatar3d-arm-shape'
import { AvatarHipCorrective } from '../skin/volume/avatar3d-hip-corrective'
import { AvatarVolumeSkin } from '../skin/volume/avatar3d-volume'
import type { LayerMakers } from './layer-makers'
import { part } from './patience'
import { AvatarResources } from './textures/residency'
import { startCompiling } from './warm-up'

/** Every layer of a character, composed with what it needs. */
export const LAYERS: LayerMakers = {
  preparePrograms: startCompiling,
  coverMask,
  resources: async (avatar) => new AvatarResources(avatar),
  garmentFit,
  volumeSkin: (avatar, meshes, options) => new AvatarVolumeSkin(avatar, meshes, options),
  armShape: (avatar, meshes) => new AvatarArmShape(avatar, meshes),
  hipCorrective: (avatar) => new AvatarHipCorrective(avatar),
  // The fit's own legs replace those of the library, so they must stand after the spread. Without
  // a fit, or with one that names no legs, the library's stay.
  clearance: (avatar, config) =>
    new AvatarClearance(avatar, { ...config, legs: avatar.garmentFit?.legs ?? config.legs }),
  hangingHair,
  // Long hair is decided first and never asks for capsules. For other hair an empty config is
  // handed back as it is, so the slot stays empty.
  hairContact: (avatar) => {
    if (avatar.traits.longHair) return new AvatarHairClearance(avatar)
    const config = hairClearance(avatar)
    return config && new AvatarClearance(avatar, config)
  },
  clothOcclusion: (avatar) => new AvatarClothOcclusion(avatar),
  // Needs the model in place. The portrait code is awaited only for a model that wants it, and a
  // failure there rejects the maker, which the load sequence doesn't turn into a missing layer.
  appearance: async (avatar) => {
    const layers: AppearanceLayers = {
      face: (one, appearance) => new AvatarFace(one, appearance),
      paintSweater: avatar.garmentFit?.paintSweater,
    }
    if (!wantsPortrait(avatar.model!)) return new Avatar3DAppearance(avatar, layers)
    const { makePortrait } = await portrait()
    return new Avatar3DAppearance(avatar, { ...layers, portrait: await makePortrait(avatar) })
  },
  options: (avatar, library) =>
    new Avatar3DOptions(avatar, library, { makeFooting, composeOutfit: garmentOutfit }),
  headAttachments,
  motion: async (options, library) => (await late()).motion(options, library),
  hands: async (avatar) => (await late()).hands(avatar),
  talk: async (avatar) => (await late()).talk(avatar),
  inertia: async (avatar) => (await late()).inertia(avatar),
  poseDirector: async (avatar) => (await late()).poseDirector(avatar),
}

const portrait = part(() => import('../portrait/make-portrait'))
const lateLayers = part(() => import('./late-layers'))
/**
 * Rejects when the module can't be had, and with it whichever of the five makers asked.
 */
const late = async () => (await lateLayers()).LATE_LAYERS

// Every character needs them: they come while the page starts. Whoever finds them missing asks again, and tells.
late().catch(() => {})
