import type { VoiceSignal } from '../renderer/frame-state'
import type { NativeSpeechPlayback, SpeechPacket } from '../renderer/speech/lip-sync'
import type { TalkFeed } from '../talk/words/talk-feed'
import { SILENT } from './moods'

const RATE = 24_000 // samples a second, as the app sends them
const SLICE_BYTES = 240_000 // 5 s of 16-bit samples

const LEVEL_LASTS = 250 // ms without a new level until the mouth closes by itself
const RISE = 0.55 // share of the gap that the level closes on each tick
const FALL = 0.25

/** After the last queued audio the mouth still follows it this long, seconds. */
const TAIL = 0.3

/** A delay larger by this much is a new state of things, not a late slice (seconds). */
const NEW_DELAY = 1

/** A slice that starts this far from where the one before ended begins a new stream (seconds). */
const GAP = 0.02

export type SpeechPlayer = Pick<NativeSpeechPlayback, 'epoch' | 'accept' | 'sample' | 'reset'>

/** A slice of reply audio as the app sends it, unread. */
export interface AudioSlice {
  /** Base64 of 16-bit little-endian mono samples at 24 kHz. */
  readonly pcm: unknown
  /** When it plays and when it was sent, seconds on the app's clock. */
  readonly playAt: unknown
  readonly sentAt: unknown
  /** Names the reply. */
  readonly epoch: unknown
}

/** Her voice: the level the app measures, and the audio of replies, carried over to the page's clock. */
export class ReplyVoice {
  /** The eased voice level, 0..1. */
  level = 0
  private target = 0
  private levelAt = 0
  private speech: SpeechPlayer | null = null
  private epoch = ''
  /** Page clock minus app clock for this reply, seconds: the smallest delay seen. */
  private offset = Number.POSITIVE_INFINITY
  /** When the queued audio begins and ends, page clock in seconds. */
  private from = 0
  private until = 0
  /** The last slice came when it had been heard already. */
  private late = false
  private stream = { epoch: '', next: 0, count: 0 }

  /** `now` is the page clock in ms; `createPlayer` is called once, on first use. */
  constructor(
    private readonly now: () => number,
    private readonly createPlayer: () => SpeechPlayer,
  ) {}

  /** Makes the player ahead of the first reply, since its model takes a while to load. */
  lipSync(): SpeechPlayer {
    this.speech ??= this.createPlayer()
    return this.speech
  }

  /** Takes the app's voice level, 0..1; true when she is heard. */
  setLevel(level: number): boolean {
    this.target = level
    this.levelAt = this.now()
    return this.target > SILENT
  }

  /** Eases the level; runs once on every tick. */
  tick(now: number): void {
    if (now - this.levelAt > LEVEL_LASTS) this.target = 0
    const gap = this.target - this.level
    this.level += gap * (gap > 0 ? RISE : FALL)
  }

  /**
   * Takes one slice of reply audio; true when it will be heard. During a call `feed` gets the same samples.
   * What can't be read is dropped.
   */
  audio({ pcm, playAt, sentAt, epoch }: AudioSlice, feed: Pick<TalkFeed, 'piece'> | null): boolean {
    if (typeof epoch !== 'string' || epoch === '') return false
    const samples = decode(pcm)
    if (!samples) return false
    const at = this.pageTime(Number(playAt), Number(sentAt), epoch)
    if (Number.isNaN(at)) return false
    const player = this.lipSync()
    const fresh = player.epoch !== epoch
    const end = at + samples.length / RATE
    // The player moves the samples to its worker, which empties them here.
    const heard = feed ? samples.slice() : null
    player.accept({ pcm: samples, rate: RATE, playAt: at, epoch } satisfies SpeechPacket)
    if (feed && heard) this.feed(feed, heard, at, end, epoch)
    if (fresh || !this.queued(this.now())) this.from = at
    this.until = Math.max(fresh ? 0 : this.until, end)
    this.late = end < this.now() / 1000
    return true
  }

  /** Reply audio is queued to play past `now`, ms. */
  queued(now: number): boolean {
    return this.until > now / 1000
  }

  /** How long until the first of it is heard, ms; infinity once it is. */
  untilHeard(now: number): number {
    const left = this.from * 1000 - now
    return left > 0 && this.queued(now) ? left : Number.POSITIVE_INFINITY
  }

  /** What her mouth does at `now`, ms. */
  signal(now: number): VoiceSignal {
    const seconds = now / 1000
    const { level } = this
    if (this.speech && seconds < this.until + TAIL) {
      const sample = this.speech.sample(seconds)
      // Slices that come too late leave moments of which only the level tells anything.
      const missed = !sample.known && (this.late || this.queued(now))
      if (!missed || level <= SILENT) return sample
    }
    return { speaking: level > SILENT, intensity: level, visemeWeights: { aa: level * 0.8, oh: level * 0.3 } }
  }

  /** The reply was cut off: its queued audio is dropped, and the next slice sets the clock afresh. */
  hush(): void {
    this.drop()
    this.epoch = ''
    this.offset = Number.POSITIVE_INFINITY
  }

  /** Nobody sees her: she falls silent. The clock of the reply stays. */
  hide(): void {
    this.drop()
    this.level = 0
    this.target = 0
  }

  endCall(): void {
    this.stream = { epoch: '', next: 0, count: 0 }
  }

  private drop(): void {
    this.speech?.reset()
    this.until = 0
    this.late = false
  }

  /** The app's time on the page's clock, seconds. The least delayed slice of a reply tells best. */
  private pageTime(playAt: number, sentAt: number, epoch: string): number {
    const offset = this.now() / 1000 - sentAt
    if (!Number.isFinite(offset + playAt)) return Number.NaN
    const other = epoch !== this.epoch || offset < this.offset || offset > this.offset + NEW_DELAY
    if (other) this.offset = offset
    this.epoch = epoch
    return playAt + this.offset
  }

  private feed(
    feed: Pick<TalkFeed, 'piece'>,
    samples: Float32Array,
    at: number,
    end: number,
    epoch: string,
  ): void {
    const { stream } = this
    if (stream.epoch !== epoch || Math.abs(at - stream.next) > GAP) {
      stream.epoch = epoch
      stream.count++
    }
    stream.next = end
    try {
      feed.piece(`${epoch}:${stream.count}`, samples, RATE, at, '')
    } catch {
      // Her gestures may miss a slice; her mouth must not.
    }
  }
}

/** Base64 of 16-bit little-endian samples as floats in -1..1; null for anything else, nothing or too much. */
function decode(pcm: unknown): Float32Array<ArrayBuffer> | null {
  if (typeof pcm !== 'string') return null
  let bytes: string
  try {
    bytes = atob(pcm)
  } catch {
    return null
  }
  if (bytes.length === 0 || bytes.length > SLICE_BYTES || bytes.length % 2 === 1) return null
  const samples = new Float32Array(bytes.length / 2)
  for (let index = 0; index < samples.length; index++) {
    const value = bytes.charCodeAt(2 * index) | (bytes.charCodeAt(2 * index + 1) << 8)
    samples[index] = ((value << 16) >> 16) / 32768
  }
  return samples
}
