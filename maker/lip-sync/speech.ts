import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Viseme } from '../../src/renderer/face/face-channels'

/** A spoken sentence with its mouth shapes. */
export interface Sentence {
  readonly pcm: Float32Array
  readonly rate: number
  /** Each mouth shape and when it ends, seconds. */
  readonly shapes: readonly { readonly viseme: Viseme; readonly end: number }[]
}

/** One voice's sentences. */
export type Speaker = readonly Sentence[]

/** Made from recordings of people. */
const FLITE = ['slt', 'rms', 'awb', 'kal16']
/** Built from formants, in many timbres. */
const ESPEAK = ['en-us', 'en-us+f2', 'en-us+f3', 'en-us+m3', 'en-us+m7', 'en-gb', 'en+f4', 'en-us+Annie']

/** Phonemes as flite writes them. */
const ARPABET: Readonly<Record<string, Viseme>> = {
  ...shape('aa', 'aa ae aw ay'),
  ...shape('E', 'ah ax axr eh er ey'),
  ...shape('ih', 'ih iy'),
  ...shape('oh', 'ao ow oy'),
  ...shape('ou', 'uh uw w'),
  ...shape('PP', 'b p m em'),
  ...shape('SS', 's z hh'),
  ...shape('CH', 'ch jh sh zh'),
  ...shape('TH', 'th dh'),
  ...shape('DD', 't d dx'),
  ...shape('FF', 'f v'),
  ...shape('kk', 'k g'),
  ...shape('nn', 'n ng en'),
  ...shape('RR', 'r l y el'),
  ...shape('sil', 'pau'),
}

function shape(viseme: Viseme, phonemes: string): Record<string, Viseme> {
  return Object.fromEntries(phonemes.split(' ').map((phoneme) => [phoneme, viseme]))
}

/** Phonemes as espeak writes them: the first whose letters begin one names its shape. */
const IPA: readonly (readonly [Viseme, RegExp])[] = [
  ['CH', /^(tʃ|dʒ|ʃ|ʒ)/],
  ['PP', /^[pbm]/],
  ['FF', /^[fv]/],
  ['TH', /^[θð]/],
  ['DD', /^[tdɾʔ]/],
  ['kk', /^[kɡg]/],
  ['SS', /^[szh]/],
  ['nn', /^[nŋ]/],
  ['RR', /^([ɹrlj]|əl)/],
  ['aa', /^[aɑæ]/],
  ['oh', /^(oʊ|əʊ|[ɔoɒ])/],
  ['ou', /^[uʊw]/],
  ['ih', /^[iɪᵻ]/],
  ['E', /^[eɛɜəɚʌɐ]/],
]

/** Lets every voice speak every sentence. Needs flite, espeak-ng and python3. */
export function speakAll(sentences: readonly string[]): Speaker[] {
  const folder = mkdtempSync(join(tmpdir(), 'speech-'))
  try {
    const speakers = [
      ...FLITE.map((voice) => sentences.map((text) => byFlite(text, voice, folder))),
      ...ESPEAK.map((voice) => byEspeak(sentences, voice, folder)),
    ]
    // espeak speaks in another voice, without a word, when it doesn't know the one asked for.
    if (new Set(speakers.map(([first]) => first!.pcm.join())).size < speakers.length)
      throw new Error('Two voices are the same')
    return speakers
  } finally {
    rmSync(folder, { recursive: true })
  }
}

function byFlite(text: string, voice: string, folder: string): Sentence {
  const file = join(folder, 'flite.wav')
  const durations = execFileSync('flite', ['-voice', voice, '-t', text, '-psdur', '-o', file], {
    encoding: 'utf8',
  })
  const shapes = durations
    .trim()
    .split(/\s+/)
    .map((part) => {
      const [phoneme = '', end] = part.split(':')
      return { viseme: known(ARPABET[phoneme], phoneme), end: Number(end) }
    })
  return { ...readWav(file), shapes }
}

function byEspeak(sentences: readonly string[], voice: string, folder: string): Sentence[] {
  const helper = fileURLToPath(new URL('./espeak.py', import.meta.url))
  execFileSync('python3', [helper, voice, folder], { input: sentences.join('\n') })
  return sentences.map((_, i) => {
    const file = join(folder, `${voice}-${i}`)
    const phonemes: [string, number][] = JSON.parse(readFileSync(`${file}.json`, 'utf8'))
    const shapes = phonemes.map(([phoneme], at) => ({
      viseme: ofIpa(phoneme),
      end: phonemes[at + 1]?.[1] ?? Number.POSITIVE_INFINITY,
    }))
    return { ...readWav(`${file}.wav`), shapes }
  })
}

function ofIpa(phoneme: string): Viseme {
  const letters = phoneme.replace(/[ˈˌ_ ]/g, '')
  return letters === '' ? 'sil' : known(IPA.find(([, begins]) => begins.test(letters))?.[0], phoneme)
}

function known(viseme: Viseme | undefined, phoneme: string): Viseme {
  if (!viseme) throw new Error(`No mouth shape for the phoneme "${phoneme}"`)
  return viseme
}

/** Reads a mono file of 16-bit samples. */
function readWav(path: string): { pcm: Float32Array; rate: number } {
  const file = readFileSync(path)
  const start = file.indexOf('data') + 8
  const pcm = Float32Array.from(
    { length: (file.length - start) >> 1 },
    (_, i) => file.readInt16LE(start + 2 * i) / 32768,
  )
  return { pcm, rate: file.readUInt32LE(24) }
}
