import type { MouthParts } from '../person/mouth-parts'

/** Her teeth and tongue, in head millimetres. */
export const MOUTH: MouthParts = {
  upper: {
    upper: true,
    widths: [8.6, 7, 7.6, 7, 7.5],
    heights: [10.2, 9.6, 10, 9.2, 8.8],
    arch: [28.5, 36, 80.5],
    edge: -55.4,
  },
  lower: {
    upper: false,
    widths: [5.6, 6, 6.8, 7, 7.6],
    heights: [8.8, 8.8, 9.2, 8.6, 8.2],
    arch: [23, 33, 76.2],
    edge: -57.5,
  },
  tongue: { centre: [0, -58.6, 48.5], radii: [17, 7.2, 26] },
}
