import type { VoiceSignal } from '../renderer/frame-state'

const REPORT_EVERY = 2000 // ms

export interface FrameReport {
  readonly count: number
  readonly fps: number
  readonly busy: boolean
  /** Speaking frames by viseme, and by where the viseme came from. */
  readonly visemes: Readonly<Record<string, number>>
  readonly sources: Readonly<Record<string, number>>
}

/** Counts drawn frames for the app; the first report comes with the first frame, then one every two seconds. */
export class FrameCount {
  private reportedAt = Number.NEGATIVE_INFINITY
  private count = 0
  private visemes: Record<string, number> = {}
  private sources: Record<string, number> = {}

  constructor(private readonly report: (report: FrameReport) => void) {}

  drawn(now: number, voice: VoiceSignal, fps: number, busy: boolean): void {
    this.count++
    if (voice.speaking) {
      const viseme = voice.viseme ?? 'level'
      const source = voice.lipSyncSource ?? 'level'
      this.visemes[viseme] = (this.visemes[viseme] ?? 0) + 1
      this.sources[source] = (this.sources[source] ?? 0) + 1
    }
    if (now - this.reportedAt < REPORT_EVERY) return
    this.report({ count: this.count, fps, busy, visemes: this.visemes, sources: this.sources })
    this.reportedAt = now
    this.count = 0
    this.visemes = {}
    this.sources = {}
  }
}
