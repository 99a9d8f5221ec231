import { expect, it } from 'vitest'
import { poseEdits } from './pose-words'

it.each([
  ['Raise your left arm a little', [{ part: 'leftHand', action: 'move', direction: 'up', amount: 'little' }]],
  ['put both hands on your hips', [{ part: 'bothHands', action: 'place', spot: 'hips' }]],
  ['cross your arms', [{ part: 'bothHands', action: 'place', spot: 'foldedArms' }]],
  ['tilt your head to the right', [{ part: 'head', action: 'turn', direction: 'tiltRight' }]],
  ['make a fist with your right hand', [{ part: 'rightHand', action: 'fingers', spot: 'fist' }]],
  [
    'move your left foot back a bit',
    [{ part: 'leftFoot', action: 'move', direction: 'back', amount: 'little' }],
  ],
  ['come closer', []],
  ['wave at me', []],
])('reads "%s"', (line, edits) => {
  expect(JSON.parse(JSON.stringify(poseEdits(line)))).toEqual(edits)
})
