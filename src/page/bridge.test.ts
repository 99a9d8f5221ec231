import { afterEach, describe, expect, it, vi } from 'vitest'
import type { StylingDecisions } from '../body/styling-decisions'
import type { DecisionRequest } from '../companion/decisions'
import type { InstinctProtocol } from '../companion/instinct-protocol'
import { createMyPosesStore } from '../poses/my-poses-store'
import { createAskInstinct } from './ask-instinct'
import { post, store } from './bridge'

const handlers = (messageHandlers: object) => vi.stubGlobal('webkit', { messageHandlers })
afterEach(() => vi.unstubAllGlobals())

it('never fails a store call, and drops what it cannot post', async () => {
  expect(await store({ method: 'poses-list' })).toEqual({ ok: false, error: 'Not available here.' })
  const answers = [Promise.resolve(null), Promise.reject(new Error('locked')), { ok: true, poses: [] }]
  const fail = () => {
    throw new Error('gone')
  }
  handlers({ store: { postMessage: () => answers.shift() }, puppy: { postMessage: fail } })
  expect(await store({ method: 'poses-list' })).toEqual({ ok: false, error: 'No answer.' })
  expect(await store({ method: 'poses-list' })).toEqual({ ok: false, error: 'locked' })
  expect(await store({ method: 'poses-list' })).toEqual({ ok: true, poses: [] })
  expect(() => post('awake', {})).not.toThrow()
})

it('saves a pose only as the library has it', async () => {
  const calls: unknown[] = []
  const entry = { id: 'a', description: '', spec: { name: 'A', bend: 10 }, solve: { knees: 2 } }
  const poses = createMyPosesStore(async (call) => ({ ok: calls.push(call) > 0 }), { POSE_LIBRARY: [entry] })
  expect((await poses.save({ spec: { name: 'A', bend: 11 } as object })).ok).toBe(false)
  expect(calls).toEqual([])
  await poses.save({ spec: { name: 'A', bend: 10 } as object })
  expect(calls).toEqual([{ method: 'poses-save', pose: { spec: entry.spec, solve: entry.solve } }])
})

describe('questions to the decision service', () => {
  const choice = { type: 'choice' as const, instructions: '', criteria: { a: 'A', b: 'B' } }
  const body = (...names: string[]) => ({
    model: 'm',
    state: {},
    questions: Object.fromEntries(names.map((name) => [name, choice])),
  })
  const protocol = {
    text: (value: unknown, limit: number) => String(value).trim().slice(0, limit),
    textWeight: (value: unknown) => String(value).length,
    listenRequest: () => body('face'),
    gestureRequest: ({ motions }) => (motions?.length ? body('g0', 'motion') : body('g0')),
    lookRequest: () => body('look'),
    interpretGestures: (_, count) =>
      Object.assign(Array(count).fill('open'), { items: Array(count).fill(null) }),
    interpretMotions: (_, criteria) => Object.keys(criteria),
    interpretLook: () => ({ kind: 'look', choice: 'b', ranking: ['b', 'a'], confidence: 0.9 }),
  } as Partial<InstinctProtocol> as InstinctProtocol
  const styling = {
    bodyRequest: () => body('wants'),
    interpretBody: () => {
      throw new Error('unreadable')
    },
  } as Partial<StylingDecisions> as StylingDecisions
  const motions = { TALK_MOTIONS: { nod: { label: 'Nod', about: '' } } }

  const ask = async (request: object, reply: unknown = { state: 'ready', answers: {} }) => {
    const posted: unknown[] = []
    const send = async (question: unknown) => {
      posted.push(question)
      return reply
    }
    const asking = createAskInstinct(
      () => send,
      { protocol, styling, motions },
      () => 0,
    )
    return { result: await asking(request as DecisionRequest), posted }
  }

  it.each([
    [{ kind: 'listen', partial: 'ok' }],
    [{ kind: 'reply', reply: '  ' }],
    [{ kind: 'body', text: 'ab' }],
    [{ kind: 'toString' }],
  ])('does not ask %o', async (request) => {
    expect(await ask(request)).toEqual({ result: null, posted: [] })
  })

  it('greets the service to open it', async () => {
    const { result, posted } = await ask({ kind: 'warm' })
    expect(result).toEqual({ state: 'ready', decision: { kind: 'warm' } })
    expect(posted).toMatchObject([{ kind: 'warm', body: { state: 'hello' } }])
  })

  it('reads gestures, with motions only when they were asked for', async () => {
    const known = await ask({ kind: 'gestures', clauses: ['so'], motions: ['nod', 'constructor'] })
    expect(known.result?.decision).toEqual({ kind: 'gestures', gestures: ['open'], motions: ['a', 'b'] })
    const none = await ask({ kind: 'gestures', clauses: ['so'] })
    expect(none.result?.decision).toEqual({ kind: 'gestures', gestures: ['open'] })
  })

  it('leaves the choice to the local rules without a usable answer', async () => {
    const look = { kind: 'look', looks: [] }
    expect((await ask(look, { state: 'off', answers: [] })).result).toEqual({
      state: 'off',
      decision: null,
      styling: { source: 'local', reason: 'off', candidates: 2, latencyMs: 0 },
    })
    expect((await ask(look)).result?.styling).toMatchObject({
      source: 'rulo',
      reason: '',
      ranking: ['b', 'a'],
    })
    expect((await ask({ kind: 'body', text: 'sit' })).result).toEqual({ state: 'ready', decision: null })
    expect((await ask({ kind: 'warm' }, 'nonsense')).result).toEqual({ state: 'unavailable', decision: null })
  })
})
