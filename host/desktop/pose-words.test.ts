import { expect, it } from 'vitest'
import { BODY_STANCES } from '../../src/poses/body-stances'
import { furtherEdits, poseDecision, poseEdits } from './pose-words'

it.each([
  ['Raise your left arm a little', [{ part: 'leftHand', action: 'move', direction: 'up', amount: 'little' }]],
  ['put both hands on your hips', [{ part: 'bothHands', action: 'place', spot: 'hips' }]],
  ['cross your arms', [{ part: 'bothHands', action: 'place', spot: 'foldedArms' }]],
  ['tilt your head to the right', [{ part: 'head', action: 'turn', direction: 'tiltRight' }]],
  ['relax your fingers', [{ part: 'bothHands', action: 'fingers', spot: 'relaxed' }]],
  [
    'move your left foot back a bit',
    [{ part: 'leftFoot', action: 'move', direction: 'back', amount: 'little' }],
  ],
  ['knees further apart', [{ part: 'bothFeet', action: 'move', direction: 'out' }]],
  ['come closer', []],
  ['wave at me', []],
])('reads "%s"', (line, edits) => {
  expect(JSON.parse(JSON.stringify(poseEdits(line)))).toEqual(edits)
})

const catalogue = [...BODY_STANCES.keys()].map((id) => ({
  id,
  body: { kind: 'stance', id, amount: 0 } as const,
  description: '',
}))

it.each([
  ['Take a seat', { body: 'seated' }],
  ['cross your right ankle over', { body: 'cross_right' }],
  ['a bit deeper', { intensity: 'more' }],
  ['make a fist with your right hand', { rightHand: 'fist' }],
  ['give me a thumbs up', { rightArm: 'offer', rightHand: 'thumbsup' }],
  ['put your left hand on your hip', { leftArm: 'hip' }],
  ['raise your right hand', { rightArm: 'wave' }],
  ['put your hands down', { leftArm: 'relaxed', rightArm: 'relaxed' }],
  ['arms to the sides', { leftArm: 'side', rightArm: 'side' }],
  ['make a peace sign', null],
  ['come closer', null],
  ['raise your left arm a little', null],
])('decides on "%s"', (line, decision) => {
  expect(poseDecision(line, catalogue, ['fist', 'thumbsup'])).toEqual(decision)
})

it.each([
  ['raise your left arm a little', 'a bit more', { direction: 'up', amount: 'little' }],
  ['raise your left arm a little', 'and a lot more please', { direction: 'up', amount: 'lot' }],
  ['raise your left arm', 'too high', { direction: 'down' }],
  ['raise your left arm', 'a little lower', { direction: 'down', amount: 'little' }],
  ['raise your left arm a little', 'lower it again', { direction: 'down', amount: 'little' }],
  ['turn your head left', 'less', { direction: 'right' }],
  ['crouch', 'a bit less', { action: 'raise', amount: 'little' }],
  ['crouch', 'lower', { action: 'lower' }],
  [
    'put both hands on your hips',
    'a bit more',
    { part: 'torso', action: 'turn', direction: 'up', amount: 'little', spot: undefined },
  ],
  ['put both hands on your hips', 'higher', { action: 'move', direction: 'up', spot: undefined }],
  ['relax your fingers', 'more', null],
  ['raise your left arm', 'tell me more', null],
])('after "%s" reads "%s"', (before, line, change) => {
  const edits = poseEdits(before)
  const expected = change ? [{ ...edits[0], ...change }] : []
  expect(furtherEdits(edits, line)).toEqual(expected)
})
