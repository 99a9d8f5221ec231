/*
 * Checks that a store call through the page's bridge to the app ends in a reply, never a failure,
 * and that a pose is saved only in the library's own form. Stubbed `webkit` handlers play the app
 * and are removed after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { zeroAngles } from '../poses/body/joint-angles'
import { myPosesStore, ofLibrary } from '../poses/studio/my-poses-store'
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
  // A refusal is no `Unanswered`, so even a read is not repeated: a second try would have used up
  // the third answer.
  expect(await store({ method: 'poses-list' })).toEqual({ ok: false, error: 'locked' })
  expect(await store({ method: 'poses-list' })).toEqual({ ok: true, poses: [] })
  expect(() => post('awake', {})).not.toThrow()
})

it('waits for no store for ever, and asks once more for what it only reads', async () => {
  vi.useFakeTimers()
  const asked: string[] = []
  handlers({
    store: { postMessage: ({ method }: { method: string }) => new Promise(() => asked.push(method)) },
  })
  const replies = Promise.all([store({ method: 'poses-list' }), store({ method: 'poses-delete', id: 'a' })])
  await vi.advanceTimersByTimeAsync(60_000)
  for (const reply of await replies) expect(reply).toEqual({ ok: false, error: 'The app doesn’t answer.' })
  // Both calls are posted at once. After 15 s only `poses-list` matches `-(list|get)`, so it alone
  // is posted again, and a further 15 s still fits in the 60 s.
  expect(asked).toEqual(['poses-list', 'poses-delete', 'poses-list'])
  vi.useRealTimers()
})

it('saves a pose only as the library has it', async () => {
  const calls: unknown[] = []
  const spec = { mode: 'new', name: 'A', reply: '', spine: { bend: 10 } } as const
  const entry = { id: 'a', description: '', spec, solve: { airborne: 2 } }
  const poses = myPosesStore(
    async (call) => ({ ok: calls.push(call) > 0 }),
    ofLibrary({ POSE_LIBRARY: [entry] }),
  )
  const made = { name: 'A', prompt: '', slug: 'sarah', angles: zeroAngles(), rig: '5|44|1.700' }
  // A bend of 11 against the library's 10 is refused before the store is called.
  expect((await poses.save({ ...made, spec: { ...spec, spine: { bend: 11 } } })).ok).toBe(false)
  expect(calls).toEqual([])
  // A copy of the spec passes, and `solve` comes from the library entry.
  await poses.save({ ...made, spec: { ...spec } })
  const pose = { ...made, spec: entry.spec, solve: entry.solve, at: expect.any(Number) }
  expect(calls).toEqual([{ method: 'poses-save', pose }])
})
