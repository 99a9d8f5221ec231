import { frameDue } from './pacing'

/** Desktop surfaces keep their size through small changes, because a new one costs a frame. */
const KEEP_FOR = 1200 // ms
const BLOCK = 64 // pixels; sizes are multiples of it
const SAME_SHAPE = 0.12 // natural logarithm of the aspect ratios' quotient
const ROOM = 1.35 // times the cap that a kept surface may reach

const BATTERY_FPS = 30

const blocks = (pixels: number, least: number): number => Math.max(least, Math.ceil(pixels / BLOCK) * BLOCK)

interface Size {
  readonly width: number
  readonly height: number
}

interface Buffer extends Size {
  readonly cap: number
  readonly changedAt: number
  /** What was asked for before the cap. */
  wanted: Size
}

/** The render buffer of one drawing surface. */
export class AvatarRenderBuffer {
  private buffer: Buffer | null = null
  private heldAt = Number.NEGATIVE_INFINITY

  /** The size to draw at, in pixels; `hold` while she moves. */
  select(width: number, height: number, now: number, cap = 1_200_000, hold = false): Size {
    if (hold) this.heldAt = now
    const { buffer } = this
    const fresh = buffer?.cap === cap && now - Math.max(buffer.changedAt, this.heldAt) < KEEP_FOR
    const kept = fresh ? buffer : null
    const wanted = {
      width: Math.max(blocks(width, 8), kept?.wanted.width ?? 0),
      height: Math.max(blocks(height, 8), kept?.wanted.height ?? 0),
    }
    const size = within(wanted, cap)
    const capped = size !== wanted
    if (buffer && ((capped && kept && isAlike(kept, size, cap)) || isSame(buffer, size, cap))) {
      buffer.wanted = wanted
      return buffer
    }
    this.buffer = { ...size, cap, changedAt: now, wanted }
    return this.buffer
  }
}

function within(size: Size, cap: number): Size {
  const area = size.width * size.height
  if (area <= cap) return size
  const scale = Math.sqrt(cap / area)
  return { width: Math.floor(size.width * scale), height: Math.floor(size.height * scale) }
}

function isAlike(kept: Buffer, size: Size, cap: number): boolean {
  const change = Math.log(kept.width / kept.height / (size.width / size.height))
  return kept.width * kept.height <= cap && Math.abs(change) < SAME_SHAPE
}

function isSame(buffer: Buffer, { width, height }: Size, cap: number): boolean {
  return buffer.width === width && buffer.height === height && buffer.cap === cap
}

export interface Surface extends Size {
  readonly changedAt: number
}

/** The size of a surface of at most `cap` pixels; the previous record when nothing changes. */
export function surfaceSize(
  width: number,
  height: number,
  cap: number,
  previous: Surface | null,
  now: number,
): Surface {
  const scale = Math.min(1, Math.sqrt(cap / (width * height)))
  const size = { width: blocks(width * scale, 32), height: blocks(height * scale, 32) }
  const grown = previous && {
    width: Math.max(size.width, previous.width),
    height: Math.max(size.height, previous.height),
  }
  const steady =
    previous &&
    (now - previous.changedAt < KEEP_FOR ||
      (size.width > 0.75 * previous.width && size.height > 0.75 * previous.height))
  const chosen = grown && steady && grown.width * grown.height <= ROOM * cap ? grown : size
  if (previous && chosen.width === previous.width && chosen.height === previous.height) return previous
  return { ...chosen, changedAt: now }
}

interface Point {
  readonly x: number
  readonly y: number
}

/** The corners that an arm's reach round each shoulder adds to her picture; `weight` 0..1 grows it. */
export function reachPoints(
  reach: { readonly radius: number; readonly shoulders: readonly Point[] } | null,
  weight: number,
): Point[] {
  const radius = (reach?.radius ?? 0) * Math.min(1, Math.max(0, weight))
  if (!reach || !(radius > 0)) return []
  return reach.shoulders
    .filter(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))
    .flatMap(({ x, y }) => [
      { x: x - radius, y: y - radius },
      { x: x + radius, y: y + radius },
    ])
}

const REACH_IN = 0.2 // seconds to full reach
const REACH_OUT = 1.5 // seconds, time constant

/** Eases the reach: out at once, back slowly. `dt` in seconds. */
export function reachWeight(previous: number, wanted: number, dt: number): number {
  const from = Math.min(1, Math.max(0, previous))
  const to = Math.min(1, Math.max(0, wanted))
  const step = Math.min(0.25, Math.max(0, dt))
  if (to > from) return Math.min(to, from + step / REACH_IN)
  const above = (from - to) * Math.exp(-step / REACH_OUT)
  return above < 0.002 ? to : to + above
}

export interface PowerSettings {
  readonly onBattery?: boolean
  readonly batteryFrameCap?: boolean
}

/** On battery she is drawn at half a display's rate, unless the user wants it otherwise. */
export function frameCapped({ onBattery, batteryFrameCap }: PowerSettings): boolean {
  return onBattery === true && batteryFrameCap !== false
}

export function frameCap(fps: number, settings: PowerSettings): number {
  return frameCapped(settings) ? Math.min(fps, BATTERY_FPS) : fps
}

/** `frameDue` on the cap's own clock, which a repaint doesn't reset. */
export function capDue(now: number, clock: number, settings: PowerSettings, slack = 0.5): number | null {
  return frameCapped(settings) ? frameDue(now, clock, BATTERY_FPS, slack) : now
}
