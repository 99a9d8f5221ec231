import { expect, it } from 'vitest'
import { bodyRequest, interpretBody } from '../src/body/body-question'
import {
  gestureRequest,
  interpretGestures,
  interpretListen,
  interpretLook,
  interpretReply,
  listenRequest,
  lookRequest,
  type QuestionBody,
  replyRequest,
} from '../src/companion/instinct-protocol'
import { EXPRESSIONS } from '../src/renderer/face/felt-expressions'
import { decide } from './decision-service'

const FACES = Object.entries(EXPRESSIONS).map(([id, { when, family }]) => ({ id, when, family }))
const CLIPS = [
  { id: 'wave', label: 'Wave hello', category: 'Gestures', aliases: [] },
  { id: 'backflip', label: 'Backflip', category: 'Tricks', aliases: ['somersault'] },
]
const HISTORY = { history: [], character: 'Sarah', faces: FACES }

/**
 * A reply without answers becomes an empty record, so the interpreter still runs and the
 * expectation fails instead of a property access.
 */
const answers = async (kind: string, body: QuestionBody | null) =>
  (await decide(kind, body!, 'quick')).answers ?? {}

it.each([
  ['our hamster died in the night', 'sad'],
  ['They gave my seat to somebody else, how unfair', 'angry'],
  ['I have good news!', 'beam'],
  ['put the blue coat on', null],
])('shows how it takes "%s"', async (partial, face) => {
  const heard = await answers('listen', listenRequest({ partial, ...HISTORY }))
  expect(interpretListen(heard, FACES).face).toBe(face)
})

// "Watch this!" names no move, so the backflip has to come from the user's "somersault", which is
// only an alias. The last reply tells of a habit and must start nothing, although the user names
// the trick.
it.each([
  ['Show me a somersault', 'Watch this!', 'clip:backflip'],
  ['say hello to mum', 'Sure, waving at her now.', 'clip:wave'],
  ['do you do backflips?', 'I do, every morning.', null],
])('tells what she promises who hears "%s" and says "%s"', async (user, reply, suggestion) => {
  const replied = await answers('reply', replyRequest({ user, reply, clips: CLIPS, ...HISTORY }))
  const { suggestion: promised } = interpretReply(replied, CLIPS, { faces: FACES })
  // A veto and no suggestion both count as no promise.
  expect(promised === 'veto' ? null : promised).toBe(suggestion)
})

it('counts a list on her fingers, and nothing else', async () => {
  const clauses = ['First, a cup of tea.', 'It is warm.', 'Second, a nap.']
  const { items, ...gestures } = interpretGestures(await answers('gestures', gestureRequest({ clauses })), 3)
  // The middle clause counts nothing, so its item is null while the second item still gets 2.
  expect([Object.values(gestures), items]).toEqual([
    ['count', 'none', 'count'],
    [1, null, 2],
  ])
})

it('finds the look that was asked for, by its words or for a moment', async () => {
  const chosen = async (prompt: string, ...descriptions: string[]) => {
    const looks = descriptions.map((description, i) => ({ id: `look-${i}`, description }))
    const body = lookRequest({ looks, prompt })!
    return interpretLook(await answers('look', body), body)?.choice
  }
  expect(await chosen('something red', 'A blue dress', 'A red coat')).toBe('look-1')
  // The request shares no word with either description; `decide` adds the style that suits the
  // moment before it compares.
  expect(await chosen('dress for a wedding', 'Suits: casual.', 'Suits: elegant.')).toBe('look-1')
})

it.each([
  ['would you sit like a monk', { wants: 'pose', pose: 'cross-legged' }],
  ['we are off to the opera, put something on', { wants: 'look', style: 'evening' }],
  ['头发换成金色的', { wants: 'look' }],
  ['act like you saw a ghost', { wants: 'act', act: 'scared' }],
  ['do you like sitting on the floor?', { wants: 'chat' }],
])('hears what is wanted by "%s"', async (text, wanted) => {
  const poses = { 'cross-legged': 'Sitting cross-legged on the floor', lunge: 'A forward lunge' }
  const order = bodyRequest({ text, poses })
  // Only the listed fields are compared, so a row may leave style or colour open.
  expect(interpretBody(await answers('body', order), order)).toMatchObject(wanted)
})
