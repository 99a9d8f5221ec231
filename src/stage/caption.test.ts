import { expect, it } from 'vitest'
import { wrap } from './caption'

/** Every letter is ten pixels wide. */
const context = { measureText: (text: string) => ({ width: 10 * text.length }) as TextMetrics }

it.each([
  ['to be  or\nnot to be', ['to be or', 'not to be']],
  ['see incomprehensibly far', ['see', 'incomprehe', 'nsibly', 'far']],
  ['今天天气真好我们去公园散步吧', ['今天天气真好我们去公', '园散步吧']],
  [
    'a long line that never ends and ends and ends and ends',
    ['a long', 'line that', 'never ends', 'and ends'],
  ],
  [' ', []],
])('breaks %j into lines that fit', (text, lines) => {
  expect(wrap(context, text, 100)).toEqual(lines)
})
