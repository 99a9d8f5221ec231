/*
 * Checks that poseCurves throws when one channel has two keys at the same moment.
 */
import { expect, test } from 'vitest'
import { type KeyPose, poseCurves } from './pose'

// In a 2 s loop, time 2 wraps to 0, so the keys coincide.
test.each([
  ['in one moment', 0.5, 0.5, false],
  ["at a loop's start and its end", 0, 2, true],
])('a channel that is told twice %s is refused: nothing lies between', (_, first, second, loop) => {
  const low: KeyPose = { body: { y: -3 } }
  const times = (...at: number[]) => at.map((time) => [time, low] as const)
  expect(() => poseCurves(times(first, second), 2, loop)).toThrow('body.y')
  expect(() => poseCurves(times(first, second - 0.1), 2, loop)).not.toThrow()
})
