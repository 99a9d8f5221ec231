import type { MouthParts } from '../person/mouth-parts'

/** Her teeth and tongue, in head millimetres. */
export const MOUTH: MouthParts = {
  upper: {
    upper: true,
    widths: [8.6, 7, 7.6, 7, 7.5],
    heights: [9.8, 9.2, 9.6, 9, 8.6],
    arch: [27, 28, 81.2],
    edge: -48.8,
  },
  lower: {
    upper: false,
    widths: [5.6, 6, 6.8, 8],
    heights: [7.4, 7.4, 7.8, 7.4],
    arch: [23, 23, 78.6],
    edge: -57.2,
  },
  tongue: { centre: [0, -61, 47], radii: [19, 9, 27.5], raised: 12 },
}
