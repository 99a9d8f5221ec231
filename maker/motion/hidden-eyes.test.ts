/*
 * Holds a forepaw in several places near her head and checks from which of the three viewing sides
 * an eye counts as hidden for too long.
 */
import { expect, test } from 'vitest'
import { paw, UPRIGHT } from '../puppy/clips/poses'
import { FLESH, PUPPET, SIGHT } from '../puppy/puppet'
import { bake } from './bake'
import { hiddenEyes } from './hidden-eyes'
import { posed } from './pose'
import { PuppetRig } from './puppet'

const rig = new PuppetRig(PUPPET)

// The same paw is a fault for 1 s but not for 0.1 s, as up to 0.4 s passes.
test.each([
  ['before her eye', paw(-1, -2, 17), 1, ['from 0°']],
  ['before her eye in passing', paw(-1, -2, 17), 0.1, []],
  ['beside her muzzle, over her eye from her right', paw(-7, 4, 18), 1, ['from -60°']],
  ['up beside her head', paw(-14, 24, 16), 1, []],
])('a paw %s', (_, foreR, seconds, expected) => {
  const raised = posed(UPRIGHT, { foreR })
  const baked = bake(rig, { seconds, loop: true, poses: [[0, raised]] }, FLESH)
  const found = hiddenEyes('clip', rig, baked, 0, SIGHT)
  // Only the side is compared.
  expect(found.map((line) => line.match(/from \S+°/)?.[0])).toEqual(expected)
})
