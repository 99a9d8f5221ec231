import { DoubleSide, type Material, MeshBasicMaterial, type MeshPhysicalMaterial } from 'three'
import { type MaterialHook, setHook } from '../skin/material-hooks'
import { isPainted } from '../skin/painted-colours'
import { AREA_SHADOW } from './area-shadow'
import type { AvatarPortrait } from './avatar3d-portrait'
import { restore, type SurfaceBaseline, type SurfaceValues } from './surface-baseline'
import {
  CLEAR_IRIS,
  FILM_IRIS,
  FILM_PAINT,
  FILM_SKIN,
  hairVolume,
  LIFTED_IRIS,
  SMALL_GLINT,
  STRAND_FILTER,
  skinTint,
  wrappedSkin,
} from './surface-hooks'
import type { SurfaceKind } from './surface-kind'
import { sortStrands, tuneSurface } from './tune-surface'

/**
 * These have a strength of reflections of their own, which counts only with the surroundings on the
 * material itself.
 */
const MIRRORING: ReadonlySet<SurfaceKind> = new Set(['hair', 'scalp', 'lash', 'cornea'])

/** How film takes her own colours; all the others alike. */
const PAINTS: Partial<Record<SurfaceKind, MaterialHook>> = { skin: FILM_SKIN, iris: FILM_IRIS }

/** Hair that lets light through where others let it bounce. */
const CLEAR_HAIR: SurfaceValues = Object.freeze({ metalness: 0, roughness: 0.65 })
const CLEAR_HAIR_SPECULAR = 0.15

/** Gives each of her surfaces its look in the style that the scene is lit for. */
export function styleSurfaces(portrait: AvatarPortrait): void {
  const { active, authored, calibration, maps, materials, appearance } = portrait
  for (const [material, baseline] of materials) {
    restore(material, baseline)
    if (authored && baseline.kind === 'hair') sortStrands(material)
    if (active) {
      tuneSurface(material, baseline, { authored, skinAO: maps.skinAO })
      if (calibration) calibrate(portrait, material as MeshPhysicalMaterial, baseline)
      reflect(portrait, material as MeshPhysicalMaterial, baseline.kind)
      if (baseline.kind === 'skin') setHook(material, 'skin-wrap', null)
    }
    setHook(material, 'portrait', active ? hookOf(portrait, material, baseline.kind) : null)
    material.needsUpdate = true
  }
  const painted = [...materials.keys()].some(({ userData }) => isPainted(userData))
  for (const material of appearance.materials.keys()) {
    const lit = active && calibration && 'isMeshStandardMaterial' in material
    setHook(material, 'portrait-shadow', lit ? AREA_SHADOW : null)
    const kind = materials.get(material)?.kind
    setHook(material, 'portrait-paint', lit && painted ? ((kind && PAINTS[kind]) ?? FILM_PAINT) : null)
    // What no lamp lights and nothing shines through is, on a painted character, a glint.
    const isGlint = material instanceof MeshBasicMaterial && !material.transparent
    setHook(material, 'portrait-glint', active && painted && isGlint ? SMALL_GLINT : null)
  }
}

/** Some characters' surfaces are slow to draw from both sides. */
export function drawOnce({ avatar, active, profile, materials }: AvatarPortrait): void {
  if (!avatar.traits.slowSurfaces) return
  for (const [material, { kind, values }] of materials) {
    if (kind === 'hair') continue
    const cheap = active && profile === 'minimal' && material.transparent && material.side === DoubleSide
    material.forceSinglePass = cheap || values.forceSinglePass === true
  }
}

function calibrate(
  { calibration }: AvatarPortrait,
  material: MeshPhysicalMaterial,
  { kind, normalScale }: SurfaceBaseline,
): void {
  const { hairEnvironment, hairTransport, hairSpecular } = calibration!
  if (kind === 'cornea') {
    // A painted eye has its lights in its picture: from the side a film would lie over its iris.
    const specularIntensity = isPainted(material.userData) ? material.specularIntensity : 1
    Object.assign(material, { specularIntensity, ior: 1.5, opacity: 0.06, envMapIntensity: 0.2 })
  }
  if (kind !== 'hair') return
  if (normalScale) material.normalScale.copy(normalScale)
  material.envMapIntensity = hairEnvironment
  if (hairTransport === undefined) return
  Object.assign(material, CLEAR_HAIR, { specularIntensity: hairSpecular ?? CLEAR_HAIR_SPECULAR })
}

function reflect(
  { avatar, appearance }: AvatarPortrait,
  material: MeshPhysicalMaterial,
  kind: SurfaceKind,
): void {
  if (!MIRRORING.has(kind)) return
  const { scene } = avatar
  const own = kind === 'cornea' ? appearance.environmentTarget?.texture : undefined
  material.envMap = own ?? scene.environment
  material.envMapRotation.copy(scene.environmentRotation)
}

function hookOf(portrait: AvatarPortrait, { userData }: Material, kind: SurfaceKind): MaterialHook | null {
  const { authored, calibration, hairCenter, skinScatter } = portrait
  if (kind === 'hair') return calibration ? STRAND_FILTER : hairVolume(hairCenter, authored)
  if (kind === 'iris' && isPainted(userData)) return CLEAR_IRIS
  if (kind === 'iris') return authored ? null : LIFTED_IRIS
  if (kind !== 'skin') return null
  if (!calibration) return wrappedSkin(skinScatter, authored)
  const { skinTint: tint } = calibration
  return tint && skinScatter.value ? skinTint(skinScatter, tint) : null
}
