import type { Viseme } from '../face/face-channels'
import { afterAwake, bytesHeard } from '../patience'
import type { VisemeFrame } from './speech-analysis'
import { isPlayable, MOST_SAMPLES, type SpeechPacket } from './speech-packet'
import { NativeSpeechTimeline } from './speech-timeline'
import { VoiceLevel } from './voice-level'

export type { SpeechPacket } from './speech-packet'

/** What her mouth does at one moment of a reply. */
export interface LipSyncSample {
  /** Loudness now. */
  readonly rms: number
  /** Loudness over the recent peak, 0..1. */
  readonly relative: number
  /** The sound of this moment has arrived, be it silence. */
  readonly known: boolean
  readonly viseme: Viseme
  readonly visemeWeights: Readonly<Partial<Record<Viseme, number>>>
  readonly speaking: boolean
  /** 0..1 */
  readonly intensity: number
  /** "fallback" while only the loudness is known. */
  readonly lipSyncSource: 'audio-model' | 'fallback'
}

/** What the page sends to the speech worker. */
export type SpeechRequest = (SpeechPacket & { readonly generation: number }) | { readonly type: 'reset' }

/** What the speech worker answers: that it runs, that it has its model, then one result for each packet, in order. */
export type SpeechAnswer =
  | { readonly ready: boolean }
  | { readonly epoch: string; readonly generation: number; readonly frames: readonly VisemeFrame[] }

/** How long a worker may owe an answer. Its model's file is waited for by the worker itself. */
const SILENCE = 8000 // ms awake

interface PlaybackSettings {
  readonly createWorker: () => Worker
  readonly onStatus?: (status: string) => void
}

/**
 * Follows reply audio that the app plays: slices in, the mouth of any moment out. Plays no sound itself.
 * Without its worker the mouth goes on from loudness alone, and the next reply tries another one.
 */
export class NativeSpeechPlayback {
  /** The reply being played. */
  epoch: string | null = null

  private readonly timeline = new NativeSpeechTimeline()
  /** Outlives a reply: it is the same voice that speaks the next. */
  private readonly level = new VoiceLevel()
  private readonly createWorker: () => Worker
  private readonly onStatus: (status: string) => void
  private worker: Worker | null = null
  private ready = false
  /** Answers that the worker owes, and what gives it up when none comes. */
  private owed = 0
  private patience: (() => void) | null = null
  /** Packets that wait until the worker has its model. */
  private waiting: SpeechPacket[] = []
  /** Raised at every reset: what was asked before it is stale. */
  private generation = 0
  private sawVisemes = false
  private disposed = false

  constructor({ createWorker, onStatus = () => {} }: PlaybackSettings) {
    this.createWorker = createWorker
    this.onStatus = onStatus
    this.startWorker()
  }

  /** Takes one slice. Its samples may move to the worker: don't read them afterwards. */
  accept(packet: SpeechPacket): void {
    if (this.disposed || !isPlayable(packet)) return
    if (packet.epoch !== this.epoch) {
      this.reset()
      this.epoch = packet.epoch
      this.level.startReply()
      if (!this.worker) this.startWorker()
      this.onStatus('lip sync output received')
    }
    this.level.even(packet.pcm)
    this.timeline.acceptAudio(packet)
    if (this.ready) this.send(packet)
    else if (this.worker) this.wait(packet)
  }

  /** The mouth at `now`, seconds on the page clock. */
  sample(now: number): LipSyncSample {
    return this.timeline.sample(now)
  }

  /** Forgets the current reply. */
  reset(): void {
    this.generation++
    this.epoch = null
    this.sawVisemes = false
    this.timeline.clear()
    this.waiting = []
    this.post({ type: 'reset' })
  }

  dispose(): void {
    this.reset()
    this.disposed = true
    this.stopWorker()
  }

  private wait(packet: SpeechPacket): void {
    this.waiting.push(packet)
    let samples = this.waiting.reduce((sum, { pcm }) => sum + pcm.length, 0)
    while (samples > MOST_SAMPLES) samples -= this.waiting.shift()!.pcm.length
  }

  private send(packet: SpeechPacket): void {
    const { pcm, rate, playAt, epoch } = packet
    this.post({ pcm, rate, playAt, epoch, generation: this.generation }, [pcm.buffer])
    this.owe(1)
  }

  private post(request: SpeechRequest, transfer: Transferable[] = []): void {
    try {
      this.worker?.postMessage(request, transfer)
    } catch {
      this.fail()
    }
  }

  /** Every answer counts as a sign of life: the time begins anew. */
  private owe(answers: number): void {
    this.owed = this.worker ? Math.max(0, this.owed + answers) : 0
    if (answers > 0 && this.patience) return
    this.patience?.()
    const giveUp = () => this.fail()
    this.patience = this.owed > 0 ? afterAwake(SILENCE, giveUp, { pulse: bytesHeard }) : null
  }

  private receive(answer: SpeechAnswer): void {
    if (!this.worker) return
    this.owe(-1)
    if ('ready' in answer) {
      if (!answer.ready) return
      this.ready = true
      this.onStatus('lip sync model ready')
      const packets = this.waiting
      this.waiting = []
      for (const packet of packets) this.send(packet)
      return
    }
    const { epoch, generation, frames } = answer
    if (generation !== this.generation || epoch !== this.epoch) return
    this.timeline.accept(epoch, frames)
    if (this.sawVisemes || frames.every(({ viseme }) => viseme === 'sil')) return
    this.sawVisemes = true
    this.onStatus('lip sync visemes received')
  }

  private fail(): void {
    this.stopWorker()
    this.waiting = []
    this.timeline.clearVisemes()
    this.onStatus('lip sync amplitude fallback')
  }

  private startWorker(): void {
    try {
      this.worker = this.createWorker()
      this.worker.onmessage = ({ data }: MessageEvent<SpeechAnswer>) => this.receive(data)
      this.worker.onerror = () => this.fail()
      this.worker.onmessageerror = () => this.fail()
      this.owe(1)
    } catch {
      this.fail()
    }
  }

  private stopWorker(): void {
    this.worker?.terminate()
    this.worker = null
    this.ready = false
    this.owe(0)
  }
}
