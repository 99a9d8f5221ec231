import { type Material, type MeshPhysicalMaterial, type Object3D, SkinnedMesh, type Texture } from 'three'
import { type BodyMask, createBodyMask } from '../skin/body-mask'
import { keepHands } from '../skin/kept-hands'
import { setHook } from '../skin/material-hooks'
import { materialsOf } from '../skin/materials-of'
import { isPainted, UNDER_LAMPS } from '../skin/painted-colours'
import { SKIN_WRAP } from '../skin/skin-wrap'
import type { Avatar3DAppearance } from './avatar3d-appearance'
import { portraitLights, STYLES } from './lighting'
import type { LightingStyle } from './look-selection'
import type { Traits } from './traits'

/** What the styles change of a material, as it came with the model. */
export interface LoadedSurface {
  readonly roughness: number
  readonly ior: number
  readonly envMap: Texture | null
  readonly envMapIntensity: number
}

/** An eye's clear front: wet, and mirroring the room. */
const CORNEA = Object.freeze({ roughness: 0.035, ior: 1.376, envMapIntensity: 1.05 })

export const isSkin = ({ name, userData }: Material): boolean =>
  userData.avatarSurface === 'skin' || /^(Top_Zov01A_M|Top_Sara01A_M(\.\d+)?)$/.test(name)

const isCornea = ({ name, userData }: Material): boolean =>
  userData.avatarSurface === 'cornea' || /^Hed_clr_M(\.\d+)?$/.test(name)

/** Whether a character asks for portrait shading, by any of her materials. */
export function wantsPortrait(model: Object3D): boolean {
  let wants = false
  model.traverse((node) => {
    wants ||= materialsOf(node).some(
      ({ name, userData }) => name === 'Top_Zov01A_M' || userData.avatarPortrait,
    )
  })
  return wants
}

/** Every material of a model with what it came with. */
export function readSurfaces(model: Object3D, { browColour }: Traits): Map<Material, LoadedSurface> {
  const surfaces = new Map<Material, LoadedSurface>()
  model.traverse((node) => {
    for (const material of materialsOf(node)) {
      if (surfaces.has(material)) continue
      const { roughness, ior, envMap, envMapIntensity, color } = material as MeshPhysicalMaterial
      surfaces.set(material, { roughness, ior, envMap, envMapIntensity })
      if (browColour && material.name === 'Eyebrows') color.set(browColour)
    }
  })
  return surfaces
}

/** A mask for every material that outfits may cut. */
export function bindMasks(materials: readonly Material[]): Map<Material, BodyMask> {
  const masks = new Map<Material, BodyMask>()
  for (const material of materials) {
    if (!material.userData.avatarBodyMasks) continue
    const mask = createBodyMask(sparesHands(material))
    setHook(material, 'body-mask', mask.hook)
    masks.set(material, mask)
  }
  return masks
}

/** Keeps masks off the hands of a mesh whose material asks for it. */
export function guardHands(node: Object3D): void {
  if (node instanceof SkinnedMesh && materialsOf(node).some(sparesHands)) keepHands(node)
}

/** Puts the scene and her surfaces into a lighting style. */
export function applyStyle(appearance: Avatar3DAppearance, style: LightingStyle): void {
  const { avatar, environmentTarget } = appearance
  const { scene, renderer } = avatar
  const { toneMapping, exposure, environment } = STYLES[style]
  const enhanced = style !== 'classic'
  const surfaces = [...appearance.materials.keys()]
  if (avatar.studioLights) avatar.studioLights.visible = !enhanced
  if (!appearance.lights) {
    appearance.lights = portraitLights()
    scene.add(appearance.lights)
  }
  appearance.lights.visible = enhanced
  renderer.toneMapping = toneMapping
  renderer.toneMappingExposure = exposure
  const around = enhanced ? environmentTarget : null
  scene.environment = around?.texture ?? appearance.originalEnvironment()
  scene.environmentRotation.set(0, around ? appearance.environmentRotation : 0, 0)
  scene.environmentIntensity = environment
  // A portrait has lamps and a film of its own, and sees to this itself.
  const paints = !appearance.portrait && surfaces.some(({ userData }) => isPainted(userData))
  for (const [material, baseline] of appearance.materials) {
    if (paints && 'isMeshStandardMaterial' in material)
      setHook(material, 'lamp-paint', enhanced ? UNDER_LAMPS : null)
    if (isSkin(material)) setHook(material, 'skin-wrap', enhanced ? SKIN_WRAP : null)
    // Its own reflections have a strength of their own only with the surroundings on the material itself.
    if (isCornea(material)) polish(material, enhanced ? { ...CORNEA, envMap: scene.environment } : baseline)
    if ('envMapRotation' in material) {
      ;(material as MeshPhysicalMaterial).envMapRotation.copy(scene.environmentRotation)
    }
  }
}

function polish(material: Material, values: LoadedSurface): void {
  Object.assign(material, values)
  material.needsUpdate = true
}

const sparesHands = ({ userData }: Material): boolean =>
  Boolean(userData.avatarBodyMasks && userData.avatarBodyMaskProtectHands)
