/*
 * Checks the springs and the keyed curve by their numbers: against other frame rates, a
 * brute-force integration and values at chosen times.
 */
import { describe, expect, it } from 'vitest'
import { decay, keyed, Spring, Springs } from './talk-smooth'

describe('a spring', () => {
  it('snaps to its first target and then follows without overshooting, whatever the frame rate', () => {
    const ends = [10, 60, 240].map((rate) => {
      const spring = new Spring(18)
      expect(spring.step(5, 1 / rate)).toBe(5)
      // Every rate covers the same 0.1 s, in 1, 6 or 24 steps, so the ends can be compared.
      for (let i = 0; i < rate / 10; i++) expect(spring.step(6, 1 / rate)).toBeLessThan(6)
      return spring.x
    })
    expect(ends[0]).toBeCloseTo(ends[2], 9)
    expect(ends[1]).toBeCloseTo(ends[2], 9)
  })

  it.each([1, 1.5, 0.4])('solves its motion exactly at damping %d', (zeta) => {
    const omega = 12
    const step = 1e-5
    let [x, v] = [1, -3]
    // Tiny Euler steps serve as the reference. Damping is capped at 1 because decay uses the
    // critical solution for larger ratios, so 1.5 must match 1.
    for (let t = 0; t < 0.2; t += step) {
      v += step * (-omega * omega * x - 2 * Math.min(1, zeta) * omega * v)
      x += step * v
    }
    const [exact, speed] = decay(1, -3, 0.2, omega, zeta)
    expect(exact).toBeCloseTo(x, 3)
    expect(speed).toBeCloseTo(v, 2)
  })

  it('takes a stalled or backward frame gently', () => {
    const [stalled, quarter, backward] = [10, 0.25, -1].map((dt) => {
      const spring = new Spring(4)
      // Without this the first step would snap to 1 whatever its length.
      spring.reset(0)
      return spring.step(1, dt)
    })
    expect(stalled).toBe(quarter)
    expect(backward).toBe(0)
  })

  it('changes its rate from step to step', () => {
    const springs = new Springs()
    springs.reset('index', 0)
    // reset returns 0, so the bound is 0.8: at 40 a second the spring reaches about 0.91, at the
    // default 18 only 0.54.
    expect(springs.step('index', 1, 0.1, 40)).toBeGreaterThan(new Spring(18, 0).reset(0) + 0.8)
    expect(springs.step('thumb', 3, 0.1)).toBe(3)
  })
})

it('pieces a smooth curve from keys', () => {
  const keys = [
    [0, 0],
    [1, 1],
    [2, 0.5],
  ] as const
  for (const [t, value] of [
    [-1, 0],
    [0.5, 0.5],
    [1, 1],
    [3, 0.5],
  ] as const)
    expect(keyed(keys, t)).toBeCloseTo(value)
  // No step in speed where two pieces meet.
  expect(Math.abs(keyed(keys, 1.001) - keyed(keys, 0.999))).toBeLessThan(1e-7)
  expect(keyed([[1, 7]], 0)).toBe(7)
})
