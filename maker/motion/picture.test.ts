/*
 * Bakes clips of a bare three-joint figure and checks which of them cutOff reports as leaving the
 * picture's sides.
 */
import { expect, test } from 'vitest'
import { bake } from './bake'
import { cutOff } from './picture'
import { type Puppet, PuppetRig } from './puppet'

const STICK: Puppet = {
  joints: [
    { name: 'root', parent: null, at: [0, 0.5, 0] },
    { name: 'neck', parent: 'root', at: [0, 0.8, 0] },
    { name: 'head', parent: 'neck', at: [0, 0.9, 0] },
  ],
  root: 'root',
  spine: [],
  neck: 'neck',
  head: 'head',
  limbs: {},
  chains: {},
}
const FLESH = [{ joint: 'head', at: [0, 0.9, 0], radius: 0.1 }] as const
const PICTURE = { from: 90, edges: [-0.5, 0.5], distance: 5, outline: FLESH } as const

// Seen from her left, what is ahead of her is at the side of the picture.
test.each([
  ['to the side, which is towards the viewer', { x: 60, z: 0 }, 0],
  ['ahead, out of the picture', { x: 0, z: 60 }, 1],
  ['ahead, but not as far as the edge', { x: 0, z: 35 }, 0],
])('a clip that goes %s', (_, place, found) => {
  const rig = new PuppetRig(STICK)
  const baked = bake(rig, { seconds: 1, path: () => ({ ...place, turn: 0 }) }, FLESH)
  // At most one line comes back, as cutOff names just the worst spot. At z 60 the ball reaches 0.6
  // + 0.1 m, past the edge at 0.5; at 35 it reaches 0.45.
  expect(cutOff('goes', rig, baked, PICTURE)).toHaveLength(found)
})

test('a long nose that the page turns to the viewer', () => {
  const rig = new PuppetRig(STICK)
  // Seen unturned, this ball would reach 0.4 + 0.1 m, and MARGIN puts that 3 mm over the edge: the
  // empty result depends on the turn.
  const outline = [{ joint: 'head', at: [0, 0.9, 0.4], radius: 0.1 }] as const
  const baked = bake(rig, { seconds: 1 }, FLESH)
  expect(cutOff('looks', rig, baked, { ...PICTURE, outline })).toEqual([])
})
