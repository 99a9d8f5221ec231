import { clamp, mix } from '../forms/curve'
import type { Vec3 } from '../forms/vec3'
import type { Picture } from '../gltf/png'

/*
 * Fabrics as pictures. `x` and `y` run from 0 to 1 over one picture, to the right and down. Colours are sRGB,
 * 0..1.
 */

/**
 * What a fabric shows at a place: how light the thread is (1 is its own colour) and how high it stands, as a share of
 * the picture's edge.
 */
export type Weave = (x: number, y: number) => { readonly light: number; readonly height: number }

/** How much of the second colour shows at a place, 0..1. */
export type Print = (x: number, y: number) => number

/** Broad checks crossed by fine lines. */
export const checks: Print = (x, y) => clamp(band(x) + band(y))

function band(v: number): number {
  const at = (v * 2) % 1
  const line = Math.abs(at - 0.78) < 0.016 || Math.abs(at - 0.9) < 0.016 ? 0.75 : 0
  return Math.max(at > 0.08 && at < 0.5 ? 0.46 : 0, line)
}

const DEEPER = 1.2
/**
 * On dark cloth folds are seen by the light on them: the same shades that show on blue are lost on black. How many times
 * stronger they grow there, about a light that is neither in a fold nor on one.
 */
const STARKER = { times: 4, about: 0.95 }

/**
 * The same weave for pictures of this size (pixels a side), worked out once for each pixel: its folds and yarns take far
 * longer than a dye, and every colour shows them anew.
 */
export function remembered(weave: Weave, size: number): Weave {
  const lights = new Float64Array(size * size).fill(Number.NaN)
  const heights = new Float64Array(size * size)
  return (x, y) => {
    const at = Math.floor(y * size) * size + Math.floor(x * size)
    if (Number.isNaN(lights[at])) {
      const { light, height } = weave(x, y)
      lights[at] = light
      heights[at] = height
    }
    return { light: lights[at]!, height: heights[at]! }
  }
}

/** One fabric in one or two colours. */
export function woven(
  weave: Weave,
  size: number,
  colour: Vec3,
  print?: Print,
  second: Vec3 = colour,
): Picture {
  const pixels = new Uint8Array(size * size * 4)
  for (let j = 0; j < size; j++)
    for (let i = 0; i < size; i++) {
      const [x, y] = [(i + 0.5) / size, (j + 0.5) / size]
      const { light } = weave(x, y)
      const share = print ? print(x, y) : 0
      const at = (j * size + i) * 4
      const dye = colour.map((c, k) => mix(c, second[k]!, share))
      const strongest = Math.max(...dye)
      const starker = (light / STARKER.about) ** (STARKER.times * (1 - strongest) ** 3)
      dye.forEach((c, k) => {
        // In folds a colour grows deeper, not greyer.
        const depth = light < 1 ? 1 + DEEPER * (1 - c / strongest) : 1
        pixels[at + k] = Math.round(255 * clamp(c * light ** depth * starker))
      })
      pixels[at + 3] = 255
    }
  return { width: size, height: size, pixels }
}

/** A fabric's normal map; `steep` is how many times steeper it looks than it is. */
export function relief(weave: Weave, size: number, steep: number): Picture {
  const depth = (steep * size) / 2
  const pixels = new Uint8Array(size * size * 4)
  const heights = Float32Array.from({ length: size * size }, (_, at) => {
    return weave(((at % size) + 0.5) / size, (Math.floor(at / size) + 0.5) / size).height
  })
  const high = (i: number, j: number) => heights[((j + size) % size) * size + ((i + size) % size)]!
  for (let j = 0; j < size; j++)
    for (let i = 0; i < size; i++) {
      const x = (high(i - 1, j) - high(i + 1, j)) * depth
      const y = (high(i, j + 1) - high(i, j - 1)) * depth
      const length = Math.hypot(x, y, 1)
      const normal = [x / length, y / length, 1 / length, 1]
      pixels.set(
        normal.map((v) => Math.round(255 * (0.5 + 0.5 * v))),
        (j * size + i) * 4,
      )
      pixels[(j * size + i) * 4 + 3] = 255
    }
  return { width: size, height: size, pixels }
}

/** The picture at half its size. */
export function halved({ width, height, pixels }: Picture): Picture {
  const [w, h] = [width / 2, height / 2]
  const small = new Uint8Array(w * h * 4)
  for (let j = 0; j < h; j++)
    for (let i = 0; i < w; i++)
      for (let k = 0; k < 4; k++) {
        const at = (2 * j * width + 2 * i) * 4 + k
        const sum = pixels[at]! + pixels[at + 4]! + pixels[at + width * 4]! + pixels[at + width * 4 + 4]!
        small[(j * w + i) * 4 + k] = Math.round(sum / 4)
      }
  return { width: w, height: h, pixels: small }
}
