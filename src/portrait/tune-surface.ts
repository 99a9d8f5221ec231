import {
  CustomBlending,
  FrontSide,
  type Material,
  type MeshPhysicalMaterial,
  NormalBlending,
  OneFactor,
  type Texture,
  ZeroFactor,
} from 'three'
import { isPainted } from '../skin/painted-colours'
import type { SurfaceBaseline, SurfaceValues } from './surface-baseline'
import type { SurfaceKind } from './surface-kind'

/** What tuning needs to know beyond the material. */
export interface Tuning {
  /** The character's own studio describes her surfaces: trust what they say of themselves. */
  readonly authored: boolean
  /** A pack's map of where little light gets to her skin. */
  readonly skinAO: Texture | undefined
}

/** Single hairs lie over each other with soft edges: nothing of them may keep out what is drawn later. */
const SORTED_STRANDS: SurfaceValues = Object.freeze({
  transparent: true,
  depthWrite: false,
  alphaTest: 0.025,
  alphaToCoverage: false,
  blending: NormalBlending,
})

const SCALP: SurfaceValues = Object.freeze({
  transparent: false,
  depthWrite: true,
  alphaTest: 0.15,
  roughness: 0.7,
  metalness: 0,
  specularIntensity: 0.2,
  envMapIntensity: 0.5,
})

const LASH: SurfaceValues = Object.freeze({
  transparent: true,
  depthWrite: false,
  alphaTest: 0.025,
  blending: NormalBlending,
  roughness: 0.95,
  metalness: 0,
  specularIntensity: 0.05,
  envMapIntensity: 0.2,
})

const IRIS: SurfaceValues = Object.freeze({ roughness: 1, metalness: 0, specularIntensity: 0 })

/** Adds what it mirrors, and takes nothing away: neither the iris behind it nor the canvas's alpha. */
const CORNEA: SurfaceValues = Object.freeze({
  ior: 1.376,
  roughness: 0.025,
  transmission: 0,
  transparent: true,
  depthWrite: false,
  blending: CustomBlending,
  blendSrc: OneFactor,
  blendDst: OneFactor,
  blendSrcAlpha: ZeroFactor,
  blendDstAlpha: OneFactor,
})

const HAIR_NORMALS = 0.3
const SKIN_NORMALS = 0.7
/** Hair duller than this mirrors its surroundings, which then don't blow it out. */
const DULL_HAIR = 0.12

/** An authored portrait's hair is drawn strand by strand in every style. */
export function sortStrands(material: Material): void {
  Object.assign(material, SORTED_STRANDS)
}

/** Makes a restored surface look as a photographer's studio wants it. Its shaders are tuned elsewhere. */
export function tuneSurface(material: Material, baseline: SurfaceBaseline, tuning: Tuning): void {
  Object.assign(material, TUNE[baseline.kind](baseline, material.userData, tuning))
  const { normalScale, color } = material as MeshPhysicalMaterial
  if (baseline.kind === 'cornea') color?.set(0x000000)
  if (baseline.kind === 'skin' && !tuning.authored) normalScale?.setScalar(SKIN_NORMALS)
  if (baseline.kind !== 'hair') return
  if (tuning.authored) normalScale?.multiplyScalar(0.5)
  else normalScale?.setScalar(HAIR_NORMALS)
}

type Tune = (baseline: SurfaceBaseline, extras: Record<string, unknown>, tuning: Tuning) => SurfaceValues

const TUNE: Readonly<Record<SurfaceKind, Tune>> = Object.freeze({
  hair: ({ values }, extras, { authored }) => {
    const plain = { forceSinglePass: true, vertexColors: isPainted(extras) && values.vertexColors === true }
    if (!authored)
      return { ...plain, metalness: 0, specularIntensity: 0.45, envMapIntensity: 0.65, alphaTest: 0.02 }
    const specularIntensity = numberOr(extras.avatarSourceSpecular, 0.3)
    return {
      ...plain,
      ...SORTED_STRANDS,
      metalness: numberOr(extras.avatarSourceMetallic, 0),
      specularIntensity,
      envMapIntensity: specularIntensity < DULL_HAIR ? 0.9 : 0.28,
    }
  },
  scalp: () => SCALP,
  lash: () => LASH,
  skin: ({ values }, extras, { authored, skinAO }) => ({
    shadowSide: FrontSide,
    aoMap: skinAO ?? values.aoMap,
    aoMapIntensity: authored ? 0.3 : 0.6,
    specularIntensity: authored ? numberOr(extras.avatarSourceSpecular, values.specularIntensity ?? 1) : 0.65,
  }),
  iris: () => IRIS,
  cornea: (_, __, { authored }) =>
    authored
      ? { ...CORNEA, envMapIntensity: 0.2, specularIntensity: 0.45 }
      : { ...CORNEA, envMapIntensity: 0.7 },
})

const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' ? value : otherwise
