import { pitchOf } from './pitch'

/** The analysis takes the sound in hops of this length, seconds. */
export const HOP = 0.01
/** The pitch of a hop is heard over this long, seconds. */
export const PITCH_WINDOW = 0.032
const DB_FLOOR = -100 // dB

/** Times in seconds, loudness in dB. */
const PAUSE = Object.freeze({
  shortest: 0.16,
  /** From here on a pause closes a phrase. */
  phrase: 0.28,
  /** Quiet is less than this above the noise, */
  aboveNoise: 12,
  /** or more than this below her loudest. */
  belowTop: 32,
})

/** A syllable's nucleus: hops around it, and how much quieter it is beside it, dB. */
const NUCLEUS = Object.freeze({ alone: 6, around: 15, bothSides: 3.5, oneSide: 6 })

/** What makes a syllable sound stressed. */
const STRESS = Object.freeze({
  /** Nuclei this near are what its loudness is measured against, seconds. */
  near: 1,
  /** Hops around it that its voice's usual pitch is taken from. */
  pitchHops: 150,
  /** Semitones above the usual pitch, up to `highest`, count by `pitch`. */
  highest: 4,
  pitch: 0.3,
  /** A syllable this soon after a pause counts by `opening` more, seconds. */
  opens: 0.35,
  opening: 0.35,
  /** The least score; what opens a phrase is not stressed by that alone. */
  least: 0.5,
  weakest: 0.25,
})

/** What is heard in one hop. */
export interface HopFeature {
  /** The hop's middle. */
  readonly t: number
  readonly db: number
  /** Hz; 0 where no voice was found or looked for. */
  readonly pitch: number
}

export interface SpeechPause {
  readonly start: number
  readonly end: number
  /** It closes a phrase. */
  readonly phrase: boolean
}

export interface SpeechStress {
  readonly t: number
  /** 0.25 to 1; the strongest has 1. */
  readonly strength: number
}

export interface SyllableNucleus {
  readonly t: number
  readonly db: number
  /** How stressed it sounds beside its neighbours. */
  readonly score: number
}

/** Everything in time order, seconds. */
export interface SpeechRhythm {
  readonly stresses: readonly SpeechStress[]
  readonly nuclei: readonly SyllableNucleus[]
  readonly pauses: readonly SpeechPause[]
  /** A quieter hop is silence, dB. */
  readonly threshold: number
}

/** The rhythm of a whole sentence. */
export interface RhythmAnalysis extends SpeechRhythm {
  readonly duration: number
}

export interface RhythmOptions {
  /** The noise behind her voice, dB, where the caller knows it. */
  readonly floor?: number | null
  /** Between two stresses, seconds. */
  readonly minGap?: number
  /** The largest share of her syllables that may be stressed. */
  readonly share?: number
}

/** Finds her syllables, stresses and pauses in a whole sentence: mono samples in -1..1 at any rate. */
export function analyzeSpeech(samples: Float32Array, rate: number, options?: RhythmOptions): RhythmAnalysis {
  return { ...analyzeFeatures(speechFeatures(samples, rate), options), duration: samples.length / rate }
}

/** Hears the samples from `from` to `to` hop by hop; their times count from `t0`. */
export function speechFeatures(
  samples: Float32Array,
  rate: number,
  { from = 0, to = samples.length, t0 = 0 }: { from?: number; to?: number; t0?: number } = {},
): HopFeature[] {
  const hop = Math.round(rate * HOP)
  const window = Math.round(rate * PITCH_WINDOW)
  const hops: { t: number; db: number; at: number }[] = []
  for (let at = from; at + hop <= to; at += hop) {
    hops.push({ t: t0 + (at - from) / rate + HOP / 2, db: decibels(samples, at, hop), at })
  }
  const voice = hops.reduce((loudest, { db }) => Math.max(loudest, db), DB_FLOOR) - 30
  return hops.map(({ t, db, at }) => {
    const start = Math.max(0, Math.floor(at + hop / 2 - window / 2))
    const length = Math.min(window, samples.length - start)
    return { t, db, pitch: db > voice ? pitchOf(samples, rate, start, length) : 0 }
  })
}

/** dB of `length` samples from `start`. */
export function decibels(samples: Float32Array, start: number, length: number): number {
  let sum = 0
  for (let i = start; i < start + length; i++) sum += samples[i] * samples[i]
  return Math.max(DB_FLOOR, 20 * Math.log10(Math.sqrt(sum / length) + 1e-10))
}

/** Finds syllables, stresses and pauses in hops that follow each other without a gap. */
export function analyzeFeatures(frames: readonly HopFeature[], options: RhythmOptions = {}): SpeechRhythm {
  if (frames.length < 5) return { stresses: [], nuclei: [], pauses: [], threshold: 0 }
  const { floor = null, minGap = 0.28, share = 0.45 } = options
  const envelope = smoothLoudness(frames)
  const noise = floor ?? noiseIn(envelope)
  const top = quantile(envelope, 0.97)
  const threshold = Math.max(noise + PAUSE.aboveNoise, top - PAUSE.belowTop)
  const pauses = findPauses(frames, envelope, threshold)
  const nuclei = scoreNuclei(frames, envelope, findNuclei(envelope, threshold), pauses)
  return { stresses: pickStresses(nuclei, minGap, share), nuclei, pauses, threshold }
}

/**
 * Each hop's loudness together with two neighbours on either side. In a plain array, like all numbers of hops: a browser
 * takes longer to make a typed one than to go through it, and this runs fifty times a second.
 */
function smoothLoudness(frames: readonly HopFeature[]): number[] {
  const envelope: number[] = []
  for (let i = 0; i < frames.length; i++) {
    const from = Math.max(0, i - 2)
    const to = Math.min(frames.length, i + 3)
    let sum = 0
    for (let j = from; j < to; j++) sum += frames[j].db
    envelope.push(sum / (to - from))
  }
  return envelope
}

function findPauses(
  frames: readonly HopFeature[],
  envelope: readonly number[],
  threshold: number,
): SpeechPause[] {
  const pauses: SpeechPause[] = []
  let start: number | null = null
  for (let i = 0; i <= frames.length; i++) {
    if (i < frames.length && envelope[i] < threshold) start ??= frames[i].t - HOP / 2
    else if (start !== null) {
      const end = i < frames.length ? frames[i].t - HOP / 2 : frames[i - 1].t + HOP / 2
      if (end - start >= PAUSE.shortest - 1e-9) {
        pauses.push({ start, end, phrase: end - start >= PAUSE.phrase - 1e-9 })
      }
      start = null
    }
  }
  return pauses
}

/** The hops at which a syllable is loudest. */
function findNuclei(envelope: readonly number[], threshold: number): number[] {
  const nuclei: number[] = []
  for (let i = 1; i < envelope.length - 1; i++) {
    if (envelope[i] < threshold || !isPeak(envelope, i)) continue
    const left = dip(envelope, i, i - NUCLEUS.around, i)
    const right = dip(envelope, i, i + 1, i + 1 + NUCLEUS.around)
    if (Math.min(left, right) >= NUCLEUS.bothSides || Math.max(left, right) >= NUCLEUS.oneSide) nuclei.push(i)
  }
  return nuclei
}

/** Nothing near is louder. Of a plateau only the first hop is its peak. */
function isPeak(envelope: readonly number[], at: number): boolean {
  for (let i = Math.max(0, at - NUCLEUS.alone); i < at; i++) if (envelope[i] >= envelope[at]) return false
  const to = Math.min(envelope.length - 1, at + NUCLEUS.alone)
  for (let i = at + 1; i <= to; i++) if (envelope[i] > envelope[at]) return false
  return true
}

/** How far the loudness falls below that of the hop `at`, somewhere from `from` up to `to`. */
function dip(envelope: readonly number[], at: number, from: number, to: number): number {
  let lowest = envelope[at]
  for (let i = Math.max(0, from); i < Math.min(envelope.length, to); i++)
    lowest = Math.min(lowest, envelope[i])
  return envelope[at] - lowest
}

function scoreNuclei(
  frames: readonly HopFeature[],
  envelope: readonly number[],
  nuclei: readonly number[],
  pauses: readonly SpeechPause[],
): SyllableNucleus[] {
  const semitones = frames.map(({ pitch }) => semitonesOf(pitch))
  return nuclei.map((at) => {
    const { t } = frames[at]
    const near = nuclei.filter((other) => Math.abs(frames[other].t - t) < STRESS.near)
    const { mean, spread } = spreadOf(near.map((other) => envelope[other]))
    const opens = pauses.some(({ end }) => end <= t && t - end < STRESS.opens)
    const score =
      (envelope[at] - mean) / (spread + 1.5) +
      STRESS.pitch * elevation(semitones, at) +
      (opens ? STRESS.opening : 0)
    return { t, db: envelope[at], score }
  })
}

/** Semitones above 100 Hz; not a number where no voice was heard. */
export function semitonesOf(pitch: number): number {
  return pitch > 0 ? 12 * Math.log2(pitch / 100) : Number.NaN
}

/** How far the voice rises above its usual pitch around the hop `at`, 0 to 4 semitones. */
function elevation(semitones: readonly number[], at: number): number {
  const usual = median(semitones, Math.max(0, at - STRESS.pitchHops), at + STRESS.pitchHops)
  let highest = 0
  for (let hop = Math.max(0, at - 4); hop <= Math.min(semitones.length - 1, at + 4); hop++) {
    if (semitones[hop] - usual > highest) highest = semitones[hop] - usual
  }
  return Math.min(STRESS.highest, highest)
}

/** For each median to fill: a reply has one for each syllable, over and over. What lies behind its end is from earlier ones. */
const known: number[] = []

/** The upper median of what is a number among these values, from one place up to another; 0 for nothing. */
export function median(values: readonly number[], from = 0, to = values.length): number {
  let count = 0
  for (let i = from; i < Math.min(to, values.length); i++)
    if (!Number.isNaN(values[i])) known[count++] = values[i]
  return count > 0 ? atRank(known, count >> 1, count) : 0
}

/** How loud the noise behind her voice is, by the loudness of hops, dB. */
export const noiseIn = (levels: readonly number[]): number => quantile(levels, 0.08)

/** The value that this share of all is below. */
const quantile = (values: readonly number[], share: number): number =>
  atRank(values.slice(), Math.floor(share * values.length))

/**
 * The value that would have this rank, from 0, if all of the first so many were sorted. It moves them about, but only as far
 * as it must.
 */
function atRank(values: number[], rank: number, count = values.length): number {
  let from = 0
  let to = count - 1
  while (from < to) {
    const pivot = values[rank]
    let low = from
    let high = to
    while (low <= high) {
      while (values[low] < pivot) low++
      while (values[high] > pivot) high--
      if (low > high) break
      const value = values[low]
      values[low++] = values[high]
      values[high--] = value
    }
    if (high < rank) from = low
    if (low > rank) to = high
  }
  return values[rank]
}

/** Mean and standard deviation. */
export function spreadOf(values: readonly number[]): { mean: number; spread: number } {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  const squares = values.reduce((sum, value) => sum + (value - mean) ** 2, 0)
  return { mean, spread: Math.sqrt(squares / values.length) }
}

/** The highest scores, none of them close together. */
function pickStresses(nuclei: readonly SyllableNucleus[], minGap: number, share: number): SpeechStress[] {
  if (nuclei.length === 0) return []
  const ranked = [...nuclei].sort((a, b) => b.score - a.score)
  const cut = ranked[Math.max(0, Math.ceil(nuclei.length * share) - 1)].score
  const chosen: SyllableNucleus[] = []
  for (const nucleus of ranked) {
    if (nucleus.score < Math.max(cut, STRESS.least)) break
    if (chosen.every(({ t }) => Math.abs(t - nucleus.t) >= minGap)) chosen.push(nucleus)
  }
  const over = ({ score }: SyllableNucleus) => score - cut + 0.5
  const most = Math.max(1e-6, ...chosen.map(over))
  return chosen
    .sort((a, b) => a.t - b.t)
    .map((nucleus) => ({
      t: nucleus.t,
      strength: Math.min(1, Math.max(STRESS.weakest, over(nucleus) / most)),
    }))
}
