import { bell, clamp, mix, smoothstep } from '../forms/curve'
import { hash, noise } from '../forms/noise'
import { mix3, type Vec3 } from '../forms/vec3'
import { type Picture, toSrgb } from '../gltf/png'

/** Linear light at the root, half way down and at the tips. */
export type HairColours = readonly [root: Vec3, middle: Vec3, tip: Vec3]

/** The lightest lock against the picture's own colours. Vertex colours end at 1, so the picture is that much lighter. */
export const BRIGHTEST = 1.2

/** How far down a lock turns into the light from above and shines, by share of its length. */
const SHEEN = 0.24

/** Pixels across. */
export const STRANDS_SIZE = 256

/**
 * Where the picture's lengths end and its single hairs begin, from the top. Nothing is drawn between the two, or its
 * smaller sizes would mix them.
 */
export const LENGTHS = 0.8
export const WISPS = 0.9
/** Hairs that end together in a point, pixels, and how much of the length their ends take up. */
const TUFT = 17
const ENDS = 0.1
/** Down to there the picture has no gaps. What has a shape of its own shows no more of it. */
export const SOLID = (0.96 - ENDS) * LENGTHS

/**
 * How light hair is at a place across its picture (pixels) and on its way down. It grows in locks of all widths, which
 * come and go: even ones would make a ridged shell of it.
 */
function streaks(x: number, t: number, fine: number): number {
  const at = x + 9 * (noise(x / 50, 2.2 * t, 71) - 0.5)
  const broad = noise(at / 21, 1.6 * t, 72)
  const slim = noise(at / 6, 2.5 * t, 73)
  const gap = smoothstep(0.34, 0.12, noise(at / 9, 2 * t, 74))
  const light = 0.7 + 0.08 * fine + 0.17 * slim + 0.13 * broad - 0.16 * gap
  // In steps too small to show the picture packs better.
  return Math.round(64 * light) / 64
}

/**
 * Single hairs as light and dark streaks, from root to tip, where they end in tufts. Below lies a row of short fine
 * hairs with gaps between them, for what lies loose.
 */
export function strandPicture([root, middle, tip]: HairColours, size: number): Picture {
  // Along a hair little changes.
  const height = size / 2
  const pixels = new Uint8Array(size * height * 4)
  const scale = size / STRANDS_SIZE
  const hairColour = (t: number): Vec3 =>
    t < 0.5 ? mix3(root, middle, smoothstep(0, 0.45, t)) : mix3(middle, tip, smoothstep(0.45, 1, t))
  for (let x = 0; x < size; x++) {
    const fine = hash(x, 0, 77)
    const coarse = hash(Math.floor(x / 5), 1, 77)
    const tuft = x / scale / TUFT
    const off = Math.abs((tuft % 1) * 2 - 1)
    const end = 0.98 - ENDS * (0.25 * hash(Math.floor(tuft), 2, 77) + 0.6 * off ** 1.3 + 0.15 * fine)
    const stray = hash(x, 3, 77) > 0.6 ? 0.4 + 0.6 * hash(x, 4, 77) : 0
    const start = 0.45 * hash(x, 5, 77)
    for (let y = 0; y < height; y++) {
      const v = (y + 0.5) / height
      const wisp = (v - WISPS) / (1 - WISPS)
      const t = wisp < 0 ? v / LENGTHS : mix(0.25, 0.5, wisp)
      const light = streaks(x / scale, t, fine)
      const sheen = wisp < 0 ? 1 + 0.3 * bell(t - SHEEN - 0.03 * (coarse - 0.5), 0.07) : 1
      const cover =
        wisp < 0
          ? clamp(0.5 + (end - t) * 30)
          : stray * smoothstep(start, start + 0.2, wisp) * smoothstep(1, 0.6, wisp)
      const colour = hairColour(t).map((c) => toSrgb(Math.min(1, c * BRIGHTEST * sheen)) * light)
      pixels.set([...colour.map(Math.round), Math.round(255 * cover)], (y * size + x) * 4)
    }
  }
  return { width: size, height, pixels }
}
