/*
 * Drives ShapeScheduler and fingerDrift on a hand-made clock with scripted random draws, so that
 * each hold and pick can be worked out. Samples must run forward in time, since each one uses up
 * the strokes before it.
 */
import { describe, expect, it } from 'vitest'
import { fingerDrift, ShapeScheduler } from './shape-scheduler'

const firm = { gesture: 'firm', question: false }

describe('hand shapes while she talks', () => {
  it('change on a strong word, but not right after a change', () => {
    const hands = new ShapeScheduler({ random: () => 0.6 })
    const first = hands.sample(0, { clause: firm }).r!
    expect(first.shape).toBe('holdIdea')
    for (const apex of [0.2, 0.6]) hands.stroke({ apex, strength: 0.9, side: 'r' })
    // The stroke at 0.2 comes before the 0.4 s least hold is over, and this look uses it up.
    expect(hands.sample(0.3, { clause: firm }).r).toBe(first)
    expect(hands.sample(0.7, { clause: firm }).r?.shape).toBe('looseFist')
    hands.stroke({ apex: 1.2, strength: 0.9, side: 'r' })
    // A strong stroke would give looseFist again, so another shape is picked.
    expect(hands.sample(1.3, { clause: firm }).r?.shape).not.toBe('looseFist')
  })

  it('never stay for long, and both hands start afresh after a silence', () => {
    let draw = 0
    const hands = new ShapeScheduler({ random: () => (draw = (draw + 0.37) % 1) })
    const changes = { l: 0, r: 0 }
    // Copied, because each sample returns the same object, changed in place.
    let before = { ...hands.sample(0) }
    for (let t = 0; t < 30; t += 1 / 60) {
      const now = { ...hands.sample(t) }
      for (const side of ['l', 'r'] as const) {
        // Either hand's longest hold is 1.4 s: 0.9 + 0.5 or 1.05 + 0.35.
        expect(t - now[side]!.since).toBeLessThan(1.42)
        if (now[side] !== before[side]) {
          changes[side]++
          expect(now[side]!.shape).not.toBe(before[side]!.shape)
        }
      }
      before = now
    }
    expect(changes.r).toBeGreaterThan(20)
    expect(hands.sample(30, { speaking: false })).toEqual({ l: null, r: null })
    expect(hands.sample(31).l?.since).toBe(31)
  })

  it('let the fingers open one after another on a stroke', () => {
    // At 1.03 the middle finger sees 1.005, already open; the ring finger sees 0.98, still closed.
    const drift = fingerDrift((t) => (t >= 1 ? 1 : 0), 1.03)
    expect(drift).toEqual({ index: -6.5, middle: -6.5, ring: 3, pinky: 3, thumb: 1.5 })
    expect(fingerDrift(() => 1, 0, 0).index).toBeCloseTo(0)
  })
})
