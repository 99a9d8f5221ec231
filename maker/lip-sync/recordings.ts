import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { VISEMES } from '../../src/renderer/face/face-channels'
import { SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import type { VisemeNet } from '../../src/renderer/speech/viseme-net'
import type { VoiceFrame } from '../../src/renderer/speech/voice-bands'
import { type Sentence, type Sound, speak } from './speech'

/** People who read out a telephone's announcements: the language in the packages' names, and a voice that knows it. */
export const PEOPLE = Object.freeze({ en: 'en-us', es: 'es-419', fr: 'fr', it: 'it' })

const SOUNDS = '/usr/share/asterisk/sounds'
/** Announcements that are no speech, or that aren't read as they are written. */
const UNREADABLE = /[[\]<>()*#?\d\ufffd]|beep|tono/
const LENGTH = Object.freeze({ least: 0.3, most: 15 }) // seconds
const BYTES_A_SECOND = 8000

/**
 * A person's recordings. When each sound is made is found with the help of a net that was taught by synthesisers:
 * `hear` gives it the frames of a recording. Those that don't fit their text are left out.
 */
export function recordingsOf(
  language: keyof typeof PEOPLE,
  net: VisemeNet,
  hear: (pcm: Float32Array<ArrayBuffer>) => readonly VoiceFrame[],
): Sentence[] {
  const folder = join(SOUNDS, readdirSync(SOUNDS).find((name) => name.startsWith(`${language}_`))!)
  const list = `/usr/share/doc/asterisk-core-sounds-${language}/core-sounds-${language}.txt.gz`
  const entries = gunzipSync(readFileSync(list))
    .toString('utf8')
    .split('\n')
    .flatMap((row) => {
      const [, name, text] = /^\ufeff?([^;:]+):\s*(.+)$/.exec(row.trim()) ?? []
      const file = join(folder, `${name}.g722`)
      return text && !UNREADABLE.test(text) && existsSync(file) ? [{ text, bytes: readFileSync(file) }] : []
    })
    .filter(({ bytes }) => {
      const seconds = bytes.length / BYTES_A_SECOND
      return seconds > LENGTH.least && seconds < LENGTH.most
    })
  const spoken = decode(entries.map(({ bytes }) => bytes))
  const read = speak(
    { engine: 'espeak', name: PEOPLE[language] },
    entries.map(({ text }) => text),
  )
  return spoken.flatMap((pcm, i) => {
    const sounds = place(
      read[i].sounds.map(({ viseme }) => VISEMES.indexOf(viseme)),
      hear(pcm),
      net,
    )
    return sounds ? [{ pcm, sounds }] : []
  })
}

/** Starting the decoder takes longer than its work, so it gets all recordings as one. */
function decode(files: readonly Buffer[]): Float32Array<ArrayBuffer>[] {
  const arguments_ = ['-v', 'error', '-f', 'g722', '-i', '-', '-f', 's16le', '-ar', String(SPEECH_RATE), '-']
  const raw = execFileSync('ffmpeg', arguments_, { input: Buffer.concat(files), maxBuffer: 2 ** 30 })
  const samples = new Int16Array(raw.buffer, raw.byteOffset, raw.length >> 1)
  let at = 0
  return files.map(({ length }) => {
    const size = (length * SPEECH_RATE) / BYTES_A_SECOND
    at += size
    return Float32Array.from(samples.subarray(at - size, at), (value) => value / 32768)
  })
}

const SILENCE = VISEMES.indexOf('sil')
const UNLIKELIEST = -8 // a logarithm: one wrong frame doesn't spoil a sentence
const PAUSE = -4 // likelihood of a pause between two sounds, a logarithm
const WORST = -2.2 // mean logarithm of a recording that fits its text

/**
 * Lays the sounds of a text, in their order, where they fit the recording best. Each takes two frames or more, and there
 * may be a pause between any two. Nothing when they don't fit.
 */
function place(
  visemes: readonly number[],
  frames: readonly VoiceFrame[],
  net: VisemeNet,
): Sound[] | undefined {
  // Each sound's first frame, all its others, and the pause after it.
  const states = [SILENCE, ...visemes.filter((v) => v !== SILENCE).flatMap((v) => [v, v, SILENCE])]
  const kinds = states.map((_, i) => (i === 0 ? 'pause' : (['first', 'more', 'pause'] as const)[(i - 1) % 3]))
  const scores = frames.map((_, at) => net.judge(frames, at).map((score) => Math.max(score, UNLIKELIEST)))
  let sums = states.map((viseme, i) => (i < 2 ? scores[0][viseme] : Number.NEGATIVE_INFINITY))
  const steps = scores.slice(1).map((score) => {
    const step = new Uint8Array(states.length)
    sums = states.map((viseme, i) => {
      const ways = [
        kinds[i] === 'first' ? Number.NEGATIVE_INFINITY : sums[i],
        (sums[i - 1] ?? Number.NEGATIVE_INFINITY) + (kinds[i] === 'pause' ? PAUSE : 0),
        kinds[i] === 'first' ? (sums[i - 2] ?? Number.NEGATIVE_INFINITY) : Number.NEGATIVE_INFINITY,
      ]
      step[i] = ways.indexOf(Math.max(...ways))
      return ways[step[i]] + score[viseme]
    })
    return step
  })
  let state = sums.at(-1)! > sums.at(-2)! ? states.length - 1 : states.length - 2
  if (!Number.isFinite(sums[state])) return undefined
  const path = [state]
  for (const step of steps.reverse()) {
    state -= step[state]
    path.unshift(state)
  }

  const speech = path.flatMap((at, i) => (states[at] === SILENCE ? [] : [scores[i][states[at]]]))
  if (speech.reduce((sum, score) => sum + score, 0) / speech.length < WORST) return undefined
  const half = (frames[1].time - frames[0].time) / 2
  return path.map((at, i) => ({
    viseme: VISEMES[states[at]],
    start: frames[i].time - half,
    end: frames[i].time + half,
  }))
}
