/*
 * Drives one `ReplyVoice` with a hand-set page clock and a fake player, to check how reply audio
 * is timed and when the mouth follows audio or level. Tests move the shared `time` (ms) directly
 * or through `tick`, and the voice reads it live. `accept` logs each packet, which shows the page
 * time a slice was given. The default slice is sent at 100 s app time while the page stands at 5
 * s, an offset of -95 s.
 */
import { beforeEach, expect, it } from 'vitest'
import type { SpeechPacket } from '../renderer/speech/lip-sync'
import type { TalkFeed } from '../talk/words/talk-feed'
import { ReplyVoice } from './reply-voice'

let time: number // ms
let packets: SpeechPacket[]
let voice: ReplyVoice
/** Whether the player has the sound of now. */
let known: boolean

const pcm = (bytes: number) => Buffer.alloc(bytes, 1).toString('base64')
/**
 * 48,000 bytes are 24,000 samples, one second at 24 kHz.
 */
const slice = (fields: object = {}) => ({ pcm: pcm(48_000), playAt: 100, sentAt: 100, epoch: 'a', ...fields })

function tick(count: number) {
  for (const end = time + 16 * count; time < end; time += 16) voice.tick(time)
}

beforeEach(() => {
  time = 5000
  packets = []
  known = true
  const player = {
    epoch: null as string | null,
    accept(packet: SpeechPacket) {
      this.epoch = packet.epoch
      // Copied first, because the transfer detaches the buffer and leaves `packet.pcm` empty.
      packets.push({ ...packet, pcm: packet.pcm.slice() })
      // As a hand-over to a worker does.
      structuredClone(packet.pcm, { transfer: [packet.pcm.buffer] })
    },
    sample: () => ({
      rms: 0.1,
      relative: 1,
      known,
      viseme: 'aa' as const,
      visemeWeights: { aa: 1 },
      speaking: true,
      intensity: 1,
      lipSyncSource: 'audio-model' as const,
    }),
    reset() {
      this.epoch = null
    },
  }
  voice = new ReplyVoice(
    () => time,
    () => player,
  )
})

it('hands a whole 5 s slice to the talking side though the worker took its samples', () => {
  const pieces: { id: string; length: number; at: number }[] = []
  const feed: Pick<TalkFeed, 'piece'> = {
    piece: (id, samples, _rate, at) => void pieces.push({ id, length: samples.length, at }),
  }
  expect(voice.audio(slice({ pcm: pcm(240_000) }), feed)).toBe(true)
  expect(voice.audio(slice({ playAt: 105 }), feed)).toBe(true)
  expect(voice.audio(slice({ playAt: 107 }), feed)).toBe(true)
  // The first slice ends at 10 s, just where the second starts, so both share stream 1. The third
  // starts at 12 s, a second after the second ended, which opens stream 2.
  expect(pieces).toEqual([
    { id: 'a:1', length: 120_000, at: 5 },
    { id: 'a:1', length: 24_000, at: 10 },
    { id: 'a:2', length: 24_000, at: 12 },
  ])
  expect(voice.queued(12_900)).toBe(true)
  expect(voice.queued(13_100)).toBe(false)
})

it('tells when a reply will begin, and only that', () => {
  voice.audio(slice({ playAt: 100.5 }), null)
  voice.audio(slice({ playAt: 101.5 }), null)
  // 100.5 - 95 puts the start at 5.5 s, and the slice queued behind it doesn't move that.
  expect(voice.untilHeard(5200)).toBeCloseTo(300)
  expect(voice.untilHeard(5600)).toBe(Number.POSITIVE_INFINITY)
})

it.each([
  ['too long', { pcm: pcm(240_002) }],
  ['of an odd length', { pcm: pcm(3) }],
  ['empty', { pcm: '' }],
  ['not base64', { pcm: '%%%' }],
  ['no text', { pcm: 7 }],
  ['without a time', { playAt: 'soon' }],
  ['without a reply', { epoch: '' }],
])('drops a slice that is %s', (_, fields) => {
  expect(voice.audio(slice(fields), null)).toBe(false)
  expect(packets).toEqual([])
})

it('keeps the smallest delay of a reply, until the clocks have plainly moved', () => {
  const playsAt = (delay: number) => {
    time = 5000 + delay
    voice.audio(slice(), null)
    return packets.at(-1)!.playAt
  }
  expect(playsAt(100)).toBeCloseTo(5.1)
  expect(playsAt(50)).toBeCloseTo(5.05)
  // 500 ms above the smallest delay is still under `NEW_DELAY`, so the old offset holds; 1550 ms
  // above replaces it.
  expect(playsAt(550)).toBeCloseTo(5.05)
  expect(playsAt(1600)).toBeCloseTo(6.6)
})

it('closes the mouth when levels stop, and follows the level again after a cut-off reply', () => {
  expect(voice.setLevel(0.5)).toBe(true)
  tick(10)
  expect(voice.level).toBeGreaterThan(0.45)
  expect(voice.signal(time)).toMatchObject({ speaking: true, visemeWeights: { aa: voice.level * 0.8 } })
  voice.audio(slice(), null)
  expect(voice.signal(time).viseme).toBe('aa')
  voice.hush()
  expect(voice.signal(time).viseme).toBeUndefined()
  // The level lapses 250 ms after it was set; the remaining ticks each take a quarter off.
  tick(40)
  expect(voice.signal(time).speaking).toBe(false)
  expect(voice.setLevel(0)).toBe(false)
})

it.each([
  ['in a gap between two slices', 0.5],
  ['when they only come after their time', -1.1],
])('follows the level %s', (_, playsIn) => {
  // The late slice ends at 4.9 s, so 5.16 s still falls within its 0.3 s tail.
  voice.audio(slice({ playAt: 100 + playsIn }), null)
  voice.setLevel(0.5)
  tick(10)
  expect(voice.signal(time).viseme).toBe('aa')
  known = false
  expect(voice.signal(time)).toMatchObject({ speaking: true, intensity: voice.level })
})
