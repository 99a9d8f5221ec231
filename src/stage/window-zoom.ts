import type { ImagePoint, ViewRect } from '../renderer/view/camera'
import type { PixelBox } from '../renderer/view/framing'
import type { SurfaceFit, SurfaceRect } from '../renderer/view/viewport-follow'
import { clamp } from '../skeleton/easing'
import type { Rect } from './glide'

// On a desktop, zooming grows her window first and goes on into a part of the picture at the display's edge.
// Crops are in fractions of the logical image, windows and points in screen pixels.

/** Far beyond a pupil's close-up either way: it only keeps projections finite. */
const SCALE = Object.freeze({ least: 1e-6, most: 1e6 })
const SMALLEST_WINDOW = 0.12
/** How much of her stays on the surface, so that she can be caught again (pixels). */
const CATCH = 24
const TALLEST = 4096 // pixels, her height as textures are picked by

const isScale = (value: number): boolean => Number.isFinite(value) && value > 0

/** The scale after zooming by `factor`. A factor that is none leaves it. */
export function zoomScale(
  scale: number,
  factor: number,
  least: number = SCALE.least,
  most: number = SCALE.most,
): number {
  const from = isScale(scale) ? scale : 1
  if (!isScale(factor)) return clamp(from, least, most)
  // The product itself may overflow.
  const wanted = Math.log(from) + Math.log(factor)
  if (wanted <= Math.log(least)) return least
  return wanted >= Math.log(most) ? most : from * factor
}

/** The fit zoomed about a point, which stays where it is. */
export function zoomFit(fit: SurfaceFit, factor: number, point: ImagePoint, least?: number): SurfaceFit {
  const scale = zoomScale(fit.scale, factor, least)
  const ratio = scale / fit.scale
  return {
    scale,
    x: point.x - (point.x - fit.x) * ratio,
    y: point.y - (point.y - fit.y) * ratio,
  }
}

/** Keeps a little of her on the surface. Crown and chin may leave it, so that any part of her face can be centred. */
export function keepZoomVisible(fit: SurfaceFit, surface: SurfaceRect, [x, y, w, h]: PixelBox): SurfaceFit {
  const { scale } = fit
  const side = (offset: number, start: number, length: number, from: number, size: number): number =>
    clamp(offset, start + CATCH - (from + size) * scale, start + length - CATCH - from * scale)
  return {
    scale,
    x: side(fit.x, surface.x, surface.width, x, w),
    y: side(fit.y, surface.y, surface.height, y, h),
  }
}

/** A rectangle of the logical image as a crop. */
export const normalizeView = ({ x, y, w, h }: Rect, width: number, height: number): Rect => ({
  x: x / width,
  y: y / height,
  w: w / width,
  h: h / height,
})

/** What to draw for a crop of an image of that size in pixels. */
export const pixelView = ({ x, y, w, h }: Rect, width: number, height: number): ViewRect => ({
  x: x * width,
  y: y * height,
  w: w * width,
  h: h * height,
  pixelWidth: width,
  pixelHeight: height,
  projectedHeight: Math.min(TALLEST, height / h),
})

/**
 * Zooms into a crop by what the window's growth has left of the factor. The picture's point under the
 * pointer stays under it.
 */
export function zoomCrop(crop: Rect, before: Rect, after: Rect, point: ImagePoint, factor: number): Rect {
  const w = 1 / zoomScale(1 / crop.w, (factor * before.w) / after.w)
  const h = 1 / zoomScale(1 / crop.h, (factor * before.h) / after.h)
  return {
    x: crop.x + ((point.x - before.x) / before.w) * crop.w - ((point.x - after.x) / after.w) * w,
    y: crop.y + ((point.y - before.y) / before.h) * crop.h - ((point.y - after.y) / after.h) * h,
    w,
    h,
  }
}

/** The picture follows the pointer by that many pixels. */
export const panCrop = (crop: Rect, dx: number, dy: number, { w, h }: Rect): Rect => ({
  ...crop,
  x: crop.x - (dx / w) * crop.w,
  y: crop.y - (dy / h) * crop.h,
})

/** The zoom of her window, kept from one start to the next. */
export class AvatarViewport {
  scale: number

  /** Only the size of what was saved counts: a part of the picture could hide her head. */
  constructor(saved: { readonly scale?: unknown } = {}) {
    const { scale } = saved
    this.scale = zoomScale(typeof scale === 'number' ? scale : 1, 1, SMALLEST_WINDOW)
  }

  reset(): void {
    this.scale = 1
  }

  zoom(factor: number): void {
    this.scale = zoomScale(this.scale, factor, SMALLEST_WINDOW)
  }

  saved(): { readonly scale: number; readonly sizing: 'window' } {
    return { scale: this.scale, sizing: 'window' }
  }
}
