/*
 * Drives the client with a hand-set clock and a fake service, and checks when a question goes out
 * and whose answer still counts. Questions wait in `out` until the test answers them, so answers
 * can come late or in reverse. `asks` sets the clock, makes the call and answers at once; `speak`
 * and `hear` turn a length into words of that weight. The shared state is made anew before each
 * test.
 */
import { beforeEach, expect, it } from 'vitest'
import type { DecisionRequest, DecisionResult } from './decisions'
import { InstinctClient } from './instinct-client'
import type { ReplyDecision } from './reply-question'

const CONTEXT = { clips: new Map(), character: 'Sarah', history: [] }

let now: number
let on: boolean
let out: { request: DecisionRequest; answer(suggestion?: string | null): void }[]
let client: InstinctClient

beforeEach(() => {
  now = 0
  on = true
  out = []
  client = new InstinctClient({
    decide: (request) =>
      new Promise<DecisionResult>((done) => {
        // The kind is echoed because the client treats an answer of another kind as none.
        const answer = (suggestion: string | null = null) =>
          done({
            state: 'ready',
            decision: { kind: request.kind, suggestion } as unknown as { kind: 'warm' },
          })
        out.push({ request, answer })
      }),
    active: () => on,
    faces: [],
    now: () => now,
  })
})

const speak = (turn: string, length: number) => client.assistantPartial(turn, '', 'x'.repeat(length), CONTEXT)
const hear = (turn: string, length: number) => client.userPartial(turn, 'x'.repeat(length), CONTEXT)

/** Asks at a time and says whether a question went out; it is answered at once. */
async function asks(
  ask: () => Promise<unknown>,
  at: number,
  suggestion: string | null = null,
): Promise<boolean> {
  now = at
  const before = out.length
  const asked = ask()
  // Must come before the await, which would otherwise never end. A question that is due is in
  // `out` as soon as the call returns its promise.
  out[before]?.answer(suggestion)
  await asked
  return out.length > before
}

it('asks about her growing reply when enough was added, four times a turn', async () => {
  // Pairs of length and time. 27 is only 7 more than the 20 asked about, one short of the growth
  // needed, and 28 is enough. The last pair would be a fifth question.
  const steps: [number, number][] = [
    [15, 0],
    [20, 0],
    [27, 1000],
    [28, 1449],
    [28, 1900],
    [50, 2300],
    [60, 3000],
    [90, 9000],
  ]
  const asked = []
  for (const [length, at] of steps) asked.push(await asks(() => speak('1', length), at))
  expect(asked).toEqual([false, true, false, true, false, true, true, false])
  expect(await asks(() => speak('2', 16), 9000)).toBe(true)
})

it('asks no more about a reply once its move is known', async () => {
  expect(await asks(() => speak('1', 20), 0, 'clip:wave')).toBe(true)
  expect(await asks(() => speak('1', 60), 5000)).toBe(false)
  expect(await asks(() => speak('2', 60), 5000)).toBe(true)
})

it('listens with longer pauses', async () => {
  const asked = []
  // At 800 the growth of 28 is enough, but the 900 since the last question aren't over.
  for (const [length, at] of [
    [11, 0],
    [12, 0],
    [40, 800],
    [40, 900],
  ]) {
    asked.push(await asks(() => hear('1', length), at))
  }
  expect(asked).toEqual([false, true, false, true])
})

it('lets only the newest finished reply count', async () => {
  const partial = speak('1', 20)
  const first = client.assistantFinal('', 'one', CONTEXT)
  const second = client.assistantFinal('', 'two', CONTEXT)
  // The newest is answered first, so the older answers arrive after it and still must not count.
  for (const { answer } of out.toReversed()) answer('clip:wave')
  expect(await partial).toBeNull()
  expect(await first).toBe('superseded')
  expect(await second).toMatchObject({
    decision: { suggestion: 'clip:wave' } satisfies Partial<ReplyDecision>,
  })
})

it('asks nothing while it must not', async () => {
  on = false
  expect(await client.assistantFinal('', 'one', CONTEXT)).toEqual({ decision: null })
  expect(out).toEqual([])
})
