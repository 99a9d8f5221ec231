/*
 * Runs the expression of a pose through a clock that the tests advance by hand. PoseFace keeps its
 * lids, its last time and its fading between calls, so each test of it makes its own and passes
 * rising times. Where toBe is used, the very object given must come back, not an equal copy.
 */
import { expect, it } from 'vitest'
import { CHANNEL_ALIASES, type FaceChannels } from '../renderer/face/face-channels'
import type { FrameState } from '../renderer/frame-state'
import { lookingDown, PoseFace } from './pose-face'

const channels = new Map(Object.keys(CHANNEL_ALIASES).map((name) => [name, []])) as unknown as FaceChannels
const resting: FrameState = {
  reduce: false,
  gaze: { x: 0, y: 0 },
  expression: { smile: 0.35, sad: 0, surprise: 0, anger: 0, presence: 0, channels: {} },
}

it('keeps the face of a pose for as long as she holds it, and lets it fade after that', () => {
  const face = new PoseFace()
  // Each step starts from the resting frame again, so whatever builds up or fades comes from what
  // the face itself remembers.
  const frames = (name: string | null, from: number, to: number) => {
    let state = resting
    for (let now = from; now <= to; now += 16) state = face.on(resting, name, now, channels)
    return state.expression!
  }
  expect(frames(null, 0, 100)).toBe(resting.expression)
  const { smile, surprise } = frames('surprise', 100, 60_000)
  expect(surprise).toBeGreaterThan(0.25)
  expect(smile).toBeLessThan(0.15)
  const fading = frames(null, 60_000, 60_200)
  expect(fading.surprise).toBeGreaterThan(0)
  expect(fading.surprise).toBeLessThan(surprise)
  expect(frames(null, 60_200, 65_000)).toBe(resting.expression)
})

it('gives way to a face that she makes in the pose', () => {
  // A presence of 1 leaves the pose a share of 1 - 1 = 0, so even a beam that had three seconds to
  // come adds no smile and no channels.
  const expression = { ...resting.expression!, smile: 0, anger: 0.6, presence: 1 }
  const face = new PoseFace()
  let state = resting
  for (let now = 0; now <= 3000; now += 16) state = face.on({ ...resting, expression }, 'beam', now, channels)
  expect(state.expression).toMatchObject({ smile: 0, anger: 0.6, channels: {} })
})

it('shuts her eyes for as long as she sleeps in a pose', () => {
  const face = new PoseFace()
  face.on(resting, null, 0, channels)
  // Shutting takes 350 ms: after 100 ms the lids are at about 0.29, and by 1000 ms they are
  // clamped to 1.
  expect(face.on(resting, 'asleep', 100, channels).blink?.l).toBeLessThan(0.5)
  expect(face.on(resting, 'asleep', 1000, channels).blink).toEqual({ l: 1, r: 1 })
  expect(face.on(resting, null, 2000, channels)).toBe(resting)
})

it('looks past the viewer in thought, and at them again with the next face', () => {
  const face = new PoseFace()
  face.on(resting, 'thinking', 0, channels)
  expect(face.look!.y).toBeGreaterThan(0.2)
  face.on(resting, 'smile', 100, channels)
  expect(face.look).toBeUndefined()
})

it('lowers her lids as she bows her face, and not at the viewer', () => {
  expect(lookingDown(resting, 0.2)).toBe(resting)
  // Lids begin to lower at 0.35 and are fully lowered at 0.75, which is only half shut.
  const [half, full] = [0.55, 1].map((bowed) => lookingDown(resting, bowed).expression!.channels)
  expect(half.eyeBlinkLeft).toBeGreaterThan(0.1)
  expect(full.eyeBlinkLeft).toBeGreaterThan(half.eyeBlinkLeft!)
  expect(full.eyeBlinkLeft).toBeLessThan(0.7)
})
