import type { PixelBox } from '../../src/renderer/view/framing'
import type { SurfaceFit, SurfaceRect } from '../../src/renderer/view/viewport-follow'
import { clamp } from '../../src/skeleton/easing'

/** The fit moved so that all of her is on the surface. Where she is too large for that, she fills it. */
export function inPicture(fit: SurfaceFit, surface: SurfaceRect, [x, y, w, h]: PixelBox): SurfaceFit {
  const { scale } = fit
  const side = (offset: number, start: number, length: number, from: number, size: number): number => {
    const first = start - from * scale
    const last = start + length - (from + size) * scale
    return clamp(offset, Math.min(first, last), Math.max(first, last))
  }
  return {
    scale,
    x: side(fit.x, surface.x, surface.width, x, w),
    y: side(fit.y, surface.y, surface.height, y, h),
  }
}
