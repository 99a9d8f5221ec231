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
import { decide } from './decision-service'

const FACES = ['beam', 'proud', 'concern'].map((id) => ({ id, when: id, family: id }))
const CLIPS = [
  { id: 'wave', label: 'Wave hello', category: 'Gestures', aliases: [] },
  { id: 'backflip', label: 'Backflip', category: 'Tricks', aliases: ['somersault'] },
]

const answers = async (kind: string, body: QuestionBody | null) =>
  (await decide(kind, body!, 'quick')).answers ?? {}

it('answers every question so that her page can read it', async () => {
  const history = { history: [], character: 'Sarah', faces: FACES }
  const heard = await answers('listen', listenRequest({ partial: 'I have good news!', ...history }))
  expect(interpretListen(heard, FACES).face).toBe('beam')

  const exchange = { user: 'Show me a somersault', reply: 'Watch this!', clips: CLIPS, ...history }
  const replied = await answers('reply', replyRequest(exchange))
  expect(interpretReply(replied, CLIPS, { faces: FACES }).suggestion).toBe('clip:backflip')

  const clauses = ['First, a cup of tea.', 'It is warm.']
  const gestured = interpretGestures(await answers('gestures', gestureRequest({ clauses })), 2)
  expect([gestured[0], gestured.items[0], gestured[1]]).toEqual(['count', 1, 'none'])

  const looks = ['A blue dress', 'A red coat'].map((description, i) => ({ id: `look-${i}`, description }))
  const body = lookRequest({ looks, prompt: 'something red' })!
  expect(interpretLook(await answers('look', body), body)?.choice).toBe('look-1')
  for (const asked of [
    { prompt: 'the same in red', current: 'Wearing a blue dress.' },
    { prompt: 'a red dress and a blue coat' },
  ]) {
    const question = lookRequest({ looks, ...asked })!
    expect(interpretLook(await answers('look', question), question)).toBeNull()
  }
  const suits = ['casual', 'evening'].map((style, i) => ({
    id: `look-${i}`,
    description: `Suits: ${style}.`,
  }))
  const wedding = lookRequest({ looks: suits, prompt: 'get ready for a wedding' })!
  expect(interpretLook(await answers('look', wedding), wedding)?.choice).toBe('look-1')

  const poses = { 'her-sitting': 'Sitting', 'cross-legged': 'Sitting cross-legged' }
  const order = bodyRequest({ text: 'stop talking and sit', poses })
  expect(interpretBody(await answers('body', order), order)).toMatchObject({
    wants: 'pose',
    pose: 'her-sitting',
  })
  const upright = bodyRequest({ text: 'stand up on two legs', poses: { 'her-on-hind-legs': 'On hind legs' } })
  expect(interpretBody(await answers('body', upright), upright)?.pose).toBe('her-on-hind-legs')
})
