/*
 * Checks how one frame's face is blended from a clip, felt faces and an idle jaw channel fixed at
 * 0.2.
 */
import { expect, it } from 'vitest'
import type { FaceFrame } from '../renderer/face/felt-expressions'
import { frameExpression, strongestMood } from './frame-face'

const felt = (mood: Partial<FaceFrame['mood']>, channels = {}): FaceFrame => ({
  channels,
  mood: { smile: 0, sad: 0, surprise: 0, anger: 0, ...mood },
  presence: 0.5,
})
const face = (clip: object, ...faces: FaceFrame[]) =>
  frameExpression(clip, faces, strongestMood(faces), { jawOpen: 0.2 })

it('rests with a small smile that sadness and a clip of its own take away', () => {
  expect(face({}).smile).toBe(0.35)
  expect(face({ smile: 0, sad: 0.4 })).toMatchObject({ smile: 0, sad: 0.4 })
  // Felt sadness of 0.8 leaves 0.35 * (1 - 0.8) = 0.07; the clip's own sadness above scales
  // nothing.
  expect(face({}, felt({ sad: 0.8 })).smile).toBeCloseTo(0.07)
  // Anger would scale the smile to 0.48, but a felt smile is the floor, so 0.6 stays.
  expect(face({}, felt({ smile: 0.6 }), felt({ anger: 0.2 }))).toMatchObject({
    smile: 0.6,
    anger: 0.2,
    presence: 0.5,
  })
})

it('takes the strongest of what clip, feelings and idle gestures do with a feature', () => {
  const { channels } = face({ channels: { jawOpen: 0.1, browInnerUp: 0.4 } }, felt({}, { browInnerUp: 0.7 }))
  expect(channels).toEqual({ jawOpen: 0.2, browInnerUp: 0.7 })
})
