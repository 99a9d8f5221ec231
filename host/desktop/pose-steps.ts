import type { PoseDecision } from '../../src/poses/written/pose-in-words'
import type { PoseEdit } from '../../src/poses/written/word-edits'
import type { PoseChange } from '../poses/change'
import type { Posture } from './posing'

/** Where her head goes by the smallest steps, in the words of a decision. */
const A_LITTLE: ReadonlyMap<string, PoseDecision> = new Map<string, PoseDecision>([
  ['head up', { nod: 'up' }],
  ['head down', { nod: 'down' }],
  ['head left', { turn: 'more_left' }],
  ['head right', { turn: 'more_right' }],
  ['head tilted left', { tilt: 'more_left' }],
  ['head tilted right', { tilt: 'more_right' }],
])

const DIRECTIONS: ReadonlyMap<string, string> = new Map([
  ['tilted left', 'tiltLeft'],
  ['tilted right', 'tiltRight'],
  ['turned out', 'out'],
  ['turned in', 'in'],
])

/** A small change to her pose as the steps that make it: a decision about her whole pose where one tells it, or edits. */
export function stepsOf(
  { what, side, amount }: PoseChange,
  { lifted, raised }: Posture,
): { readonly decision?: PoseDecision; readonly edits: readonly PoseEdit[] } {
  const [part, ...rest] = what.split(' ')
  const way = rest.join(' ')
  const direction = DIRECTIONS.get(way) ?? way
  const isLeft = (one: boolean) => side === 'left' || (side === 'one' && one) || (side === 'other' && !one)
  const hands = side === 'both' ? 'bothHands' : isLeft(raised === 'leftHand') ? 'leftHand' : 'rightHand'
  const feet = side === 'both' ? 'bothFeet' : isLeft(lifted === 'leftFoot') ? 'leftFoot' : 'rightFoot'
  switch (part) {
    case 'head': {
      const decision = amount === 'little' ? A_LITTLE.get(what) : undefined
      return { decision, edits: [{ part, action: 'turn', direction, amount: 'lot' }] }
    }
    case 'torso':
      return { edits: [{ part, action: 'turn', direction, amount }] }
    case 'arm':
      return { edits: [{ part: hands, action: 'straighten' }] }
    case 'hand':
    case 'elbows':
      // So little is seen of a hand that it goes one size further than said.
      return {
        edits: [{ part: hands, action: 'move', direction, amount: amount === 'little' ? 'some' : 'lot' }],
      }
    case 'hips':
      return { edits: [{ part: 'body', action: way === 'up' ? 'raise' : 'lower', amount }] }
  }
  if (way === 'flat') return { edits: [{ part: lifted ?? feet, action: 'flat' }] }
  if (way === 'on its toes') return { edits: [{ part: feet, action: 'tiptoe' }] }
  return { edits: [{ part: feet, action: way.startsWith('turned') ? 'turn' : 'move', direction, amount }] }
}
