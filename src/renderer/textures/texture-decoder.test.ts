/*
 * Checks when decoders are made, shared, timed out and disposed, using fake loaders that never
 * answer on their own. A decode stays pending until the test calls its stored callback, found by
 * the byte length of the file, so each file here has its own length. The list of loaders is shared
 * and never emptied: the first test counts from index 0 and must run first, while later ones look
 * at the end of the list.
 */
import type { WebGLRenderer } from 'three'
import { expect, it, vi } from 'vitest'
import { disposeKTX2, transcodeKTX2 } from './texture-decoder'

interface FakeLoader {
  parse(file: ArrayBuffer, done: (texture: unknown) => void, fail: (error: unknown) => void): void
  dispose: ReturnType<typeof vi.fn>
  /** The decodes under way, by the length of their file. */
  waiting: Map<number, { done: (texture: unknown) => void; fail: (error: unknown) => void }>
}

/**
 * Vitest lifts the mock above the imports, so the list its factory fills must be hoisted too.
 */
const loaders = vi.hoisted((): FakeLoader[] => [])
vi.mock('./ktx2', () => ({
  createKtx2Loader: async () => {
    const waiting: FakeLoader['waiting'] = new Map()
    const loader: FakeLoader = {
      waiting,
      dispose: vi.fn(),
      parse: (file, done, fail) => waiting.set(file.byteLength, { done, fail }),
    }
    loaders.push(loader)
    return loader
  },
}))

const texture = () => ({ dispose: vi.fn() })
/**
 * Loaders appear asynchronously, so this polls and looks the index up anew on each try; -1 can
 * thus come to mean a loader made meanwhile.
 */
const started = (loader: number, length: number) =>
  vi.waitFor(() => expect(loaders.at(loader)?.waiting.has(length)).toBe(true))

it('shuts the decoder down only after its last texture, and makes a new one for the next', async () => {
  const renderer = {} as WebGLRenderer
  const [first, second] = [1, 2].map((length) => transcodeKTX2(renderer, new ArrayBuffer(length)))
  await started(0, 2)
  disposeKTX2(renderer)
  loaders[0]!.waiting.get(1)!.done(texture())
  await first
  // Gives a disposal that comes too early a turn to happen before the check that there was none.
  await Promise.resolve()
  expect(loaders[0]!.dispose).not.toHaveBeenCalled()
  loaders[0]!.waiting.get(2)!.done(texture())
  await second
  await vi.waitFor(() => expect(loaders[0]!.dispose).toHaveBeenCalledOnce())

  const third = transcodeKTX2(renderer, new ArrayBuffer(3))
  await started(1, 3)
  loaders[1]!.waiting.get(3)!.done(texture())
  await third
  expect(loaders[1]!.dispose).not.toHaveBeenCalled()
})

it('gives up a decoder that never answers, and frees what it still brings', async () => {
  const renderer = {} as WebGLRenderer
  const slow = transcodeKTX2(renderer, new ArrayBuffer(4), { timeout: 20 })
  await expect(slow).rejects.toThrow('Texture decode timed out')
  const loader = loaders.at(-1)!
  await vi.waitFor(() => expect(loader.dispose).toHaveBeenCalledOnce())
  const late = texture()
  // The promise has already rejected, so no caller receives this texture and only the decoder's
  // side can free it.
  loader.waiting.get(4)!.done(late)
  await vi.waitFor(() => expect(late.dispose).toHaveBeenCalledOnce())
})

it('counts neither the wait for a worker nor the time asleep', async () => {
  vi.useFakeTimers()
  const renderer = {} as WebGLRenderer
  const [first, second, third] = [5, 6, 7].map((length) => transcodeKTX2(renderer, new ArrayBuffer(length)))
  await started(-1, 6)
  const { waiting } = loaders.at(-1)!
  await vi.advanceTimersByTimeAsync(11_000)
  waiting.get(5)!.done(texture())
  waiting.get(6)!.done(texture())
  await Promise.all([first, second])

  // File 7 gets its turn only after 5 and 6 are done, with 11 seconds already gone.
  await started(-1, 7)
  // On waking up from a sleep the timer that was set is over, however long it was.
  await vi.advanceTimersToNextTimerAsync()
  await vi.advanceTimersByTimeAsync(10_500)
  waiting.get(7)!.done(texture())
  await third
  // The 20 ms timeouts of the next test need the real clock.
  vi.useRealTimers()
})

it('has no texture wait for a decoder that has just been silent for those before it', async () => {
  const renderer = {} as WebGLRenderer
  const made = loaders.length
  const all = await Promise.allSettled(
    [8, 9, 10, 11].map((length) => transcodeKTX2(renderer, new ArrayBuffer(length), { timeout: 20 })),
  )
  expect(all.map(({ status }) => status)).toEqual(Array(4).fill('rejected'))
  // Four failures, one loader: the files left over weren't each given a fresh one to wait for.
  expect(loaders.length - made).toBe(1)

  // Whoever comes later has another try.
  const next = transcodeKTX2(renderer, new ArrayBuffer(12))
  await started(-1, 12)
  loaders.at(-1)!.waiting.get(12)!.done(texture())
  await next
})
