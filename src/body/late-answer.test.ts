/*
 * Checks which unprompted lines lateAnswer still reads as a refusal.
 */
import { expect, it } from 'vitest'
import { lateAnswer } from './late-answer'

it.each([
  ['no thanks', 'no'],
  ['my sister wore a red dress', 'no'],
  ['Propped on an elbow', undefined],
  ['curled up on the sofa', undefined],
])('takes "%s", which nobody has asked for, for the answer %s', (line, answer) => {
  // A null plan gives undefined here, as would a plan without an answer.
  expect(lateAnswer(line)?.answer).toBe(answer)
})
