/*
 * Runs a real Conversation against a faked page, faked chat lines and a fixed table in place of
 * the agent, so that the order of what she is asked, does and says can be checked. A typed line is
 * looked up in the table, its deeds go out through the faked `call`, and each test records what
 * arrives there. Time is faked as well: nothing that waits goes on until a test advances the
 * clock, and a motion lasts until `hasMoved` is called.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BodyAnswer } from '../../src/page/body-command'
import { NOTHING } from '../agent/agent'
import type { ToolCall } from '../agent/deeds'
import { Conversation } from './conversation'
import type { Lines } from './lines'
import type { StageLink } from './stage-link'

/**
 * Without `tells` the page's answer is awaited but not spoken of; with it the answer is put in her
 * words and said.
 */
const command = (tool: ToolCall['tool'], asked: object, tells?: true): ToolCall => ({
  tool,
  member: 'agentCommand',
  args: [asked],
  tells,
})
/** What the agent makes of the lines of these tests; anything else is talk. */
const DEEDS: Readonly<Record<string, readonly ToolCall[]>> = {
  'strike a pose': [command('pose', { prompt: 'strike a pose' }, true)],
  'another pose': [command('pose', { prompt: 'another pose' }, true)],
  'show me some outfits': [command('look', { prompt: 'show me some outfits' }, true)],
  'the second one': [command('pick', { prompt: 'the second one' }, true)],
  pout: [{ tool: 'face', member: 'express', args: ['pout', 1] }],
  'wave and sit down': [
    command('motion', { action: 'motion', id: 'wave' }),
    command('pose', { prompt: 'sit down' }, true),
  ],
  'wave and bow': [
    command('motion', { action: 'motion', id: 'wave' }),
    command('motion', { action: 'motion', id: 'formal-bow' }),
  ],
  stop: [command('stop', { action: 'stop' })],
}

/** @param call Takes what the phone asks of her page. @param said Gets what either of them says. */
const chatWith = (call: (member: string, value: unknown) => unknown, said: string[] = []) =>
  new Conversation(
    { call } as unknown as StageLink,
    {
      // Outside a call the user's lines come through here as well as hers; in a call hers go to
      // the captions instead.
      add(_: string, text: string) {
        said.push(text)
        return { scrollIntoView() {} }
      },
      beginCall() {},
      endCall() {},
    } as unknown as Lines,
    'Sarah',
    () => null,
    () => {},
    async (line) => {
      // An unknown line gives no deeds, so even in a call it isn't handed to her page.
      const deeds = DEEDS[line] ?? []
      return { ...NOTHING, announces: deeds.length > 0 ? 'Sure!' : '', deeds }
    },
    (typed) => typed,
  )

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
/**
 * Outlasts the 50 ms in which notices may still come, but not the 1200 ms that she thinks.
 */
const soon = () => vi.advanceTimersByTimeAsync(100)
/**
 * Outlasts even a face made close by: 600 ms to come, 1500 to make it and 5000 to stay, 7100 in
 * all.
 */
const later = () => vi.advanceTimersByTimeAsync(10_000)

it('leaves it to her to tell of a pose that she was asked for, also when one line follows on another', async () => {
  const carriedOut: ((answer: BodyAnswer) => void)[] = []
  // Each command stays open until the test answers it, so both are under way at once.
  const chat = chatWith((member) =>
    member === 'agentCommand' ? new Promise((done) => carriedOut.push(done)) : undefined,
  )
  const notice = 'Here you are. Save it to My Poses, or say what to change.'
  for (const line of ['strike a pose', 'another pose']) void chat.answer(line)
  await soon()
  const answer = { ok: true, kind: 'pose', text: '' } as BodyAnswer
  // Two commands are counted as under way. This answer brings the count to 1, not 0, so the notice
  // is still held back.
  carriedOut[0](answer)
  await soon()
  expect(chat.besidesHers(notice)).toBe(false)
  carriedOut[1](answer)
  await soon()
  expect(chat.besidesHers(notice)).toBe(true)
})

it('stops nothing that was asked for after "stop"', async () => {
  const done: unknown[] = []
  const chat = chatWith((member, value) => void (member === 'agentCommand' && done.push(value)))
  void chat.answer('stop')
  // Comes before the first "stop" has been thought through, so that one belongs to an older turn
  // and is skipped. The later "stop" is still the latest line when its deed is due.
  void chat.answer('hello')
  await soon()
  void chat.answer('stop')
  await later()
  expect(done).toEqual([{ action: 'stop' }])
})

it('keeps a pick that comes during a fashion show until she has shown all of it', async () => {
  const asked: unknown[] = []
  let endShow = (_: BodyAnswer) => {}
  const chat = chatWith((member, value) => {
    if (member !== 'agentCommand') return
    asked.push(Object(value).prompt)
    // The show lasts until `endShow` is called. A pick waits for the page's latest command,
    // whereas a pose would wait only for a motion.
    return new Promise<BodyAnswer>((done) => (endShow = done))
  })
  void chat.answer('show me some outfits')
  void chat.answer('the second one')
  await later()
  expect(asked).toEqual(['show me some outfits'])
  endShow({ ok: true, kind: 'show', text: '' } as BodyAnswer)
  await later()
  expect(asked).toEqual(['show me some outfits', 'the second one'])
})

it('does the second wish of a line when the move of the first is over', async () => {
  const done: unknown[] = []
  const chat = chatWith(async (member, value) => {
    if (member === 'agentCommand') done.push(Object(value).id ?? Object(value).prompt)
    return { text: 'Done: Here I am.' }
  })
  void chat.answer('wave and sit down')
  await later()
  expect(done).toEqual(['wave'])
  // The wave's command was answered long ago; only this ends the motion that the pose waits for.
  chat.hasMoved()
  await later()
  expect(done).toEqual(['wave', 'sit down'])
})

it.each([
  [false, ['closeup', 'express', 'resetView']],
  [true, ['express']],
])('shows a face from close by, and leaves a view that the user has changed: %s', async (changed, done) => {
  const asked: string[] = []
  const chat = chatWith((member) => {
    // Asked before she comes close. If the user has changed the view she makes the face where she
    // stands, and there is nothing to reset afterwards.
    if (member === 'viewChanged') return changed
    if (member !== 'feel') asked.push(member)
  })
  void chat.answer('pout')
  await later()
  expect(asked).toEqual(done)
})

it('stays close from one face to the next, and goes back at once for what needs all of her', async () => {
  const asked: string[] = []
  const chat = chatWith((member) => {
    if (!/viewChanged|feel/.test(member)) asked.push(member)
  })
  for (const line of ['pout', 'pout', 'wave and bow']) {
    void chat.answer(line)
    // The first face is made after 2100 ms and would be kept close for 5000 more, so the second
    // finds her close already and needs no other `closeup`.
    await vi.advanceTimersByTimeAsync(4000)
  }
  // Both motions go out though `hasMoved` is never called: a motion waits for the command before
  // it, not for the end of the movement.
  expect(asked).toEqual(['closeup', 'express', 'express', 'resetView', 'agentCommand', 'agentCommand'])
})

it.each([
  ['Done: She is posing now', ['handOff']],
  [null, ['handOff', 'agentCommand']],
])('hands an order of a call to her page, and to the agent only what she leaves: %s', async (text, done) => {
  const asked: string[] = []
  const chat = chatWith(async (member) => {
    if (/handOff|agentCommand/.test(member)) asked.push(member)
    // A null `text` makes the whole answer null, which means that her page leaves the line to the
    // agent.
    return member === 'handOff' ? text && { control: 'pose-control', text } : { text: 'Done' }
  })
  chat.startCall(() => {})
  for (const line of ['how are you?', 'strike a pose']) void chat.answer(line)
  await later()
  chat.endCall()
  expect(asked).toEqual(done)
})

it('does the second of two moves in a call of which her page has heard the first, and after it', async () => {
  const done: unknown[] = []
  const chat = chatWith(async (member, value) => {
    if (member === 'agentCommand') done.push(Object(value).id)
    return member === 'handOff' ? { control: 'motion-control', text: 'Done: She is moving now: Wave' } : null
  })
  chat.startCall(() => {})
  void chat.answer('wave and bow')
  await later()
  // The wave counts as done by her page, and the bow that is left waits for its end.
  expect(done).toEqual([])
  chat.hasMoved()
  await later()
  chat.endCall()
  expect(done).toEqual(['formal-bow'])
})

it.each([
  ['a move', 'wave and bow', 100, 'motion-control', 'Done: She is moving now: Wave', ['Sure!']],
  [
    'a pose that she finds she hasn’t got',
    'strike a pose',
    100,
    'pose-control',
    'Not done: I can’t.',
    ['I can’t.'],
  ],
  ['what takes long', 'strike a pose', 3000, 'pose-control', 'Done: Here I am.', ['Sure!', 'Here I am.']],
  [
    'what the agent heard wrongly',
    'stop',
    100,
    'look-control',
    'Done: Here it is again.',
    ['Here it is again.'],
  ],
])('says in a call what holds, of %s', async (_, line, ms, control, text, said) => {
  const asked: string[] = []
  const chat = chatWith(async (member) => {
    if (member === 'agentCommand') asked.push(member)
    if (member !== 'handOff') return { text: 'Done' }
    // Up to 900 ms her page's answer decides what she says first. At 3000 ms she has already begun
    // with "Sure!".
    await new Promise((done) => setTimeout(done, ms))
    return { control, text }
  })
  chat.startCall(() => {})
  // Set after `startCall`, so that her greeting isn't among the lines.
  const say = vi.spyOn(chat, 'say')
  void chat.answer(line)
  await later()
  chat.endCall()
  // An empty text only ends what she is busy with; nothing is spoken.
  expect(say.mock.calls.map(([words]) => words).filter(Boolean)).toEqual(said)
  // After "wave and bow" the bow still waits for the wave to end. The other lines held one wish,
  // which her page has settled, even by refusing it.
  expect(asked).toEqual([])
})

it('says once what both her page and the agent would have her say', async () => {
  const said: string[] = []
  const chat = chatWith(() => {}, said)
  // No line of the user's comes between, so the turn stays the same, and a text equal to the one
  // just before it is dropped.
  for (const text of ['I have nothing to wear.', 'I have nothing to wear.', 'Sorry!']) void chat.say(text)
  await later()
  expect(said).toEqual(['I have nothing to wear.', 'Sorry!'])
})
