/*
 * Checks both halves of the questions about the conversation: the request built from talk, clips,
 * faces, clauses or looks, and the decision read from an answer. The readers get hand-written
 * answers, so the table rows show where a confidence or probability starts to count, and that
 * malformed or unknown choices come to nothing. `FACES` and `CLIPS` are shared by several tests
 * and include entries that must not get through.
 */
import { describe, expect, it } from 'vitest'
import {
  gestureRequest,
  interpretGestures,
  interpretListen,
  interpretReply,
  listenRequest,
  lookRequest,
  replyRequest,
  text,
  textWeight,
} from './instinct-protocol'

const FACES = [
  { id: 'sad', when: 'Sad news', family: 'sorrow' },
  { id: 'concern', when: 'Trouble', family: 'sorrow' },
  { id: 'Smile2', when: 'Never offered', family: 'joy' },
]
/**
 * The second `wave` repeats an id, and `back-flip` has no label, so its name has to come from the
 * id.
 */
const CLIPS = [
  { id: 'wave', label: '', category: 'Gestures', aliases: ['say hi'] },
  { id: 'wave', label: 'Twice', category: '', aliases: [] },
  { id: 'back-flip', label: '', category: '', aliases: [] },
]

it('cleans and weighs texts', () => {
  expect(text(' a\tb\n\u0001c\u00a0 ｄ ', 7)).toBe('a b c d')
  expect(text(null, 5)).toBe('')
  // Chinese and Korean characters weigh 3 each here and Latin letters 1, so two of the former
  // outweigh a word of five letters.
  expect([textWeight('你好'), textWeight('hello'), textWeight('안녕')]).toEqual([6, 5, 6])
})

describe('a face', () => {
  const read = (choice: string, confidence: number, probabilities = {}) =>
    interpretListen({ face: { choice, confidence, probabilities } }, FACES)

  // In the second and third rows `sad` and `concern`, of one family, total 0.75 alike; only
  // neutral's step from 0.1 to 0.2 loses the face. In the fourth `concern` outscores the choice
  // itself. `constructor` is a name that plain objects inherit, and must not pass for a face.
  it.each([
    ['sad', 0.6, {}, 'sad'],
    ['sad', 0.55, { sad: 0.4, concern: 0.35, neutral: 0.1 }, 'sad'],
    ['sad', 0.55, { sad: 0.4, concern: 0.35, neutral: 0.2 }, null],
    ['sad', 0.55, { sad: 0.3, concern: 0.6, neutral: 0 }, null],
    ['Smile2', 1, {}, null],
    ['constructor', 1, {}, null],
  ])('of "%s" at %d with %j is %s', (choice, confidence, probabilities, face) => {
    expect(read(choice, confidence, probabilities).face).toBe(face)
  })

  it('relaxes only when the service is sure of it', () => {
    // 0.6 is enough for `sad` above, but not for calm.
    expect([read('neutral', 0.9).calm, read('neutral', 0.6).calm]).toEqual([true, false])
  })

  it('survives an answer of any shape', () => {
    const nothing = { face: null, calm: false, read: '', confidence: 0 }
    for (const face of [
      undefined,
      null,
      7,
      'sad',
      [],
      { choice: 3, confidence: '1', probabilities: 'sad' },
    ]) {
      expect(interpretListen({ face }, FACES)).toEqual(nothing)
    }
  })
})

describe('a reply', () => {
  // Six rows with words and a blank one at the end, which must not use up a place among the
  // earlier turns.
  const history = ['one', 'two', 'three', 'four', 'five', 'six', ' '].map((line) => ({
    role: 'user',
    text: line,
  }))
  const ask = (more = {}) =>
    replyRequest({ user: 'u', reply: 'r', clips: CLIPS, character: '', faces: FACES, history, ...more })

  it('is asked about with each clip once, and with the turns before it', () => {
    const { state, questions } = ask()
    expect(state).toMatchObject({ situation: expect.stringMatching(/^The assistant is .*; earlier holds/) })
    expect((state as { earlier: unknown[] }).earlier).toHaveLength(5)
    // The first `wave` wins over its repeat. The prefixes keep the clip and the action of the same
    // name apart, and the clips come first.
    expect(Object.entries(questions.what.criteria ?? {}).slice(0, 3)).toEqual([
      ['clip:wave', 'Installed animation "wave" (Gestures). Also called: say hi'],
      ['clip:back-flip', 'Installed animation "back flip"'],
      ['action:wave', 'Wave hello or goodbye with one hand'],
    ])
    expect(Object.keys(ask({ history: [], faces: [] }).questions)).toEqual(['performs', 'what', 'reaction'])
    const listening = listenRequest({ history, partial: 'p', character: 'Sarah', faces: [] })
    expect((listening.state as { earlier: unknown[] }).earlier).toHaveLength(4)
  })

  // A reply that still grows has to be surer: 0.65 is enough for the clip once it is finished, but
  // not before, where 0.85 passes. A `performs` of 0.55 holds back even a clip at 0.9. `none`
  // turns into a veto only for a finished reply whose `performs` was answered.
  it.each([
    ['clip:wave', 0.7, { 'clip:wave': 0.65 }, false, 'clip:wave'],
    ['clip:wave', 0.7, { 'clip:wave': 0.65 }, true, null],
    ['clip:wave', 0.7, { 'clip:wave': 0.85 }, true, 'clip:wave'],
    ['clip:wave', 0.55, { 'clip:wave': 0.9 }, true, null],
    ['clip:wave', 0.55, { 'clip:wave': 0.9 }, false, null],
    ['action:follow', 1, { 'action:follow': 1 }, false, null],
    ['action:toString', 1, { 'action:toString': 1 }, false, null],
    ['none', 0.1, { none: 0.8 }, false, 'veto'],
    ['none', 0.1, { none: 0.8 }, true, null],
    ['none', undefined, { none: 0.8 }, false, null],
  ])(
    'choosing %s with %s and %j (partial: %s) suggests %s',
    (choice, performs, probabilities, partial, move) => {
      const answers = { performs: { noul: performs }, what: { choice, probabilities } }
      expect(interpretReply(answers, CLIPS, { partial, faces: FACES }).suggestion).toBe(move)
    },
  )

  it('tells a reaction and a ranking once it is finished', () => {
    // The 2 is read as 1, and the 0.5 of `action:wave` must not replace it under the bare id
    // `wave`.
    const answers = {
      what: {
        choice: 'none',
        probabilities: { 'clip:wave': 2, 'action:wave': 0.5, 'clip:other': 1, 'clip:back-flip': '1' },
      },
      reaction: { choice: 'affection', confidence: 0.75 },
    }
    const read = (partial: boolean) => interpretReply(answers, CLIPS, { partial, faces: [] })
    expect(read(false)).toMatchObject({ reaction: 'affection', ranking: { wave: 1 } })
    expect(read(true)).toMatchObject({ reaction: null, ranking: null })
  })
})

describe('gestures', () => {
  it('are asked for eight clauses at most, with what was said just before', () => {
    // Ten entries, the first of them blank. It is dropped before the numbering, which is why
    // `clause_7` holds "clause 7"; "clause 8" is one too many.
    const clauses = ['', ...Array.from({ length: 9 }, (_, i) => `clause ${i}`)]
    const asked = gestureRequest({ clauses, context: 'x'.repeat(401) })
    expect(Object.keys(asked?.questions ?? {})).toHaveLength(8)
    expect(asked?.state).toMatchObject({ said_before: `…${'x'.repeat(400)}`, clause_7: 'clause 7' })
    expect(Object.keys(asked?.questions.g0.criteria ?? {})).toEqual(
      'open count1 count2 count3 count4 count5 point shrug chest pinch firm none'.split(' '),
    )
  })

  // The counts add up: 0.2 + 0.3 + 0.1 = 0.6 makes a `count`, and the choice gives its number, 2.
  // On its own 0.3 is too little. A probability goes before the confidence, so `point` fails at
  // 0.4 despite its 0.9.
  it.each([
    [{ choice: 'count2', probabilities: { count1: 0.2, count2: 0.3, count: 0.1 } }, 'count', 2],
    [{ choice: 'count2', probabilities: { count2: 0.3 } }, null, null],
    [{ choice: 'count', confidence: 0.5 }, 'count', null],
    [{ choice: 'point', confidence: 0.9, probabilities: { point: 0.4 } }, null, null],
    [{ choice: 'wave', confidence: 1 }, null, null],
  ])('are read from %j as %s', (answer, gesture, item) => {
    const read = interpretGestures({ g0: answer }, 1)
    expect([read[0], read.items[0]]).toEqual([gesture, item])
  })
})

describe('looks', () => {
  const looks = [{ id: 'look-1', description: 'A red dress' }]
  const state = (more: object) => lookRequest({ looks, ...more })?.state

  it('are offered as long as they fit', () => {
    // Each character takes 3 bytes, so a look comes to 1513 or 1514 bytes with its id and the JSON
    // marks. 31 of them make 46,924; the next would make 48,438, over the 48,000 allowed.
    const many = Array.from({ length: 96 }, (_, i) => ({ id: `look-${i}`, description: '裙'.repeat(500) }))
    const offered = Object.keys(lookRequest({ looks: many })?.questions.look.criteria ?? {})
    expect(offered).toHaveLength(31)
    expect(
      lookRequest({
        looks: [
          { id: 'look-1234', description: 'x' },
          { id: 'look-1', description: ' ' },
        ],
      }),
    ).toBeNull()
  })

  it('surprise only when nothing in particular was asked for', () => {
    const surprise = { request: 'Surprise me with a great new look' }
    expect(state({ prompt: 'SURPRISE me!!', current: 'jeans' })).toMatchObject(surprise)
    expect(state({ prompt: 'Surprise me!!', current: 'jeans' })).not.toHaveProperty('wearing_now')
    // Further words make it a request of its own, so what she wears counts again.
    expect(state({ prompt: 'surprise me with red', current: 'jeans' })).toMatchObject({
      request: 'surprise me with red',
      wearing_now: 'jeans',
    })
  })
})
