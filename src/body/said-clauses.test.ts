/*
 * Pins down two readings of a spoken line with tables of examples. The first table wants only the
 * clauses that ask for something, in the speaker's own words. The second wants a wish that can be
 * understood by itself, so "it" may become "the top" when an earlier clause names the piece.
 */
import { expect, it } from 'vitest'
import { askedIn } from './said-clauses'
import { wishIn } from './wish-in-line'

// A null stands for the line coming back whole. In "stop that stand up please" only a space parts
// two orders, so askedIn puts a comma between them.
it.each([
  // As a call hears it, without marks.
  [
    'now I see you are in trousers today and there is nothing wrong with trousers I wore slacks myself do you have a nice frock',
    'do you have a nice frock',
  ],
  ["oh blimey er you'll catch your death put your jeans back on", 'put your jeans back on'],
  [
    'that is lovely but dear oh dear not with those shoes my mother would have had a fit',
    /not with those shoes$/,
  ],
  [
    'that will do nicely and you may put your arms down dear you must be getting tired',
    /^and you may put your arms down/,
  ],
  ['my mum is here stop that stand up please', 'stop that, stand up please'],
  ["i don't need a lunge just sit down", 'just sit down'],
  ['i must go and put the kettle on', null],
  // What has no verb of its own hangs on what is asked.
  [
    'my mum is coming, have you got a cardigan, navy for preference',
    'have you got a cardigan, navy for preference',
  ],
  // All of it is one wish, or only who knows the conversation can tell.
  ['put on the dress you wore yesterday', null],
  ['wear the red dress and heels', null],
  ['I always had her put her hands on her hips would you do that for me', null],
  ['my feet are killing me', null],
  ['外面很冷，穿件外套', null],
])('finds what is asked: %s', (line, asked) => {
  // Strings must match to the letter, inserted commas included; a pattern anchored at one end
  // leaves the other open.
  if (asked instanceof RegExp) expect(askedIn(line)).toMatch(asked)
  else expect(askedIn(line)).toBe(asked ?? line)
})

it.each([
  ["that top's lovely, could you make it brown though", 'could you make the top brown though'],
  ['I have been thinking about those shoes I should say black would be safer', /black shoes would be safer$/],
  ['my mum wore a blue coat it is freezing here put something on', /freezing here, put something on$/],
  ['it is freezing, dress for that', /^it is freezing/],
  [
    'my arms are cold so I wonder whether you have a cardigan you could slip on over the top, navy for preference',
    /could you wear a cardigan, navy$/,
  ],
  ['red on red is too much. A black coat.', /^A black coat/],
])('says what is meant with what is told around it: %s', (line, wish) => {
  // Given a string, toMatch looks for it anywhere in the result, so extra words around it still
  // pass.
  expect(wishIn(line)).toMatch(wish)
})
