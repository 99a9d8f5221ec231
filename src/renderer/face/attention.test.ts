/*
 * Drives NaturalAttention with a made-up clock and a chosen random source, so each blink falls
 * where the tests can work it out. Blinks start only inside `sample`, so most tests sample once to
 * get a plan before they read `nextBlink` or move it.
 */
import { describe, expect, it } from 'vitest'
import { NaturalAttention } from './attention'

function seeded(seed: number): () => number {
  let state = seed
  return () => {
    // `Math.imul` keeps the low 32 bits of the product and `>>> 0` makes the sum unsigned; a
    // negative state would give numbers below 0.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}

/** When each blink of `minutes` begins, at a frame rate. */
function blinks(minutes: number, fps: number): number[] {
  const attention = new NaturalAttention(seeded(7))
  const starts: number[] = []
  let closed = false
  for (let now = 0; now < minutes * 60_000; now += 1000 / fps) {
    const { l } = attention.sample(now).blink
    // Counts a blink once, at the first frame with a lid above 0. At its very start the closure is
    // still 0.
    if (l > 0 && !closed) starts.push(now)
    closed = l > 0
  }
  return starts
}

describe('NaturalAttention', () => {
  it('blinks as a living being does: irregularly, sometimes twice, never staring', () => {
    const starts = blinks(10, 60)
    const gaps = starts.slice(1).map((start, i) => start - starts[i]!)
    expect(starts.length / 10).toBeGreaterThan(12)
    expect(starts.length / 10).toBeLessThan(22)
    // A single blink plans the next less than 6200 ms ahead, and waiting for a frame adds up to 17
    // ms. The second of a pair comes after 215 to 485 ms.
    expect(Math.max(...gaps)).toBeLessThan(6300)
    expect(gaps.filter((gap) => gap < 500).length).toBeGreaterThan(5)
    expect(new Set(gaps.map((gap) => Math.round(gap / 200))).size).toBeGreaterThan(15)
  })

  it('shuts fast, opens gently', () => {
    const attention = new NaturalAttention(() => 0)
    attention.sample(0)
    // The blink starts at the sample that finds it due. Without this one it would start at 820,
    // and the ages below would be wrong.
    attention.sample(800)
    const lid = (age: number) => attention.sample(800 + age).blink.l
    expect(lid(20)).toBeGreaterThan(0.4)
    expect(lid(50)).toBe(1)
    expect(lid(110)).toBeGreaterThan(0.1)
    expect(lid(130)).toBe(0)
    // A random 0 makes this the first of two: 800 + 130 + 85 plans the second at 1015.
    expect(attention.untilBlink(930)).toBe(85)
  })

  it('ends a blink before one that a new feeling brings forward', () => {
    const attention = new NaturalAttention(() => 0.5)
    attention.sample(0)
    const start = attention.nextBlink
    const lids = Array.from({ length: 40 }, (_, i) => {
      // Due at 90 ms, in the middle of a blink that lasts 190 ms, so it has to wait until 190.
      if (i === 8) attention.nextBlink = start + 90
      return attention.sample(start + 10 * i).blink.l
    })
    const steps = lids.slice(1).map((lid, i) => Math.abs(lid - lids[i]))
    expect(Math.max(...steps)).toBeLessThan(0.3)
    // One blink gives just two shut samples, at 70 and 80 ms, so a third proves that the second
    // blink came.
    expect(lids.filter((lid) => lid === 1).length).toBeGreaterThan(2)
  })

  it('does not blink at every word that renews a feeling', () => {
    const attention = new NaturalAttention(seeded(3))
    let blinks = 0
    let closed = false
    for (let now = 1000; now < 61_000; now += 20) {
      // Asked every 300 ms, she would blink about 200 times in this minute if `blinkSoon` did not
      // rest for 2500 ms after a blink starts.
      if (now % 300 === 0) attention.blinkSoon(now)
      const { l } = attention.sample(now).blink
      if (l > 0 && !closed) blinks++
      closed = l > 0
    }
    expect(blinks).toBeGreaterThan(12)
    expect(blinks).toBeLessThan(32)
  })

  it('keeps still, and the page asleep, while motion is reduced', () => {
    const attention = new NaturalAttention(() => 0.5)
    attention.sample(0)
    const due = attention.nextBlink
    expect(attention.sample(due + 100, { reduce: true }).blink).toEqual({ l: 0, r: 0 })
    expect(attention.untilBlink(due + 100)).toBe(Number.POSITIVE_INFINITY)
    expect(attention.blinking(due + 100)).toBe(false)
    expect(attention.nextBlink).toBe(due)
  })

  it('tells of a blink ahead of it', () => {
    const attention = new NaturalAttention(() => 0.5)
    expect(attention.blinking(0)).toBe(false)
    expect(attention.untilBlink(0)).toBe(Number.POSITIVE_INFINITY)
    attention.nextBlink = 120
    expect(attention.untilBlink(0)).toBe(120)
    expect(attention.blinking(0)).toBe(false)
    expect(attention.blinking(0, 120)).toBe(true)
  })
})
