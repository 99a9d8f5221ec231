import type { DisplayTransform } from './portrait-settings'

/** The light that a table covers, as exponents of two: from deep shade to a lamp. */
export const LOG2_DOMAIN = Object.freeze([-12.473931188, 4.026068812] as const)

/** Texels along each side of a table. One that mixes the channels needs a finer grid. */
export const TABLE_SIDE: Readonly<Record<DisplayTransform, number>> = Object.freeze({ filmic: 65, agx: 129 })

/** How film answers light, from 0 to 1 of the domain: a polynomial's coefficients in ascending powers. */
export const FILMIC_CURVE = Object.freeze([
  -0.0022930167, 0.27872852, -4.7438986, 45.572626, -202.14054, 494.05668, -636.22607, 405.41815, -101.21389,
])

/** A channel of a picture as the screen wants it, 0 to 1, from its place in the domain. */
export function filmicDisplay(place: number): number {
  const value = FILMIC_CURVE.reduceRight((sum, coefficient) => sum * place + coefficient, 0)
  return Math.min(1, Math.max(0, value))
}
