import { describe, expect, it } from 'vitest'
import type { ArmMoment, ClipSegment } from './clip-phrases'
import { chooseSegment, joinBlend, matchCost, motionGraph } from './motion-graph'
import { planRate, WarpPlayer } from './time-warp'

/**
 * Two such poses cost 12 times the square of their difference: 0.12 for heights 0 and 0.1, 1.08
 * for 0 and 0.3.
 */
const pose = (height: number): ArmMoment => ({ P: new Array(12).fill(height), V: new Array(12).fill(0) })

function phrase(clip: string, k: number, change: Partial<ClipSegment> = {}): ClipSegment {
  const times = { f0: k * 45, f1: k * 45 + 45, t0: k * 1.5, t1: k * 1.5 + 1.5 }
  const still = { energy: 0.5, peaks: [], start: pose(0), end: pose(0), travel: 0, travels: false }
  // `change` is spread last, so it overrides any default, the key and times included.
  return { key: `${clip}#${k}`, clip, k, next: null, ...times, ...still, ...change }
}

/** A repeatable stream of numbers in [0, 1). */
function seeded(seed = 1) {
  let state = seed
  return () => {
    // The product stays below 2 to the power of 53, so the remainder is exact. A seed of 0 would
    // yield nothing but zeros.
    state = (state * 16807) % 2147483647
    return state / 2147483647
  }
}

describe('the next phrase', () => {
  // Takes the jitter out of the scores; on a tie the earlier phrase in the list wins.
  const random = () => 0
  const hands = phrase('talk-with-hands-open', 0, { next: 'talk-with-hands-open#1' })
  const more = phrase('talk-with-hands-open', 1, { start: pose(0.1) })
  const chat = phrase('stand-and-chat', 0)
  const shrug = phrase('shrug', 0)

  it('suits what she says, and takes up where her arms are', () => {
    expect(chooseSegment([hands, shrug, chat], { kind: 'unsure', random })).toBe(shrug)
    expect(chooseSegment([chat, shrug, hands], { random })).toBe(hands)
    // The mismatch of 1.08 counts double, so this start loses 2.16 points where `chat` loses none.
    const far = { ...hands, start: pose(0.3) }
    expect(chooseSegment([far, chat], { from: pose(0), random })).toBe(chat)
  })

  it('runs on where it must, and always finds something', () => {
    const all = [hands, more, chat, shrug]
    expect(chooseSegment(all, { current: hands, mustContinue: true, random })).toBe(more)
    expect(chooseSegment([shrug], { random })).toBe(shrug)
    // The current phrase is skipped in scoring and comes back only as a last resort, when the list
    // holds nothing else.
    expect(chooseSegment([hands], { current: hands, random })).toBe(hands)
    expect(chooseSegment([], { current: hands, random })).toBeNull()
  })

  it('keeps changing over a minute, and never repeats itself', () => {
    const clips = ['talk-with-hands-open', 'talk-with-left-hand-raised', 'stand-and-chat', 'agree-gesture']
    const phrases = new Map(
      clips.map((id) => [
        id,
        [0, 1, 2, 3].map((k) => phrase(id, k, { next: k < 3 ? `${id}#${k + 1}` : null })),
      ]),
    )
    // `shrug` has no phrases here, and the graph passes over such a clip.
    const graph = motionGraph((id) => phrases.get(id) ?? null, [...clips, 'shrug'])
    const random = seeded()
    const played: string[] = []
    let current: ClipSegment | null = null
    // Forty phrases of 1.5 s make the minute, drawn from 16 phrases in all.
    for (let i = 0; i < 40; i++) {
      current = chooseSegment(graph, { current, recent: played.slice(-12), random })!
      expect(current.key).not.toBe(played.at(-1))
      played.push(current.key)
    }
    expect(new Set(played).size).toBeGreaterThan(12)
    expect(new Set(played.map((key) => key.split('#')[0])).size).toBe(4)
  })

  it('joins the quicker the better it matches', () => {
    expect(joinBlend(matchCost(pose(0.2), pose(0.2)))).toBe(0.22)
    // An unknown pose costs 1, which already gives the longest crossfade; higher costs are capped
    // there.
    expect(joinBlend(matchCost(null, pose(0)))).toBeCloseTo(0.38)
    expect(joinBlend(9)).toBeCloseTo(0.38)
  })
})

describe('the clock of a clip', () => {
  it('brings as many strokes to stressed syllables as it can without hurrying', () => {
    // The first stroke can't make the first syllable, but two strokes can make the last two.
    const plan = planRate(0, [0.9, 1.9], 10, [10.4, 11.04, 12.04])
    // With the stroke due 0.04 s ahead of its syllable, 0.9 s of clip fill the second up to 11.0,
    // hence the rate. Making 10.4 would take 0.9 / 0.36, or 2.5.
    expect(plan).toEqual({ rate: 0.9, peak: 0.9, stress: 11.04 })
    expect(planRate(0, [0.5], 10, [12])).toEqual({ rate: 1 })
    // The syllables would need rates of about 8.3 and 0.11, so the clip keeps its own pace and no
    // stroke is named.
    expect(planRate(0, [0.5], 10, [10.1, 14.5])).toEqual({ rate: 1 })
  })

  it.each([30, 60])('lands the stroke just before its syllable at %s frames a second', (fps) => {
    const player = new WarpPlayer()
    let clip = 0
    let before = 0
    for (let t = 0; clip < 1; t += 1 / fps) {
      const rate = player.step(clip, [1], t, [1.14], 1 / fps)
      expect(rate).toBeGreaterThanOrEqual(0.8)
      expect(rate).toBeLessThanOrEqual(1.2)
      clip += rate / fps
      before = 1.14 - t
    }
    // `before` is taken at the start of the step that carries the clip past its stroke, so up to
    // two frames of error are allowed.
    expect(Math.abs(before - 0.04)).toBeLessThan(2 / fps)
  })
})
