import { type Document, type Material, TextureInfo } from '@gltf-transform/core'
import { KHRMaterialsIOR, KHRMaterialsSpecular, KHRMaterialsUnlit } from '@gltf-transform/extensions'
import type { Vec3 } from '../forms/vec3'
import type { Look, TextureFile } from '../gltf/model'
import { linear } from '../gltf/png'
import type { HeadLooks } from '../person/head'
import { SKIN_NAME } from './skin-names'

function skinLook(picture: TextureFile): Look {
  return {
    name: SKIN_NAME,
    picture,
    roughness: 0.52,
    extras: {
      avatarSurface: 'skin',
      avatarPortrait: 'skin',
      avatarBodyMasks: true,
      avatarBodyMaskProtectHands: true,
    },
    finish: specular(0.55),
  }
}

function irisLook(picture: TextureFile): Look {
  return {
    name: 'Hed_Eye_M',
    picture,
    roughness: 0.6,
    extras: { avatarPortrait: 'iris', avatarPortraitProfile: 'painted' },
    finish: specular(0.08),
  }
}

/**
 * Her eyes are larger than life, and so is what they mirror: all of it would lie on them like a film, and from the
 * side, where everything clear mirrors most, they would be white.
 */
const MIRRORING = 0.07

const CORNEA: Look = {
  name: 'Hed_Cornea_M',
  colour: [0.02, 0.02, 0.025],
  roughness: 0.1,
  extras: { avatarSurface: 'cornea', avatarPortrait: 'cornea', avatarPortraitProfile: 'painted' },
  finish: (material, document) => {
    const ior = document.createExtension(KHRMaterialsIOR).createIOR().setIOR(1.376)
    material.setExtension('KHR_materials_ior', ior)
    specular(MIRRORING)(material, document)
    clear(material, 0.07)
  },
}

/** Opaque, so that nothing clear in front of the eye is ever drawn over it. */
const GLINT: Look = { name: 'Hed_Glint_M', finish: unlit }
const SHADE: Look = {
  name: 'Hed_Shade_M',
  finish: (material, document) => {
    clear(material, 1)
    unlit(material, document)
  },
}

const LASH: Look = {
  name: 'Hed_Lash_M',
  colour: linear('#24130d'),
  roughness: 0.55,
  bothSides: true,
  extras: { avatarPortrait: 'lash' },
  finish: (material, document) => {
    specular(0.3)(material, document)
    clear(material, 1)
  },
}

/** Lighter than the brows painted under these hairs, which skin shines through: in the same colour they are scratches. */
const BROWS: Look = {
  name: 'Hed_Brow_M',
  colour: linear('#764b3a'),
  roughness: 0.75,
  bothSides: true,
  extras: { avatarShadowless: true },
  finish: specular(0.25),
}

const TEETH: Look = {
  name: 'Hed_Teeth_M',
  roughness: 0.34,
  extras: { avatarShadowless: true },
  finish: specular(0.02),
}

export const NAILS: Look = {
  name: 'Base_Nails_M',
  colour: linear('#e8a89e'),
  roughness: 0.3,
  extras: { avatarShadowless: true },
  finish: specular(0.6),
}

export const FACE_LOOKS: HeadLooks = {
  skin: skinLook,
  iris: irisLook,
  cornea: CORNEA,
  glint: GLINT,
  shade: SHADE,
  lash: LASH,
  brow: BROWS,
  teeth: TEETH,
}

export function hairLook(picture: TextureFile): Look {
  return {
    name: 'Hed_Hair_M',
    picture,
    roughness: 0.6,
    bothSides: true,
    extras: { avatarPortrait: 'hair', avatarPortraitProfile: 'painted' },
    finish(material, document) {
      specular(0.36, [1, 0.74, 0.56])(material, document)
      // Going on with its first row, the picture would lay the light of the tips over the roots.
      material.getBaseColorTextureInfo()!.setWrapT(TextureInfo.WrapMode.CLAMP_TO_EDGE)
    },
  }
}

/**
 * Strands that lie loose on her hair. By its name the material takes the colours of the hair; it is drawn as lashes
 * are, for what counts as hair and lets light through would be sorted in every frame.
 */
export function strandsLook(picture: TextureFile): Look {
  const look = hairLook(picture)
  return {
    ...look,
    bothSides: false,
    extras: { avatarPortrait: 'lash', avatarPortraitProfile: 'painted' },
    finish(material, document) {
      look.finish!(material, document)
      clear(material, 1)
    },
  }
}

/** How strongly a surface mirrors light that it does not take up, and in what colour (linear). */
export function specular(strength: number, colour: Vec3 = [1, 1, 1]) {
  return (material: Material, document: Document): void => {
    const extension = document.createExtension(KHRMaterialsSpecular).createSpecular()
    material.setExtension(
      'KHR_materials_specular',
      extension.setSpecularFactor(strength).setSpecularColorFactor([...colour]),
    )
  }
}

/** Shows what lies behind; what it mirrors is dimmed alike. */
function clear(material: Material, opacity: number): void {
  const [r, g, b] = material.getBaseColorFactor()
  material.setAlphaMode('BLEND').setBaseColorFactor([r, g, b, opacity])
}

function unlit(material: Material, document: Document): void {
  material.setExtension('KHR_materials_unlit', document.createExtension(KHRMaterialsUnlit).createUnlit())
}
