/*
 * Checks idle gesture channels by name against the keys of the face aliases and the feelings'
 * weights.
 */
import { expect, test } from 'vitest'
import { CHANNEL_ALIASES } from '../../src/renderer/face/face-channels'
import { FACES } from './feelings'
import { IDLE_FACE } from './idle'

test('the page drives every shape that her idle faces play', () => {
  const driven = [CHANNEL_ALIASES, ...FACES.map(({ weights }) => weights)].flatMap((names) =>
    Object.keys(names ?? {}),
  )
  const played = IDLE_FACE.gestures.flatMap(({ channels }) => Object.keys(channels))
  // Comparing with an empty list makes a failure print the undriven names.
  expect(played.filter((name) => !driven.includes(name))).toEqual([])
})
