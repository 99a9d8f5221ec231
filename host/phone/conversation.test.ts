import { expect, it, vi } from 'vitest'
import type { BodyAnswer } from '../../src/page/body-command'
import type { MenuCatalogue } from '../../src/stage/menus'
import { Conversation } from './conversation'
import type { Lines } from './lines'
import type { StageLink } from './stage-link'

/** @param call Takes what the phone asks of her page. */
const chatWith = (call: (member: string, value: unknown) => unknown, menu: unknown = null) =>
  new Conversation(
    { call } as unknown as StageLink,
    { add: () => ({ scrollIntoView() {} }), beginCall() {}, endCall() {} } as unknown as Lines,
    'Sarah',
    () => menu as MenuCatalogue | null,
    () => {},
  )

it('leaves it to her to tell of a pose that she was asked for, also when one line follows on another', async () => {
  const carriedOut: ((answer: BodyAnswer) => void)[] = []
  const bodyCommand = () => new Promise((done) => carriedOut.push(done))
  const chat = chatWith((member) => (member === 'bodyCommand' ? bodyCommand() : undefined))
  const notice = 'Here you are. Save it to My Poses, or say what to change.'
  const [first, second] = ['strike a pose', 'strike another pose'].map((line) => chat.answer(line))
  const answer = { ok: true, kind: 'pose', text: '' } as BodyAnswer
  carriedOut[0](answer)
  await first
  expect(chat.besidesHers(notice)).toBe('')
  carriedOut[1](answer)
  await second
  expect(chat.besidesHers(notice)).toBe(notice)
})

it('stops nothing that was asked for after "stop"', async () => {
  vi.useFakeTimers()
  const done: unknown[] = []
  const chat = chatWith((member, value) => void (member === 'agentCommand' && done.push(value)))
  for (const next of ['stop', 'hello', 'stop']) {
    void chat.answer(next)
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(done).toEqual([{ action: 'stop' }])
})

it('keeps a pick that comes during a fashion show until she has shown all of it', async () => {
  const asked: string[] = []
  let endShow = (_: BodyAnswer) => {}
  const chat = chatWith((member, value) => {
    if (member !== 'bodyCommand') return
    asked.push((value as { prompt: string }).prompt)
    return new Promise<BodyAnswer>((done) => (endShow = done))
  })
  void chat.answer('show me some outfits')
  void chat.answer('the second one')
  await vi.waitFor(() => expect(asked).toEqual(['show me some outfits']))
  endShow({ ok: true, kind: 'show', text: '' } as BodyAnswer)
  await vi.waitFor(() => expect(asked).toEqual(['show me some outfits', 'the second one']))
})

it.each([
  [false, ['closeup', 'express', 'resetView']],
  [true, ['express']],
])('shows a face from close by, and leaves a view that the user has changed: %s', async (changed, done) => {
  vi.useFakeTimers()
  const asked: string[] = []
  const chat = chatWith((member) => {
    if (member === 'viewChanged') return changed
    if (member !== 'feel') asked.push(member)
  })
  void chat.answer('blow me a kiss')
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(asked).toEqual(done)
})

it('has a dog stand on his hind legs in a call, whose page took the words for plain standing', async () => {
  vi.useFakeTimers()
  const done: unknown[] = []
  const poses = [
    { id: 'stand', label: 'Standing at ease' },
    { id: 'rear-up', label: 'On hind legs' },
  ]
  const chat = chatWith(
    async (member, value) => {
      if (member === 'agentCommand') done.push(value)
      return member === 'handOff' ? { ok: true, kind: 'pose', text: 'Done: Standing at ease' } : undefined
    },
    { clips: [], poses, outfits: [], current: { pose: 'stand' }, studio: { looks: {}, poses: null } },
  )
  chat.startCall(() => {})
  void chat.answer('stand up like a human')
  await vi.advanceTimersByTimeAsync(10_000)
  chat.endCall()
  vi.useRealTimers()
  expect(done).toEqual([{ action: 'pose', id: 'rear-up' }])
})
