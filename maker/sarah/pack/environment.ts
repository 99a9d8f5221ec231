import { DataUtils } from 'three'
import { smoothstep } from '../../forms/curve'
import type { Vec3 } from '../../forms/vec3'
import { mirroredFile } from '../../light/mirrored'

export const ENVIRONMENT = {
  file: 'studio.bin',
  width: 128,
  height: 64,
  rotation: 0,
  mirrored: 'studio-mirrored.bin',
} as const
/** Across a texel of what is mirrored. */
const LOOKS = 2

/** A lamp with a cloth before it: where its middle is (turns to her left from ahead, and up), and its half size. */
interface SoftBox {
  readonly turn: number
  readonly up: number
  readonly size: readonly [across: number, high: number]
  readonly light: Vec3
}

const LAMPS: readonly SoftBox[] = [
  { turn: -0.12, up: 0.13, size: [0.075, 0.1], light: [15, 13.4, 11.6] }, // key, ahead to her right
  { turn: 0.14, up: 0.07, size: [0.05, 0.12], light: [3.2, 2.9, 2.75] }, // fill
  { turn: 0.4, up: 0.12, size: [0.035, 0.11], light: [7, 7.4, 8.4] }, // cool edge behind her
]
const CEILING: Vec3 = [1.3, 1.19, 1.1]
const WALL: Vec3 = [0.7, 0.64, 0.6]
const FLOOR: Vec3 = [0.5, 0.41, 0.355]

/** The studio around her as light: half floats, rows from the ceiling down. Turns run from 0 to 1. */
export function studio(): Uint8Array {
  const { width, height } = ENVIRONMENT
  const values = new Uint16Array(width * height * 4)
  for (let row = 0; row < height; row++)
    for (let column = 0; column < width; column++) {
      // What lies ahead of her is three quarters across the picture, and her left further to its left.
      const turn = 0.75 - (column + 0.5) / width
      const up = 0.25 - (row + 0.5) / height / 2
      values.set([...lightFrom(turn, up), 1].map(DataUtils.toHalfFloat), (row * width + column) * 4)
    }
  return new Uint8Array(values.buffer)
}

/** The same as surfaces mirror it. */
export const mirroredStudio = (): Uint8Array =>
  mirroredFile(
    ({ x, y, z }) => lightFrom(0.25 - Math.atan2(z, x) / (2 * Math.PI), Math.asin(y) / (2 * Math.PI)),
    LOOKS,
  )

const lightFrom = (turn: number, up: number): Vec3 =>
  [0, 1, 2].map((k) => {
    const above = WALL[k]! + (CEILING[k]! - WALL[k]!) * smoothstep(0, 0.22, up)
    let sum = above + (FLOOR[k]! - above) * smoothstep(0.02, -0.12, up)
    for (const lamp of LAMPS) sum += lamp.light[k]! * within(lamp, turn, up)
    return sum
  }) as unknown as Vec3

function within({ turn, up, size }: SoftBox, atTurn: number, atUp: number): number {
  const away = Math.abs(((((atTurn - turn) % 1) + 1.5) % 1) - 0.5)
  return (
    smoothstep(size[0] * 1.3, size[0] * 0.8, away) *
    smoothstep(size[1] * 1.2, size[1] * 0.8, Math.abs(atUp - up))
  )
}
