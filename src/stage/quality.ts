import { traitsOf } from '../options/traits'
import type { Avatar3D } from '../renderer/avatar3d'

/** The levels a user can pick, from the cheapest up. */
export const QUALITIES = Object.freeze(['minimal', 'balanced', 'quality'] as const)

export type Quality = (typeof QUALITIES)[number]

export const DEFAULT_QUALITY: Quality = 'minimal'

export const QUALITY_LABELS: Readonly<Record<Quality, string>> = Object.freeze({
  minimal: 'Minimal',
  balanced: 'Balanced',
  quality: 'Best quality',
})

export const QUALITY_NOTES: Readonly<Record<Quality, string>> = Object.freeze({
  minimal:
    'Least GPU, CPU and battery: simple lighting without shadows, small textures, a calmer pace. A little softer.',
  balanced: 'Studio lighting and shadows, up to 2K textures, smooth motion and talking gestures.',
  quality: 'Full portrait shading with skin diffusion and original textures. Most GPU and memory.',
})

/** What she is busy with, from the most demanding down. Each level draws each of them at its own rate. */
export const FRAME_STATES = Object.freeze([
  'interact',
  'talk',
  'speak',
  'active',
  'face',
  'listen',
  'idle',
] as const)

export type FrameStateName = (typeof FRAME_STATES)[number]

/**
 * How a studio-lit portrait reaches the screen: in one pass, through a display transform,
 * or through skin diffusion and the display transform. Empty leaves it to the portrait.
 */
export type PostMode = 'direct' | 'composite' | 'full' | ''

export interface QualityLevel {
  /** The texture and lighting profile, as looks and layers name it. */
  readonly performance: Quality
  readonly post: PostMode
  /** Device pixels per point, at most. */
  readonly dprCap: number
  /** Largest side of her picture in device pixels. */
  readonly cap: number
  /** Most pixels of one frame: with 16 GB of memory or less, and with more. */
  readonly pixels: readonly [number, number]
  /** Largest texture edge she loads. */
  readonly textures: number
  /** Size of the cloth-occlusion pass relative to her picture. */
  readonly clothPass: number
  /** Least time between refreshes of her hair's transparency order, ms. */
  readonly hairSortMs: number
  /** Least change of the view for such a refresh: squared distance between unit directions. */
  readonly hairSortTurn: number
  /** Least time between re-measurings of bent hair strands, ms. */
  readonly hairBendMs: number
  /** Factor on the time she stands in each idle stance. */
  readonly idlePoses: number
  /** Frames a second by what she is busy with; infinite means every display frame. */
  readonly fps: Readonly<Record<FrameStateName, number>>
  /** How often a hit mask may be read back, ms. */
  readonly maskMs: { readonly moving: number; readonly speaking: number; readonly resting: number }
}

export const QUALITY: Readonly<Record<Quality, QualityLevel>> = freezeAll({
  minimal: {
    performance: 'minimal',
    post: 'direct',
    dprCap: 1,
    cap: 1024,
    pixels: [360_000, 480_000],
    textures: 1024,
    clothPass: 0.5,
    hairSortMs: 250,
    hairSortTurn: 0.0007,
    hairBendMs: 1000,
    idlePoses: 2.5,
    fps: { idle: 4, listen: 10, face: 20, active: 30, speak: 24, talk: 30, interact: 30 },
    maskMs: { moving: 120, speaking: 300, resting: 1000 },
  },
  balanced: {
    performance: 'balanced',
    post: 'composite',
    dprCap: 2,
    cap: 2048,
    pixels: [1_200_000, 1_800_000],
    textures: 2048,
    clothPass: 1,
    hairSortMs: 100,
    hairSortTurn: 0.00015,
    hairBendMs: 400,
    idlePoses: 1,
    fps: { idle: 8, listen: 15, face: 30, active: 60, speak: 30, talk: 60, interact: 60 },
    maskMs: { moving: 80, speaking: 200, resting: 500 },
  },
  quality: {
    performance: 'quality',
    post: 'full',
    dprCap: 3,
    cap: 4096,
    pixels: [1_800_000, 3_000_000],
    textures: 4096,
    clothPass: 1,
    hairSortMs: 65,
    hairSortTurn: 0.00015,
    hairBendMs: 250,
    idlePoses: 1,
    fps: {
      idle: 10,
      listen: 20,
      face: 30,
      active: 60,
      speak: 30,
      talk: 60,
      interact: Number.POSITIVE_INFINITY,
    },
    maskMs: { moving: 80, speaking: 200, resting: 500 },
  },
})

/** A phone's screen is small and dense, so it has budgets of its own. */
export const BUDGETS: Readonly<Record<Quality, { readonly textures: number; readonly pixelRatio: number }>> =
  freezeAll({
    minimal: { textures: 1024, pixelRatio: 1.5 },
    balanced: { textures: 2048, pixelRatio: 3 },
    quality: { textures: 2048, pixelRatio: 3 },
  })

/** The render settings of a level as the renderer and its layers read them each frame. */
export interface RenderProfile {
  readonly performance: Quality
  readonly post: PostMode
  /** 0..1; 0 skips the cloth-occlusion pass. */
  readonly clothPass: number
  readonly hairSortMs: number
  readonly hairSortTurn: number
  readonly hairBendMs: number
  readonly idlePoses: number
  /** Tone mapping of the direct draw, where a host sets one. */
  readonly toneMapping?: number
  /** Scale of the directional lights that stand in for area lights, where a host sets one. */
  readonly fastLightScale?: number
}

const DENSE_IDLE_POSES = 8

/** The level a saved or given value names; anything else, retired levels included, is Minimal. */
export function renderingQuality(value: unknown): Quality {
  return QUALITIES.find((level) => level === value) ?? DEFAULT_QUALITY
}

export function qualityOf(value: unknown): QualityLevel {
  return QUALITY[renderingQuality(value)]
}

export function renderProfileOf(level: QualityLevel): RenderProfile {
  const { performance, post, clothPass, hairSortMs, hairSortTurn, hairBendMs, idlePoses } = level
  return { performance, post, clothPass, hairSortMs, hairSortTurn, hairBendMs, idlePoses }
}

/** The profile for one character: a dense rig at Minimal changes her stance less often. */
export function characterRenderProfile(
  profile: RenderProfile,
  quality: Quality,
  characterId: string | null | undefined,
): RenderProfile {
  return isDense(quality, characterId) ? { ...profile, idlePoses: DENSE_IDLE_POSES } : profile
}

/** Tells the renderer what a level allows a character; `textures` is their largest edge in pixels. */
export function allowLevel(
  avatar: Pick<Avatar3D, 'characterId' | 'renderProfile' | 'resources' | 'textureLimit'>,
  quality: Quality,
  textures: number,
): void {
  avatar.renderProfile = characterRenderProfile(
    renderProfileOf(qualityOf(quality)),
    quality,
    avatar.characterId,
  )
  avatar.textureLimit = textures
  if (avatar.resources) avatar.resources.maxTextureSize = textures
}

export function isDense(quality: Quality, characterId: string | null | undefined): boolean {
  return quality === 'minimal' && traitsOf(characterId).denseRig === true
}

function freezeAll<T extends object>(table: T): Readonly<T> {
  for (const value of Object.values(table)) if (typeof value === 'object' && value !== null) freezeAll(value)
  return Object.freeze(table)
}
