import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Viseme } from '../../src/renderer/face/face-channels'
import { rootMeanSquare, SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import { type Shapes, shapesOfIpa, shapesOfLetters } from './phonemes'

/** A synthesiser's voice, and how it speaks. */
export interface Voice {
  readonly engine: 'flite' | 'festival' | 'espeak'
  readonly name: string
  /** Words a minute; only espeak's voices can be hurried. */
  readonly speed?: number
  /** 0 to 99, for espeak's voices. */
  readonly pitch?: number
}

/** A mouth shape of a sentence, with the sound that it belongs to. Seconds since the sentence's first sample. */
export interface Sound {
  readonly viseme: Viseme
  readonly start: number
  readonly end: number
}

/** A spoken sentence at the rate of a reply, with the true time of every sound. */
export interface Sentence {
  readonly pcm: Float32Array<ArrayBuffer>
  readonly sounds: readonly Sound[]
}

interface Phoneme {
  readonly shapes: Shapes
  readonly start: number
  readonly end: number
}

interface Recording {
  readonly pcm: Float32Array
  readonly rate: number
  readonly phonemes: readonly Phoneme[]
}

/** Lets a voice speak each line. Needs the synthesiser, and python3 for espeak. */
export function speak(voice: Voice, lines: readonly string[]): Sentence[] {
  const folder = mkdtempSync(join(tmpdir(), 'speech-'))
  try {
    return ENGINES[voice.engine](voice, lines, folder).map(({ pcm, rate, phonemes }) => ({
      pcm: resample(pcm, rate / SPEECH_RATE),
      sounds: phonemes.flatMap(soundsOf).filter(({ start, end }) => end > start),
    }))
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Plays samples `step` times as fast. */
export function resample(pcm: Float32Array, step: number): Float32Array<ArrayBuffer> {
  const count = Math.max(0, Math.floor((pcm.length - 1) / step))
  const samples = new Float32Array(count)
  for (let i = 0; i < count; i++) {
    const at = Math.floor(i * step)
    samples[i] = pcm[at] + (pcm[at + 1] - pcm[at]) * (i * step - at)
  }
  return samples
}

/** A phoneme's shapes share its time. */
function soundsOf({ shapes, start, end }: Phoneme, at: number, all: readonly Phoneme[]): Sound[] {
  const own = shapes === 'next' ? all.slice(at + 1).find((next) => next.shapes !== 'next')?.shapes : shapes
  const list =
    own === undefined || own === 'next' ? (['sil'] as const) : shapes === 'next' ? own.slice(0, 1) : own
  const share = (end - start) / list.length
  return list.map((viseme, i) => ({ viseme, start: start + i * share, end: start + (i + 1) * share }))
}

const ENGINES = { flite: byFlite, festival: byFestival, espeak: byEspeak }

function byFlite({ name }: Voice, lines: readonly string[], folder: string): Recording[] {
  return lines.map((line) => {
    const file = join(folder, 'line.wav')
    const told = execFileSync('flite', ['-voice', name, '-t', line, '-psdur', '-o', file], {
      encoding: 'utf8',
    })
    const ends = told
      .trim()
      .split(/\s+/)
      .map((part) => part.split(':'))
    return { ...readWav(file), phonemes: byEnds(ends.map(([phoneme, end]) => [phoneme, Number(end)])) }
  })
}

function byFestival({ name }: Voice, lines: readonly string[], folder: string): Recording[] {
  const file = (line: number, kind: string) => join(folder, `${line}.${kind}`)
  const script = lines.flatMap((line, i) => [
    `(set! spoken (utt.synth (Utterance Text ${JSON.stringify(line)})))`,
    `(utt.save.wave spoken "${file(i, 'wav')}" 'riff)`,
    `(utt.save.segs spoken "${file(i, 'lab')}")`,
  ])
  execFileSync('festival', ['--pipe'], { input: [`(voice_${name})`, ...script].join('\n') })
  return lines.map((_, i) => {
    const [, ...rows] = readFileSync(file(i, 'lab'), 'latin1').trim().split('\n')
    const ends = rows.map((row) => row.trim().split(/\s+/))
    const phonemes = byEnds(
      ends.map(([end, , phoneme]) => [phoneme, Number(end)]),
      ENGLISH.test(name),
    )
    return { ...readWav(file(i, 'wav')), phonemes }
  })
}

/** Festival's voices of English. */
const ENGLISH = /^(cmu|ked|kal)_/

const byEnds = (ends: readonly (readonly [string, number])[], english = true): Phoneme[] =>
  ends.map(([phoneme, end], i) => ({
    shapes: shapesOfLetters(phoneme, english),
    start: ends[i - 1]?.[1] ?? 0,
    end,
  }))

/** What espeak speaks with when nothing else is asked. */
const USUAL = { speed: 175, pitch: 50 }

function byEspeak({ name, speed, pitch }: Voice, lines: readonly string[], folder: string): Recording[] {
  const helper = fileURLToPath(new URL('./espeak.py', import.meta.url))
  const manner = [speed ?? USUAL.speed, pitch ?? USUAL.pitch].map(String)
  execFileSync('python3', [helper, name, ...manner, folder], { input: lines.join('\n') })
  return lines.map((_, i) => {
    const spoken = readWav(join(folder, `${i}.wav`))
    const told: [string, number][] = JSON.parse(readFileSync(join(folder, `${i}.json`), 'utf8'))
    const starts = told.map(([phoneme, start]) => (STOP.test(phoneme) ? closedFrom(spoken, start) : start))
    const end = spoken.pcm.length / spoken.rate
    const phonemes = told.map(([phoneme], at) => ({
      shapes: shapesOfIpa(phoneme),
      start: starts[at],
      end: starts[at + 1] ?? end,
    }))
    return { ...spoken, phonemes }
  })
}

const STOP = /^[pbtdkɡg]/
const HUSH = 0.005 // loudness of a mouth that holds its breath
const LONGEST_CLOSURE = 0.08 // seconds
const LOOK = 0.005 // seconds

/** espeak has a stop begin with its burst. The mouth has shut for it before: where the silence begins. */
function closedFrom({ pcm, rate }: Pick<Recording, 'pcm' | 'rate'>, burst: number): number {
  let from = burst
  while (burst - from < LONGEST_CLOSURE && from > LOOK) {
    if (rootMeanSquare(pcm, Math.floor((from - LOOK) * rate), Math.floor(from * rate)) > HUSH) break
    from -= LOOK
  }
  return from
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
