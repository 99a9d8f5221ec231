/*
 * Drives NativeSpeechPlayback without a real worker: slices go in, the test itself plays the
 * worker's answers, and the mouth is read back with `sample`. A slice reaches `packets()` only
 * once `ready: true` has been answered, so tests that need one give that answer first. Shapes
 * count only with the current epoch and generation, which is why the generation is read from a
 * sent packet. Within a test the sampled times must rise, since the timeline forgets what has
 * played.
 */
import { describe, expect, it, vi } from 'vitest'
import { NativeSpeechPlayback, type SpeechRequest } from './lip-sync'
import type { VisemeFrame } from './speech-analysis'
import type { SpeechPacket } from './speech-packet'

const RATE = 24000

/** A tone: a loudness of 0.14 unless told otherwise. */
function slice(playAt: number, seconds = 1, { epoch = 'a', height = 0.2 } = {}): SpeechPacket {
  // About 191 Hz at this rate, so each 20 ms window spans almost four cycles and measures nearly
  // the same loudness.
  const pcm = Float32Array.from({ length: seconds * RATE }, (_, i) => height * Math.sin(i / 20))
  return { pcm, rate: RATE, playAt, epoch }
}

/** A player with a worker that answers only when told to. */
function player() {
  const sent: SpeechRequest[] = []
  const statuses: string[] = []
  const worker = {
    // The player puts its own handlers in place of these, so `answer` and `crash` look them up at
    // the moment of the call.
    onmessage: (_: { data: unknown }): void => {},
    onerror: (): void => {},
    postMessage: (message: SpeechRequest) => void sent.push(message),
    terminate: () => {},
  }
  const speech = new NativeSpeechPlayback({
    // Every start gets this same object, so after a crash `answer` speaks for the new worker and
    // `sent` goes on counting.
    createWorker: () => worker as unknown as Worker,
    onStatus: (status) => void statuses.push(status),
  })
  return {
    speech,
    statuses,
    // Resets are sent too, even before the first slice of a reply; only messages with samples
    // count here.
    packets: () => sent.filter((message) => 'pcm' in message),
    answer: (data: unknown) => worker.onmessage({ data }),
    crash: () => worker.onerror(),
  }
}

const shape = (time: number, viseme: VisemeFrame['viseme'], epoch = 'a'): VisemeFrame => ({
  time,
  viseme,
  intensity: 0.5,
  epoch,
})

describe('NativeSpeechPlayback', () => {
  it('moves the mouth by loudness until the worker knows better', () => {
    const { speech, statuses, answer, packets } = player()
    speech.accept(slice(10))
    speech.accept(slice(11, 1, { height: 0 }))
    expect(speech.sample(10.5)).toMatchObject({ viseme: 'aa', speaking: true, lipSyncSource: 'fallback' })
    answer({ ready: true })
    const { generation } = packets()[0]!
    answer({ epoch: 'a', generation, frames: [shape(10.6, 'ou'), shape(10.7, 'PP')] })
    // Shapes come 0.025 s early: 10.57 reaches to 10.595, just short of the "ou" at 10.6, while
    // 10.58 reaches to 10.605.
    expect(speech.sample(10.57)).toMatchObject({ viseme: 'aa' })
    expect(speech.sample(10.58)).toMatchObject({ visemeWeights: { ou: 1 }, lipSyncSource: 'audio-model' })
    expect(speech.sample(10.7).viseme).toBe('PP')
    // The "PP" of 10.7 is 0.2 s old, past the 0.18 s a shape holds, so loudness decides again.
    expect(speech.sample(10.9).viseme).toBe('aa')
    expect(speech.sample(11.1)).toMatchObject({
      viseme: 'sil',
      speaking: false,
      visemeWeights: {},
      intensity: 0,
    })
    expect(statuses).toEqual([
      'lip sync output received',
      'lip sync model ready',
      'lip sync visemes received',
    ])
  })

  it('moves the mouth of a soft voice as that of a loud one', () => {
    const [loud, soft] = [0.4, 0.01].map((height) => {
      const { speech } = player()
      speech.accept(slice(10, 1, { height }))
      return speech.sample(10.5)
    })
    // Unraised, a height of 0.01 has a loudness of about 0.007, below the 0.008 that counts as
    // audible.
    expect(soft).toMatchObject({ speaking: true, viseme: 'aa' })
    expect(soft!.intensity).toBeCloseTo(loud!.intensity)
  })

  it('hears a soft reply after a loud one as well', () => {
    const { speech, answer, packets } = player()
    answer({ ready: true })
    speech.accept(slice(10, 1, { height: 0.4 }))
    speech.accept(slice(12, 1, { height: 0.01, epoch: 'b' }))
    const [loud, soft] = packets().map(({ pcm }) => Math.max(...pcm))
    expect(soft).toBeGreaterThan(loud! / 3)
  })

  it('takes the later word for the end of a slice, and keeps the lips shut where a p has no sound', () => {
    const { speech, answer, packets } = player()
    answer({ ready: true })
    speech.accept(slice(10, 0.5))
    speech.accept(slice(10.5, 0.5, { height: 0 }))
    const tell = (...frames: VisemeFrame[]) =>
      answer({ epoch: 'a', generation: packets()[0]!.generation, frames })
    tell(shape(10.4, 'aa'), shape(10.5, 'aa'), shape(10.6, 'aa'))
    // Replaces what lies from 10.493 to 10.609: the "aa" at 10.5 and 10.6 go, the one at 10.4
    // stays.
    tell(shape(10.501, 'PP'), shape(10.601, 'PP'))
    expect(speech.sample(10.47)).toMatchObject({ viseme: 'aa' })
    expect(speech.sample(10.6)).toMatchObject({ viseme: 'PP', speaking: true })
  })

  it('keeps the last 5 s for a worker that starts late', () => {
    const { speech, answer, packets } = player()
    for (let i = 0; i < 7; i++) speech.accept(slice(i))
    answer({ ready: true })
    // Seven seconds are waiting and five may, so the slices at 0 and 1 are dropped, oldest first.
    expect(packets().map(({ playAt }) => playAt)).toEqual([2, 3, 4, 5, 6])
  })

  it('forgets a reply that was cut off, with all that is still on its way', () => {
    const { speech, answer, packets } = player()
    answer({ ready: true })
    speech.accept(slice(0))
    const { generation } = packets()[0]!
    speech.reset()
    speech.accept(slice(0))
    // The new reply bears the same epoch, so only the generation shows that this answer is stale.
    answer({ epoch: 'a', generation, frames: [shape(0.1, 'ou')] })
    expect(speech.sample(0.15).viseme).toBe('aa')
  })

  it('goes on from loudness when the worker fails, and tries another one with the next reply', () => {
    const { speech, statuses, answer, packets, crash } = player()
    answer({ ready: true })
    speech.accept(slice(0, 2))
    answer({ epoch: 'a', generation: packets()[0]!.generation, frames: [shape(0.1, 'ou')] })
    crash()
    speech.accept(slice(2))
    expect(speech.sample(0.15).viseme).toBe('aa')
    expect(speech.sample(2.5).speaking).toBe(true)
    expect(statuses.at(-1)).toBe('lip sync amplitude fallback')
    // The slice at 2 belongs to the reply whose worker failed, so it is neither sent nor kept
    // waiting.
    expect(packets()).toHaveLength(1)
    speech.accept(slice(5, 1, { epoch: 'b' }))
    answer({ ready: true })
    expect(packets()).toHaveLength(2)
  })

  it('gives up a worker that owes an answer for too long, and never one that is idle', async () => {
    // Must come before `player()`, whose constructor already starts the wait for a first answer.
    vi.useFakeTimers()
    const { speech, statuses, answer, packets } = player()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(statuses).toEqual(['lip sync amplitude fallback'])
    speech.accept(slice(0))
    answer({ ready: false })
    await vi.advanceTimersByTimeAsync(60_000) // Its model is on its way: that the worker waits for by itself.
    answer({ ready: true })
    // An empty result still pays off the debt, but reports no visemes, so the last status stays
    // "lip sync model ready".
    answer({ epoch: 'a', generation: packets()[0]!.generation, frames: [] })
    await vi.advanceTimersByTimeAsync(60_000)
    expect(statuses.at(-1)).toBe('lip sync model ready')
    speech.accept(slice(1))
    await vi.advanceTimersByTimeAsync(10_000)
    expect(statuses.at(-1)).toBe('lip sync amplitude fallback')
    vi.useRealTimers()
  })

  it('keeps a long reply that arrives at once to its end', () => {
    const { speech, answer, packets } = player()
    answer({ ready: true })
    for (let i = 0; i < 60; i++) speech.accept(slice(i * 5, 5))
    // 300 s at 60 shapes a second, well within the 1200 s the schedule keeps.
    const frames = Array.from({ length: 18_000 }, (_, i) => shape(i / 60, i % 2 ? 'aa' : 'ou'))
    answer({ epoch: 'a', generation: packets()[0]!.generation, frames })
    expect(speech.sample(296.6)).toMatchObject({ speaking: true, lipSyncSource: 'audio-model' })
  })

  it.each([
    ['another rate', { rate: 48000 }],
    ['no samples', { pcm: new Float32Array() }],
    ['too many', { pcm: new Float32Array(120_001) }],
    ['no reply', { epoch: '' }],
    ['no time', { playAt: Number.NaN }],
  ])('ignores a slice with %s', (_, fault) => {
    const { speech, statuses } = player()
    speech.accept({ ...slice(0), ...fault })
    // A refused slice returns before the reply is taken up, so not even "lip sync output received"
    // is reported.
    expect(statuses).toEqual([])
  })
})
