/**
 * Teaches the lip-sync net: `npx tsx maker/lip-sync/train.ts` writes src/renderer/speech/visemes.bin.
 * Run it when the net's shape, its sounds or its teachers change. It gets the synthesisers it needs.
 */
import { execFile, execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs, promisify } from 'node:util'
import { seeded } from '../../src/looks/seeded'
import { rootMeanSquare, SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import { CONTEXT, HEARD, WIDTHS } from '../../src/renderer/speech/viseme-net'
import { BANDS, KnownVoice, VoiceBands, type VoiceFrame } from '../../src/renderer/speech/voice-bands'
import { VoiceLevel } from '../../src/renderer/speech/voice-level'
import { getPackages } from './packages'
import { resample, type Sentence, speak } from './speech'
import { type Language, TEACHERS } from './voices'

/** The packages of the teachers who speak through festival. */
const FESTIVAL_VOICES = `us-slt-hts kdlpc16k italp16k itapc16k ca-ona-hts suopuhe-lj suopuhe-mv
  czech-dita czech-krb czech-machac czech-ph`.split(/\s+/)
const AT_ONCE = 4 // teachers
const SLICE = 0.4 // seconds of speech that arrive at once
const SENTENCES_A_CALL = 4 // then the voice is new again
const PAUSE = 0.25 // seconds between two sentences
const NOISY = 0.4 // share of the calls
const NOISE = Object.freeze({ loudest: -6, softest: -30 }) // dB beside the speech
/** Played so much faster or slower, a voice is another person's. */
const PERSON = Object.freeze({ slowest: 0.76, fastest: 1.24 })

/** Frames of one stretch of speech, with the sound that each belongs to as an index of what the net hears. */
interface Run {
  readonly frames: readonly VoiceFrame[]
  readonly sounds: readonly number[]
}

const random = seeded(1)
const between = (from: number, to: number): number => from + (to - from) * random()

async function main(): Promise<void> {
  const { values, positionals } = parseArgs({ options: { hear: { type: 'string' } }, allowPositionals: true })
  if (values.hear) return hear(Number(values.hear), positionals[0])

  getPackages(
    ...['flite', 'espeak-ng', 'festival', 'python3-numpy'],
    ...FESTIVAL_VOICES.map((name) => `festvox-${name}`),
  )
  const folder = mkdtempSync(join(tmpdir(), 'lip-sync-'))
  try {
    await hearAll(folder)
    learn(folder)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Hears all teachers, several at once, each in a process of its own. */
async function hearAll(folder: string): Promise<void> {
  const left = Object.keys(TEACHERS)
  const run = promisify(execFile)
  const script = fileURLToPath(import.meta.url)
  const hearOneByOne = async () => {
    for (let next = left.shift(); next !== undefined; next = left.shift()) {
      await run(process.execPath, [...process.execArgv, script, '--hear', next, folder])
      console.log(`${TEACHERS[Number(next)].voice.name} has spoken`)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, hearOneByOne))
}

/** Writes what is heard of a teacher for the script that learns from it. */
function hear(teacher: number, folder: string): void {
  const { voice, language, times } = TEACHERS[teacher]
  const runs = calls(speak(voice, sentencesIn(language)), times)
  const write = (kind: string, part: Float32Array | Uint8Array | Uint32Array) =>
    writeFileSync(join(folder, `${teacher}.${kind}`), part)
  const frames = runs.flatMap((run) => run.frames)
  const bands = new Float32Array(frames.length * BANDS)
  frames.forEach((frame, i) => {
    bands.set(frame.bands, i * BANDS)
  })
  write('frames', bands)
  write('sounds', Uint8Array.from(runs.flatMap(({ sounds }) => sounds)))
  write(
    'runs',
    Uint32Array.from(runs, ({ sounds }) => sounds.length),
  )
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
  const ends: { sound: number; end: number }[] = []
  let at = 0
  parts.forEach((part, i) => {
    pcm.set(part, at)
    const start = at / SPEECH_RATE
    at += part.length
    if (i % 2 === 1) ends.push({ sound: 0, end: at / SPEECH_RATE })
    else
      for (const { heard, end } of sentences[i >> 1].sounds)
        ends.push({ sound: HEARD.indexOf(heard), end: start + end / pace })
  })
  if (random() < NOISY) addNoise(pcm)
  const frames = listen(pcm)
  let next = 0
  const sounds = frames.map(({ time }) => {
    while (next < ends.length - 1 && ends[next].end <= time) next++
    return ends[next].sound
  })
  return { frames, sounds }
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
function listen(pcm: Float32Array<ArrayBuffer>): VoiceFrame[] {
  const bands = new VoiceBands(new KnownVoice())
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

function learn(folder: string): void {
  const script = fileURLToPath(new URL('./learn.py', import.meta.url))
  execFileSync('python3', [script, folder, String(CONTEXT), ...WIDTHS.map(String)], {
    stdio: 'inherit',
    env: { ...process.env, OPENBLAS_NUM_THREADS: '1' },
  })
  copyFileSync(join(folder, 'visemes.bin'), new URL('../../src/renderer/speech/visemes.bin', import.meta.url))
}

await main()
