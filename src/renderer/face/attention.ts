import { smoothstep } from '../../skeleton/easing'

/** The small involuntary life of her eyes at one moment. */
export interface AttentionSample {
  /** How far each lid is closed, 0..1. */
  readonly blink: { readonly l: number; readonly r: number }
  /** How far the eyes stray from what they look at: fractions of its distance, to the camera's right and up. */
  readonly eyeOffset: { readonly x: number; readonly y: number }
}

const STILL: AttentionSample = Object.freeze({
  blink: Object.freeze({ l: 0, r: 0 }),
  eyeOffset: Object.freeze({ x: 0, y: 0 }),
})

const DOUBLE_BLINK = 0.13 // chance
const CLOSED = 0.32 // of a blink's duration: the lids are shut
const OPENING = 0.43 // they open again, more gently than they closed
const STRAY_HEIGHT = 0.55 // eyes stray less up and down than sideways

const AFTER_BLINK = 40 // ms that still count as blinking
const OVERDUE = 400 // ms
const SOON = 120 // ms
/** In a call a feeling is renewed with every word she says: only the first of them blinks, ms. */
const RESTS = 2500

/** Plans her blinks and the tiny eye movements that keep eye contact alive. Times in ms. */
export class NaturalAttention {
  /** When the next blink starts; 0 while none is planned. */
  nextBlink = 0

  /** Motion is reduced: no blink will come, however long it is due. */
  private still = false
  private blink = { start: Number.NEGATIVE_INFINITY, duration: 180, firstOfTwo: false }
  private stray = { start: 0, duration: 1, from: { x: 0, y: 0 }, to: { x: 0, y: 0 } }
  private nextStray = 0

  constructor(private readonly random: () => number = Math.random) {}

  /** Her lids and eyes at `now`. With reduced motion they are open and still, and the plans stay. */
  sample(now: number, { reduce = false }: { reduce?: boolean } = {}): AttentionSample {
    this.still = reduce
    if (reduce) return STILL
    this.planBlink(now)
    const lid = closure((now - this.blink.start) / this.blink.duration)
    if (now >= this.nextStray) this.planStray(now)
    return { blink: { l: lid, r: lid }, eyeOffset: this.offset(now) }
  }

  /** Brings the next blink forward: a new feeling starts with one. Not right after another. */
  blinkSoon(now: number): void {
    if (now - this.blink.start < RESTS) return
    this.nextBlink = Math.min(this.nextBlink || Number.POSITIVE_INFINITY, now + SOON)
  }

  /** How long until the next planned blink: 0 once it is due, infinite while none will come. */
  untilBlink(now: number): number {
    return this.nextBlink > 0 && !this.still ? Math.max(0, this.nextBlink - now) : Number.POSITIVE_INFINITY
  }

  /** Whether a blink is under way, or starts within `lead`. */
  blinking(now: number, lead = 0): boolean {
    if (this.still) return false
    const { start, duration } = this.blink
    if (now >= start - lead && now <= start + duration + AFTER_BLINK) return true
    return this.nextBlink > 0 && now >= this.nextBlink - lead && now <= this.nextBlink + OVERDUE
  }

  private planBlink(now: number): void {
    if (this.nextBlink === 0) this.nextBlink = now + 800 + 3000 * this.random()
    // One that was brought forward waits for the one under way: her lids would jump open.
    if (now < Math.max(this.nextBlink, this.blink.start + this.blink.duration)) return
    const duration = 130 + 120 * this.random()
    const firstOfTwo = !this.blink.firstOfTwo && this.random() < DOUBLE_BLINK
    this.blink = { start: now, duration, firstOfTwo }
    this.nextBlink = now + (firstOfTwo ? duration + 85 + 150 * this.random() : 1800 + 4400 * this.random())
  }

  private planStray(now: number): void {
    const from = this.offset(now)
    const angle = 2 * Math.PI * this.random()
    const distance = 0.003 + 0.009 * this.random()
    const to = { x: Math.cos(angle) * distance, y: Math.sin(angle) * distance * STRAY_HEIGHT }
    this.nextStray = now + 400 + 2300 * this.random()
    this.stray = { start: now, duration: 45 + 55 * this.random(), from, to }
  }

  private offset(now: number): { x: number; y: number } {
    const { start, duration, from, to } = this.stray
    const u = smoothstep((now - start) / duration)
    return { x: from.x + (to.x - from.x) * u, y: from.y + (to.y - from.y) * u }
  }
}

/** How far the lids are closed at a phase of a blink. */
function closure(phase: number): number {
  if (!(phase >= 0 && phase < 1)) return 0
  if (phase < CLOSED) return smoothstep(phase / CLOSED)
  return phase < OPENING ? 1 : smoothstep((1 - phase) / (1 - OPENING))
}
