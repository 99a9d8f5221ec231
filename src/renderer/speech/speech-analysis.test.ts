import { readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import type { Viseme } from '../face/face-channels'
import { NativeSpeechAnalysis, type VisemeFrame } from './speech-analysis'

const RATE = 24000

const bytes = (path: string): ArrayBuffer =>
  new Uint8Array(readFileSync(new URL(path, import.meta.url))).buffer

/** A synthesiser's "Papa. Boom, boom. Maaa": the last word begins at 1.9 s. */
const speech = Float32Array.from(
  new Int16Array(bytes('../../../test/fixtures/speech.pcm')),
  (value) => value / 32768,
)

/** Hears a reply in slices of some seconds, the first of which plays at `from`. */
function hear(pcm: Float32Array, { from = 100, seconds = 0.4, late = 0 } = {}): VisemeFrame[] {
  const analysis = new NativeSpeechAnalysis(bytes('./visemes.bin'))
  let frames: VisemeFrame[] = []
  const size = Math.round(seconds * RATE)
  for (let at = 0, i = 0; at < pcm.length; at += size, i++) {
    const playAt = from + at / RATE + i * late
    const found = analysis.accept({ pcm: pcm.slice(at, at + size), rate: RATE, playAt, epoch: 'a' })
    // The end of a slice is judged once more with the next.
    frames = [...frames.filter(({ time }) => time < found[0].time - 0.008), ...found]
  }
  return frames
}

/** The shapes in their order, without those of a single frame. */
function shapes(frames: readonly VisemeFrame[]): Viseme[] {
  const runs: { viseme: Viseme; length: number }[] = []
  for (const { viseme } of frames) {
    const last = runs.at(-1)
    if (last?.viseme === viseme) last.length++
    else runs.push({ viseme, length: 1 })
  }
  return runs.filter(({ viseme, length }) => length > 1 || viseme === 'sil').map(({ viseme }) => viseme)
}

describe('NativeSpeechAnalysis', () => {
  it('opens on a, rounds on oo, closes on p, b and m, and rests between the words', () => {
    // The second a of "Papa" is weak: as it is spoken, it is half an e.
    expect(shapes(hear(speech)).join(' ')).toMatch(
      /^(sil )?PP aa (sil )?PP (aa|E) (sil )+PP ou PP (sil )+PP ou PP (sil )+PP aa sil$/,
    )
  })

  it('gets to know the next speaker within a reply', () => {
    const analysis = new NativeSpeechAnalysis(bytes('./visemes.bin'))
    const hearReply = (pcm: Float32Array, playAt: number) =>
      analysis.accept({ pcm: pcm.slice(), rate: RATE, playAt, epoch: String(playAt) })
    // Somebody behind a wall has spoken for half a minute.
    let last = 0
    const dull = speech.map((sample) => (last = 0.98 * last + 0.1 * sample))
    for (let i = 0; i < 12; i++) hearReply(dull, 5 * i)
    hearReply(speech, 100)
    const known = hear(speech, { seconds: 5 })
    const same = hearReply(speech, 105).filter(({ viseme }, i) => viseme === known[i].viseme)
    expect(same.length / known.length).toBeGreaterThan(0.93)
  })

  it('keeps one shape for a steady vowel', () => {
    const vowel = hear(speech).filter(({ time }) => time > 102.1 && time < 102.48)
    expect(vowel.length).toBeGreaterThan(20)
    expect(new Set(vowel.map(({ viseme }) => viseme))).toEqual(new Set(['aa']))
  })

  it('hears the same however the reply is cut', () => {
    const whole = hear(speech, { seconds: 5 })
    const cut = hear(speech, { seconds: 0.1 })
    const same = whole.filter(({ viseme }, i) => viseme === cut[i]?.viseme)
    expect(same.length / whole.length).toBeGreaterThan(0.8)
  })

  it('follows small corrections of the clock instead of adding them up', () => {
    const [first, last] = [hear(speech).at(-1)!, hear(speech, { late: 0.015 }).at(-1)!]
    expect(last.time - first.time).toBeGreaterThan(0.05)
  })

  it('refuses a damaged model', () => {
    expect(() => new NativeSpeechAnalysis(new ArrayBuffer(100))).toThrow('Lip-sync model is damaged')
  })
})
