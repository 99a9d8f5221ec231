/*
 * Runs the breaks on made-up clock times, first tick by tick and then as a whole timeline, to see
 * when the quiet time ends.
 */
import { describe, expect, it } from 'vitest'
import { idleFrom, TurnBreaks } from './turn-breaks'

describe('turn breaks', () => {
  it('hold from the first word until a while after the last', () => {
    const breaks = new TurnBreaks()
    expect(breaks.tick(0).conversing).toBe(false)
    expect(breaks.holding).toBe(false)

    breaks.tick(5000, { call: true, her: true })
    expect(breaks.tick(90_000, { call: true })).toMatchObject({ conversing: true, quiet: 0, on: ['call'] })
    // The call was on at the tick before, so this one still counts as activity: 100,000 + 25,000 =
    // 125,000.
    breaks.tick(100_000, {}) // the call ended just now
    expect(breaks.tick(110_000)).toMatchObject({ quiet: 10_000, idleFrom: 125_000 })
    expect(breaks.tick(124_999).conversing).toBe(true)
    expect(breaks.tick(125_000).conversing).toBe(false)
    expect(breaks.holding).toBe(false)
  })

  it('tell the same over a whole timeline', () => {
    const on = { t: 1000, state: 'call', on: true }
    const off = { t: 10_000, state: 'call', on: false }
    expect(idleFrom([])).toBe(Number.NEGATIVE_INFINITY)
    expect(idleFrom([off, on])).toBe(35_000)
    // Sorted by time, the activity comes last: 12,000 + 1000 = 13,000.
    expect(idleFrom([off, on, { t: 12_000, activity: true }], 1000)).toBe(13_000)
    expect(idleFrom([on])).toBe(Number.POSITIVE_INFINITY)
    // Object literals inherit this name, so a plain property lookup would let it through.
    expect(() => idleFrom([{ t: 0, state: 'constructor', on: true }])).toThrow(
      'Unknown conversation state: constructor',
    )
  })
})
