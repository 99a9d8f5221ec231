/*
 * Holds one viseme at a time through `moveMouth`, frame by frame, and checks the face weights of
 * the last frame.
 */
import { expect, it } from 'vitest'
import type { FrameState } from '../frame-state'
import { type FaceWeights, VISEMES, type Viseme } from './face-channels'
import { moveMouth } from './mouth'

const FRAME = 16 // ms

/** A mouth with a morph for every viseme, or with none. */
function mouth(own = true) {
  const speaker = {
    visemeWeights: Object.fromEntries(VISEMES.map((viseme) => [viseme, 0])) as Record<Viseme, number>,
    smooth: { gazeYaw: 0, gazePitch: 0, headYaw: 0, headPitch: 0, headRoll: 0, intensity: 0 },
    channels: { has: () => own },
  }
  return (viseme: Viseme, intensity: number, ms: number): FaceWeights => {
    const state: Partial<FrameState> = { viseme, intensity, speaking: true, lipSyncSource: 'audio-model' }
    const weights: FaceWeights = new Map()
    // Rounds up to whole frames: 300 ms runs 19 of them, 64 ms runs four.
    for (let time = 0; time < ms; time += FRAME) {
      // The easing lives on in `speaker`, so a second call blends out of the first sound, while
      // the map holds one frame alone.
      weights.clear()
      moveMouth(speaker, weights, state, FRAME, 1600)
    }
    return weights
  }
}

it.each([1, 0.1])('shuts her lips for a short p after an a, at a loudness of %d', (intensity) => {
  const say = mouth()
  say('aa', intensity, 300)
  const weights = say('PP', intensity, 64)
  expect(weights.get('viseme:PP')).toBeGreaterThan(0.9)
  expect(weights.get('viseme:aa') ?? 0).toBeLessThan(0.03)
})

it('lets no jaw hang in a p that is made of face shapes', () => {
  const say = mouth(false)
  expect(say('aa', 1, 300).get('jawOpen')).toBeGreaterThan(0.6)
  // The recipe for PP itself asks for 0.04, which leaves the fading vowel's 0.72 almost no share.
  expect(say('PP', 1, 64).get('jawOpen')).toBeLessThan(0.06)
})

it('opens her mouth wider the louder a vowel is', () => {
  // The vowel gains come to about 0.45, 0.61 and 1, the last capped from 1.1.
  const [mumbled, usual, stressed] = [0.1, 0.5, 1].map((loud) => mouth()('aa', loud, 400).get('viseme:aa')!)
  expect(stressed).toBeGreaterThan(1.25 * usual!)
  expect(usual).toBeGreaterThan(1.25 * mumbled!)
})
