/*
 * Plays four seconds of speech in short bursts to one presence at 60 frames a second and checks
 * the curve that comes out.
 */
import { expect, it } from 'vitest'
import { SpeechPresence } from './speech-presence'

it('rises and falls with a sentence, not with its syllables', () => {
  const presence = new SpeechPresence()
  const speaks = (now: number) => now > 500 && now < 2500 && now % 150 < 90
  const frames = Array.from({ length: 240 }, (_, i) => presence.at((i * 1000) / 60, speaks((i * 1000) / 60)))
  const steps = frames.slice(1).map((value, i) => Math.abs(value - frames[i]))
  expect(frames[10]).toBe(0)
  expect(Math.max(...steps)).toBeLessThan(0.1)
  // Frames 65 to 149, about 1.08 to 2.48 s, span many 60 ms gaps.
  expect(Math.min(...frames.slice(65, 150))).toBeGreaterThan(0.99)
  expect(frames.at(-1)).toBeLessThan(0.01)
})
