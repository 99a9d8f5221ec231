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
}

const WINDOW = 480 // samples, 20 ms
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
    const windows: EnergyWindow[] = []
    for (let start = 0; start < pcm.length; start += WINDOW) {
      const end = Math.min(pcm.length, start + WINDOW)
      const rms = rootMeanSquare(pcm, start, end)
      windows.push({ time: playAt + start / SPEECH_RATE, end: playAt + end / SPEECH_RATE, rms })
    }
    this.energy.add(windows)
    return true
  }

  /** Takes mouth shapes found in a reply. */
  accept(epoch: string, frames: readonly VisemeFrame[]): void {
    this.follow(epoch)
    this.frames.add(frames.filter(({ time, viseme }) => Number.isFinite(time) && VISEMES.includes(viseme)))
  }

  /** The mouth at `now`. Call it in the order of time: what has played is forgotten. */
  sample(now: number): LipSyncSample {
    const shape = this.frames.reach(now + AHEAD)
    const window = this.energy.reach(now + AHEAD)
    const rms = window && now < window.end ? window.rms : 0
    this.peak = Math.max(QUIETEST_PEAK, rms, this.peak * PEAK_DECAY)
    const relative = unit(rms / this.peak)

    const fresh = shape && now - shape.time < FRESH ? shape : null
    const speaking = this.hasAudio ? rms > AUDIBLE : fresh !== null && fresh.viseme !== 'sil'
    const viseme = speaking ? (fresh?.viseme ?? 'aa') : 'sil'
    return {
      rms,
      relative,
      viseme,
      visemeWeights: viseme === 'sil' ? {} : { [viseme]: 1 },
      speaking,
      intensity: this.hasAudio ? relative : fresh ? fresh.intensity : 0,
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

/** Things that come one after another. Replies arrive far ahead of their playing, so it is bounded by time. */
class Schedule<T extends { readonly time: number }> {
  private pending: T[] = []
  private current: T | null = null

  clear(): void {
    this.pending = []
    this.current = null
  }

  /** Beyond the longest time the latest are dropped, so that the beginning of a reply is never lost. */
  add(items: readonly T[]): void {
    if (items.length === 0) return
    const follows = this.pending.length === 0 || items[0].time >= this.pending.at(-1)!.time
    this.pending.push(...items)
    if (!follows) this.pending.sort((a, b) => a.time - b.time)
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
