import type { Vec3 } from '../forms/vec3'
import type { EyePaint } from '../person/eyes'
import type { BrowShape, FacePalette } from '../person/face-paint'

/** "#edc4aa" as sRGB, 0..1: what pictures are painted with. */
export const paint = (hex: string): Vec3 =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255) as unknown as Vec3

export const FACE_PALETTE: FacePalette = {
  skin: paint('#e9bb9f'),
  blush: paint('#ee968c'),
  lip: paint('#c8716c'),
  lipDark: paint('#7f3033'),
  liner: paint('#3a211b'),
  lidShadow: paint('#f3b698'),
  brow: paint('#5a3826'),
  scalp: paint('#36311b'),
  freckle: paint('#bd7554'),
}

export const EYES: EyePaint = {
  white: paint('#f4efec'),
  rim: paint('#3b1f0f'),
  body: paint('#84522a'),
  bright: paint('#d49a4a'),
}

export const BROW: BrowShape = {
  from: 12.5,
  to: 54,
  height: [
    [0, 19.9],
    [0.25, 22.4],
    [0.55, 24.4],
    [0.75, 24.3],
    [1, 19.6],
  ],
  thickness: [
    [0, 3.8],
    [0.12, 5.4],
    [0.45, 5.4],
    [0.75, 3.9],
    [1, 0.8],
  ],
}
