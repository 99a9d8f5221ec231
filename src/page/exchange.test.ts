import { expect, it } from 'vitest'
import { Exchange } from './exchange'

/** Says each line of "who id began", and gives the pieces that the newest reply answers. */
function after(...lines: readonly string[]): string[] {
  const exchange = new Exchange()
  for (const line of lines) {
    const [who, id, began] = line.split(' ')
    if (who === 'her') exchange.answer(Number(began))
    else exchange.hear({ id, text: '' }, Number(began))
  }
  return exchange.pieces.map(({ id }) => id)
}

it.each([
  [
    ['you u1 1', 'you u2 2'],
    ['u1', 'u2'],
  ],
  [['you u1 1', 'her a1 2', 'you u2 3'], ['u2']],
  // The transcript is slower than she is.
  [['you u1 1', 'her a1 2', 'her a2 5', 'you u2 3'], ['u2']],
  [['her a1 5', 'you u1 3', 'you u1 3'], ['u1']],
  // Her interrupted line grows on, and answers nothing of what is said now.
  [
    ['you u1 1', 'her a1 2', 'you u2 3', 'her a1 2', 'you u3 4'],
    ['u2', 'u3'],
  ],
  [['you u1 NaN', 'her a1 NaN', 'you u2 NaN'], ['u2']],
])('knows after %j what she answers: %j', (lines, pieces) => {
  expect(after(...lines)).toEqual(pieces)
})
