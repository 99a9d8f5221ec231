import type { PerformanceProfile } from '../../options/look-selection'

/** One installed size of a picture. */
export interface TextureVariant {
  /** Pixels along its longer side. */
  readonly size: number
  /** Relative to the model's file. */
  readonly uri: string
  /** The same picture as a texture that stays packed on the graphics card, for every quality but the best. */
  readonly compressed?: string
}

/** The largest texture edge in pixels that pays at this quality and height on screen. */
export function textureLevel(profile: PerformanceProfile, pixels: number): number {
  switch (profile) {
    case 'quality':
      return Number.POSITIVE_INFINITY
    case 'minimal':
      return 512
    case 'eco':
      return pixels > 800 ? 1024 : 512
    default:
      return pixels > 360 ? 2048 : 1024
  }
}

/** The largest size within the level, else the smallest there is. Expects them in rising order. */
export function variantFor(variants: readonly TextureVariant[], level: number): TextureVariant {
  let chosen = variants[0]
  for (const variant of variants) if (variant.size <= level) chosen = variant
  return chosen
}
