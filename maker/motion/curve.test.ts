/*
 * Checks curves by sampling them: they stay between neighbouring keys, follow a parabola when
 * speeds are given, and repeat smoothly with a lap.
 */
import { expect, test } from 'vitest'
import { curve, type Key } from './curve'

const samples = (from: number, to: number) =>
  Array.from({ length: 101 }, (_, i) => from + ((to - from) * i) / 100)

test('a curve never leaves the range of the keys around it', () => {
  // A steep rise meets a nearly flat one at 0.1 s: slopes of 50 and 0.625 give a speed of about
  // 1.65 there, where their plain mean of 25.3 would overshoot.
  const keys: Key[] = [
    [0, 0],
    [0.1, 5],
    [0.9, 5.5],
    [1, -3],
    [2, -3],
  ]
  const value = curve(keys)
  keys.slice(1).forEach(([to, b], i) => {
    const [from, a] = keys[i]
    for (const time of samples(from, to)) {
      expect(value(time)).toBeGreaterThanOrEqual(Math.min(a, b) - 1e-9)
      expect(value(time)).toBeLessThanOrEqual(Math.max(a, b) + 1e-9)
    }
  })
})

test('thrown and caught at the same speed, it flies a parabola', () => {
  const [height, air] = [12, 0.4]
  // The slope of 4h·t(1 - t) at take-off: 4 * 12 / 0.4 = 120 units per second.
  const speed = (4 * height) / air
  const value = curve([
    [1, 0, speed],
    [1 + air, 0, -speed],
  ])
  for (const time of samples(1, 1 + air)) {
    const t = (time - 1) / air
    expect(value(time)).toBeCloseTo(4 * height * t * (1 - t), 6)
  }
})

test('a lap goes on into the next one, at the same speed and from any time', () => {
  const value = curve(
    [
      [0.3, 1],
      [0.9, 4],
      [1.4, 2],
    ],
    2,
  )
  // Times fold into 0.3 to 2.3, so 0 is read at 2.
  for (const time of [-3.7, 0, 0.3, 1.99, 5]) expect(value(time)).toBeCloseTo(value(time + 2), 9)
  const speed = (time: number) => (value(time + 1e-4) - value(time - 1e-4)) / 2e-4
  expect(speed(2 - 1e-3)).toBeCloseTo(speed(2 + 1e-3), 1)
})
