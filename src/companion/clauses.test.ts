/*
 * Checks how a line falls into clauses by joining them into one string, with " > " before a clause
 * that follows and " + " before one that adds.
 */
import { expect, it } from 'vitest'
import { clausesOf } from './clauses'

it.each([
  ['wave, come closer and then sit down', 'wave + come closer > sit down'],
  ['Wave. Then sit down.', 'Wave > sit down.'],
  ['坐下，然后挥挥手', '坐下 > 挥挥手'],
  ['靠近一点再坐下', '靠近一点 > 坐下'],
  ['再来一个', '再来一个'],
  ['a red dress and heels', 'a red dress + heels'],
])('parts "%s"', (line, clauses) => {
  const parts = clausesOf(line).map(({ text, isAfter }, i) => (i === 0 ? '' : isAfter ? ' > ' : ' + ') + text)
  expect(parts.join('')).toBe(clauses)
})
