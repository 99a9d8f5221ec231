import { clamp } from '../skeleton/easing'
import { type Rect, rectBetween } from './glide'

/** The closest zoom: a crop is never narrower than this part of its frame. */
export const MAX_ZOOM = 8
/** A crop from this width up is all of the frame. */
const FULL = 0.999
/** How much of the screen an edge of the frame may leave empty. */
const EMPTY = 0.5
/** How far from its edges a crop shows what it was brought back to, in parts of its size. */
const WELL_IN = 0.3
/** A crop so far from the wanted one, in parts of the screen, goes there at this rate a second. */
const SLACK = Object.freeze({ distance: 0.1, rate: 15 })

export const WHOLE: Rect = Object.freeze({ x: 0, y: 0, w: 1, h: 1 })

// Crops are in fractions of the frame that was on screen when the zoom began.

/** Closer by `factor`; the point between the fingers, a fraction of the screen, stays where it is. */
export function zoomedIn(crop: Rect, factor: number, x: number, y: number): Rect {
  const w = clamp(crop.w / factor, 1 / MAX_ZOOM, 1)
  const ratio = w / crop.w
  return {
    x: crop.x + x * crop.w * (1 - ratio),
    y: crop.y + y * crop.h * (1 - ratio),
    w,
    h: crop.h * ratio,
  }
}

/** The picture follows the fingers; distances in fractions of the screen. */
export const panned = (crop: Rect, dx: number, dy: number): Rect => ({
  ...crop,
  x: crop.x - dx * crop.w,
  y: crop.y - dy * crop.h,
})

/** The crop held to its bounds; null once it shows all of the frame. */
export function keepCrop(crop: Rect): Rect | null {
  const w = clamp(crop.w, 1 / MAX_ZOOM, 1)
  const h = (crop.h * w) / crop.w
  if (w >= FULL) return null
  return { x: keepSide(crop.x, w), y: keepSide(crop.y, h), w, h }
}

function keepSide(start: number, size: number): number {
  const over = size * Math.min(EMPTY, 1 - size)
  return clamp(start, -over, 1 - size + over)
}

/**
 * The crop so many seconds later on its way to the wanted one of its size. The pull grows with the fourth power of
 * the distance: a nod hardly moves the picture, and nobody who stands up gets out of it.
 */
export function goAfter(crop: Rect, wanted: Rect, seconds: number): Rect {
  const away = Math.hypot((wanted.x - crop.x) / crop.w, (wanted.y - crop.y) / crop.h) / SLACK.distance
  return rectBetween(crop, wanted, 1 - (1 + 4 * SLACK.rate * seconds * away ** 4) ** -0.25)
}

/** A point of the frame, in fractions of it. */
export interface FramePoint {
  readonly x: number
  readonly y: number
}

/**
 * The crop itself while something of a figure shows in it, else the nearest one of its size that shows her.
 * `points` run through her body, and `flesh` is about how far it reaches around them.
 */
export function findFigure(crop: Rect, points: readonly FramePoint[], flesh: FramePoint): Rect {
  const away = ({ x, y }: FramePoint): number =>
    Math.hypot(outside(x, crop.x, crop.w) / crop.w, outside(y, crop.y, crop.h) / crop.h)
  const seen = ({ x, y }: FramePoint): boolean =>
    outside(x, crop.x, crop.w) <= flesh.x && outside(y, crop.y, crop.h) <= flesh.y
  if (points.length === 0 || points.some(seen)) return crop
  const { x, y } = points.reduce((nearest, point) => (away(point) < away(nearest) ? point : nearest))
  return { ...crop, x: takeIn(x, crop.x, crop.w), y: takeIn(y, crop.y, crop.h) }
}

/** How far a value lies outside a stretch. */
const outside = (value: number, start: number, size: number): number =>
  Math.max(0, start - value, value - start - size)

const takeIn = (value: number, start: number, size: number): number =>
  clamp(start, value - (1 - WELL_IN) * size, value - WELL_IN * size)
