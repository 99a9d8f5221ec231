/*
 * Feeds caption deltas to `HerSpeech` and checks the segments it passes on. Two clocks are
 * involved: the times given to `heard` belong to the call, while `now` stands in for the page's
 * clock and moves only when a test sets it. The `feed` callback records each call, and the latest
 * timing replaces the one before.
 */
import { beforeEach, expect, it } from 'vitest'
import { HerSpeech } from './her-speech'
import type { SpeechTiming } from './talk-feed'

let now: number
let fed: { turn: string; text: string; segment: string; base: number; final: boolean }[]
let timing: SpeechTiming | null
let speech: HerSpeech

beforeEach(() => {
  now = 0
  fed = []
  speech = new HerSpeech({
    now: () => now,
    feed(turn, text, time, place) {
      timing = time
      fed.push({ turn, text, ...place })
      // Thrown after the push, so the record exists even when the listener fails.
      if (text.includes('trouble')) throw new Error('in her gestures')
    },
  })
})

const last = () => fed[fed.length - 1]

it('joins what she says in one turn, however the captions cut it', () => {
  speech.heard('1', ' First', 1000, 1300)
  speech.heard('1', ', sleep.', 1800, 2100)
  speech.heard('1', ' Second', 3000, 3400) // 900 ms after her last word
  expect(fed.map(({ text, segment, final }) => [text, segment, final])).toEqual([
    ['First', 'her-1', false],
    ['First, sleep.', 'her-1', false],
    ['First, sleep.', 'her-1', true],
    ['First, sleep. Second', 'her-2', false],
  ])
  // "First, sleep." has 13 characters and the joining space makes 14; the delta's own leading
  // space is trimmed out of the span.
  expect(last().base).toBe(14)
  expect(timing).toEqual({ startMs: 3000, spans: [{ from: 14, to: 20, startMs: 3000, endMs: 3400 }] })

  now = 2100
  // The call's gap is only 100 ms, but 2100 ms without growth on the page exceeds QUIET_MS.
  speech.heard('1', ' eat', 3500, 3600) // at once by the call's clock, but late on the page
  expect(last()).toMatchObject({ text: 'First, sleep. Second eat', segment: 'her-3' })
  now += 1199
  speech.tick()
  expect(last().final).toBe(false)
  now += 1
  speech.tick()
  expect(last().final).toBe(true)
  const { length } = fed
  speech.tick()
  expect(fed).toHaveLength(length)
})

it('takes an open segment over into a new turn', () => {
  speech.heard('1', 'Well.', Number.NaN, Number.NaN)
  now = 1200
  speech.tick()
  speech.heard('1', 'First', Number.NaN, Number.NaN)
  // With no earlier end time the gap is NaN and breaks nothing, so her-2 stays open while the new
  // turn clears the text before it.
  speech.heard('2', ', sleep', 500, Number.NaN)
  expect(last()).toEqual({ turn: '2', text: 'First, sleep', segment: 'her-2', base: 0, final: false })
  expect(timing).toEqual({ startMs: Number.NaN, spans: [{ from: 5, to: 12, startMs: 500, endMs: 500 }] })

  // Drops the open segment without a final feed, and numbering starts again.
  speech.reset()
  now += 5000
  speech.tick()
  speech.heard('2', 'Hello', 0, 100)
  expect(last()).toMatchObject({ text: 'Hello', segment: 'her-1' })
})

it('waits for a word, and survives whoever listens', () => {
  speech.heard('1', ' – ', 0, 100)
  expect(fed).toEqual([])
  speech.heard('1', 'trouble ahead', 100, 200)
  // The dash alone was held back but kept, with its time.
  expect(last().text).toBe('– trouble ahead')
  expect(timing?.spans).toEqual([
    { from: 0, to: 2, startMs: 0, endMs: 100 },
    { from: 2, to: 15, startMs: 100, endMs: 200 },
  ])
})
