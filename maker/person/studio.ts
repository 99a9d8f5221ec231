import { DataUtils } from 'three'
import { dot, normalize, type Vec3 } from '../forms/vec3'

/** Surroundings for reflections and soft light: half floats, four a pixel, rows from the top. */
export interface Surroundings {
  readonly width: number
  readonly height: number
  readonly bytes: Uint8Array
}

/** Linear light that comes from straight above and from straight below. */
const ABOVE: Vec3 = [0.32, 0.28, 0.27]
const BELOW: Vec3 = [0.3, 0.25, 0.22]

/** Soft boxes around her: where each hangs, its half width in degrees, its linear light. */
const BOXES: readonly { readonly at: Vec3; readonly spread: number; readonly light: Vec3 }[] = [
  { at: [-1, 0.9, 1.4], spread: 24, light: [1.7, 1.5, 1.35] },
  { at: [1.6, 0.3, 1], spread: 34, light: [0.5, 0.43, 0.4] },
  { at: [0, -1, 0.6], spread: 40, light: [0.3, 0.2, 0.15] },
  { at: [1.2, 0.8, -1.4], spread: 20, light: [0.8, 0.85, 1] },
]

/**
 * A portrait studio: dim warm walls and soft boxes. The lamps of the studio styles bring her main light
 * themselves; a brighter room would bleach her skin.
 */
export function portraitStudio(width = 64, height = 32): Surroundings {
  const pixels = new Uint16Array(width * height * 4)
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const light = lightFrom(direction((column + 0.5) / width, (row + 0.5) / height))
      const halves = [...light, 1].map((part) => DataUtils.toHalfFloat(part))
      pixels.set(halves, (row * width + column) * 4)
    }
  }
  return { width, height, bytes: new Uint8Array(pixels.buffer) }
}

/** Where a point of the picture lies, both shares from its top left: her front is at three quarters. */
function direction(across: number, down: number): Vec3 {
  const [around, up] = [2 * Math.PI * (across - 0.5), Math.PI * (0.5 - down)]
  return [Math.cos(up) * Math.cos(around), Math.sin(up), Math.cos(up) * Math.sin(around)]
}

function lightFrom(towards: Vec3): number[] {
  const height = 0.5 + 0.5 * towards[1]
  return BELOW.map((below, part) => {
    const walls = below + (ABOVE[part]! - below) * height
    return BOXES.reduce((sum, box) => sum + box.light[part]! * shareOf(box, towards), walls)
  })
}

/** 1 inside a soft box, fading to 0 around its rim. */
function shareOf({ at, spread }: (typeof BOXES)[number], towards: Vec3): number {
  const angle = (Math.acos(Math.min(1, dot(normalize(at), towards))) * 180) / Math.PI
  const share = Math.min(1, Math.max(0, (1.25 * spread - angle) / (0.5 * spread)))
  return share * share * (3 - 2 * share)
}
