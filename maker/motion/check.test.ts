/*
 * Bakes short motions on the puppet and compares the reported faults with those each row expects.
 * A row lists fragments of the fault lines in the order `faults` gives them, slides following the
 * order of the rig's limbs; an empty list means that the motion must pass.
 */
import { expect, test } from 'vitest'
import { FLESH, PUPPET } from '../puppy/puppet'
import { bake, type Motion } from './bake'
import { faults } from './check'
import { PuppetRig } from './puppet'

const rig = new PuppetRig(PUPPET)
const found = (motion: Motion) => faults('clip', rig, motion, bake(rig, motion, FLESH), FLESH)
const lands = { hindL: 0, foreL: 0.25, hindR: 0.5, foreR: 0.75 }
const walk = { period: 0.6, stance: 0.6, lift: 3, lands }

// The expected numbers fit 30 keyframes a second plus a closing one: 0.5 s is keyframe 15, and 31
// s give 931, over the limit of 900.
test.each<[string, Motion, string[]]>([
  ['a bend of the knees', { seconds: 1, poses: [[0.5, { body: { y: -3 } }]] }, []],
  [
    'a body in the floor',
    { seconds: 1, poses: [[0.5, { body: { y: -11 } }]] },
    ['below the floor, keyframe 15'],
  ],
  ['a body that lies down of itself', { seconds: 1, lies: true, poses: [[0.5, { body: { y: -11 } }]] }, []],
  [
    'paws that a body out of reach drags along',
    { seconds: 2, poses: [[1, { body: { z: 14 } }]] },
    ['foreL slides', 'foreR slides', 'hindL slides', 'hindR slides'],
  ],
  ['a walk as fast as the floor', { seconds: 0.6, loop: true, speed: 0.2, gait: walk }, []],
  [
    'a loop that a layer leaves open',
    { seconds: 1, loop: true, layers: [(time) => ({ head: { turn: 8 * time } })] },
    ['from where the loop began', 'from where the loop began'],
  ],
  ['too many keyframes', { seconds: 31 }, ['931 keyframes']],
])('%s', (_, motion, expected) => {
  const lines = found(motion)
  // Without the count, a fault beyond the expected ones would go unnoticed below.
  expect(lines).toHaveLength(expected.length)
  expected.forEach((text, i) => {
    expect(lines[i]).toContain(text)
  })
})
