import { VISEMES, type Viseme } from '../face/face-channels'
import { isPlayable, rootMeanSquare, type SpeechPacket } from './speech-packet'
import {
  CONTEXT,
  HIDDEN,
  INPUTS,
  inputAt,
  layer,
  type NetWeights,
  OUTPUTS,
  readNet,
  rectify,
} from './viseme-net'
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

const SILENCE = VISEMES.indexOf('sil')

/** How much likelier (as a logarithm) a new mouth shape must be, so that a steady vowel keeps one. */
const LOYALTY = 2

/** Finds the mouth shapes in reply audio. It belongs in a worker. */
export class NativeSpeechAnalysis {
  private readonly net: NetWeights
  /** Outlives a reply: it is the same voice that speaks the next. */
  private readonly voice = new KnownVoice()
  private bands: VoiceBands | null = null
  private epoch: string | null = null
  /** Seconds of this run that were heard. */
  private heard = 0
  /** When the next slice starts if it follows the last one, seconds on the page clock. */
  private expected = 0
  /** The latest frames, of which the last few still wait for what comes after them. */
  private frames: VoiceFrame[] = []
  /** The shape shown now, as an index of the visemes. */
  private shown = SILENCE

  private readonly input = new Float32Array(INPUTS)
  private readonly hidden = new Float32Array(HIDDEN)
  private readonly scores = new Float32Array(OUTPUTS)

  /** Takes the bytes of the model file. */
  constructor(model: ArrayBuffer) {
    this.net = readNet(model)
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
    if (!this.bands || !follows) {
      this.bands = new VoiceBands(rate, this.voice)
      this.epoch = epoch
      this.heard = 0
      this.frames = []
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

  /** The shapes of all frames whose neighbours are known. */
  private shapes(): { time: number; viseme: Viseme }[] {
    const shapes: { time: number; viseme: Viseme }[] = []
    let at = Math.min(CONTEXT, this.frames.length)
    for (; at < this.frames.length - CONTEXT; at++) {
      const { time, voiced } = this.frames[at]
      const before = this.shown
      this.shown = voiced ? this.likeliest(at) : SILENCE
      if (this.shown !== SILENCE || before !== SILENCE) shapes.push({ time, viseme: VISEMES[this.shown] })
    }
    this.frames.splice(0, at - CONTEXT)
    return shapes
  }

  private likeliest(at: number): number {
    const { net, input, hidden, scores } = this
    layer(inputAt(this.frames, at, input), net.hidden, net.hiddenBias, hidden)
    rectify(hidden)
    layer(hidden, net.output, net.outputBias, scores)
    scores[this.shown] += LOYALTY
    return scores.indexOf(Math.max(...scores))
  }
}
