import type { Viseme } from '../face/face-channels'
import { isPlayable, rootMeanSquare, type SpeechPacket } from './speech-packet'
import { steadyShapes } from './steady-shapes'
import { CONTEXT, HEARD, VisemeNet, visemeOf } from './viseme-net'
import { KnownVoice, VoiceBands, type VoiceFrame } from './voice-bands'

/** A mouth shape that begins at a moment of a reply. */
export interface VisemeFrame {
  /** Seconds on the page clock. */
  readonly time: number
  readonly viseme: Viseme
  /** 0..1 */
  readonly intensity: number
  readonly epoch: string
}

const SAME_RUN = 0.02 // seconds between two slices that still follow each other
const FULL_VOICE = 12 // intensity per loudness

const SILENCE = HEARD.indexOf('sil')

/** How much likelier (as a logarithm) another sound must be than the one before. */
const CHANGE = 1
/**
 * How much likelier some sounds are taken to be than the net finds them (as logarithms). A "p" that is missed is seen
 * sooner than one too many. In a voice that is new to it, an "n" passes for an "m", and a round vowel for a spread one.
 */
const LEANINGS = HEARD.map((sound) => ({ PP: 0.8, mm: -0.5, oh: 1.1, ou: 1.1 })[sound as string] ?? 0)

/** Finds the mouth shapes in reply audio. It belongs in a worker. */
export class NativeSpeechAnalysis {
  private readonly net: VisemeNet
  /** Outlives a reply: it is the same voice that speaks the next. */
  private readonly voice = new KnownVoice()
  private bands: VoiceBands | null = null
  private epoch: string | null = null
  /** Seconds of this run that were heard. */
  private heard = 0
  /** When the next slice starts if it follows the last one, seconds on the page clock. */
  private expected = 0
  /** The latest frames: some that are settled, for what comes after them, and all that aren't. */
  private frames: VoiceFrame[] = []
  /** How many of them are settled. */
  private settled = 0
  /** The sound of the last settled frame, as an index of what the net hears. */
  private shown = SILENCE

  /** Takes the bytes of the model file. */
  constructor(model: ArrayBuffer) {
    this.net = new VisemeNet(model)
  }

  clear(): void {
    this.bands = null
    this.epoch = null
  }

  /** The mouth shapes of one slice. Slices that follow each other are heard as one stretch of speech. */
  accept(packet: SpeechPacket): VisemeFrame[] {
    if (!isPlayable(packet)) return []
    const { pcm, rate, playAt, epoch } = packet
    const follows = epoch === this.epoch && Math.abs(playAt - this.expected) <= SAME_RUN
    if (epoch !== this.epoch) this.voice.startReply()
    if (!this.bands || !follows) {
      this.bands = new VoiceBands(this.voice)
      this.epoch = epoch
      this.heard = 0
      this.frames = []
      this.settled = 0
      this.shown = SILENCE
    }
    // Placed anew by every slice, so that small corrections of the clock don't add up over a long reply.
    const origin = playAt - this.heard
    this.frames.push(...this.bands.process(pcm))
    this.heard += pcm.length / rate
    this.expected = playAt + pcm.length / rate

    const intensity = Math.min(1, rootMeanSquare(pcm) * FULL_VOICE)
    return this.shapes().map(({ time, viseme }) => ({ time: origin + time, viseme, intensity, epoch }))
  }

  /**
   * The shapes of all frames that aren't settled. The last ones are judged by what is known, since the next slice may
   * come after their time or never, and once more with it.
   */
  private shapes(): { time: number; viseme: Viseme }[] {
    const { frames, settled } = this
    const open = frames.slice(settled)
    const scores = open.map((_, i) => this.net.judge(frames, settled + i))
    for (const score of scores) for (let i = 0; i < score.length; i++) score[i] += LEANINGS[i]
    const shapes = steadyShapes(scores, this.shown, CHANGE)
    const known = Math.max(0, open.length - CONTEXT)
    this.shown = shapes[known - 1] ?? this.shown
    this.settled = Math.min(CONTEXT, settled + known)
    frames.splice(0, settled + known - this.settled)
    return open.map(({ time }, i) => ({ time, viseme: visemeOf(HEARD[shapes[i]]) }))
  }
}
