/*
 * Checks single strokes, long runs of them and the motion that they add up to, with BeatPlanner
 * fed by a seeded generator so that every run draws the same numbers. Stresses and rests go in
 * first, and the pose is then sampled over time.
 */
import { describe, expect, it } from 'vitest'
import { strokeCurve } from './beat-strokes'
import { BeatPlanner } from './talk-beats'

/** Repeatable numbers in 0..1. */
function seeded(seed: number): () => number {
  // A seed of 0 would stay 0 for ever. The products stay below 2^53, so the arithmetic is exact.
  let state = seed
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

const planner = (style = 'expressive', seed = 7) => new BeatPlanner({ random: seeded(seed), style })

describe('a stroke', () => {
  it('peaks just before its stress, is never rushed, crowded or made in a phrase rest', () => {
    expect(planner().add(1, 1, { earliest: 0.95 })).toBeNull()
    const beats = planner()
    const { apex, prep } = beats.add(1, 1, { earliest: 0.7 })!
    expect(1 - apex).toBeGreaterThanOrEqual(0.02)
    expect(1 - apex).toBeLessThanOrEqual(0.06)
    expect(apex - prep).toBeGreaterThanOrEqual(0.7)
    // Only 0.2 s after the stress before it.
    expect(beats.add(1.2)).toBeNull()
    beats.rest({ start: 2, end: 2.5, phrase: true })
    beats.rest({ start: 3, end: 3.2, phrase: false })
    // 2.25 falls in the phrase rest and is refused; 3.1 falls in a pause that is no phrase rest.
    expect([2.25, 3.1].map((t) => beats.add(t) !== null)).toEqual([false, true])
  })

  it('lifts, strikes at the apex, swings back and settles', () => {
    const stroke = { apex: 1, prep: 0.2, recoil: 0.4 }
    // Apex 1 and recoil 0.4 put the settled end at 1.4.
    const weights = [0.8, 0.93, 1, 1.24, 1.4].map((t) => strokeCurve(stroke, t))
    expect(weights.map(({ prep }) => prep)).toEqual([0, 1, 0, 0, 0].map((v) => expect.closeTo(v, 6)))
    expect(weights.map(({ stroke }) => stroke)).toEqual([0, 0, 1, -0.12, 0].map((v) => expect.closeTo(v, 6)))
  })
})

describe('many strokes', () => {
  it.each(['subtle', 'expressive'])('are never alike: %s', (style) => {
    const beats = planner(style)
    const times = Array.from({ length: 200 }, (_, i) => i / 2)
    // A refused stroke is dropped here, so the length of 200 shows that none was.
    const strokes = times.flatMap((t) => beats.add(t, (t * 7) % 0.8) ?? [])
    expect(strokes).toHaveLength(200)
    // Without the first stroke, index i points at the one before.
    strokes.slice(1).forEach(({ amp, variant }, i) => {
      expect(variant).not.toBe(strokes[i].variant)
      expect(Math.abs(amp / strokes[i].amp - 1)).toBeGreaterThan(0.1199)
    })
    // First letters only: a stroke of both hands gives b, which breaks a run of l or r.
    const hands = strokes.map(({ side }) => side[0]).join('')
    expect(hands).not.toMatch(/lll|rrr/)
    // Splitting gives one part more than there are matches, so this compares how often each hand
    // strokes.
    expect(hands.split('r').length).toBeGreaterThan(hands.split('l').length)
    expect(strokes.some(({ variant }) => variant === 'chop')).toBe(style === 'expressive')
  })
})

describe('what they add to her', () => {
  it('moves her smoothly and leaves her as she was', () => {
    const beats = planner()
    // The stresses count from 10, so the last falls at 12.6, and the loop leaves time to settle.
    beats.plan({ stresses: [1, 1.5, 2, 2.6].map((t) => ({ t, strength: 1 })), pauses: [] }, 10)
    let elbow = 0
    let most = 0
    for (let t = 10; t < 14; t += 0.001) {
      const { r } = beats.sample(t)
      expect(Math.abs(r.elbow - elbow)).toBeLessThan(1.2) // degrees in a millisecond
      elbow = r.elbow
      most = Math.max(most, Math.abs(r.elbow))
    }
    // Arms that never moved would pass the smoothness check too.
    expect(most).toBeGreaterThan(4)
    beats.prune(14)
    expect(beats.strokes).toEqual([])
    expect(beats.sample(14)).toEqual(planner().sample(0))
  })

  it('calms her arms in a phrase rest, but not her head', () => {
    const beats = planner()
    beats.add(1, 1, { forceVariant: 'nod' })
    beats.add(1.4, 1, { forceVariant: 'down' })
    // Both are sampled before the rest is added, to have the undamped motion to compare with.
    const [free, nod] = [beats.sample(1.36), beats.sample(0.96).head.pitch]
    beats.rest({ start: 0.5, end: 3, phrase: true })
    const calm = beats.sample(1.36)
    for (const side of ['l', 'r'] as const) expect(calm[side].elbow).toBeCloseTo(free[side].elbow * 0.15, 6)
    expect(calm.head.pitch).toBe(free.head.pitch)
    // Near the nod's apex the head does move, so the nod is a real one.
    expect(nod).toBeGreaterThan(0.02)
  })
})
