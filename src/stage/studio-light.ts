import { smoothstep } from '../skeleton/easing'

/** Red, green and blue. */
export type Colour = readonly [number, number, number]

/** Warm-neutral tints, 1 is white. */
const WALL: Colour = [1, 0.99, 0.974]
const FLOOR: Colour = [1, 0.986, 0.966]

/** 0 at one edge, 1 at the other, level at both. */
const smooth = (from: number, to: number, value: number): number => smoothstep((value - from) / (to - from))

/**
 * How light the cove is. `u` runs from the bend where the floor meets the wall, in frame heights: negative
 * up the wall, positive towards the camera. Both sides leave the bend level, so that no line shows there.
 */
export function coveLevel(u: number): number {
  return u <= 0 ? 0.972 - 0.095 * smooth(0, 0.95, -u) ** 1.15 : 0.972 - 0.045 * smooth(0, 0.55, u)
}

/** The same with its tint, 0 to 255. */
export function coveColor(u: number): Colour {
  const level = 255 * coveLevel(u)
  const floor = smooth(-0.18, 0.18, u)
  const channel = (index: 0 | 1 | 2): number => level * (WALL[index] + (FLOOR[index] - WALL[index]) * floor)
  return [channel(0), channel(1), channel(2)]
}

/** What the lens lets through at a point of the frame, in fractions of it: 1 in the middle, less at the rim. */
export function lensLevel(x: number, y: number): number {
  const radius = Math.hypot((x - 0.5) / 0.62, (y - 0.47) / 0.78)
  return 1 - 0.115 * smooth(0.42, 1.12, radius) - 0.02 * smooth(0.2, 0.5, Math.abs(x - 0.5))
}

const NOISE = 4099
/** Shifts the noise from row to row, so that it shows no columns. */
const ROW_SHIFT = 131

/** Noise of less than a level either way: it keeps the long, faint gradients from showing bands. */
function ditherTable(): Float64Array {
  const modulus = 2 ** 31 - 1
  let seed = 7
  return Float64Array.from({ length: NOISE }, () => {
    seed = (seed * 16807) % modulus
    return (seed / modulus - 0.5) * 1.6
  })
}

/** Paints the cove two frames high, with its bend in the middle row. */
export function paintCove(pixels: Uint8ClampedArray, width: number, frameHeight: number): void {
  const noise = ditherTable()
  for (let y = 0; y < 2 * frameHeight; y++) {
    const colour = coveColor((y - frameHeight) / frameHeight)
    for (let x = 0; x < width; x++) {
      const grain = noise[(ROW_SHIFT * y + x) % NOISE]
      pixels.set([colour[0] + grain, colour[1] + grain, colour[2] + grain, 255], 4 * (y * width + x))
    }
  }
}

/** Paints the lens, to be multiplied over a picture. */
export function paintLens(pixels: Uint8ClampedArray, width: number, height: number): void {
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const level = 255 * lensLevel(x / (width - 1), y / (height - 1))
      pixels.set([level, 0.995 * level, 0.985 * level, 255], 4 * (y * width + x))
    }
  }
}
