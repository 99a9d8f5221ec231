import { clamp, mix, smoothstep } from '../../forms/curve'
import { placeOn } from '../../person/cloth-map'
import { checks, type Print } from '../../person/fabric'
import { BOTTOM, DRESS, SHIRT, WAIST } from './pattern'

/** How far off the nearest of many things a place is, metres, and which one that is. */
interface Near {
  readonly across: number
  readonly up: number
  readonly key: number
}

/**
 * Things set evenly round her dress, `apart` metres, every other row between those above: the skirt is wider than the
 * cloth of its picture, and would draw them out.
 */
function spreadOver(apart: number, x: number, y: number): Near {
  const { tube, turn, up } = placeOn(DRESS, x, y)
  const row = Math.floor(up / apart)
  const radius = tube === 'sleeve' ? 0.055 : mix(0.135, 0.26, smoothstep(WAIST, 0.4, (row + 0.5) * apart))
  const count = Math.round((2 * Math.PI * radius) / apart)
  const at = (turn / (2 * Math.PI)) * count + Math.abs(row % 2) / 2 + count
  const column = Math.floor(at)
  return {
    across: (at - column - 0.5) * apart,
    up: up - (row + 0.5) * apart,
    key: row * 131 + (column % count),
  }
}

/** Any number from 0 to 1, always the same one. */
const scattered = (key: number): number => {
  const value = Math.sin(key * 12.9898 + 4.1) * 43758.5453
  return value - Math.floor(value)
}

/** Some face the light, most don't. */
const sequins: Print = (x, y) => {
  const { across, up, key } = spreadOver(0.015, x, y)
  const facing = scattered(key)
  return (facing > 0.8 ? 1 : 0.5 * facing ** 1.5) * smoothstep(0.0084, 0.006, Math.hypot(across, up))
}

/** Five petals round an eye in the colour of the cloth. */
const flowers: Print = (x, y) => {
  const { across, up, key } = spreadOver(0.108, x, y)
  const [a, b] = [across - 0.02 * (scattered(key) - 0.5), up - 0.02 * (scattered(key + 7) - 0.5)]
  const away = Math.hypot(a, b)
  const size = mix(0.03, 0.042, scattered(key + 3))
  const petals = size * (0.72 + 0.28 * Math.cos(5 * Math.atan2(a, b) + 6 * scattered(key + 5)))
  return smoothstep(petals + 0.001, petals - 0.001, away) * smoothstep(0.0055, 0.0075, away)
}

/** Checks as wide as two fingers: half the colour in each band, all of it where two cross. */
const gingham: Print = (x, y) => {
  const band = (v: number) => (((v * DRESS.span) / 0.072) % 1 < 0.5 ? 0.5 : 0)
  return band(x) + band(y)
}

/** Closer together towards the hem. */
const sparks: Print = (x, y) => {
  const { across, up, key } = spreadOver(0.021, x, y)
  const { tube, up: height } = placeOn(DRESS, x, y)
  const dense = tube === 'sleeve' ? 0 : smoothstep(1.1, 0.35, height)
  const isSet = scattered(key) < mix(0.12, 0.7, dense)
  const size = mix(0.0016, 0.0037, scattered(key + 1) ** 2)
  const [a, b] = [across - 0.011 * (scattered(key + 2) - 0.5), up - 0.011 * (scattered(key + 3) - 0.5)]
  return isSet ? smoothstep(size + 0.0008, size - 0.0008, Math.hypot(a, b)) : 0
}

/** Down both legs, a little ahead of the seam: seen from before her too. */
const sideStripes: Print = (x, y) => {
  const { tube, turn } = placeOn(BOTTOM, x, y)
  const away = tube === 'leg' ? 0.064 * Math.abs(turn - 0.98) : 0.155 * Math.abs(Math.abs(turn) - 1.18)
  return smoothstep(0.0125, 0.0115, away)
}

/** On her chest; metres to her left, and up. */
const BOLT: readonly (readonly [number, number])[] = [
  [0.026, 1.345],
  [-0.066, 1.232],
  [-0.008, 1.232],
  [-0.044, 1.125],
  [0.07, 1.264],
  [0.014, 1.264],
  [0.066, 1.345],
]

const lightning: Print = (x, y) => {
  const { tube, turn, up } = placeOn(SHIRT, x, y)
  if (tube !== 'trunk') return 0
  const across = 0.155 * turn
  let isInside = false
  BOLT.forEach(([ax, ay], i) => {
    const [bx, by] = BOLT[(i + 1) % BOLT.length]!
    if (ay > up !== by > up && across < ax + ((up - ay) / (by - ay)) * (bx - ax)) isInside = !isInside
  })
  return isInside ? 1 : 0
}

/** Checks as wide as a hand. */
const tartan: Print = (x, y) => clamp(checks((x * 4.2) % 1, (y * 4.2) % 1))

/** What her clothes may be printed with, each for one kind of them. */
export const PRINT = {
  tartan,
  sequins,
  flowers,
  gingham,
  sparks,
  'side stripes': sideStripes,
  lightning,
} as const satisfies Record<string, Print>

export type PrintName = keyof typeof PRINT
