import { expect, it } from 'vitest'
import { seeded } from '../looks/seeded'
import { ShiftedWeight } from './shifted-weight'

const FRAME = 1000 / 60 // ms

it('rests on one hip, goes over to the other now and then, and back when her body is wanted', () => {
  const shifted = new ShiftedWeight({ random: seeded(4) })
  const smile = { mouthSmileLeft: 0.2 }
  let before = 0
  let fastest = 0
  let changes = 0
  let farthest = 0
  let moved = 0
  const live = (seconds: number, natural: boolean, legs = true) => {
    for (let i = 0; i < seconds * 60; i++) {
      const now = (moved + i) * FRAME
      const { naturalShift = 0, ...face } = shifted.follow(smile, now, natural, legs)
      expect(face).toEqual(smile)
      if (naturalShift !== before) expect(shifted.moving(now - FRAME)).toBe(true)
      if (naturalShift > 0.5 !== before > 0.5) changes++
      fastest = Math.max(fastest, Math.abs(naturalShift - before))
      farthest = Math.max(farthest, naturalShift)
      before = naturalShift
    }
    moved += seconds * 60
  }
  live(120, true)
  expect(changes).toBeGreaterThan(5)
  expect(changes).toBeLessThan(18)
  if (before < 0.5) live(20, true)
  live(1, false)
  expect(before).toBe(0)
  // Her hips are 11 cm over: that is 23 cm a second, on her way back.
  expect((fastest / FRAME) * 1000 * 0.108).toBeLessThan(0.23)
  // Close up, her head would leave the picture's middle by a hand's breadth.
  farthest = 0
  live(60, true, false)
  expect(farthest * 0.095).toBeLessThan(0.03)
  expect(farthest).toBeGreaterThan(0)
})
