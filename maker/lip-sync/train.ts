/**
 * Teaches the lip-sync net: `npx tsx maker/lip-sync/train.ts` writes src/renderer/speech/visemes.bin.
 *   --first   without the recordings of people, in which the net that is there finds the sounds: after its shape changed
 * Run it when the net's shape, its sounds or its teachers change. It gets the synthesisers it needs and takes half an hour.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { seeded } from '../../src/looks/seeded'
import { VISEMES } from '../../src/renderer/face/face-channels'
import { rootMeanSquare, SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import { CONTEXT, VisemeNet, WIDTHS } from '../../src/renderer/speech/viseme-net'
import { KnownVoice, VoiceBands, type VoiceFrame } from '../../src/renderer/speech/voice-bands'
import { VoiceLevel } from '../../src/renderer/speech/voice-level'
import { getPackages } from './packages'
import { PEOPLE, recordingsOf } from './recordings'
import { resample, type Sentence, speak } from './speech'
import { type Language, TEACHERS } from './voices'

const SLICE = 0.4 // seconds of speech that arrive at once
const SENTENCES_A_CALL = 4 // then the voice is new again
const PAUSE = 0.25 // seconds between two sentences
const NOISY = 0.4 // share of the calls
const NOISE = Object.freeze({ loudest: -6, softest: -30 }) // dB beside the speech
/** Played so much faster or slower, a voice is another person's. */
const PERSON = Object.freeze({ slowest: 0.76, fastest: 1.24 })
const TIMES = 3 // that each recording of a person is heard

const NET = new URL('../../src/renderer/speech/visemes.bin', import.meta.url)

/** Frames of one stretch of speech, with the shape that belongs to each as an index of the visemes. */
interface Run {
  readonly frames: readonly VoiceFrame[]
  readonly shapes: readonly number[]
}

const random = seeded(1)
const between = (from: number, to: number): number => from + (to - from) * random()

function main(): void {
  const { values } = parseArgs({ options: { first: { type: 'boolean' } } })
  getPackages(
    ...['flite', 'espeak-ng', 'python3-numpy', 'festival', 'festvox-us-slt-hts', 'festvox-kdlpc16k'],
    ...['festvox-italp16k', 'festvox-itapc16k', 'festvox-ca-ona-hts'],
  )
  const runs = TEACHERS.flatMap(({ voice, language, times }) => {
    console.log(`${voice.name} speaks`)
    return calls(speak(voice, sentencesIn(language)), times)
  })
  if (!values.first) runs.push(...people())
  learn(runs)
}

function people(): Run[] {
  const languages = Object.keys(PEOPLE) as (keyof typeof PEOPLE)[]
  getPackages(
    'ffmpeg',
    ...languages.flatMap((id) => ['', '-g722'].map((kind) => `asterisk-core-sounds-${id}${kind}`)),
  )
  const net = new VisemeNet(new Uint8Array(readFileSync(NET)).buffer)
  return languages.flatMap((language) => {
    const voice = new KnownVoice()
    const recordings = recordingsOf(language, net, (pcm) => listen(pcm, voice))
    console.log(`${recordings.length} recordings in "${language}"`)
    return calls(recordings, TIMES)
  })
}

const sentencesIn = (language: Language): string[] =>
  readFileSync(new URL(`./sentences/${language}.txt`, import.meta.url), 'utf8')
    .trim()
    .split('\n')

/** Some sentences at a time as one call, each time by another person in another room. */
function calls(sentences: readonly Sentence[], times: number): Run[] {
  const runs: Run[] = []
  for (let time = 0; time < times; time++)
    for (let at = 0; at < sentences.length; at += SENTENCES_A_CALL)
      runs.push(call(sentences.slice(at, at + SENTENCES_A_CALL), time === 0))
  return runs
}

function call(sentences: readonly Sentence[], herself: boolean): Run {
  const pace = herself ? 1 : between(PERSON.slowest, PERSON.fastest)
  const pause = new Float32Array(PAUSE * SPEECH_RATE)
  const parts = sentences.flatMap(({ pcm }) => [resample(pcm, pace), pause])
  const pcm = new Float32Array(parts.reduce((length, part) => length + part.length, 0))
  const sounds: { shape: number; end: number }[] = []
  let at = 0
  parts.forEach((part, i) => {
    pcm.set(part, at)
    const start = at / SPEECH_RATE
    at += part.length
    if (i % 2 === 1) sounds.push({ shape: 0, end: at / SPEECH_RATE })
    else
      for (const { viseme, end } of sentences[i >> 1].sounds)
        sounds.push({ shape: VISEMES.indexOf(viseme), end: start + end / pace })
  })
  if (random() < NOISY) addNoise(pcm)
  const frames = listen(pcm, new KnownVoice())
  let next = 0
  const shapes = frames.map(({ time }) => {
    while (next < sounds.length - 1 && sounds[next].end <= time) next++
    return sounds[next].shape
  })
  return { frames, shapes }
}

/** White noise, a hum or something in between. */
function addNoise(pcm: Float32Array): void {
  const dull = [0, 0.9, 0.99][Math.floor(3 * random())]
  const noise = new Float32Array(pcm.length)
  let last = 0
  for (let i = 0; i < noise.length; i++) {
    last = dull * last + random() + random() - 1
    noise[i] = last
  }
  const gain =
    (rootMeanSquare(pcm) / rootMeanSquare(noise)) * 10 ** (between(NOISE.softest, NOISE.loudest) / 20)
  for (let i = 0; i < pcm.length; i++) pcm[i] += gain * noise[i]
}

/** Hears speech the way the page will: in slices at the usual level, getting to know the voice meanwhile. */
function listen(pcm: Float32Array<ArrayBuffer>, voice: KnownVoice): VoiceFrame[] {
  const bands = new VoiceBands(voice)
  const level = new VoiceLevel()
  const frames: VoiceFrame[] = []
  const size = Math.round(SLICE * SPEECH_RATE)
  for (let at = 0; at < pcm.length; at += size) {
    const slice = pcm.slice(at, at + size)
    level.even(slice)
    frames.push(...bands.process(slice))
  }
  return frames
}

function learn(runs: readonly Run[]): void {
  const folder = mkdtempSync(join(tmpdir(), 'lip-sync-'))
  const write = (name: string, part: Uint8Array) => writeFileSync(join(folder, name), part)
  const frames = runs.flatMap((run) => run.frames)
  const bands = new Float32Array(frames.length * frames[0].bands.length)
  frames.forEach((frame, i) => {
    bands.set(frame.bands, i * frame.bands.length)
  })
  write('frames.f32', new Uint8Array(bands.buffer))
  write('shapes.u8', Uint8Array.from(runs.flatMap(({ shapes }) => shapes)))
  write('runs.u32', new Uint8Array(Uint32Array.from(runs, ({ shapes }) => shapes.length).buffer))
  const script = fileURLToPath(new URL('./learn.py', import.meta.url))
  execFileSync('python3', [script, folder, String(CONTEXT), ...WIDTHS.map(String)], {
    stdio: 'inherit',
    env: { ...process.env, OPENBLAS_NUM_THREADS: '1' },
  })
  copyFileSync(join(folder, 'visemes.bin'), NET)
  rmSync(folder, { recursive: true })
}

main()
