import { getPackages } from '../maker/lip-sync/packages'
import { speak, type Voice } from '../maker/lip-sync/speech'
import { seeded } from '../src/looks/seeded'
import { rootMeanSquare } from '../src/renderer/speech/speech-packet'
import { herLips } from './lip-reading/her-lips'
import { type Score, score } from './lip-reading/score'
import { SENTENCES } from './lip-reading/sentences'
import { Watcher } from './lip-reading/watch'
import type { Measurement } from './measurement'

/** The phone's own voice. */
const PHONE = { engine: 'espeak', speed: 155, pitch: 62 } as const

interface Reader {
  readonly voice: Voice
  readonly lines: readonly string[]
  /** Its loudness beside the usual one, and that of white noise beside it, dB. */
  readonly level?: number
  readonly noise?: number
}

const READERS: Readonly<Record<string, Reader>> = {
  "phone's voice": { voice: { ...PHONE, name: 'en+f4' }, lines: SENTENCES.english },
  // Made from recordings of a man whom the net never heard.
  'unknown voice': { voice: { engine: 'flite', name: 'rms' }, lines: SENTENCES.english },
  'fast voice': { voice: { ...PHONE, name: 'en+f4', speed: 230 }, lines: SENTENCES.english },
  'soft voice': { voice: { ...PHONE, name: 'en+f4' }, lines: SENTENCES.english, level: -30 },
  'noisy voice': { voice: { ...PHONE, name: 'en+f4' }, lines: SENTENCES.english, noise: -10 },
  Spanish: { voice: { ...PHONE, name: 'es+f4' }, lines: SENTENCES.spanish },
  Chinese: { voice: { ...PHONE, name: 'cmn-latn-pinyin+f4' }, lines: SENTENCES.chinese },
}

/** What a lip reader needs, and how much of it, in percent. */
const WANTED: readonly (readonly [keyof Score, string, number])[] = [
  ['shut', 'lips shut for p, b, m', 90],
  ['bitten', 'teeth on lip for f, v', 75],
  ['right', 'right kind of shape', 72],
  ['round', 'round vowels', 45],
  ['falselyShut', 'lips shut for nothing', 3],
]
const IN_TIME = 16 // ms, a frame

const LOUDEST_HISS = Math.sqrt(3) // peak of even noise beside its loudness
const gain = (decibels: number): number => 10 ** (decibels / 20)

/**
 * How well Sarah's mouth can be read with the sound off, in voices whose every sound has a known time. No page takes
 * part: the modules that move her mouth run here as they do there.
 */
export async function measureLipReading(): Promise<Measurement[]> {
  getPackages('flite', 'libespeak-ng1')
  const lips = await herLips()
  const random = seeded(1)
  return Object.entries(READERS).flatMap(
    ([reader, { voice, lines, level = 0, noise = Number.NEGATIVE_INFINITY }]) => {
      const watcher = new Watcher(lips)
      const watched = speak(voice, lines).map(({ pcm, sounds }) => {
        const hiss = rootMeanSquare(pcm) * gain(noise) * LOUDEST_HISS
        const heard = pcm.map((sample) => gain(level) * (sample + hiss * (2 * random() - 1)))
        return { sounds, frames: watcher.watch(heard) }
      })
      const result = score(watched)
      const read = WANTED.map(([what, label, against]) => ({
        label: `${reader}: ${label}`,
        value: 100 * result[what],
        against,
        unit: '%',
      }))
      return [...read, { label: `${reader}: late`, value: result.late, against: IN_TIME, unit: 'ms' }]
    },
  )
}
