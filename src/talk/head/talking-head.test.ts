/*
 * Plays clauses to a head at 60 steps a second and judges the recorded curves by their range,
 * mean, speed and timing. Each clause has to be heard before the step that needs it, and time may
 * only go forward, since every step continues the moves begun earlier. The random source is
 * seeded, so a run repeats exactly. Two tests drive the head by hand, for speech without words and
 * for a cut-off.
 */
import { describe, expect, it } from 'vitest'
import { seeded } from '../../looks/seeded'
import type { GestureId } from '../gestures/meaning-gestures'
import { TalkingHead } from './talking-head'

type Clause = readonly [seconds: number, gesture: GestureId, text: string]

/**
 * The clauses start at 0, 1.6, 3.4, 5.6, 6.8 and 9.2 s and end at 11 s. Only the first has a
 * gesture, which is what sets off the look away before an answer.
 */
const STORY: readonly Clause[] = [
  [1.6, 'open', 'You won’t believe what happened,'],
  [1.8, 'none', 'I walked along the river,'],
  [2.2, 'none', 'and a huge dog came running straight at me!'],
  [1.2, 'none', 'I just froze.'],
  [2.4, 'none', 'And then he sat down,'],
  [1.8, 'none', 'and gave me his paw.'],
]

/** Her bearing at 60 frames a second from 0.6 s before her first word (at 0) until so long after the last. */
function film(clauses: readonly Clause[], { sorrow = 0, seed = 5, after = 0 } = {}) {
  const head = new TalkingHead({ random: seeded(seed) })
  const end = clauses.reduce((sum, [seconds]) => sum + seconds, 0)
  const frames = []
  let coming = [...clauses]
  let t0 = 0
  for (let t = -0.6; t < end + after; t += 1 / 60) {
    // Hands over a clause 0.6 s before its start, so the head can set out ahead of it.
    while (coming.length > 0 && t0 - 0.6 <= t) {
      const [seconds, gesture, text] = coming[0]
      head.hear({ gesture, text, t0, t1: t0 + seconds, apex: t0 + 0.4 }, t, sorrow)
      t0 += seconds
      coming = coming.slice(1)
    }
    // The spread copies the values: `step` returns the same object each time, and without a copy
    // all frames would show the last one.
    frames.push({ t, ...head.step(t, t > 0 && t < end + 1.1, sorrow) })
  }
  return frames
}

type Shown = ReturnType<typeof film>
const range = (frames: Shown, of: 'turn' | 'nod' | 'tilt') => {
  const values = frames.map((frame) => frame[of])
  return Math.max(...values) - Math.min(...values)
}
const mean = (frames: Shown, of: 'nod' | 'lean') =>
  frames.reduce((sum, frame) => sum + frame[of], 0) / frames.length

describe('her head', () => {
  it.each([1, 2, 3, 4])('turns, nods and tilts with her phrases, and is never thrown (%s)', (seed) => {
    const frames = film(STORY, { seed })
    expect(range(frames, 'turn')).toBeGreaterThan(9)
    expect(range(frames, 'nod')).toBeGreaterThan(5)
    expect(range(frames, 'tilt')).toBeGreaterThan(5)
    for (const of of ['turn', 'nod', 'tilt'] as const) {
      // Differences between frames times 60 give degrees a second; doing it again gives degrees a
      // second squared, which shows a jerk that the speed alone would hide.
      const speeds = frames.slice(1).map((frame, i) => 60 * (frame[of] - frames[i][of]))
      const pushes = speeds.slice(1).map((speed, i) => Math.abs(60 * (speed - speeds[i])))
      expect(Math.max(...speeds.map(Math.abs))).toBeLessThan(90)
      expect(Math.max(...pushes)).toBeLessThan(900)
    }
  })

  it('moves as she speaks though nobody tells her words, and is home again after it', () => {
    const head = new TalkingHead({ random: seeded(2) })
    const turns = []
    for (let t = 0; t < 12; t += 1 / 60) turns.push(head.step(t, t < 9, 0).turn)
    // The first 120 steps are 2 s: without a clause she must still set out at once.
    expect(Math.max(...turns.slice(0, 120).map(Math.abs))).toBeGreaterThan(3)
    expect(Math.max(...turns) - Math.min(...turns)).toBeGreaterThan(9)
    expect(turns.at(-1)).toBeCloseTo(0)
  })

  it('looks away before an answer, eyes first, and is back on its point', () => {
    const frames = film(STORY)
    const away = frames.findIndex(({ lookX }) => Math.abs(lookX) > 0.2)
    // The first clause is heard at -0.6 s. The eyes go then, and the head follows 0.09 s later, so
    // it has hardly turned when they are already aside.
    expect(frames[away].t).toBeLessThan(-0.4)
    expect(Math.abs(frames[away].turn)).toBeLessThan(1)
    const point = frames.filter(({ t }) => t > 6.2 && t < 6.7)
    expect(point.every(({ lookX, turn }) => lookX === 0 && Math.abs(turn) < 4)).toBe(true)
  })

  it('lifts her chin for a question, waits for the answer, and then comes back', () => {
    const frames = film([[1.5, 'none', 'What would you like better?']], { after: 4 })
    const nodAt = (at: number) => frames.find(({ t }) => t >= at)!.nod
    expect(nodAt(1.4)).toBeLessThan(-4.5)
    // She waits until 1.6 s after the question's end, so to 3.1 s, and then takes 1 s to come
    // home; at 5.4 s that is long over.
    expect(nodAt(2.6)).toBeLessThan(-4.5)
    expect(nodAt(5.4)).toBeCloseTo(0)
  })

  it('stays low and near for hard news, and moves less', () => {
    const sad = film(STORY, { sorrow: 0.6 })
    const told = film(STORY)
    // Sorrow above 0.2 makes all these clauses consoling: small turns that stay on one side, where
    // the others swing both ways.
    expect(range(sad, 'turn')).toBeLessThan(0.6 * range(told, 'turn'))
    expect(mean(sad, 'nod')).toBeGreaterThan(mean(told, 'nod') + 2)
    expect(mean(sad, 'lean')).toBeGreaterThan(2)
  })

  it('keeps what she was about to say out of it when she is cut off', () => {
    const head = new TalkingHead({ random: seeded(1) })
    head.hear({ gesture: 'open', text: 'Let me tell you,', t0: 1, t1: 3, apex: 1.4 }, 0.4, 0)
    // Her head was to follow her eyes at 0.49 s, but no step has run yet. The cut drops the clause
    // and the thinking time, so the first step sends her home before the head has moved.
    head.cutOff(0.8)
    for (let t = 0.8; t < 3; t += 1 / 60) head.step(t, false, 0)
    expect(head.bearing).toMatchObject({ turn: 0, nod: 0, tilt: 0, lookX: 0 })
  })
})
