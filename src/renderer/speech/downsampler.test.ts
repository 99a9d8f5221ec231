/*
 * Feeds pure tones through `Downsampler` in slices and measures what comes out.
 */
import { expect, it } from 'vitest'
import { Downsampler, HEARD_RATE } from './downsampler'
import { SPEECH_RATE } from './speech-packet'

/** The middle of a tone that came in odd slices. */
function heard(pitch: number): number[] {
  // Slices of 101 don't divide by the step of 1.5, so the position and the last samples must carry
  // over between calls.
  const downsampler = new Downsampler()
  const samples = Float32Array.from({ length: SPEECH_RATE / 10 }, (_, i) =>
    Math.sin((2 * Math.PI * pitch * i) / SPEECH_RATE),
  )
  const made: number[] = []
  for (let at = 0; at < samples.length; at += 101)
    made.push(...downsampler.process(samples.subarray(at, at + 101)))
  expect(made).toHaveLength(HEARD_RATE / 10)
  return made.slice(48, -48) // whole waves
}

it('keeps a hiss where it is, whatever the slices', () => {
  const samples = heard(5000)
  // Measured against a sine and a cosine, the strength doesn't depend on any delay; a full tone
  // gives 1.
  const share = (lag: number) =>
    samples.reduce(
      (sum, value, i) => sum + value * Math.sin((2 * Math.PI * 5000 * i) / HEARD_RATE + lag),
      0,
    ) /
    (samples.length / 2)
  const strength = Math.hypot(share(0), share(Math.PI / 2))
  const power = samples.reduce((sum, value) => sum + value ** 2, 0) / (samples.length / 2)
  expect(strength).toBeCloseTo(1, 1)
  // All there is belongs to the tone.
  expect(power).toBeCloseTo(strength ** 2, 3)
})

// 10 kHz lies above half of the 16 kHz rate and would otherwise fold down to 6 kHz.
it('leaves out what it has no room for', () => {
  expect(Math.max(...heard(10_000))).toBeLessThan(0.01)
})
