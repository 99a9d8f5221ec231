/** The times of a frame's phases in ms, by name; only the worst frame's are kept. */
export type PhaseTimes = Readonly<Record<string, number | undefined>>

/** Phases in report order: her feet and the posed frame, the face and view state, the renderer's own, the hit mask. */
export const PHASES = Object.freeze(['fit', 'pre', 'layers', 'face', 'extras', 'draw', 'mask'] as const)

/** The steps of the layers phase, in report order. */
export const LAYER_STEPS = Object.freeze([
  'layerMotion',
  'layerClear',
  'layerPre',
  'layerTalk',
  'layerHands',
  'layerGuards',
  'layerView',
] as const)

/** In display intervals: a gap that long is a hitch, work that long is slow. */
const HITCH = 2.5
const SLOW = 1.5

/** ms of the layers phase from which its steps are worth a line. */
const LONG_LAYERS = 8

export interface PaintedFrame {
  readonly moving: boolean
  /** The interval frames should come at, ms. */
  readonly interval: number
  /** ms of the whole frame, of the render call and of the hit mask. */
  readonly work?: number
  readonly render?: number
  readonly mask?: number
  /** The canvas in pixels, width "x" height. */
  readonly size?: string
  readonly phases?: PhaseTimes
  /** ms that native events took since the frame before. */
  readonly busy?: number
  /** What the renderer holds now; -1 when it doesn't tell. */
  readonly programs?: number
  readonly textures?: number
}

type Cause = 'held' | 'slow' | 'event' | 'resize' | 'other'

/** One run of painted frames in which something of hers moved. */
interface Stretch {
  readonly start: number
  last: number
  frames: number
  readonly gaps: number[]
  missed: number
  readonly causes: Record<Cause, number>
  held: number
  heldSince: number
  readonly work: number[]
  readonly render: number[]
  readonly mask: number[]
  slow: number
  worst: { work: number; phases: PhaseTimes } | null
  busyMax: number
  readonly resizeTimes: number[]
  resizes: number
  size: string
  first: Counts | null
  latest: Counts | null
  lastWork: number
  lastResized: boolean
}

interface Counts {
  readonly programs: number
  readonly textures: number
}

/** Measures how evenly she was drawn while she moved, and reports it as lines of numbers. Times in ms. */
export class FrameHealth {
  private stretch: Stretch | null = null
  private pendingBusy = 0
  private readonly minMs: number
  private readonly everyMs: number

  /** Stretches shorter than `minMs` are dropped; a long one is reported every `everyMs`. */
  constructor(
    private readonly log: (line: string) => void,
    { minMs = 1000, everyMs = 30_000 }: { minMs?: number; everyMs?: number } = {},
  ) {
    this.minMs = minMs
    this.everyMs = everyMs
  }

  painted(now: number, frame: PaintedFrame): void {
    const busy = frame.busy ?? this.pendingBusy
    this.pendingBusy = 0
    if (!frame.moving) {
      this.end()
      return
    }
    const stretch = this.stretch
    if (stretch) follow(stretch, now, frame, busy)
    this.stretch = stretch ?? begin(now, frame)
    measure(this.stretch, now, frame)
    if (now - this.stretch.start < this.everyMs) return
    this.report(this.stretch)
    this.stretch = begin(now, frame)
    measure(this.stretch, now, frame)
  }

  /** The stretch is over: she holds still, or nobody sees her. */
  end(): void {
    const { stretch } = this
    this.stretch = null
    if (stretch && stretch.last - stretch.start >= this.minMs) this.report(stretch)
  }

  /** Native events took this long on the page. */
  busy(ms: number): void {
    if (Number.isFinite(ms)) this.pendingBusy += ms
  }

  /** A frame was kept back while the host resized her window. */
  kept(): void {
    if (!this.stretch) return
    this.stretch.held++
    this.stretch.heldSince++
  }

  /** A resize of her window was answered after that long. */
  answered(ms: number): void {
    if (Number.isFinite(ms)) this.stretch?.resizeTimes.push(ms)
  }

  private report(stretch: Stretch): void {
    const seconds = (stretch.last - stretch.start) / 1000
    if (seconds <= 0) return
    for (const line of [summary(stretch, seconds), hitches(stretch), layers(stretch)]) {
      if (line) this.log(`frame health: ${line}`)
    }
  }
}

function begin(now: number, frame: PaintedFrame): Stretch {
  return {
    start: now,
    last: now,
    frames: 1,
    gaps: [],
    missed: 0,
    causes: { held: 0, slow: 0, event: 0, resize: 0, other: 0 },
    held: 0,
    heldSince: 0,
    work: [],
    render: [],
    mask: [],
    slow: 0,
    worst: null,
    busyMax: 0,
    resizeTimes: [],
    resizes: 0,
    size: frame.size ?? '',
    first: null,
    latest: null,
    lastWork: 0,
    lastResized: false,
  }
}

/** Counts the gap since the frame before, blaming a hitch on what that frame left behind. */
function follow(stretch: Stretch, now: number, frame: PaintedFrame, busy: number): void {
  const gap = now - stretch.last
  stretch.gaps.push(gap)
  stretch.frames++
  stretch.busyMax = Math.max(stretch.busyMax, busy)
  if (frame.interval <= 0) return
  stretch.missed += Math.max(0, Math.round(gap / frame.interval) - 1)
  if (gap >= HITCH * frame.interval) stretch.causes[cause(stretch, frame.interval, busy)]++
}

function cause(stretch: Stretch, interval: number, busy: number): Cause {
  if (stretch.heldSince > 0) return 'held'
  if (stretch.lastWork >= SLOW * interval) return 'slow'
  if (busy >= interval) return 'event'
  return stretch.lastResized ? 'resize' : 'other'
}

function measure(stretch: Stretch, now: number, frame: PaintedFrame): void {
  const { work = 0, render = 0, mask = 0, size = '', phases = {}, programs = -1, textures = -1 } = frame
  const resized = size !== stretch.size
  if (resized && stretch.size !== '') stretch.resizes++
  stretch.size = size
  if (frame.interval > 0 && work >= SLOW * frame.interval) stretch.slow++
  if (!stretch.worst || work > stretch.worst.work) stretch.worst = { work, phases: { ...phases } }
  if (programs >= 0) {
    stretch.latest = { programs, textures }
    stretch.first ??= stretch.latest
  }
  stretch.heldSince = 0
  stretch.lastWork = work
  stretch.lastResized = resized && stretch.frames > 1
  stretch.last = now
  stretch.work.push(work)
  stretch.render.push(render)
  stretch.mask.push(mask)
}

function summary(stretch: Stretch, seconds: number): string {
  const { gaps, causes } = stretch
  const gapTimes = [percentile(gaps, 0.5), percentile(gaps, 0.95), percentile(gaps, 1)].map(tenths)
  const times = [stretch.work, stretch.render, stretch.mask].map((list) => tenths(percentile(list, 0.95)))
  const resizing = [percentile(stretch.resizeTimes, 0.95), percentile(stretch.resizeTimes, 1)].map(Math.round)
  const hitchCount = Object.values(causes).reduce((sum, count) => sum + count, 0)
  return [
    `${tenths(seconds)}s ${Math.round(stretch.frames / seconds)}fps`,
    `gap p50/p95/max ${gapTimes.join('/')}`,
    `missed ${stretch.missed} hitch ${hitchCount} held ${stretch.held}`,
    `work/render/mask p95 ${times.join('/')}`,
    `geo p95/max ${resizing.join('/')}`,
    `resize ${stretch.resizes}`,
  ].join(' ')
}

function hitches({ causes, slow, worst, busyMax, first, latest }: Stretch): string | null {
  const counts = [causes.held, causes.slow, causes.event, causes.resize, causes.other]
  if (!counts.some((count) => count > 0)) return null
  const phases = PHASES.map((name) => Math.round(worst?.phases[name] ?? 0))
  const added =
    first && latest ? [latest.programs - first.programs, latest.textures - first.textures] : [0, 0]
  return [
    `why held/slow/event/resize/other ${counts.join('/')}`,
    `slow ${slow} worst ${Math.round(worst?.work ?? 0)} phases ${phases.join('/')}`,
    `busy max ${Math.round(busyMax)}`,
    `new programs/textures ${added.map((count) => Math.max(0, count)).join('/')}`,
  ].join(' ')
}

function layers({ worst }: Stretch): string | null {
  const phases = worst?.phases ?? {}
  if ((phases.layers ?? 0) < LONG_LAYERS || !LAYER_STEPS.some((name) => phases[name] !== undefined))
    return null
  const steps = LAYER_STEPS.map((name) => Math.round(phases[name] ?? 0))
  return `layers motion/clear/pre/talk/hands/guards/view ${steps.join('/')}`
}

function percentile(values: readonly number[], share: number): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.min(sorted.length - 1, Math.floor(share * sorted.length))] ?? 0
}

const tenths = (value: number) => Math.round(value * 10) / 10
