import { unit } from '../skeleton/easing'
import { isRect, type Rect } from './glide'

/** Areas that differ by less are the same, in fractions of the stage. */
const SAME = 1e-4
const SMALLEST = 0.01
/** The air about her in her area: the least in pixels, and in parts of the area's height. */
const AIR = Object.freeze({ least: 6, share: 0.03 })
const SMALLEST_SCALE = 0.05
/** Pixels that are not worth moving her by. */
const STILL = 0.01

/** Reads the part of the stage she is to stand in, in fractions of it. Null is all of the stage, as is anything but a rectangle. */
export function readArea(asked: Rect): Rect | null {
  if (!isRect(asked)) return null
  const area = {
    x: unit(asked.x),
    y: unit(asked.y),
    w: Math.max(SMALLEST, unit(asked.w)),
    h: Math.max(SMALLEST, unit(asked.h)),
  }
  return area.x <= SAME && area.y <= SAME && Math.min(area.w, area.h) >= 1 - SAME ? null : area
}

export function sameArea(a: Rect | null, b: Rect | null): boolean {
  if (!a || !b) return a === b
  return (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(a[side] - b[side]) < SAME)
}

/**
 * Moves a fitted view, and widens it just enough, so that her standing box comes into the area with her
 * feet inside it. She never grows. View and box in logical pixels, the area in fractions of the stage.
 */
export function areaView(
  view: Rect,
  area: Rect,
  box: Rect,
  { width, height }: { readonly width: number; readonly height: number },
): Rect {
  if (![view, area, box].every(isRect)) return view
  const [ax, ay, aw, ah] = [area.x * width, area.y * height, area.w * width, area.h * height]
  const k = width / view.w
  const air = Math.max(AIR.least, AIR.share * ah)
  const [left, bottom] = [(box.x - view.x) * k, (box.y + box.h - view.y) * k]
  const [w, h] = [box.w * k, box.h * k]
  const s = Math.max(SMALLEST_SCALE, Math.min(1, (aw - 2 * air) / w, (ah - 2 * air) / h))
  const toLeft = reach(left + (w - s * w) / 2, ax + air, ax + aw - air - s * w)
  const toBottom = reach(bottom, ay + air + s * h, ay + ah - air)
  if (s === 1 && Math.abs(toLeft - left) < STILL && Math.abs(toBottom - bottom) < STILL) return view
  return {
    x: view.x - (toLeft - s * left) / (s * k),
    y: view.y - (toBottom - s * bottom) / (s * k),
    w: view.w / s,
    h: view.h / s,
  }
}

const reach = (value: number, low: number, high: number): number =>
  low <= high ? Math.min(high, Math.max(low, value)) : (low + high) / 2
