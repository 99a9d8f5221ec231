import { type Cadence, type FrameLoad, frameDue, frameWait, renderCadence, vsyncClock } from './pacing'

/** While the app scrolls its list of messages, she leaves it the display (frames a second, ms). */
const BUSY_FPS = 10
const BUSY_FOR = 3000

/** The rate after a frame that failed. */
const FAILED_FPS = 10

/** Display frames and timers, as the platform gives them. Times in ms on one clock. */
export interface FrameClock {
  now(): number
  requestFrame(callback: (now: number) => void): number
  cancelFrame(handle: number): void
  later(callback: () => void, ms: number): number
  cancel(handle: number): void
}

/** What a frame is drawn for. */
export interface Tick extends Cadence {
  /** The display's frame interval, ms. */
  readonly vsync: number
  /** The message list is scrolling. */
  readonly busy: boolean
  /** Something has changed: this frame comes for that. */
  readonly asked: boolean
}

export interface FrameLoopHost {
  /** She is here, and somebody can see her. */
  awake(): boolean
  /** Runs on every tick, due or not. */
  tick(now: number): void
  load(now: number): FrameLoad
  draw(now: number, tick: Tick): void
  /** ms until she blinks, infinite while no blink is planned. */
  untilBlink(now: number): number
  /** The first frame that failed. Later ones are not told. */
  failed(error: unknown): void
  paused(): void
}

/**
 * Draws her as often as what she does needs, on the display's own beat, and sleeps in between.
 * A display callback and a sleep are never both pending.
 */
export class FrameLoop {
  private readonly vsync = vsyncClock()
  private interval = 1000 / 60
  /** When the last frame counts as drawn; 0 makes the next tick due. */
  private lastFrame = 0
  private callback: number | null = null
  private sleep: number | null = null
  private slept = false
  private busyUntil = 0
  private hasFailed = false

  /** `hz` is the display's refresh rate as the app gave it, or 0. */
  constructor(
    private readonly clock: FrameClock,
    private readonly host: FrameLoopHost,
    private readonly hz: number,
  ) {}

  /** A display callback is on its way. */
  get pending(): boolean {
    return this.callback !== null
  }

  /** Asks for the next tick, after `wait` ms of sleep. Without a wait it ends a sleep. */
  schedule(wait = 0): void {
    if (!this.host.awake() || this.callback !== null) return
    if (wait > 0) {
      this.sleep ??= this.clock.later(() => this.wake(), wait)
      return
    }
    if (this.sleep !== null) {
      this.clock.cancel(this.sleep)
      this.sleep = null
      this.slept = true
    }
    this.callback = this.clock.requestFrame((now) => this.frame(now))
  }

  /** Asks for a frame that is drawn whatever the rate. */
  repaint(): void {
    this.lastFrame = 0
    this.schedule()
  }

  /**
   * Draws a frame within this task: something else was drawn on her canvas. While nobody sees her it
   * leaves a frame due.
   */
  paint(): void {
    this.lastFrame = 0
    if (!this.host.awake()) return
    // This moment is none of the display's beat.
    this.slept = true
    try {
      this.tick(this.clock.now())
    } catch {
      // The next frame tells what is wrong.
    }
    this.slept = true
  }

  pause(): void {
    this.host.paused()
    if (this.callback !== null) this.clock.cancelFrame(this.callback)
    if (this.sleep !== null) this.clock.cancel(this.sleep)
    this.callback = null
    this.sleep = null
    // The pause says nothing about the display's beat.
    this.slept = true
  }

  /** The app's message list scrolls, or has stopped. The cap lapses by itself unless it is renewed. */
  busy(on: boolean): void {
    this.busyUntil = on ? this.clock.now() + BUSY_FOR : 0
  }

  private wake(): void {
    this.sleep = null
    this.slept = true
    this.schedule()
  }

  private frame(now: number): void {
    this.callback = null
    if (!this.host.awake()) return
    let fps = FAILED_FPS
    try {
      fps = this.tick(now)
    } catch (error) {
      if (!this.hasFailed) this.host.failed(error)
      this.hasFailed = true
    }
    const after = this.clock.now()
    const beforeBlink = Math.max(0, this.host.untilBlink(after) - this.interval)
    this.schedule(Math.min(frameWait(after, this.lastFrame, fps), beforeBlink))
  }

  private tick(now: number): number {
    const { host } = this
    host.tick(now)
    const vsync = this.vsync.tick(now, this.hz, !this.slept)
    this.interval = vsync
    this.slept = false
    const cadence = renderCadence(host.load(now), vsync)
    const busy = now < this.busyUntil
    const fps = busy ? Math.min(cadence.fps, BUSY_FPS) : cadence.fps
    const due = frameDue(now, this.lastFrame, fps, vsync / 2)
    if (due === null) return fps
    const asked = this.lastFrame === 0
    this.lastFrame = due
    host.draw(now, { ...cadence, fps, vsync, busy, asked })
    return fps
  }
}
