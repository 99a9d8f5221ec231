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
  // "Really" only makes a word stronger.
  ['I am really sad today', 'sad'],
  ['I am really happy today', 'beam'],
  ['It was really good', undefined],
  ['Really?', 'surprise'],
  ['I had a bad day', 'concern'],
  ['i feel so lonely', 'concern'],
  ['I missed you', 'affection'],
  ['我好孤单', 'concern'],
  ['我想你了', 'affection'],
  // What is denied isn't felt.
  ['I’m not angry', undefined],
  ['that’s no joke', undefined],
  ['there is no way to know', undefined],
  ['I know what the weather is like', 'curious'],
  ['  \n ', undefined],
  [null, undefined],
])('reads %j as %s', (text, face) => {
  expect(localExpressionForText(text)).toBe(face)
})
