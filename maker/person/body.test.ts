/*
 * Checks how `hairWeights` shares out locks at one height behind the neck, where only their
 * sideways place differs.
 */
import { expect, test } from 'vitest'
import { HAIR_STYLE } from '../sarah/hair'
import { SKELETON } from '../sarah/skeleton'
import { hairWeights } from './body'

/** What carries locks side by side behind her neck, metres from its middle. */
function carriers(...across: readonly number[]): Float32Array[] {
  const positions = Float64Array.from(across.flatMap((x) => [x, 1.44, -0.09]))
  const weights = hairWeights({ positions, triangles: new Uint32Array() }, SKELETON, HAIR_STYLE.chains)
  return across.map((_, i) => weights.subarray(i * SKELETON.length, (i + 1) * SKELETON.length))
}

test('her hair holds together at her nape, and parts there to both sides', () => {
  const [right, middle, beside, left] = carriers(-0.03, -0.0005, 0.0005, 0.03)
  // Each row adds up to 1, so this runs from 0 for equal rows to 2 for rows without a common
  // joint; above 1.9 they share almost nothing.
  const apart = (a: Float32Array, b: Float32Array) =>
    a.reduce((sum, share, i) => sum + Math.abs(share - b[i]!), 0)
  expect(apart(middle!, beside!)).toBeLessThan(0.15)
  expect(apart(left!, right!)).toBeGreaterThan(1.9)
})
