/*
 * Checks the arithmetic of zooming with numbers small enough to follow by hand: limits of the
 * scale, the point that stays under the pointer, how much of her remains on the surface, and what
 * is saved. The wheel's readings are checked here too, since their factor is what a zoom takes.
 */
import { describe, expect, it } from 'vitest'
import { wheelInput } from './wheel-input'
import { AvatarViewport, keepZoomVisible, pixelView, zoomCrop, zoomFit, zoomScale } from './window-zoom'

// A factor that is no positive number leaves the scale, and a scale that is none counts as 1. The
// last product would underflow to 0, so the limit has to be found from the logarithms.
it.each([
  [2, 1e7, 1e6],
  [0, 2, 2],
  [5, -1, 5],
  [Number.NaN, Number.NaN, 1],
  [1e-300, 1e-300, 1e-6],
])('zooms a scale of %s by %s to %s', (scale, factor, result) => {
  expect(zoomScale(scale, factor)).toBe(result)
})

describe('what is under the pointer', () => {
  const point = { x: 300, y: 200 }

  it('stays there in a window', () => {
    const fit = { scale: 2, x: 40, y: -30 }
    const zoomed = zoomFit(fit, 3, point)
    const under = ({ scale, x, y }: typeof fit) => [(point.x - x) / scale, (point.y - y) / scale]
    expect(under(zoomed)[0]).toBeCloseTo(under(fit)[0])
    expect(under(zoomed)[1]).toBeCloseTo(under(fit)[1])
  })

  it('stays there while the window grows, which takes its part of the zoom', () => {
    const crop = { x: 0.1, y: 0, w: 0.8, h: 0.8 }
    const before = { x: 100, y: 100, w: 400, h: 600 }
    const after = { x: 50, y: 0, w: 600, h: 900 }
    // The window grows from 400 to 600, which is 1.5 of the factor 3. The crop takes the other 2,
    // so its width goes from 0.8 to 0.4.
    const zoomed = zoomCrop(crop, before, after, point, 3)
    expect(zoomed.w).toBeCloseTo(0.4)
    const under = (part: typeof crop, { x, w }: typeof before) => part.x + ((point.x - x) / w) * part.w
    expect(under(zoomed, after)).toBeCloseTo(under(crop, before))
  })
})

// Her box spans 100 to 300 across and starts at 50 down. At scale 2 its right edge stops 24 pixels
// inside the left side, and its top 24 above the bottom.
it('never loses her off the surface', () => {
  const surface = { x: 0, y: 0, width: 800, height: 600 }
  const { x, y } = keepZoomVisible({ scale: 2, x: -9000, y: 9000 }, surface, [100, 50, 200, 400])
  expect(x + 2 * 300).toBe(24)
  expect(y + 2 * 50).toBe(600 - 24)
})

it('picks her textures by a height that no close-up drives up without end', () => {
  expect(pixelView({ x: 0, y: 0, w: 0.5, h: 0.5 }, 600, 900).projectedHeight).toBe(1800)
  expect(pixelView({ x: 0, y: 0, w: 0.01, h: 0.01 }, 600, 900).projectedHeight).toBe(4096)
})

it('keeps the size of her window and nothing else', () => {
  const viewport = new AvatarViewport({ scale: 0.01 })
  expect(viewport.saved()).toEqual({ scale: 0.12, sizing: 'window' })
  viewport.zoom(10)
  expect(new AvatarViewport(viewport.saved()).scale).toBeCloseTo(1.2)
})

// A pinch of 200 is cut to 90 pixels, and 90 times 0.0075 is 0.675. Lines count 16 pixels each; a
// page of 900 is cut to 120.
it.each([
  [{ deltaX: 0, deltaY: 200, deltaMode: 0, ctrlKey: true }, { factor: Math.exp(-0.675) }],
  [
    { deltaX: 2, deltaY: -1, deltaMode: 1, ctrlKey: false },
    { yaw: 0.006 * 32, pitch: 0.006 * 16 },
  ],
  [
    { deltaX: Number.NaN, deltaY: 1, deltaMode: 2, ctrlKey: false },
    { yaw: 0, pitch: -0.006 * 120 },
  ],
])('reads the wheel %j', (event, input) => {
  expect(wheelInput(event, 900)).toEqual(input)
})
