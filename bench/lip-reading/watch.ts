import { readFileSync } from 'node:fs'
import { type FaceWeights, VISEMES, type Viseme, visemeChannel } from '../../src/renderer/face/face-channels'
import { addMood } from '../../src/renderer/face/face-moods'
import { moveMouth } from '../../src/renderer/face/mouth'
import {
  NativeSpeechPlayback,
  type SpeechAnswer,
  type SpeechRequest,
} from '../../src/renderer/speech/lip-sync'
import { NativeSpeechAnalysis } from '../../src/renderer/speech/speech-analysis'
import { SPEECH_RATE } from '../../src/renderer/speech/speech-packet'
import { ReplyVoice } from '../../src/stage/reply-voice'
import type { Lips } from './her-lips'

/** Her mouth in one frame of a sentence. */
export interface MouthFrame {
  /** Seconds since the sentence's first sample was heard. */
  readonly time: number
  readonly lips: Lips
  /** The shape that shows the most; "sil" for a mouth at rest. */
  readonly viseme: Viseme
  readonly weights: ReadonlyMap<string, number>
}

const FRAME = 1000 / 60 // ms
const SLICE = 12_000 // samples that the app sends at once
const LEAD = 0.15 // seconds between the first slice and its sound
const PAUSE = 0.4 // seconds after a sentence
const AT_REST = 0.2 // strongest shape of a mouth that says nothing

/** Plays sentences to the page's own lip sync, as the app sends them, and watches her mouth at 60 frames a second. */
export class Watcher {
  private now = 1000 // ms
  private readonly voice = new ReplyVoice(
    () => this.now,
    () => new NativeSpeechPlayback({ createWorker }),
  )
  private readonly speaker = {
    visemeWeights: Object.fromEntries(VISEMES.map((viseme) => [viseme, 0])) as Record<Viseme, number>,
    smooth: { gazeYaw: 0, gazePitch: 0, headYaw: 0, headPitch: 0, headRoll: 0, intensity: 0 },
    channels: new Set(VISEMES.map(visemeChannel)),
  }

  constructor(private readonly lips: (weights: FaceWeights) => Lips) {}

  watch(pcm: Float32Array): MouthFrame[] {
    const start = this.now / 1000 + LEAD
    const epoch = String(start)
    for (let at = 0; at < pcm.length; at += SLICE) {
      const slice = Int16Array.from(pcm.subarray(at, at + SLICE), (sample) => 32767 * sample)
      const text = Buffer.from(slice.buffer).toString('base64')
      this.voice.audio({ pcm: text, playAt: start + at / SPEECH_RATE, sentAt: this.now / 1000, epoch }, null)
    }
    const frames: MouthFrame[] = []
    for (const end = 1000 * (start + pcm.length / SPEECH_RATE + PAUSE); this.now < end; this.now += FRAME)
      frames.push(this.frame(start))
    return frames.filter(({ time }) => time >= 0)
  }

  private frame(start: number): MouthFrame {
    const weights: FaceWeights = new Map()
    this.voice.tick(this.now)
    moveMouth(this.speaker, weights, this.voice.signal(this.now), FRAME, 1600)
    addMood(weights)
    const shown = this.speaker.visemeWeights
    const viseme = VISEMES.reduce((most, one) => (shown[one] > shown[most] ? one : most), 'sil')
    return {
      time: this.now / 1000 - start,
      lips: this.lips(weights),
      viseme: shown[viseme] < AT_REST ? 'sil' : viseme,
      weights,
    }
  }
}

const model = readFileSync('src/renderer/speech/visemes.bin')

/** What the page's worker does, at once. */
function createWorker(): Worker {
  const analysis = new NativeSpeechAnalysis(new Uint8Array(model).buffer)
  let tell = (_: { data: SpeechAnswer }): void => {}
  const worker = {
    set onmessage(take: typeof tell) {
      tell = take
      tell({ data: { ready: true } })
    },
    postMessage(request: SpeechRequest) {
      if ('type' in request) return analysis.clear()
      const { epoch, generation } = request
      tell({ data: { epoch, generation, frames: analysis.accept(request) } })
    },
    terminate() {},
  }
  return worker as unknown as Worker
}
