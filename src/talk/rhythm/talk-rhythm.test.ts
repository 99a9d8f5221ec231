/*
 * Checks the rhythm analysis of speech on one recording and on synthetic tones. The recording is
 * analysed once as a whole, then fed in slices to the streaming tracker, and the stresses of both
 * are held against the same hand-set time windows. The streaming cases compare event times across
 * slice sizes, small clock corrections and a real gap. Pitch detection is tested on its own at the
 * end.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { pitchOf } from './pitch'
import { HeardRhythm, type RhythmEvent, RhythmTracker } from './rhythm-tracker'
import { analyzeSpeech } from './talk-rhythm'

const RATE = 24_000

/** A synthesiser's "Papa. Boom, boom. Maaa", with silence after it. */
const file = readFileSync(new URL('../../../test/fixtures/speech.pcm', import.meta.url))
/**
 * Two bytes make one sample, scaled to -1 to 1. The added half second of silence lets the tracker
 * report the last stress, which it holds back until 0.16 s of sound have followed.
 */
const speech = new Float32Array(file.length / 2 + RATE / 2).map((_, i) =>
  2 * i < file.length ? file.readInt16LE(2 * i) / 32768 : 0,
)
/** Where one would tap along: the first "pa", each "boom" and the long "maaa", seconds. */
const TAPS = [
  [0.08, 0.2],
  [0.74, 0.95],
  [1.28, 1.5],
  [1.95, 2.55],
]

function tone(hz: number, seconds: number): Float32Array {
  return Float32Array.from(
    { length: seconds * RATE },
    (_, i) => 0.3 * Math.sin((2 * Math.PI * hz * i) / RATE),
  )
}

/** Lets a stream arrive in slices whose samples number `size`, each heard `early` seconds sooner than it should. */
function stream(samples: Float32Array, size: number, early: readonly number[] = []): RhythmEvent[] {
  const rhythm = new HeardRhythm(RATE)
  const events: RhythmEvent[] = []
  let sooner = 0
  for (let at = 0; at < samples.length; at += size) {
    // Corrections add up: 0, 0.005, 0.003, 0, 0.001 leaves every slice from the fifth on 9 ms
    // early.
    sooner += early[at / size] ?? 0
    events.push(...rhythm.push(samples.subarray(at, at + size), 100 + at / RATE - sooner))
  }
  return events
}
const stressesOf = (events: readonly RhythmEvent[]) =>
  events.flatMap((event) => (event.type === 'stress' ? event.t - 100 : []))

describe('a whole sentence', () => {
  it('has its stresses where one would tap along', () => {
    const { stresses, pauses } = analyzeSpeech(speech, RATE)
    expect(stresses).toHaveLength(TAPS.length)
    stresses.forEach(({ t }, i) => {
      expect(t).toBeGreaterThan(TAPS[i][0])
      expect(t).toBeLessThan(TAPS[i][1])
    })
    expect(Math.max(...stresses.map(({ strength }) => strength))).toBe(1)
    expect(pauses.map(({ phrase }) => phrase)).toEqual([false, true, true])
  })

  it.each([
    ['a steady tone', tone(150, 3)],
    ['silence', new Float32Array(3 * RATE)],
    ['next to nothing', new Float32Array(100)],
  ])('has none in %s', (_, samples) => {
    expect(analyzeSpeech(samples, RATE).stresses).toEqual([])
    expect(stressesOf(stream(samples, 4800))).toEqual([])
  })
})

describe('a stream', () => {
  // Shared by the tests below as their reference, in slices of 0.2 s.
  const steady = stream(speech, 4800)

  it('tells the same stresses, however it is cut', () => {
    const stresses = stressesOf(steady)
    expect(stresses).toHaveLength(TAPS.length)
    stresses.forEach((t, i) => {
      expect(t).toBeGreaterThan(TAPS[i][0])
      expect(t).toBeLessThan(TAPS[i][1])
    })
    for (const size of [331, 24_000]) {
      expect(stressesOf(stream(speech, size))).toEqual(stresses.map((t) => expect.closeTo(t, 6)))
    }
  })

  it('keeps its rhythm while its clock is corrected', () => {
    const corrected = stream(speech, 4800, [0, 0.005, 0.003, 0, 0.001])
    expect(corrected.map(({ type }) => type)).toEqual(steady.map(({ type }) => type))
    stressesOf(corrected).forEach((t, i) => {
      expect(Math.abs(t - stressesOf(steady)[i])).toBeLessThan(0.01)
    })
  })

  it('hears a syllable begin early', () => {
    const onsets = steady.flatMap((event) => (event.type === 'onset' ? event : []))
    // The first tap is left out: no onset is reported until more than 40 hops have given a noise
    // floor.
    for (const [from, to] of TAPS.slice(1)) {
      const onset = onsets.find(({ apex }) => apex - 100 > from - 0.05 && apex - 100 < to)
      expect(onset?.likely).toBeGreaterThan(0.3)
    }
  })

  it('starts over after a gap', () => {
    const tracker = new RhythmTracker(RATE)
    const cut = Math.round(1.45 * RATE) // "boom" has just been said, but not been told yet
    const before = tracker.push(speech.subarray(0, cut), 0)
    // One millisecond late is a gap, since the tracker allows two samples, about 0.08 ms. It
    // starts over and forgets the "boom" it still held back.
    const after = tracker.push(speech.subarray(cut), 1.45 + 0.001)
    const stresses = [...before, ...after].flatMap((event) => (event.type === 'stress' ? event.t : []))
    expect(stresses.some((t) => t > 1.28 && t < 1.45)).toBe(false)
    expect(stresses.some((t) => t > 1.95)).toBe(true)
  })
})

it.each([
  [120, tone(120, 0.04), 120],
  [310, tone(310, 0.04), 310],
  [0, new Float32Array(1000), 0],
  [0, tone(120, 0.005), 0],
])('hears a pitch of %d Hz', (_, samples, hz) => {
  // Lags are whole samples at 8000 a second, so 120 Hz is found at lag 67 as about 119.4. For the
  // rows of 0 the tolerance is 0 too; 5 ms of tone thins to 40 samples, under the 64 needed.
  expect(Math.abs(pitchOf(samples, RATE, 0, Math.min(768, samples.length)) - hz)).toBeLessThanOrEqual(
    hz * 0.03,
  )
})
