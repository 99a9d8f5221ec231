import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Viseme } from '../../src/renderer/face/face-channels'
import { rootMeanSquare, SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import { type Heard, visemeOf } from '../../src/renderer/speech/viseme-net'
import { type Sounds, soundsOfIpa, soundsOfLetters } from './phonemes'
import type { Language } from './voices'

/** A synthesiser's voice, and how it speaks. */
export interface Voice {
  readonly engine: 'flite' | 'festival' | 'espeak'
  readonly name: string
  /** What festival's voice speaks; English when it isn't told. */
  readonly language?: Language
  /** Words a minute; only espeak's voices can be hurried. */
  readonly speed?: number
  /** 0 to 99, for espeak's voices. */
  readonly pitch?: number
}

/** A sound of a sentence, with its mouth shape. Seconds since the sentence's first sample. */
export interface Sound {
  readonly heard: Heard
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
  readonly sounds: Sounds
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

/** A phoneme's sounds share its time. */
function soundsOf({ sounds, start, end }: Phoneme, at: number, all: readonly Phoneme[]): Sound[] {
  const own = sounds === 'next' ? all.slice(at + 1).find((next) => next.sounds !== 'next')?.sounds : sounds
  const list =
    own === undefined || own === 'next' ? (['sil'] as const) : sounds === 'next' ? own.slice(0, 1) : own
  const share = (end - start) / list.length
  return list.map((heard, i) => ({
    heard,
    viseme: visemeOf(heard),
    start: start + i * share,
    end: start + (i + 1) * share,
  }))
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

function byFestival({ name, language }: Voice, lines: readonly string[], folder: string): Recording[] {
  const file = (line: number, kind: string) => join(folder, `${line}.${kind}`)
  const script = lines.flatMap((line, i) => [
    `(set! spoken (utt.synth (Utterance Text ${JSON.stringify(line)})))`,
    `(utt.save.wave spoken "${file(i, 'wav')}" 'riff)`,
    `(utt.save.segs spoken "${file(i, 'lab')}")`,
  ])
  const input = [`(voice_${name})`, ...script].join('\n')
  const letters = language === 'czech' ? 'ISO-8859-2' : 'ISO-8859-1'
  execFileSync('festival', ['--pipe'], { input: execFileSync('iconv', ['-ct', letters], { input }) })
  return lines.map((_, i) => {
    const [, ...rows] = readFileSync(file(i, 'lab'), 'latin1').trim().split('\n')
    const ends = rows.map((row) => row.trim().split(/\s+/))
    const phonemes = byEnds(
      ends.map(([end, , phoneme]) => [phoneme, Number(end)]),
      language,
    )
    return { ...readWav(file(i, 'wav')), phonemes }
  })
}

const byEnds = (ends: readonly (readonly [string, number])[], language?: Language): Phoneme[] =>
  ends.map(([phoneme, end], i) => ({
    sounds: soundsOfLetters(phoneme, language),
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
    const { pcm, rate } = readWav(join(folder, `${i}.wav`))
    const told: [string, number][] = JSON.parse(readFileSync(join(folder, `${i}.json`), 'utf8'))
    // Some silence in front, in which the lips shut for a first "b".
    const before = Math.round(LONGEST_CLOSURE * rate)
    const spoken = { pcm: new Float32Array(before + pcm.length), rate }
    spoken.pcm.set(pcm, before)
    const times: [string, number][] = told.map(([phoneme, start]) => [phoneme, start + before / rate])
    const overtones = spoken.pcm.map((sample, at) => sample - (spoken.pcm[at - 1] ?? 0))
    const starts = times.map(([phoneme, start]) =>
      STOP.test(phoneme) ? closedFrom(overtones, rate, start) : start,
    )
    const end = spoken.pcm.length / rate
    const phonemes = times.map(([phoneme], at) => ({
      sounds: soundsOfIpa(phoneme),
      start: starts[at],
      end: starts[at + 1] ?? end,
    }))
    return { ...spoken, phonemes: [{ sounds: ['sil'], start: 0, end: starts[0] ?? end }, ...phonemes] }
  })
}

const STOP = /^[pbtdkɡg]/
const HUSH = 0.008 // loudness of the overtones
const LONGEST_CLOSURE = 0.08 // seconds
const LOOK = 0.005 // seconds

/**
 * espeak has a stop begin with its burst, or within its closure. The mouth has shut for it before: where the overtones
 * end. A "b" hums on through shut lips.
 */
function closedFrom(overtones: Float32Array, rate: number, told: number): number {
  let from = told
  while (told - from < LONGEST_CLOSURE && from > LOOK) {
    if (rootMeanSquare(overtones, Math.floor((from - LOOK) * rate), Math.floor(from * rate)) > HUSH) break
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
