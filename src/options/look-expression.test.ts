/*
 * Checks how a chosen expression shares the face with moods, speech, blinks and idle gestures, and
 * how it turns the eyes. Most cases go through one helper that lays a preset over starting weights
 * and hands back the resulting channels, so a deleted channel is absent while a suppressed one
 * reads 0.
 */
import { expect, it } from 'vitest'
import { FaceDirector } from '../renderer/face/face-director'
import { expressionChoices, glanceOf, idleBesideLook, strengthOf, wearExpression } from './look-expression'

const preset = (id: string) => expressionChoices.find((choice) => choice.id === id)
const NOTHING = { channels: {}, presence: 0 }

function worn(id: string, { strength = 0.8, speech = 0, felt = NOTHING, before = {} } = {}) {
  // The map is changed in place, so a fresh one per call keeps cases apart.
  const weights = new Map<string, number>(Object.entries(before))
  wearExpression(weights, preset(id), strength, speech, felt)
  return Object.fromEntries(weights)
}

it('lays the look over her mood, and leaves blinks and gaze alone', () => {
  const before = { mouthFrownLeft: 0.5, eyeBlinkLeft: 0.3, eyeLookUpLeft: 0.2 }
  expect(worn('neutral', { before })).toEqual({ eyeBlinkLeft: 0.3, eyeLookUpLeft: 0.2 })
})

it('gives way to what she feels', () => {
  const felt = { channels: { mouthFrownLeft: 1.4 }, presence: 1 }
  // The felt 1.4 is capped at 1, and full presence scales the look's own smile to 0.
  expect(worn('happy', { felt })).toMatchObject({ mouthFrownLeft: 1, mouthSmileLeft: 0 })
})

it('weakens only her mouth while she speaks', () => {
  const { jawOpen, eyeWideLeft } = worn('surprised', { speech: 1 })
  // Preset weight 0.25, strength 0.8, and the quarter that full speech leaves of a mouth channel.
  expect(jawOpen).toBeCloseTo(0.25 * 0.8 * 0.25)
  expect(eyeWideLeft).toBeCloseTo(0.55 * 0.8)
})

it('shuts the winking eye at the usual strength, and leaves the smile as strong as asked', () => {
  const wink = worn('wink-left', { strength: strengthOf(undefined) })
  expect(wink.eyeBlinkLeft).toBe(1)
  expect(wink.mouthSmileLeft).toBeCloseTo(0.4 * 0.7)
  expect(worn('wink-left', { strength: 1 }).eyeBlinkLeft).toBe(1)
  // Below 0.7 the lid scales with strength, so zero leaves it open.
  expect(worn('wink-left', { strength: 0 }).eyeBlinkLeft).toBe(0)
})

it('never leaves a winking eye half open for long while a feeling goes', () => {
  const director = new FaceDirector(() => 0.5)
  const has = (channel: string) => channel === 'smile'
  director.show('smile', 0, has)
  const lids: number[] = []
  // A smile that comes, settles, stays and goes, in frames of 10 ms.
  for (let now = 0; now < 8000; now += 10)
    lids.push(worn('wink-left', { strength: strengthOf(undefined), felt: director.frame(now) }).eyeBlinkLeft)
  expect([lids[0], Math.min(...lids), lids.at(-1)]).toEqual([1, 0, 1])
  // At 10 ms a frame, closing and reopening together spend under 250 ms between 0.1 and 0.9.
  expect(lids.filter((lid) => lid > 0.1 && lid < 0.9).length).toBeLessThan(25)
})

it('keeps idle smiles and panting off the face of a look, and lets her breathe', () => {
  const gesture = { mouthSmileLeft: 0.4, jawOpen: 0.3, tongueOut: 0.6, bodyBreath: 0.9 }
  expect(idleBesideLook(gesture, 'sad')).toEqual({ bodyBreath: 0.9 })
  expect(idleBesideLook(gesture, 'neutral')).toEqual(gesture)
  expect(idleBesideLook(gesture, undefined)).toEqual(gesture)
})

it('has her eyes up and aside in thought, as far as the look is worn and nothing she feels or says is there', () => {
  const { x = 0, y = 0 } = glanceOf({ expression: 'thoughtful' }, 0) ?? {}
  expect(Math.min(x, y)).toBeGreaterThan(0.2)
  // 0.35 is half the usual 0.7, so x falls from 0.34 to 0.17.
  expect(glanceOf({ expression: 'thoughtful', expressionStrength: '0.35' }, 0)?.x).toBeCloseTo(x / 2)
  // Full presence gives a zero glance, whereas an expression without one gives undefined.
  expect(glanceOf({ expression: 'thoughtful' }, 1)).toEqual({ x: 0, y: 0 })
  expect(glanceOf({ expression: 'sad' }, 0)).toBeUndefined()
})
