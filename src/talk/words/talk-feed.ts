import type { AskInstinct } from '../../companion/decisions'
import type { Side } from '../../skeleton/sides'
import type { AvatarTalk } from '../avatar-talk'
import type { GestureEntry } from '../gestures/gesture-entry'
import { endOf } from '../gestures/gesture-queue'
import { LiveTap, type VoiceOutput } from '../rhythm/live-tap'
import { HeardRhythm, type RhythmEvent } from '../rhythm/rhythm-tracker'
import { SpeechClock } from '../rhythm/speech-clock'
import { analyzeSpeech, type RhythmAnalysis } from '../rhythm/talk-rhythm'
import { canLink, link, speechSeconds, type TimedClause, timeClauses } from './clause-timing'
import { type GestureAnswer, newList, planClauses } from './gesture-plan'
import { GestureQuestions } from './gesture-questions'
import type { SpeechPlace } from './her-speech'
import { type Counting, LiveWords } from './live-words'

/** Where her words lie on the call's audio clock, ms. */
export interface SpeechTiming {
  readonly startMs: number
  readonly spans: readonly {
    /** Characters of the text. */
    readonly from: number
    readonly to: number
    readonly startMs: number
    readonly endMs: number
  }[]
}

export interface TalkFeedOptions {
  /** Null before she is here. */
  talk(): AvatarTalk | null
  readonly decide: AskInstinct
  /** The decision service may be asked. */
  rulo(): boolean
  /** The page's clock, seconds. */
  now?(): number
  /** Uniform in [0, 1). */
  random?(): number
}

/** Sentences further apart than this don't count on one list, seconds. */
const SAME_REPLY = 6
const STREAMS = 8
/** Samples beyond this are her voice and no noise. */
const LOUD = 0.02
/** How often she counts on her right hand. */
const RIGHT = 0.7

/**
 * Reads her voice and words, and gives the talk layer what to do with them: a stroke for each stressed
 * syllable, a rest for each pause, a gesture for each clause. Does nothing while she isn't talking with
 * her body. Times are seconds of the page's clock, taken when the sound is heard.
 */
export class TalkFeed {
  readonly clock: SpeechClock
  readonly questions: GestureQuestions
  readonly now: () => number
  private readonly random: () => number
  private readonly words: LiveWords
  private readonly streams = new Map<string, HeardRhythm>()
  /** The list of the reply that is heard as whole sentences, and when the last of them ends. */
  private spoken: Counting & { end: number }
  private tap: LiveTap | null = null

  constructor(private readonly options: TalkFeedOptions) {
    const { now = () => performance.now() / 1000, random = Math.random, decide, rulo } = options
    this.now = now
    this.random = random
    this.clock = new SpeechClock(now)
    this.words = new LiveWords(this)
    this.spoken = { list: newList(), last: null, end: Number.NEGATIVE_INFINITY }
    this.questions = new GestureQuestions({
      decide,
      rulo,
      motions: () => options.talk()?.motionChoices() ?? [],
    })
  }

  /** The talk layer, while it moves her. */
  talk(): AvatarTalk | null {
    const talk = this.options.talk()
    return talk?.active() ? talk : null
  }

  /** A turn's whole text so far. A turn already known by its name goes on where it was. */
  text(
    turn: string,
    text: string,
    timing: SpeechTiming | null = null,
    place: SpeechPlace | null = null,
  ): void {
    if (this.talk()) this.words.text(turn, text, timing, place)
  }

  /** Every frame. */
  tick(): void {
    if (this.talk()) this.words.tick()
  }

  /** A call is over: the next one names its turns and its speech alike. */
  reset(): void {
    this.words.reset()
    this.clock.reset()
  }

  /** A slice of streamed speech, whose first sample is heard at `heardAt`. A new stream may come with its text. */
  piece(id: string, samples: Float32Array, rate: number, heardAt: number, text = ''): void {
    const talk = this.talk()
    if (!talk) return
    let stream = this.streams.get(id)
    if (!stream) {
      stream = new HeardRhythm(rate)
      this.streams.set(id, stream)
      if (this.streams.size > STREAMS) this.streams.delete(this.streams.keys().next().value!)
      // The tracker has to hear some sound before it knows a syllable, and would miss the first.
      const first = samples.findIndex((sample) => Math.abs(sample) > LOUD)
      if (first >= 0) this.clock.voiceAt(heardAt + first / rate)
      if (text) this.sentence(text, heardAt, speechSeconds(text), null)
    }
    this.spoken.end = Math.max(this.spoken.end, heardAt + samples.length / rate)
    for (const event of stream.push(samples, heardAt)) {
      if (event.type === 'stress') talk.planner.add(event.t, event.strength, { earliest: this.now() })
      if (event.type === 'pause') talk.pause(event)
      if (event.type === 'onset') this.clock.voiceAt(event.t)
    }
  }

  /** A whole sentence, analysed before it is heard. */
  clip(samples: Float32Array, rate: number, heardAt: number, text = ''): RhythmAnalysis | null {
    const talk = this.talk()
    if (!talk) return null
    const analysis = analyzeSpeech(samples, rate)
    const paused = analysis.pauses.reduce((sum, { start, end }) => sum + end - start, 0)
    talk.plan(analysis, heardAt)
    talk.setRate(analysis.nuclei.length / Math.max(0.5, analysis.duration - paused))
    if (text) this.sentence(text, heardAt, analysis.duration, analysis)
    this.spoken.end = Math.max(this.spoken.end, heardAt + analysis.duration)
    return analysis
  }

  /** Gives every clause of a sentence its gesture. */
  private sentence(text: string, at: number, duration: number, analysis: RhythmAnalysis | null): void {
    const { spoken } = this
    const silence = Math.max(0, at - spoken.end)
    if (silence > SAME_REPLY) this.spoken = { ...spoken, list: newList(this.hand()), last: null }
    const answer: GestureAnswer | null = analysis && this.questions.known(text)
    const plans = planClauses(text, answer, this.spoken.list)
    const timed = timeClauses(plans, text, analysis, duration).map((clause) => heardFrom(clause, at))
    this.place(this.spoken, timed, silence)
    this.spoken.end = Math.max(this.spoken.end, at + duration)
    this.rank(text, { t0: at, t1: at + duration })
  }

  /** Queues gestures. The first count among them follows on from the list's last one where they are close enough. */
  place(counting: Counting, entries: readonly GestureEntry[], silence = 0): void {
    const { last } = counting
    const first = entries.find(({ gesture }) => gesture === 'count')
    // A hand that sinks already would spring back to the old number.
    if (last && first && endOf(last) >= this.now() && canLink(last, first, silence)) link(last, first)
    const queued = this.options.talk()?.gestures(entries) ?? []
    entries.forEach((entry, i) => {
      // A later count holds up the one that really shows.
      if (entry.gesture === 'count') counting.last = queued[i] ?? entry
    })
  }

  /** Hands on in which order her clips suit a text, if that becomes known before she has said it. */
  rank(text: string, span: { readonly t0: number; readonly t1: number }, context = ''): void {
    this.questions.ranking(text, context).then((ids) => {
      if (ids.length > 0 && this.now() < span.t1) this.options.talk()?.rankMotions(ids, span)
    })
  }

  /** The hand of a new list. */
  hand(): Side {
    return this.random() < RIGHT ? 'r' : 'l'
  }

  // A live output, heard ahead of its sound.

  attach(output: VoiceOutput): void {
    if (this.tap?.output !== output) this.tap = LiveTap.on(output)
  }

  detach(): void {
    this.tap = null
  }

  /** Every frame while the output plays. */
  sampleLive(): void {
    const talk = this.talk()
    if (!talk || !this.tap) return
    const now = this.now()
    for (const event of this.tap.sample(now)) this.hear(talk, event, now)
  }

  private hear(talk: AvatarTalk, event: RhythmEvent, now: number): void {
    if (event.type === 'pause') talk.pause(event)
    if (event.type !== 'onset') return
    this.clock.voiceAt(event.t)
    talk.onset(event, now)
  }
}

function heardFrom(clause: TimedClause, at: number): TimedClause {
  const { t0, t1, apex, ordinal } = clause
  const moved = { ...clause, t0: t0 + at, t1: t1 + at, apex: apex + at }
  return ordinal === undefined ? moved : { ...moved, ordinal: ordinal + at }
}
