/*
 * Poses one puppy skeleton at rest and again with its root raised, and expects `isMidway` to hold
 * only for the raised one.
 */
import { Matrix4 } from 'three'
import { expect, it } from 'vitest'
import { SKELETON as PUPPY } from '../../maker/puppy/skeleton'
import { boneModel, posedBones } from '../../test/fixtures/body'
import { parts } from '../skeleton/frames'
import type { Avatar3DMotion } from './avatar3d-motion'
import { isMidway } from './midway'

it.each([
  ['in the air', 0.1, true],
  ['on his paws', 0, false],
])('keeps a puppy in his clip only while he is in the air: %s', (_, height, midway) => {
  const bones = posedBones(boneModel(PUPPY))
  const lifted = new Matrix4().makeTranslation(0, height, 0)
  // The lift multiplies from the left, so it adds to the root's y however that bone is turned at
  // rest.
  const drawn = bones.map(({ name, rest }) =>
    name === 'root.x' ? parts(lifted.clone().multiply(rest.m)) : rest,
  )
  // No forward speed and a null `wantedAt` get past the early returns, so the drawn pose decides.
  const active = { id: 'flip', clip: { forwardSpeed: 0 }, wantedAt: null }
  const options = { bones, drawn, footing: null, isTravelClip: () => false }
  expect(isMidway({ active, options } as unknown as Avatar3DMotion, 0)).toBe(midway)
})
