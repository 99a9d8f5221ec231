/*
 * Checks how a sentence about her hands is read: which placement a library pose lacks, and whether
 * one hand or a turned back is wanted.
 */
import { expect, it } from 'vitest'
import { poseById } from '../poses/written/pose-library'
import { formIn, missingIn } from './told-hands'

// Hips and the air are not among the places looked for, so those rows expect nothing missing.
it.each([
  ['look over your shoulder, hands in your pockets', 'over-shoulder', 'hands in my pockets'],
  ['stand up straight and put your hands behind your back', 'contrapposto', 'hands behind my back'],
  ['put a hand on your cheek and look surprised', 'surprised', ''],
  ['put your hands on your hips', 'hands-on-hips', ''],
  ['wave with your hand in the air', 'wave', ''],
])('%s: %s lacks "%s"', (sentence, pose, missing) => {
  expect(missingIn(sentence, poseById(pose)?.spec)).toBe(missing)
})

// One hand without a side means the left; any mention of both gives null.
it.each([
  ['just one hand on your hip', { hand: 'left', isAway: false }],
  ['your right hand behind your head', { hand: 'right', isAway: false }],
  ['just the right one', { hand: 'right', isAway: false }],
  ['put both hands up, not one hand', { hand: null, isAway: false }],
  ['cross your arms with your back to me', { hand: null, isAway: true }],
])('%s', (sentence, form) => {
  expect(formIn(sentence)).toEqual(form)
})
