import type { ClothSheet } from './cloth-sheet'

/** Pairs of joints, and how far apart each lies as cut. */
export interface Threads {
  readonly ends: Uint16Array
  readonly lengths: Float32Array
}

/**
 * Ties each joint of a sheet to those that lie so many columns and rows on.
 * @param first The first joint that hangs: those before it aren't tied to each other.
 */
export function weave(
  { rows, columns, isClosed, rest }: ClothSheet,
  first: number,
  ways: readonly (readonly [number, number])[],
): Threads {
  const ends: number[] = []
  for (const [across, down] of ways) {
    for (let row = 0; row + down < rows; row++) {
      for (let column = 0; column < columns; column++) {
        const other = column + across
        if (!isClosed && (other < 0 || other >= columns)) continue
        const [a, b] = [row * columns + column, (row + down) * columns + ((other + columns) % columns)]
        if (b >= first || a >= first) ends.push(a, b)
      }
    }
  }
  const lengths = Float32Array.from({ length: ends.length / 2 }, (_, i) => {
    const [a, b] = [4 * ends[2 * i], 4 * ends[2 * i + 1]]
    return Math.hypot(rest[a] - rest[b], rest[a + 1] - rest[b + 1], rest[a + 2] - rest[b + 2])
  })
  return { ends: Uint16Array.from(ends), lengths }
}

/**
 * Of what each is too long it brings back the share `stretched`, of what it is too short the share `pressed`. `ease` tells
 * how easily each joint gives way.
 */
export function pull(
  { ends, lengths }: Threads,
  stretched: number,
  pressed: number,
  joints: Float32Array,
  ease: Float32Array,
): void {
  for (let i = 0; i < lengths.length; i++) {
    const one = ends[2 * i]
    const other = ends[2 * i + 1]
    const a = 4 * one
    const b = 4 * other
    const x = joints[b] - joints[a]
    const y = joints[b + 1] - joints[a + 1]
    const z = joints[b + 2] - joints[a + 2]
    const length = Math.sqrt(x * x + y * y + z * z)
    if (length < 1e-6) continue
    const over = length - lengths[i]
    const pull = ((over > 0 ? stretched : pressed) * over) / length
    const shareA = (pull * ease[one]) / (ease[one] + ease[other])
    const shareB = pull - shareA
    shift(joints, a, shareA, x, y, z)
    shift(joints, b, -shareB, x, y, z)
  }
}

/**
 * Each joint of a sheet with both its neighbours, round her and on its way down: three each, the joint in the middle.
 * @param first The first joint that hangs.
 */
export function bendsOf({ rows, columns, isClosed }: ClothSheet, first: number): Uint16Array {
  const bends: number[] = []
  for (let joint = first; joint < rows * columns; joint++) {
    const column = joint % columns
    const start = joint - column
    if (joint + columns < rows * columns) bends.push(joint - columns, joint, joint + columns)
    if (isClosed || (column > 0 && column < columns - 1))
      bends.push(start + ((column + columns - 1) % columns), joint, start + ((column + 1) % columns))
  }
  return Uint16Array.from(bends)
}

/**
 * Of what a joint lies too far beside the middle of its neighbours, brings back a share: farther than `round` where those lie
 * round her, than `down` on its way down; metres. To keep the two apart wouldn't do instead: where cloth is creased they lie
 * side by side, and nothing tells them which way to go.
 * @param isCarried Those that stay bent: pulled flat over a knee that she bends, cloth slips off it and bares it.
 */
export function unbend(
  bends: Uint16Array,
  round: number,
  down: number,
  share: number,
  joints: Float32Array,
  ease: Float32Array,
  columns: number,
  isCarried: Uint8Array,
): void {
  for (let i = 0; i < bends.length; i += 3) {
    if (isCarried[bends[i + 1]]) continue
    // Those on its way down lie rows apart.
    const most = 2 * (bends[i + 2] - bends[i] === 2 * columns ? down : round)
    const a = 4 * bends[i]
    const b = 4 * bends[i + 1]
    const c = 4 * bends[i + 2]
    const x = joints[a] + joints[c] - 2 * joints[b]
    const y = joints[a + 1] + joints[c + 1] - 2 * joints[b + 1]
    const z = joints[a + 2] + joints[c + 2] - 2 * joints[b + 2]
    const square = x * x + y * y + z * z
    if (square <= most * most) continue
    const easeA = ease[a >> 2]
    const easeB = ease[b >> 2]
    const easeC = ease[c >> 2]
    const back = (share * (1 - most / Math.sqrt(square))) / (easeA + 4 * easeB + easeC)
    shift(joints, a, -back * easeA, x, y, z)
    shift(joints, b, 2 * back * easeB, x, y, z)
    shift(joints, c, -back * easeC, x, y, z)
  }
}

/** Lets no thread be longer than its own length by more than a share of it, from the top down. */
export function keepLengths(
  { ends, lengths }: Threads,
  most: number,
  joints: Float32Array,
  ease: Float32Array,
  columns: number,
): void {
  for (let i = 0; i < lengths.length; i++) {
    const one = ends[2 * i]
    const other = ends[2 * i + 1]
    const a = 4 * one
    const b = 4 * other
    const x = joints[b] - joints[a]
    const y = joints[b + 1] - joints[a + 1]
    const z = joints[b + 2] - joints[a + 2]
    const limit = (1 + most) * lengths[i]
    const square = x * x + y * y + z * z
    if (square <= limit * limit) continue
    const back = 1 - limit / Math.sqrt(square)
    const isBelow = other - one >= columns
    const shareA = isBelow || !ease[one] ? 0 : ease[other] ? back / 2 : back
    const shareB = back - shareA
    shift(joints, a, shareA, x, y, z)
    shift(joints, b, -shareB, x, y, z)
  }
}

/** Moves a joint by a share of a way. */
export function shift(
  joints: Float32Array,
  at: number,
  share: number,
  x: number,
  y: number,
  z: number,
): void {
  joints[at] += share * x
  joints[at + 1] += share * y
  joints[at + 2] += share * z
}
