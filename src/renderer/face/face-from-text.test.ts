import { expect, it } from 'vitest'
import { localExpressionForText } from './face-from-text'

it.each([
  ['I just won a million dollars!', 'beam'],
  ['If I won a million dollars', undefined],
  ['I didn’t win the lottery', undefined],
  ['I won the lottery and then my dog died', 'sad'],
  ['我中了一等奖', 'beam'],
  ['如果我中了一等奖', undefined],
  ['We lost our dog', 'sad'],
  ['Oh no, what happened', 'shock'],
  ['Good news', 'beam'],
  ['Bad news', 'concern'],
  ['I can’t believe it', 'shock'],
  ['你好吗？', 'curious'],
  ['so 😂', 'laugh'],
  ['The skill of the pilot', undefined],
  ['  \n ', undefined],
  [null, undefined],
])('reads %j as %s', (text, face) => {
  expect(localExpressionForText(text)).toBe(face)
})
