/*
 * Checks that a line naming others turns from her only if nothing in it points to her.
 */
import { expect, it } from 'vitest'
import { turnsFromHer } from './let-go'

// "You know" is cut as filler first, so its "you" doesn't count as her.
it.each([
  ['can you step back so I can see your feet', false],
  ['now give us a big smile', false],
  ['oh that is lovely', false],
  ['perfect!', false],
  ['do you like your job?', false],
  ['oh that’s better than anyone in my class', false],
  ['my brother has lost his job, you know', true],
  ['I had such a long day', true],
  ['我今天好累', true],
  ['真好看', false],
])('tells whether a line is about something else than her: %s', (line, isElse) => {
  expect(turnsFromHer(line)).toBe(isElse)
})
