import type { RhythmAnalysis, SpeechPause, SpeechStress } from '../rhythm/talk-rhythm'
import type { ClausePlan } from './gesture-plan'

/** How long a syllable takes where there is no sound to go by, seconds. */
export const SYLLABLE = 0.22

/** How far apart two counts may be for her hand to stay up between them, seconds. */
export const LINK = Object.freeze({
  /** From the end of one to the beginning of the next. */
  span: 4.5,
  /** Of silence in between. */
  pause: 2.5,
})

/** Seconds. */
const EDGE = 0.05 // a pause this near the sentence's beginning or end belongs to neither clause
const SNAP = 0.4 // a clause begins at a pause this near
const NEAR_WORD = 0.12 // a stress this near is that of the number word
const BEFORE_WORD = 0.05 // a count peaks this much before its word,
const BEFORE_STRESS = 0.06 // any other gesture this much before its stress
const UNSTRESSED = 0.3 // or, without one, this much into its clause

/** A gesture on the clock of its sentence, or on any other, seconds. */
export interface TimedGesture {
  /** When its clause is heard. */
  t0: number
  t1: number
  /** When it peaks. */
  apex: number
  side?: 'l' | 'r'
  /** How long a count stays up past its apex, until the next one. */
  hold?: number
}

export interface TimedClause extends ClausePlan, TimedGesture {
  side?: 'l' | 'r'
  /** When a count's number word is said. */
  ordinal?: number
}

/** How long a text takes to say, seconds. */
export function speechSeconds(text: string): number {
  let weight = 0
  for (const unit of text) weight += syllables(unit) + pauseAfter(unit)
  return weight * SYLLABLE
}

/**
 * Places each planned clause of a sentence on its sound, and each gesture's peak on a stress or on its number word.
 * Without an analysis, syllables and punctuation are spread over `duration`.
 */
export function timeClauses(
  plans: readonly ClausePlan[],
  text: string,
  analysis: RhythmAnalysis | null,
  duration: number,
): TimedClause[] {
  const sentence = new Sentence(text, analysis, duration)
  const starts = plans.map(({ start }) => sentence.timeAt(start))
  const timed = plans.map((plan, i): TimedClause => {
    return { ...plan, t0: starts[i], t1: sentence.timeAt(plan.end, 'end'), apex: 0 }
  })
  snapToPauses(timed, starts, sentence.pauses)
  for (const clause of timed) {
    if (clause.gesture === 'count' && clause.marker) peakOnWord(clause, clause.marker, sentence)
    else clause.apex = peakOnStress(clause, sentence.stresses)
  }
  return linkCounts(timed, sentence.pauses)
}

/** A sentence's text laid along its sound. */
class Sentence {
  readonly stresses: readonly SpeechStress[]
  readonly nuclei: readonly { readonly t: number }[]
  /** Those between its words. */
  readonly pauses: readonly SpeechPause[]
  /** Where she speaks, between the pauses. */
  private readonly stretches: readonly (readonly [from: number, to: number])[]
  /** Syllables before each character. */
  private readonly weights: Float64Array

  constructor(text: string, analysis: RhythmAnalysis | null, duration: number) {
    this.stresses = analysis?.stresses ?? []
    this.nuclei = analysis?.nuclei ?? []
    const pauses = analysis?.pauses ?? []
    this.pauses = pauses.filter(({ start, end }) => start > EDGE && end < duration - EDGE)
    const from = pauses.find(({ start }) => Math.abs(start) <= EDGE)?.end ?? 0
    const to = pauses.find(({ end }) => Math.abs(end - duration) <= EDGE)?.start ?? duration
    this.stretches = stretchesOf(from, to, this.pauses)
    this.weights = new Float64Array(text.length + 1)
    for (let i = 0; i < text.length; i++) {
      // With sound, the pauses are those that are heard.
      this.weights[i + 1] = this.weights[i] + syllables(text[i]) + (analysis ? 0 : pauseAfter(text[i]))
    }
  }

  /** Syllables between two characters. */
  weight(from: number, to: number): number {
    return this.weights[to] - this.weights[from]
  }

  /** When a character is heard. At a pause, a start comes after it and an end before. */
  timeAt(character: number, as: 'start' | 'end' = 'start'): number {
    return this.timeOf(this.weights[character], as)
  }

  /** When so many syllables have been said. */
  timeOf(weight: number, as: 'start' | 'end' = 'start'): number {
    const whole = Math.max(1e-6, this.weights[this.weights.length - 1])
    const spoken = this.stretches.reduce((sum, [from, to]) => sum + to - from, 0)
    let left = spoken * Math.min(1, Math.max(0, weight / whole))
    for (const [from, to] of this.stretches) {
      const length = to - from
      if (left < length - 1e-9 || (as === 'end' && left <= length + 1e-9)) return from + left
      left -= length
    }
    return this.stretches[this.stretches.length - 1][1]
  }
}

function stretchesOf(
  start: number,
  end: number,
  pauses: readonly SpeechPause[],
): [from: number, to: number][] {
  const stretches: [number, number][] = []
  let at = start
  for (const pause of [...pauses].sort((a, b) => a.start - b.start)) {
    if (pause.start > at) stretches.push([at, pause.start])
    at = Math.max(at, pause.end)
  }
  if (end > at) stretches.push([at, end])
  return stretches.length > 0 ? stretches : [[start, Math.max(start + 0.1, end)]]
}

/** Moves the borders between clauses onto pauses. A pause takes the border nearest to it and no other. */
function snapToPauses(
  clauses: readonly TimedClause[],
  starts: readonly number[],
  pauses: readonly SpeechPause[],
): void {
  const away = ({ start, end }: SpeechPause, t: number) => Math.max(0, start - t, t - end)
  clauses.forEach((clause, i) => {
    if (i === 0) return
    const pause = nearest(pauses, (pause) => away(pause, starts[i]), SNAP)
    if (!pause) return
    const border = nearest(starts.slice(1), (start) => away(pause, start), SNAP)
    if (border !== starts[i]) return
    clauses[i - 1].t1 = pause.start
    clause.t0 = pause.end
  })
}

function peakOnWord(
  clause: TimedClause,
  marker: NonNullable<ClausePlan['marker']>,
  sentence: Sentence,
): void {
  const { start, end, t0, t1 } = clause
  const at = start + marker.at
  const before = sentence.weight(start, at)
  const word = sentence.weight(at, at + marker.len)
  const whole = sentence.weight(start, end)
  const from = sentence.weight(0, start)
  let said = t0 + sentence.timeOf(from + before + word / 2) - sentence.timeOf(from)
  // As many nuclei as syllables: the word's own can be counted out.
  const nuclei = sentence.nuclei.filter(({ t }) => t >= t0 - EDGE && t < t1 + EDGE)
  if (nuclei.length > 0 && Math.abs(nuclei.length - whole) <= Math.max(2, 0.4 * whole)) {
    const index = Math.round((before * nuclei.length) / Math.max(1, whole))
    said = nuclei[Math.min(nuclei.length - 1, index)].t
  }
  const stress = nearest(sentence.stresses, ({ t }) => Math.abs(t - said), NEAR_WORD)
  clause.ordinal = said
  clause.apex = Math.max(t0 - 0.08, Math.min(t1, (stress?.t ?? said) - BEFORE_WORD))
}

function peakOnStress({ t0, t1 }: TimedClause, stresses: readonly SpeechStress[]): number {
  const stress = stresses.find(({ t }) => t >= t0 - 0.02 && t < t1)
  return stress ? stress.t - BEFORE_STRESS : Math.min(t1, t0 + UNSTRESSED)
}

/** The first of those that are nearest, none further than `limit`. */
function nearest<T>(items: readonly T[], distance: (item: T) => number, limit: number): T | undefined {
  let best: T | undefined
  let least = limit
  for (const item of items) {
    const away = distance(item)
    if (away > limit || (best !== undefined && away >= least)) continue
    best = item
    least = away
  }
  return best
}

/** Whether count `a` is held up until count `b` peaks. */
export function canLink(
  a: TimedGesture | null | undefined,
  b: TimedGesture | null | undefined,
  silence = 0,
): boolean {
  return !!a && !!b && b.t0 - a.t1 <= LINK.span && b.apex > a.apex && silence <= LINK.pause
}

/** Holds count `a` up until count `b` peaks, on the same hand. Any longer, and it would show again after `b`. */
export function link<T extends TimedGesture>(a: T, b: TimedGesture): T {
  a.t1 = b.apex
  a.hold = a.t1 - a.apex
  if (a.side) b.side = a.side
  return a
}

/** Links each count to the next one, so that a whole list is held from item to item. */
export function linkCounts<T extends TimedGesture & { readonly gesture: string }>(
  clauses: T[],
  pauses: readonly SpeechPause[] = [],
): T[] {
  let last: T | null = null
  for (const clause of clauses) {
    if (clause.gesture !== 'count') continue
    if (last && canLink(last, clause, silenceBetween(last, clause, pauses))) link(last, clause)
    last = clause
  }
  return clauses
}

function silenceBetween(a: TimedGesture, b: TimedGesture, pauses: readonly SpeechPause[]): number {
  const between = pauses.filter(({ start, end }) => end > a.t1 - EDGE && start < b.t0 + EDGE)
  return Math.max(0, ...between.map(({ start, end }) => end - start))
}

/** Roughly how many syllables a character is. */
function syllables(character: string): number {
  if (/[\u3400-\u9fff\uf900-\ufaff\u3040-\u30ff\uac00-\ud7af\p{Nd}]/u.test(character)) return 1
  if (/[①-⑩]/u.test(character)) return 1.5
  return /\p{L}/u.test(character) ? 0.3 : 0
}

/** How long a mark makes her pause, in syllables. */
function pauseAfter(character: string): number {
  if (/[。！？.!?؟।\n]/u.test(character)) return 1.4
  return /[，；：,;:、—–،؛]/u.test(character) ? 0.7 : 0
}
