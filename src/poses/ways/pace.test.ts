/*
 * Checks that a way is slowed where places ask for more time, and that its two readings still undo
 * each other.
 */
import { expect, it } from 'vitest'
import { STRAIGHT, steadyPace, unhurried } from './pace'

it.each([
  ['straight', STRAIGHT],
  ['over other poses', steadyPace(2000)],
])('takes its time where a way %s would be too fast, and is as quick as before elsewhere', (_, usual) => {
  const least = Array.from({ length: 40 }, (_, i) => (i >= 18 && i < 22 ? 200 : 0))
  const { pace, duration } = unhurried(usual, 2000, least)
  for (let i = 18; i < 22; i++)
    expect(duration * (pace.when((i + 1) / 40) - pace.when(i / 40))).toBeGreaterThan(199)
  // The slowing spreads four places at most, from 18 down to 14, so place 10 keeps its time.
  expect(duration * pace.when(0.25)).toBeCloseTo(2000 * usual.when(0.25))
  for (const e of [0, 0.3, 0.5, 0.77, 1]) expect(pace.at(pace.when(e))).toBeCloseTo(e)
})
