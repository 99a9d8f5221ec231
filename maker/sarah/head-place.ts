import type { HeadShape } from '../person/head-field'

/** How her head's millimetres lie in the model's space. */
export const HEAD_PLACE = {
  origin: [0, 1.567, 0.008],
  scale: 1.1,
} as const satisfies Pick<HeadShape, 'origin' | 'scale'>
