/*
 * Runs `inOrder` on both feet's steps from one shared start and compares the sides it returns,
 * joined into a string.
 */
import { expect, it } from 'vitest'
import type { Side } from '../../skeleton/sides'
import { inOrder } from './step-order'

const step = (side: Side, x: number, z = 0) => ({ side, to: { x, z, yaw: 0 } })
const start = { l: { x: 0.08, z: 0, yaw: 0 }, r: { x: -0.08, z: 0, yaw: 0 } }

// In the second row the right foot has farther to go, 0.31 against 0.30, but would run into the
// left one standing at 0.08, so the left leads.
it.each([
  ['by turns, the foot with farther to go first', [step('l', 0.08, 0.3)], [step('r', -0.08, 0.4)], 'rl'],
  ['to her left with the left foot', [step('l', 0.38)], [step('r', 0.23)], 'lr'],
  [
    'all the way with one foot before the other would be in its way',
    [step('l', 0.34), step('l', 0.6)],
    [step('r', 0.44)],
    'llr',
  ],
])('steps %s', (_, l, r, order) => {
  expect(
    inOrder({ l, r }, start, 1)
      .map(({ side }) => side)
      .join(''),
  ).toBe(order)
})
