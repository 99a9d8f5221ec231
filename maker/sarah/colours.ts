/*
 * Holds the fixed colours her skin, lips and eyes are painted with, and the curves of her brows.
 */
import { srgb } from '../gltf/png'
import type { EyePaint } from '../person/eyes'
import type { BrowShape, FacePalette } from '../person/face-paint'

export const FACE_PALETTE: FacePalette = {
  skin: srgb('#e9bb9f'),
  blush: srgb('#ee968c'),
  lip: srgb('#c8716c'),
  lipDark: srgb('#7f3033'),
  liner: srgb('#3a211b'),
  lidShadow: srgb('#f3b698'),
  brow: srgb('#5a3826'),
  scalp: srgb('#36311b'),
  freckle: srgb('#bd7554'),
}

export const EYES: EyePaint = {
  white: srgb('#f4efec'),
  rim: srgb('#3b1f0f'),
  body: srgb('#84522a'),
  bright: srgb('#d49a4a'),
}

/**
 * Both lists run over shares from 0 to 1: the brow is thickest, 5.4, from 0.12 to 0.45 and thins
 * to 0.8 at its end.
 */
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
