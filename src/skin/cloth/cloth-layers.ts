import { type ClothSheet, nearest } from './cloth-sheet'
import { shift } from './cloth-threads'

/** Metres. */
const LAYERS = Object.freeze({
  /** How far it keeps off the garment under it, and from where on it has nothing to do with it. */
  apart: 0.02,
  lost: 0.12,
  /** It comes out of that by so much at a time at most: where the garment under it is folded, it would leap to and fro. */
  lift: 0.008,
})

/**
 * Takes cloth out of the garment under it.
 * @param before Where each joint was before the step: it doesn't spring off.
 * @param near Which joint of the inner garment each lies nearest to, kept up to date from step to step.
 * @param inner Where the joints of the garment under it lie, by the sheet after it.
 */
export function leaveCloth(
  joints: Float32Array,
  before: Float32Array,
  first: number,
  near: Uint16Array,
  inner: Float32Array,
  { columns, rows, isClosed }: ClothSheet,
): void {
  for (let i = first, at = 4 * first; at < joints.length; i++, at += 4) {
    const x = joints[at]
    const y = joints[at + 1]
    const z = joints[at + 2]
    let best = near[i]
    let least = Number.POSITIVE_INFINITY
    const row = Math.floor(best / columns)
    const column = best % columns
    for (let r = Math.max(0, row - 1); r <= Math.min(rows - 1, row + 1); r++) {
      for (let k = column - 1; k <= column + 1; k++) {
        const c = isClosed ? (k + columns) % columns : Math.min(columns - 1, Math.max(0, k))
        const j = r * columns + c
        const ox = inner[4 * j] - x
        const oy = inner[4 * j + 1] - y
        const oz = inner[4 * j + 2] - z
        const off = ox * ox + oy * oy + oz * oz
        if (off >= least) continue
        least = off
        best = j
      }
    }
    near[i] = best
    const r = Math.floor(best / columns)
    const c = best % columns
    const left = 4 * (r * columns + (isClosed ? (c + 1) % columns : Math.min(columns - 1, c + 1)))
    const right = 4 * (r * columns + (isClosed ? (c + columns - 1) % columns : Math.max(0, c - 1)))
    const above = 4 * (Math.max(0, r - 1) * columns + c)
    const below = 4 * (Math.min(rows - 1, r + 1) * columns + c)
    const ax = inner[left] - inner[right]
    const ay = inner[left + 1] - inner[right + 1]
    const az = inner[left + 2] - inner[right + 2]
    const bx = inner[above] - inner[below]
    const by = inner[above + 1] - inner[below + 1]
    const bz = inner[above + 2] - inner[below + 2]
    const nx = ay * bz - az * by
    const ny = az * bx - ax * bz
    const nz = ax * by - ay * bx
    const size = Math.sqrt(nx * nx + ny * ny + nz * nz)
    if (size < 1e-9) continue
    const out =
      ((x - inner[4 * best]) * nx + (y - inner[4 * best + 1]) * ny + (z - inner[4 * best + 2]) * nz) / size
    if (out >= LAYERS.apart || out < -LAYERS.lost || least > LAYERS.lost * LAYERS.lost) continue
    const push = Math.min(LAYERS.lift, LAYERS.apart - out) / size
    shift(joints, at, push, nx, ny, nz)
    shift(before, at, push, nx, ny, nz)
  }
}

/** Which joint of a garment under it each joint of a sheet lies nearest to. */
export function nearestJoints({ rest: own }: ClothSheet, { rest }: ClothSheet): Uint16Array {
  return Uint16Array.from({ length: own.length / 4 }, (_, joint) => nearest(own, 4 * joint, rest, 4))
}
