import { type Vector3, Vector4 } from 'three'
import { clamp, smoothstep } from '../options/easing'

/**
 * One level of her torso, whose cross-section is an ellipse: x its height, y its half width about x = 0,
 * z the middle from front to back, w its half depth. Metres, in the model's space as she was loaded.
 */
export type HairBand = Vector4

export const BANDS = 6

/** How hair comes free towards the ends of her torso, metres of height. */
export const HAIR_FADE = Object.freeze({ bottom: 0.045, top: 0.04 })

/**
 * Hair that grows this far above her torso has its side too, metres: on all fours with her head up, what hangs from
 * her nape sank 3 cm into her back.
 */
const NAPE = 0.06

/**
 * In a bow, hair from her nape falls past her neck and hangs in the open before it. There it is left: tips that were
 * called back stretched across her throat. Farther down than this below her neck hair only gets to her other side
 * through her, and is called back from there too; so deep inside her it always is. Metres.
 */
export const HAIR_PASSES = Object.freeze({ from: 0.1, to: 0.15, inside: 0.03 })

/** A point that a level counts: the torso's skin at rest. */
export interface TorsoPoint {
  readonly x: number
  readonly y: number
  readonly z: number
}

/** How far from the skin hair is held, metres. */
const AIR = Object.freeze({ side: 0.01, depth: 0.008 })
/** A level counts the skin within this share of the torso's height above and below it. */
const REACH = 0.11
const FEWEST = 12

/** Her torso between two heights, lowest level first; null where it shows too little skin to tell. */
export function measureBands(skin: readonly TorsoPoint[], from: number, to: number): HairBand[] | null {
  const bands: HairBand[] = []
  for (let i = 0; i < BANDS; i++) {
    const height = from + ((to - from) * i) / (BANDS - 1)
    const near = skin.filter(({ y }) => Math.abs(y - height) < REACH * (to - from))
    if (near.length < FEWEST) return null
    let [half, back, front] = [0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (const { x, z } of near) {
      half = Math.max(half, Math.abs(x))
      back = Math.min(back, z)
      front = Math.max(front, z)
    }
    bands.push(new Vector4(height, half + AIR.side, (back + front) / 2, (front - back) / 2 + AIR.depth))
  }
  return bands
}

const band = new Vector4()

/**
 * Where a lock belongs, from its place at rest: 1 in front of her torso, -1 behind, and farther from 0 by the
 * metres that it lay inside. 0 for hair well above her torso, which is free.
 */
export function restSide(bands: readonly HairBand[], at: Vector3): number {
  const [bottom, top] = [bands[0].x, bands[BANDS - 1].x]
  if (at.y > top + NAPE) return 0
  bandAt(bands, clamp(at.y, bottom, top), band)
  const side = at.z >= band.z ? 1 : -1
  return side * (1 + Math.max(0, depthAt(band, at, side)))
}

/** How far a point of the resting model has to go forwards (or, below 0, back) to be on its side again. Metres. */
export function hairShift(bands: readonly HairBand[], at: Vector3, side: number): number {
  const bottom = bands[0].x
  const top = bands[BANDS - 1].x
  if (side === 0 || at.y < bottom || at.y > top) return 0
  bandAt(bands, at.y, band)
  if (Math.abs(at.x) >= band.y) return 0
  const sign = Math.sign(side)
  const depth = depthAt(band, at, sign) - Math.abs(side) + 1
  const { from, to, inside } = HAIR_PASSES
  const called = Math.max(
    smoothstep((top - at.y - from) / (to - from)),
    smoothstep(depthAt(band, at, -sign) / inside),
  )
  const fade = smoothstep((at.y - bottom) / HAIR_FADE.bottom) * smoothstep((top - at.y) / HAIR_FADE.top)
  return sign * Math.max(0, depth) * fade * called
}

/** How far a point lies behind the front (side 1) or the back (-1) of a level, metres. */
function depthAt({ y: half, z: middle, w: depth }: HairBand, { x, z }: Vector3, side: number): number {
  return (middle - z) * side + depth * Math.sqrt(Math.max(0, 1 - (x / half) ** 2))
}

/** The level at a height between the lowest and the highest. */
function bandAt(bands: readonly HairBand[], y: number, out: HairBand): HairBand {
  let i = 0
  while (i < BANDS - 2 && y > bands[i + 1].x) i++
  const below = bands[i]
  const above = bands[i + 1]
  return out.lerpVectors(below, above, (y - below.x) / Math.max(1e-5, above.x - below.x))
}
