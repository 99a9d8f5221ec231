/*
 * Checks how long a file, a list or a part of the code is waited for, and how often it is asked
 * for. Fake timers stand for the clock and a stubbed fetch for the network, so a minute passes
 * only when a test advances it. A silent try ends after 8 s, so two in a row are over at 16 s. The
 * count of what was heard and partTry live outside the tests and carry over from one to the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { part, request, requestList, Unanswered } from './patience'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A file that comes in so many pieces, one every so many ms. */
const slowFile = (pieces: number, every: number) => () => {
  // Counted anew for each ask, so a second one gets the whole file again.
  let left = pieces
  const body = new ReadableStream({
    // The stream pulls again only once this promise resolves, so the pieces come one after
    // another.
    pull: (file) =>
      new Promise<void>((come) => {
        setTimeout(() => {
          file.enqueue(new Uint8Array(1))
          if (--left === 0) file.close()
          come()
        }, every)
      }),
  })
  return Promise.resolve(new Response(body))
}
const never = () => new Promise<Response>(() => {})

/** Serves each address in its own way, and counts how often it is asked for. */
function serve(files: Record<string, () => Promise<Response>>): string[] {
  const asked: string[] = []
  vi.stubGlobal('fetch', (address: string) => {
    asked.push(address)
    // Makes a new Response for each ask, since a body can be read only once.
    return files[address]()
  })
  return asked
}

it('takes a file that needs a minute, and what waits behind it on a slow line', async () => {
  let free = (_: Response) => {}
  const asked = serve({
    slow: slowFile(12, 5000),
    queued: () => new Promise<Response>((answer) => (free = answer)),
  })
  const files = Promise.all([request('slow'), request('queued')])
  // The twelfth piece comes at 60 s. Each gap is 5 s of the 8 s allowed, and each piece also
  // restarts the wait for the queued file, which has sent nothing itself.
  await vi.advanceTimersByTimeAsync(61_000)
  free(new Response('here'))
  await vi.advanceTimersByTimeAsync(1000)
  const [slow, queued] = await files
  expect((await slow.arrayBuffer()).byteLength).toBe(12)
  expect(await queued.text()).toBe('here')
  expect(asked).toEqual(['slow', 'queued'])
})

it.each([
  ['says nothing', never],
  ['stops in the middle', slowFile(3, 30_000)],
  ['is lost on the way', () => Promise.reject(new TypeError('Load failed'))],
])('asks once more for a file that %s, and then goes without it', async (_, file) => {
  const asked = serve({ file })
  // Expected before the clock moves: the rejection falls while it advances and would otherwise
  // count as unhandled.
  const lost = expect(request('file')).rejects.toThrow(Unanswered)
  await vi.advanceTimersByTimeAsync(20_000)
  await lost
  expect(asked).toHaveLength(2)
})

it('reaches the server with its second ask, though the browser still waits for the file that it had sent ahead', async () => {
  vi.stubGlobal('fetch', (_: string, init?: RequestInit) =>
    init?.cache === 'reload' ? Promise.resolve(new Response('here')) : never(),
  )
  const file = request('file')
  await vi.advanceTimersByTimeAsync(9000)
  expect(await (await file).text()).toBe('here')
})

it('asks a server that stumbles a second time, and takes its word when it says that there is no such file', async () => {
  const answers = [503, 200]
  const asked = serve({
    late: async () => new Response('here', { status: answers.shift() }),
    none: async () => new Response('', { status: 404 }),
  })
  expect(await (await request('late')).text()).toBe('here')
  expect((await request('none')).status).toBe(404)
  expect(asked).toEqual(['late', 'late', 'none'])
})

it('takes no torn list for what she has, and knows one that is torn from none', async () => {
  // Both come with status 200, so request asks once for each. The second ask is requestList's own,
  // after the first text fails to parse.
  const answers = ['{"packs": [', '{"packs": []}']
  serve({
    once: async () => new Response(answers.shift()),
    ever: async () => new Response('{'),
    none: async () => new Response('', { status: 404 }),
  })
  expect(await requestList('once', '')).toEqual({ packs: [] })
  await expect(requestList('ever', '')).rejects.toThrow(Unanswered)
  expect(await requestList('none', '')).toBeNull()
})

it('asks for a part of the code until it comes, at another address each time, and then no more', async () => {
  const addresses: unknown[] = []
  const code = part(() => {
    addresses.push(globalThis.partTry)
    return addresses.length < 3 ? new Promise<string>(() => {}) : Promise.resolve('code')
  })
  const lost = Promise.all([code(), code()].map((one) => expect(one).rejects.toThrow(Unanswered)))
  await vi.advanceTimersByTimeAsync(20_000)
  await lost
  // Nobody waits for it all over again.
  await expect(code()).rejects.toThrow(Unanswered)
  // The loss at 16 s was 4 s old at 20 s and was handed out again. At 31 s it is 15 s old, past
  // the 10 s limit, so the code is asked for anew.
  await vi.advanceTimersByTimeAsync(11_000)
  expect([await code(), await code()]).toEqual(['code', 'code'])
  expect(new Set(addresses).size).toBe(3)
})
