/*
 * Plans short sentences, lays them on made-up pauses, stresses and nuclei, and checks where their
 * clauses begin, end and peak. Times are in seconds from the beginning of the sentence.
 */
import { describe, expect, it } from 'vitest'
import type { RhythmAnalysis, SpeechPause } from '../rhythm/talk-rhythm'
import { canLink, speechSeconds, type TimedClause, timeClauses } from './clause-timing'
import { planClauses } from './gesture-plan'

/**
 * Without a sound the analysis is null, and then punctuation takes time too; with one, only the
 * pauses given here do.
 */
function time(text: string, duration: number, sound?: Partial<RhythmAnalysis>): TimedClause[] {
  const silent: RhythmAnalysis = { stresses: [], nuclei: [], pauses: [], threshold: -50, duration }
  return timeClauses(planClauses(text), text, sound ? { ...silent, ...sound } : null, duration)
}
const pause = (start: number, end: number): SpeechPause => ({ start, end, phrase: true })
const stress = (t: number) => ({ t, strength: 1 })

// Three characters make 3 * 0.22 = 0.66. "Yes." has three letters of 0.3 and a full stop of 1.4,
// so 2.3 * 0.22 = 0.506.
it.each([
  ['第一点', 0.66],
  ['Yes.', 0.506],
  ['', 0],
])('takes "%s" %d s to say', (text, seconds) => expect(speechSeconds(text)).toBeCloseTo(seconds, 6))

describe('clauses', () => {
  // Two equal halves of 2 s of speech each.
  const text = '下雨了我们走吧，下雨了我们走吧。'

  it('begin where her voice does, after the pause nearby', () => {
    // The outer pauses are cut off, which leaves 4 s of speech. Half of it ends at 2.8, within 0.4
    // of the middle pause, so the border moves there.
    const [a, b] = time(text, 5, { pauses: [pause(0, 0.4), pause(2.2, 2.6), pause(4.8, 5)] })
    expect([a.t0, a.t1, b.t0, b.t1]).toEqual([0.4, 2.2, 2.6, 4.8].map((t) => expect.closeTo(t, 3)))
    // Here the border falls at 2.15, which is 0.65 after the pause and too far to move.
    const [far] = time(text, 4, { pauses: [pause(1.2, 1.5)] })
    expect(far.t1).toBeGreaterThan(2)
  })

  it('never share a pause', () => {
    // Borders near 1.0 and 1.9 both lie by this pause. If both took it, the clause between them
    // would begin at 1.5 and end at 1.1.
    const timed = time('Eins, zwei, drei, vier!', 2.4, { pauses: [pause(1.1, 1.5)] })
    for (const { t0, t1 } of timed) expect(t1).toBeGreaterThan(t0)
    timed.slice(1).forEach(({ t0 }, i) => {
      expect(t0).toBeGreaterThanOrEqual(timed[i].t0)
    })
  })

  it('peak before their first stress, or a little way in', () => {
    // Both stresses fall in the first clause and the earlier one counts: 0.8 - 0.06 = 0.74.
    const [a, b] = time(text, 4, { stresses: [stress(0.8), stress(1.3)] })
    expect(a.apex).toBeCloseTo(0.74, 6)
    expect(b.apex).toBeCloseTo(b.t0 + 0.3, 6)
  })
})

describe('counts', () => {
  it('peak on their number word', () => {
    // "二" is the ninth of sixteen syllables.
    const nuclei = Array.from({ length: 16 }, (_, i) => ({ t: 0.1 + i * 0.2, db: -20, score: 0 }))
    // The second clause has as many nuclei as syllables, so its number word can be counted out, at
    // 1.9. The stress is within 0.12 of that and sets the peak: 1.95 - 0.05.
    const [, second] = time('第一我们早点睡觉，第二我们去跑步了。', 3.2, { nuclei, stresses: [stress(1.95)] })
    expect(second.ordinal).toBeCloseTo(1.9, 1)
    expect(second.apex).toBeCloseTo(1.9, 6)
  })

  it('are held up until the next one, over other clauses, but not through a long silence', () => {
    const text = 'First, drink water. It is good for you. Second, sleep early.'
    const [first, , second] = time(text, 6)
    expect(first.apex + first.hold!).toBeCloseTo(second.apex, 6)
    // A silence of 3 s is over the limit of 2.5, so the first count isn't held.
    expect(time(text, 9, { pauses: [pause(3, 6)] })[0].hold).toBeUndefined()
    // The gap is 5.6 - 1 = 4.6, just over the 4.5 allowed.
    expect(canLink({ t0: 0, t1: 1, apex: 0 }, { t0: 5.6, t1: 6, apex: 6 })).toBe(false)
    expect(canLink(null, second)).toBe(false)
  })
})
