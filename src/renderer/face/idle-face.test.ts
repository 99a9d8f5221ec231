/*
 * Checks the idle gestures of a face by stepping a hand-made clock in milliseconds through the
 * player, so no real time passes. Raw settings go through the parser into the player, whose frames
 * give the channel weights to compare. The parser and the merging of channels are also tested
 * alone.
 */
import { describe, expect, it } from 'vitest'
import { mergeChannels } from './face-channels'
import { AvatarIdleFace, parseIdleFace } from './idle-face'

const lick = { id: 'lick', seconds: 0.9, channels: { tongueOut: 1 } }
const sniff = { id: 'sniff', seconds: 1.4, channels: { noseSneerLeft: 0.8 } }

function configured(gestures: unknown[], every = [5, 10]): AvatarIdleFace {
  // A constant 0.5 makes the pause the middle of its range: 5 to 10 s gives 7.5 s, hence the first
  // frame at 7500 below.
  const face = new AvatarIdleFace({ random: () => 0.5 })
  face.configure(parseIdleFace({ every, gestures }))
  return face
}

describe('AvatarIdleFace', () => {
  it('plays a gesture every now and then, never the same twice in a row', () => {
    const face = configured([lick, sniff])
    const played: string[] = []
    let busy = 0
    for (let now = 0; now < 120_000; now += 20) {
      const { active, id } = face.frame(now)
      if (active) busy++
      // Only a change of id is counted, so a gesture that repeated itself would keep this list
      // short.
      if (active && id !== played.at(-1)) played.push(id!)
    }
    expect(played.length).toBeGreaterThan(10)
    // At most a quarter of the two minutes.
    expect(busy * 20).toBeLessThan(30_000)
  })

  it('fades out when something else wants her face, and then waits a while', () => {
    const face = configured([lick])
    face.frame(7500)
    expect(face.frame(7950).channels.tongueOut).toBe(1)
    face.frame(7960, { quiet: true })
    expect(face.frame(8000, { quiet: true }).channels.tongueOut).toBeLessThan(0.6)
    for (let now = 8020; now <= 20_000; now += 20) face.frame(now, { quiet: true })
    expect(face.active).toBe(false)
    // The last quiet frame was at 20,000, so the wait is 4 s from there.
    expect(face.frame(23_980).active).toBe(false)
    expect(face.frame(24_000).active).toBe(true)
  })

  it('begins to fade with the frame in which something else comes, however long ago the last one was', () => {
    const face = configured([lick])
    face.frame(7500)
    const { tongueOut } = face.frame(7850).channels
    expect(face.frame(7950, { quiet: true }).channels.tongueOut).toBeGreaterThan(0.8 * tongueOut)
  })

  it('beats what is meant to beat', () => {
    const face = configured([{ ...sniff, pulse: { hz: 5, depth: 0.9, channels: ['noseSneerLeft'] } }])
    face.frame(7500)
    // Half a second at 5 Hz is 2.5 beats, the low point: 0.8 * (1 - 0.9) = 0.08. At 600 ms three
    // beats are full.
    expect(face.frame(8000).channels.noseSneerLeft).toBeCloseTo(0.08)
    expect(face.frame(8100).channels.noseSneerLeft).toBeCloseTo(0.8)
  })
})

it.each([
  ['no block', undefined],
  ['no gestures', { every: [5, 10], gestures: [] }],
  ['too many', { every: [5, 10], gestures: Array(17).fill(lick) }],
  ['too often', { every: [0.5, 3], gestures: [lick] }],
  ['the wrong way round', { every: [10, 5], gestures: [lick] }],
  ['numbers as text', { every: ['5', '10'], gestures: [lick] }],
  ['only bad gestures', { every: [5, 10], gestures: [{ ...lick, channels: { tongueOut: 2 } }, null] }],
])('ignores a block with %s', (_, block) => {
  expect(parseIdleFace(block)).toBeNull()
})

it('keeps the good gestures of a block and mends the rest', () => {
  const pulse = { hz: 3, depth: 1, channels: ['jawOpen'] }
  // The pulse names a channel that the gesture doesn't move, and is dropped without costing the
  // gesture.
  expect(parseIdleFace({ every: [5, 10], gestures: [{ id: 'No' }, { ...lick, weight: 0, pulse }] })).toEqual({
    every: [5, 10],
    gestures: [{ ...lick, weight: 1, attack: 0.3, release: 0.3 }],
  })
})

it('merges faces by their strongest values', () => {
  // The 1.4 is capped at 1; NaN, zero and negative weights leave no key.
  expect(mergeChannels({ a: 0.2, c: Number.NaN }, { a: 0.5, b: 0 }, undefined, { a: 1.4, d: -1 })).toEqual({
    a: 1,
  })
})
