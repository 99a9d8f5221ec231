import { type Vector3, Vector4 } from 'three'
import { smoothstep } from '../../skeleton/easing'

/**
 * One level of her torso, whose cross-section is an ellipse: x its height, y its half width about x = 0,
 * z the middle from front to back, w its half depth. Metres, in the model's space as she was loaded.
 */
export type HairBand = Vector4

export const BANDS = 6

/**
 * Where hair comes free of her torso, metres above its lower end and below its upper one. Near her neck it is free: hair
 * from her nape falls past it in a bow, and ends in her back when she raises her head on all fours. Called back, its
 * tips stretched across her throat or stuck out behind her.
 */
export const HAIR_FREE = Object.freeze({ bottom: 0.045, neck: 0.1, below: 0.15 })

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
 * metres that it lay inside. 0 for hair above her torso, which is free.
 */
export function restSide(bands: readonly HairBand[], at: Vector3): number {
  const [bottom, top] = [bands[0].x, bands[BANDS - 1].x]
  if (at.y > top) return 0
  bandAt(bands, Math.max(at.y, bottom), band)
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
  const { bottom: low, neck, below } = HAIR_FREE
  const held = smoothstep((at.y - bottom) / low) * smoothstep((top - at.y - neck) / (below - neck))
  return sign * Math.max(0, depth) * held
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
