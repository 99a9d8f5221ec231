import { unit } from '../../skeleton/easing'
import { VISEMES } from '../face/face-channels'
import type { LipSyncSample } from './lip-sync'
import type { VisemeFrame } from './speech-analysis'
import { isPlayable, rootMeanSquare, SPEECH_RATE, type SpeechPacket } from './speech-packet'

interface EnergyWindow {
  /** Seconds on the page clock. */
  readonly time: number
  readonly end: number
  readonly rms: number
  /** The loudest of the windows around it: the syllable's, also while her lips shut for a "p". */
  readonly syllable: number
}

const WINDOW = 480 // samples, 20 ms
const SYLLABLE = 3 // windows to each side
const AHEAD = 0.025 // seconds that a mouth shape comes before its sound
const FRESH = 0.18 // seconds that a mouth shape holds without a new one
const AUDIBLE = 0.008
const QUIETEST_PEAK = 0.025
const PEAK_DECAY = 0.995 // a sample

/** A reply's loudness and mouth shapes in time. Seconds on the page clock. */
export class NativeSpeechTimeline {
  epoch: string | null = null
  private readonly frames = new Schedule<VisemeFrame>()
  private readonly energy = new Schedule<EnergyWindow>()
  private hasAudio = false
  private peak = QUIETEST_PEAK

  clear(): void {
    this.epoch = null
    this.frames.clear()
    this.energy.clear()
    this.hasAudio = false
    this.peak = QUIETEST_PEAK
  }

  /** Drops the mouth shapes and keeps the loudness. */
  clearVisemes(): void {
    this.frames.clear()
  }

  /** Measures a slice's loudness. False when it can't be played. */
  acceptAudio(packet: SpeechPacket): boolean {
    if (!isPlayable(packet)) return false
    this.follow(packet.epoch)
    this.hasAudio = true
    const { pcm, playAt } = packet
    const starts = Array.from({ length: Math.ceil(pcm.length / WINDOW) }, (_, i) => i * WINDOW)
    const levels = starts.map((start) => rootMeanSquare(pcm, start, Math.min(pcm.length, start + WINDOW)))
    const windows = starts.map((start, i) => ({
      time: playAt + start / SPEECH_RATE,
      end: playAt + Math.min(pcm.length, start + WINDOW) / SPEECH_RATE,
      rms: levels[i],
      syllable: Math.max(...levels.slice(Math.max(0, i - SYLLABLE), i + SYLLABLE + 1)),
    }))
    this.energy.put(windows)
    return true
  }

  /** Takes mouth shapes found in a reply. */
  accept(epoch: string, frames: readonly VisemeFrame[]): void {
    this.follow(epoch)
    this.frames.put(frames.filter(({ time, viseme }) => Number.isFinite(time) && VISEMES.includes(viseme)))
  }

  /** The mouth at `now`. Call it in the order of time: what has played is forgotten. */
  sample(now: number): LipSyncSample {
    const shape = this.frames.reach(now + AHEAD)
    const window = this.energy.reach(now + AHEAD)
    const known = window !== null && now < window.end
    const rms = known ? window.rms : 0
    const syllable = known ? window.syllable : 0
    this.peak = Math.max(QUIETEST_PEAK, syllable, this.peak * PEAK_DECAY)

    const fresh = shape && now - shape.time < FRESH ? shape : null
    // Where her lips shut for a "p" there is no sound, and in a noisy room there is one where she is silent.
    const heard = fresh ? fresh.viseme !== 'sil' : rms > AUDIBLE
    const speaking = heard && (known || !this.hasAudio)
    const viseme = speaking ? (fresh?.viseme ?? 'aa') : 'sil'
    return {
      rms,
      relative: unit(rms / this.peak),
      known,
      viseme,
      visemeWeights: viseme === 'sil' ? {} : { [viseme]: 1 },
      speaking,
      intensity: this.hasAudio ? unit(syllable / this.peak) : fresh ? fresh.intensity : 0,
      lipSyncSource: fresh ? 'audio-model' : 'fallback',
    }
  }

  private follow(epoch: string): void {
    if (epoch === this.epoch) return
    this.clear()
    this.epoch = epoch
  }
}

const LONGEST = 1200 // seconds: longer than anybody listens
const SAME = 0.008 // seconds between what belongs to one moment, at most

/** Things that come one after another. Replies arrive far ahead of their playing, so it is bounded by time. */
class Schedule<T extends { readonly time: number }> {
  private pending: T[] = []
  private current: T | null = null

  clear(): void {
    this.pending = []
    this.current = null
  }

  /**
   * Takes things in their order, in the place of what was known of their time: the end of a slice is judged again with
   * the next one, and slices that come in a burst show only by the last where they belong. Beyond the longest time the
   * latest are dropped, so that the beginning of a reply is never lost.
   */
  put(items: readonly T[]): void {
    if (items.length === 0) return
    const [from, to] = [items[0].time - SAME, items.at(-1)!.time + SAME]
    const before = this.pending.filter(({ time }) => time < from)
    const after = this.pending.filter(({ time }) => time > to)
    this.pending = [...before, ...items, ...after]
    const last = this.pending[0].time + LONGEST
    while (this.pending.at(-1)!.time > last) this.pending.pop()
  }

  /** The last thing that began by this time. */
  reach(time: number): T | null {
    let passed = 0
    while (passed < this.pending.length && this.pending[passed].time <= time) passed++
    if (passed > 0) this.current = this.pending.splice(0, passed).at(-1)!
    return this.current
  }
}
