/*
 * Holds the quick `liesBeside` against the exact `passesThrough` on random quads from a fixed
 * seed, so each run sees the same ones.
 */
import { expect, it } from 'vitest'
import { liesBeside, passesThrough } from './passes-through'

it('takes no joints to lie beside a limb that passes between them', () => {
  const limb = Float32Array.of(0.02, 0.9, 0.01, 0.05, 0.05, 0.5, -0.03, 0.05)
  let seed = 7
  const random = () => {
    seed = (seed * 16_807) % 2_147_483_647
    return seed / 2_147_483_647
  }
  const tally = { beside: 0, through: 0, both: 0 }
  for (let i = 0; i < 20_000; i++) {
    // Four joints of three numbers and one that isn't read.
    const joints = Float32Array.from(
      { length: 16 },
      (_, at) => (at % 4 === 1 ? 0.7 : 0) + 0.2 * random() - 0.1,
    )
    const beside = liesBeside(limb, 0, joints, 0, 4, 8, 12)
    // The quad's two triangles, sharing the edge between the joints at 4 and 8.
    const through = passesThrough(limb, 0, joints, 0, 4, 8) || passesThrough(limb, 0, joints, 4, 12, 8)
    if (beside) tally.beside++
    if (through) tally.through++
    if (beside && through) tally.both++
  }
  expect(tally.both).toBe(0)
  // Without enough of both outcomes, zero overlap would prove nothing.
  expect(Math.min(tally.beside, tally.through)).toBeGreaterThan(1000)
})
