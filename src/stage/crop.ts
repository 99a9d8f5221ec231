import type { Rect } from './glide'

/** The closest zoom: a crop is never narrower than this part of its frame. */
export const MAX_ZOOM = 8
/** A crop from this width up is all of the frame. */
const FULL = 0.999
/** How much of the screen an edge of the frame may leave empty. */
const EMPTY = 0.5
/** How much of the crop, or of her where she is smaller, must show her once the fingers are off. */
const SEEN = 0.4

export const WHOLE: Rect = Object.freeze({ x: 0, y: 0, w: 1, h: 1 })

// Crops are in fractions of the frame that was on screen when the zoom began.

/** Closer by `factor`; the point between the fingers, a fraction of the screen, stays where it is. */
export function zoomCrop(crop: Rect, factor: number, x: number, y: number): Rect {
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
export const panCrop = (crop: Rect, dx: number, dy: number): Rect => ({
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

/** The nearest crop of the same size that has enough of the figure in it; the crop itself where it has. */
export function findFigure(crop: Rect, figure: Rect): Rect {
  const x = findSide(crop.x, crop.w, figure.x, figure.w)
  const y = findSide(crop.y, crop.h, figure.y, figure.h)
  return x === crop.x && y === crop.y ? crop : { ...crop, x, y }
}

function findSide(start: number, size: number, from: number, length: number): number {
  const seen = SEEN * Math.min(size, length)
  return clamp(start, from + seen - size, from + length - seen)
}

const clamp = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))
