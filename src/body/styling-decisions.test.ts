/*
 * Checks how requests become questions with a limited set of options, and how the answers are read
 * back into decisions. The tests work on plain objects, with no service behind them: sure() makes
 * an answer, and body is the question that the table of answers is read against. Most cases sit
 * right at a limit, so a changed threshold shows up here first.
 */
import { expect, it } from 'vitest'
import type { Answers, QuestionBody } from '../companion/question'
import { type HeardDecision, ruloPlan } from './body-rulo'
import { poseOptions } from './pose-options'
import { STYLING } from './styling-decisions'

const sure = (choice: string, chance = 0.9) => ({
  choice,
  confidence: chance,
  probabilities: { [choice]: chance },
})
/**
 * Only wave and chair are offered here, which decides below which pose answers count.
 */
const body = STYLING.bodyRequest({ text: 'something pink', poses: { wave: 'Waving', chair: 'On a chair' } })!

it('offers only poses with a proper name and a description', () => {
  const offered = poseOptions({
    Wave: 'x',
    w: 'x',
    ['w'.repeat(41)]: 'x',
    other: 'x',
    bow: ' ',
    wave: 'x'.repeat(200),
    ...Object.fromEntries(Array.from({ length: 70 }, (_, i) => [`pose-${i}`, 'x'])),
  })
  // Seventy numbered poses and wave make 71 good entries, cut to 64. The capital, the single
  // letter, the 41 letters, "other" and the blank description are refused before that.
  expect(Object.keys(offered)).toHaveLength(64)
  expect(offered).toMatchObject({ wave: 'x'.repeat(160) })
  expect(Object.keys(offered)[0]).toBe('wave')
})

it('asks nothing where there is nothing to ask', () => {
  expect(STYLING.bodyRequest({ text: '  ' })).toBeNull()
  expect(Object.keys(STYLING.bodyRequest({ text: 'sit' })!.questions)).not.toContain('pose')
  expect(
    STYLING.pickRequest({ text: 'that', shown: [{ description: 'Red' }, { description: '' }] }),
  ).toBeNull()
  expect(STYLING.photoRequest({ poses: { wave: 'Waving' } })).toBeNull()
})

it.each<[Answers, object | null]>([
  [{ wants: sure('fly') }, null],
  [{ wants: sure('chat') }, { wants: 'chat', probability: 0.9 }],
  [
    { wants: { choice: 'look', confidence: 0.7 }, look_colour: sure('pink', 0.49) },
    { probability: 0.7, colour: '' },
  ],
  [
    { wants: { choice: 'look', probabilities: { look: '0.9' } }, look_colour: sure('none') },
    { probability: 0, colour: '' },
  ],
  [
    { wants: sure('pose'), pose: sure('wave', 0.44) },
    { pose: 'wave', poseProbability: 0.44 },
  ],
  [
    {
      wants: sure('pose'),
      pose: { choice: 'other', probabilities: { other: 0.6, bow: 0.9, chair: 0.3, wave: 0.29 } },
    },
    { pose: 'chair', poseProbability: 0.3 },
  ],
  [
    { wants: sure('pose'), pose: sure('other') },
    { pose: '', poseProbability: 0 },
  ],
])('reads %j', (answers, decision) => {
  // An answer counts only for an option that was offered: bow has 0.9 but isn't in body, so chair
  // wins with 0.3 over wave with 0.29. A probability given as text reads as 0.
  const read = STYLING.interpretBody(answers, body)
  if (decision) expect(read).toMatchObject(decision)
  else expect(read).toBeNull()
})

it('counts the picked look from the first of those on show', () => {
  const shown = ['Red', '', 'Blue', 'Pink', 'Grey', 'Green'].map((description) => ({ description }))
  const question = STYLING.pickRequest({ text: 'the blue one', shown }) as QuestionBody
  // An undescribed look is left out without renumbering the rest, and the sixth isn't offered. So
  // look-3 still means index 2.
  expect(Object.keys(question.questions.which.criteria!)).toEqual([
    'look-1',
    'look-3',
    'look-4',
    'look-5',
    'none',
  ])
  expect(STYLING.interpretPick({ which: sure('look-3', 0.55) }, question)?.index).toBe(2)
  expect(STYLING.interpretPick({ which: sure('look-3', 0.54) }, question)).toBeNull()
  expect(STYLING.interpretPick({ which: sure('none') }, question)).toBeNull()
})

it('suggests more readily when asked', () => {
  expect(STYLING.interpretSuggest({ style: sure('cozy', 0.3) }, true)?.style).toBe('cozy')
  expect(STYLING.interpretSuggest({ style: sure('cozy', 0.3) }, false)).toBeNull()
  expect(STYLING.interpretSuggest({ style: sure('none') }, true)).toBeNull()
})

it('turns a decision into a plan only when it is sure enough', () => {
  const decision = { wants: 'pose', probability: 0.59, act: 'cool', pose: '' } as HeardDecision
  expect(ruloPlan('strike a cool pose', decision)).toBeNull()
  expect(ruloPlan('strike a cool pose', { ...decision, probability: 0.6 })).toMatchObject({
    kind: 'pose',
    library: 'arms-crossed',
    explicit: false,
  })
  // Even full certainty makes no plan out of words that ask for nothing.
  expect(ruloPlan('I just won', { ...decision, probability: 1 })).toBeNull()
})
