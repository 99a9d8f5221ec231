/*
 * Poses the figure on her heels, takes the middle frame and checks the pushes computed for it by
 * region: strong and never upward at the seat, almost nil above and in front.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { readHipSurface } from '../../src/skin/volume/hip-surface'
import { ACTOR } from '../sarah/actor'
import { ON_HEELS } from '../sarah/clips/floor'
import { BODY } from '../sarah/shape'
import { perform } from './acting/act'
import { bodyField } from './body-field'
import { fullHips } from './full-hips'

test('a seat gets back what it loses on her heels, and the skin around it stays', () => {
  const { frames } = perform(ACTOR, { seconds: 2, beats: [[1, ON_HEELS]] })
  const { samples } = readHipSurface(fullHips(ACTOR, bodyField(BODY), frames[frames.length >> 1]!))
  // A sample holds its resting place in the first three numbers and its push in the next three;
  // the rest is ignored here.
  const pushes = (within: (y: number, z: number) => boolean) =>
    samples.filter(([, y, z]) => within(y!, z!)).map(([, , , ...d]) => new Vector3(d[0], d[1], d[2]))
  const seat = pushes((y, z) => y > 0.82 && y < 0.9 && z < -0.1)
  // Pushes level off below 0.02, so passing 0.01 takes a loss of at least 11 millimetres.
  expect(Math.max(...seat.map((push) => push.length()))).toBeGreaterThan(0.01)
  // Out of her, never into her: down towards her heels and back.
  for (const push of seat) expect(push.y).toBeLessThanOrEqual(0)
  const around = pushes((y, z) => y > 1.01 || z > 0.05)
  expect(Math.max(...around.map((push) => push.length()))).toBeLessThan(0.001)
})
