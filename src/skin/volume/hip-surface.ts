import type { Quaternion, Vector3 } from 'three'
import { isRecord } from '../../skeleton/record'

/** Where the hips of a reference body lie when they are bent far, measured on its surface. A motion clip carries it. */
export interface HipSurface {
  /** World matrix of the hips' bone in the reference pose, column by column. */
  readonly root: readonly number[]
  /** Rotations of the left and the right thigh in that pose, relative to the root: x, y, z, w. */
  readonly hips: readonly [readonly number[], readonly number[]]
  /**
   * Each a point of the resting skin (metres), how far it has to move and the rotation of its normal,
   * both in the world of the reference pose: ten numbers.
   */
  readonly samples: readonly (readonly number[])[]
}

/** How far a sample reaches, metres. */
const RADIUS = 0.035
const SAMPLES = { least: 100, most: 30_000 }
const LARGEST = 100

/** Checks a clip's surface. Throws on one that is damaged. */
export function readHipSurface(value: unknown): HipSurface {
  const isValid =
    isRecord(value) &&
    value.version === 1 &&
    value.kind === 'hip-surface-v1' &&
    value.radius === RADIUS &&
    isNumbers(value.root, 16) &&
    isLists(value.hips, 4, 2, 2) &&
    isLists(value.samples, 10, SAMPLES.least, SAMPLES.most)
  if (!isValid) throw new Error('Invalid hip corrective')
  return value as unknown as HipSurface
}

const isNumbers = (value: unknown, length: number): boolean =>
  Array.isArray(value) &&
  value.length === length &&
  value.every((number) => Number.isFinite(number) && Math.abs(number) < LARGEST)

const isLists = (value: unknown, length: number, least: number, most: number): boolean =>
  Array.isArray(value) &&
  value.length >= least &&
  value.length <= most &&
  value.every((list) => isNumbers(list, length))

/** What the samples around a point say together. */
export interface HipChange {
  readonly offset: Vector3
  /** Unit. */
  readonly rotation: Quaternion
}

/** Cells along an axis: more than the largest number reaches. */
const CELLS = 2 * Math.ceil(LARGEST / RADIUS) + 4
const cell = (x: number): number => Math.floor(x / RADIUS) + CELLS / 2
const keyOf = (x: number, y: number, z: number): number => (x * CELLS + y) * CELLS + z

/** The samples in cells as large as they reach, so that a point has to look at its neighbours only. */
export class HipSamples {
  private readonly cells = new Map<number, (readonly number[])[]>()

  constructor(samples: HipSurface['samples']) {
    for (const sample of samples) {
      const key = keyOf(cell(sample[0]), cell(sample[1]), cell(sample[2]))
      const found = this.cells.get(key)
      if (found) found.push(sample)
      else this.cells.set(key, [sample])
    }
  }

  /** Writes the change at a point of the resting skin (metres), or tells that no sample reaches it. */
  at(point: Vector3, { offset, rotation }: HipChange): boolean {
    offset.set(0, 0, 0)
    rotation.set(0, 0, 0, 0)
    let total = 0
    const [x, y, z] = [cell(point.x), cell(point.y), cell(point.z)]
    for (let i = 0; i < 27; i++) {
      const key = keyOf(x + (i % 3) - 1, y + (Math.floor(i / 3) % 3) - 1, z + Math.floor(i / 9) - 1)
      for (const [sx, sy, sz, dx, dy, dz, qx, qy, qz, qw] of this.cells.get(key) ?? []) {
        const r = Math.hypot(point.x - sx, point.y - sy, point.z - sz) / RADIUS
        if (r >= 1) continue
        const weight = (1 - r) ** 4 * (4 * r + 1)
        total += weight
        offset.set(offset.x + weight * dx, offset.y + weight * dy, offset.z + weight * dz)
        rotation.set(
          rotation.x + weight * qx,
          rotation.y + weight * qy,
          rotation.z + weight * qz,
          rotation.w + weight * qw,
        )
      }
    }
    if (total < 1e-12) return false
    offset.divideScalar(total)
    rotation.normalize()
    return true
  }
}
