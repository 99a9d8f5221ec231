import { expect, it } from 'vitest'
import { ShiftedWeight } from './shifted-weight'

const FRAME = 1000 / 60 // ms

it('takes her hips back slowly when a gesture is cut short or she leaves her stance, and lets the face go', () => {
  for (const [after, natural] of [
    [{}, true],
    [{ naturalShift: 1, mouthSmileLeft: 0.2 }, false],
  ] as const) {
    const shifted = new ShiftedWeight()
    let now = 0
    const follow = (gesture: Record<string, number>, stands: boolean) => {
      now += FRAME
      return shifted.follow(gesture, now, stands)
    }
    for (let i = 0; i < 180; i++) follow({ naturalShift: 1 }, true)
    let before = 1
    let fastest = 0
    for (let i = 0; i < 180; i++) {
      const { naturalShift = 0, ...face } = follow(after, natural)
      expect(face).toEqual('mouthSmileLeft' in after ? { mouthSmileLeft: 0.2 } : {})
      fastest = Math.max(fastest, before - naturalShift)
      before = naturalShift
    }
    expect(before).toBe(0)
    // Her hips are 4 cm over: that is 15 cm a second.
    expect((fastest / FRAME) * 1000 * 0.043).toBeLessThan(0.16)
  }
})
