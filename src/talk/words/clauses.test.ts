/*
 * Checks how a text is cut into clauses, along with the two readings that the cutting relies on:
 * the counts said in it and the languages it may be in. Each table pairs a text with what should
 * come out, and a last test tries very long texts.
 */
import { expect, it } from 'vitest'
import { countRuns } from '../lists/count-runs'
import { languagesOf } from '../lists/list-languages'
import { clauses } from './clauses'

// A piece under three words waits for the words after it, unless a list item follows. "Yes." stays
// alone where it ends the text, but with a blank behind it, it is held back, finds no more words
// and joins the piece before.
it.each([
  ['First, drink water. Second, sleep early.', ['First, drink water.', 'Second, sleep early.']],
  ['第一，早起。第二，跑步。', ['第一，早起。', '第二，跑步。']],
  ['①早起②跑步', ['①早起', '②跑步']],
  ['做三件事1.早起2.跑步', ['做三件事', '1.早起', '2.跑步']],
  ['One, two, and three.', ['One,', 'two, and', 'three.']],
  ['Well, okay.', ['Well, okay.']],
  ['I like it. Yes.', ['I like it.', 'Yes.']],
  ['I like it. Yes. ', ['I like it. Yes.']],
  ['It costs 1,000 dollars, and we meet at 10:30.', ['It costs 1,000 dollars,', 'and we meet at 10:30.']],
  ['  ', []],
])('cuts "%s"', (text, pieces) => {
  const cut = clauses(text)
  expect(cut.map((clause) => clause.text)).toEqual(pieces)
  // A clause ends where the next piece begins, so the slice can carry blanks that its text doesn't
  // have.
  for (const { start, end, text: piece } of cut) expect(text.slice(start, end).trim()).toBe(piece)
})

// Two number words are enough for a count, while two figures are not: "1, 2" gives nothing and "1,
// 2, 3" gives all three.
it.each([
  ['uno, dos, tres', [1, 2, 3]],
  ['Und eins, zwei und drei!', [1, 2, 3]],
  ['one, two', [1, 2]],
  ['1, 2', []],
  ['1, 2, 3', [1, 2, 3]],
  ['two, three days', []],
  ['หนึ่ง สอง สาม', [1, 2, 3]],
  ['いち、に、さん', [1, 2, 3]],
  ['one then two', []],
])('hears in "%s" the count %j', (text, numbers) => {
  const runs = countRuns(text)
  expect(runs.map(({ n }) => n)).toEqual(numbers)
})

it.each([
  ['Hola, ¿cómo estás? Primero, tienes que dormir.', ['es']],
  ['Je pense que tu dois dormir, et puis manger.', ['fr']],
  ['Ich glaube, du solltest schlafen.', ['de']],
  ['Penso che devi dormire di più.', ['it']],
  ['Acho que você também deve dormir e comer.', ['pt']],
  ['Ik denk dat je moet slapen.', ['nl']],
  ['Bence biraz daha uyumalısın.', ['tr']],
  ['Mình nghĩ bạn nên ngủ sớm.', ['vi']],
  ['Menurutku kamu harus tidur lebih awal.', ['id']],
  ['The first thing you need is sleep.', []],
  ['まず、水を飲みましょう', ['ja']],
  ['首先，多喝水', []],
  ['ok', null],
])('takes "%s" for %j', (text, languages) => {
  const found = languagesOf(text)
  // Null has to stay apart from an empty result, and spreading it would throw.
  expect(found && [...found]).toEqual(languages)
})

it('reads a long text of anything in one go', () => {
  // One that went over it again and again would be stopped by the time a test has.
  for (const text of ['a,', 'one ', ' ', '1', '第一、', 'และ ', '" (', 'y ', 'x']) {
    // Repeat drops the fraction, so a piece of three characters comes 33,333 times.
    expect(() => clauses(text.repeat(100_000 / text.length))).not.toThrow()
  }
})
