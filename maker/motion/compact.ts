import type { ClipPack, Keyframe } from '../../src/motion/clip'
import {
  CMO_FLAGS,
  CMO_LIMITS,
  CMO_MAGIC,
  CMO_VERSION,
  DROP_SHIFT,
  ESCAPE,
  expandQuats,
  fillBone,
  predicted,
  writeRotation,
} from '../../src/motion/motion-codec'

/**
 * How finely a clip is written: a bone turns by at most 0.03° and moves by at most 0.03 mm, a fraction of a pixel in a
 * portrait. Steps an eighth as long made her clips half as heavy again, mostly with noise.
 */
const STEP = { quat: 2 ** -12, place: 5e-5 }
/** Bits more for the turn of a bone that others are written relative to: its error grows along them. */
const CARRIER_BITS = 1
/**
 * What changes by less than this all through a clip is written once: 0.02°, and 0.12 mm. A bone's place on the bone
 * that carries it comes out of rounded matrices, so it is never still to the last digit.
 */
const STILL = { quat: 1.5e-4, place: 1.2e-4 }
/** The rebuilt quaternion component must stay this large, or its error would grow. */
const SAFE_DROP = 0.4
/** How far a rotation's rows may be from unit length and square to each other. */
const RIGID = 2e-3
/** Keyframes that are looked at to find what carries a bone. */
const SAMPLES = 12

/**
 * Writes a clip in the compact form. Bones that ride on others are written relative to them, which leaves most of them
 * only a turn. It holds turned, moved and mirrored bones; a clip that scales or shears one throws, and must stay JSON.
 */
export function encodeMotionClip(pack: ClipPack): Uint8Array<ArrayBuffer> {
  const { bones, frames } = pack
  const rotations = new PlaneWriter(STILL.quat)
  const translations = new PlaneWriter(STILL.place)
  const escapes: number[] = []
  const references: number[] = []
  /** The clip as it will be read: a relative bone makes up for the errors of what carries it. */
  const read = new Float32Array(frames.length * bones.length * 12)
  const carriers = bones.map((_, b) => carrierOf(frames, b))
  const turnBits = bones.map((_, b) => (carriers.includes(b) ? CARRIER_BITS : 0))
  const flags = bones.map((name, b) => {
    const carrier = carriers[b]!
    const turnStep = STEP.quat / 2 ** turnBits[b]!
    const own = frames.map((frame, f) => {
      const matrix = frame.slice(b * 12, b * 12 + 12)
      if (carrier < 0) return matrix
      const at = (f * bones.length + carrier) * 12
      return relative(read.subarray(at, at + 12), matrix)
    })
    const { quats, sign } = rotationTrack(own, name)
    const drop = steadyComponent(quats)
    const places = own.flatMap((matrix) => [matrix[3]!, matrix[7]!, matrix[11]!])
    if (!places.every((value) => Math.abs(value) < CMO_LIMITS.value)) throw unfit(name, 'lies out of range')
    const stored = drop < 0 ? quats : withoutComponent(quats, drop)
    const turns = rotations.track(stored, drop < 0 ? 4 : 3, turnStep, escapes)
    const moves = translations.track(places, 3, STEP.place, escapes)
    const readTurns =
      drop < 0 ? turns.map((value) => value * turnStep) : expandQuats(turns, turns.length / 3, drop, turnStep)
    const readMoves = moves.map((value) => value * STEP.place)
    fillBone(read, bones.length, frames.length, b, sign, readTurns, readMoves, carrier)
    if (carrier >= 0) pushVarint(references, carrier)
    return (
      (turns.length > 4 ? CMO_FLAGS.rotation : 0) |
      (moves.length > 3 ? CMO_FLAGS.translation : 0) |
      (sign < 0 ? CMO_FLAGS.negate : 0) |
      (carrier < 0 ? 0 : CMO_FLAGS.relative) |
      (drop < 0 ? 0 : CMO_FLAGS.three | (drop << DROP_SHIFT))
    )
  })

  const header = new TextEncoder().encode(
    JSON.stringify({
      format: 'cmo',
      version: CMO_VERSION,
      frameCount: frames.length,
      quatStep: STEP.quat,
      posStep: STEP.place,
      clip: { ...pack, frames: null },
    }),
  )
  const length = new Uint8Array(4)
  new DataView(length.buffer).setUint32(0, header.length, true)
  const parts = [
    new TextEncoder().encode(CMO_MAGIC),
    length,
    header,
    flags,
    turnBits.map((bits) => bits << 4),
    references,
    ...rotations.planes(),
    ...translations.planes(),
    escapes,
  ]
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of parts) {
    bytes.set(part, at)
    at += part.length
  }
  return bytes
}

const unfit = (bone: string, reason: string) =>
  new Error(`This clip does not fit the compact form: ${bone} ${reason}`)

/**
 * The bone before it on which a bone keeps its place, or -1. Of several, the one on which it turns least. Bones that
 * hang side by side in the file still move like the body they belong to.
 */
function carrierOf(frames: readonly Keyframe[], bone: number): number {
  const count = Math.min(SAMPLES, frames.length)
  const samples = Array.from({ length: count }, (_, k) => frames[Math.floor((k * frames.length) / count)]!)
  const matrixOf = (frame: Keyframe, b: number) => frame.slice(b * 12, b * 12 + 12)
  let best = { carrier: -1, turns: Number.POSITIVE_INFINITY }
  for (let carrier = -1; carrier < bone; carrier++) {
    const own = samples.map((frame) => {
      const matrix = matrixOf(frame, bone)
      return carrier < 0 ? matrix : relative(matrixOf(frame, carrier), matrix)
    })
    const spread = (k: number) => {
      const values = own.map((matrix) => matrix[k]!)
      return Math.max(...values) - Math.min(...values)
    }
    if (Math.max(spread(3), spread(7), spread(11)) > STILL.place) continue
    const turns = [0, 1, 2, 4, 5, 6, 8, 9, 10].reduce((sum, k) => sum + spread(k), 0)
    if (turns < best.turns - STILL.quat) best = { carrier, turns }
  }
  return best.carrier
}

/** A 3x4 matrix as seen from another, whose rotation part is square. */
function relative(from: ArrayLike<number>, m: ArrayLike<number>): number[] {
  const out: number[] = []
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 4; column++) {
      let sum = 0
      for (let k = 0; k < 3; k++) {
        const value = m[k * 4 + column]! - (column === 3 ? from[k * 4 + 3]! : 0)
        sum += from[k * 4 + row]! * value
      }
      out.push(sum)
    }
  }
  return out
}

/** Collects the values of all tracks of one kind. */
class PlaneWriter {
  private readonly low: number[] = []
  private readonly high: number[] = []

  constructor(private readonly still: number) {}

  /** Writes one track and gives its whole numbers: those of a single keyframe when it keeps still. */
  track(values: readonly number[], components: number, step: number, escapes: number[]): Float64Array {
    const whole = Float64Array.from(this.stillness(values, components) ?? values, (value) =>
      Math.round(value / step),
    )
    for (let c = 0; c < components; c++) {
      let before = 0
      let last = 0
      for (let f = 0; f < whole.length / components; f++) {
        const value = whole[f * components + c]!
        this.correction(value - predicted(f, last, before), escapes)
        before = last
        last = value
      }
    }
    return whole
  }

  planes(): number[][] {
    return [this.low, this.high]
  }

  /** The middle of every component, when none of them leaves it. */
  private stillness(values: readonly number[], components: number): number[] | null {
    const middles: number[] = []
    for (let c = 0; c < components; c++) {
      const track = values.filter((_, k) => k % components === c)
      const [least, most] = [Math.min(...track), Math.max(...track)]
      if (most - least > 2 * this.still) return null
      middles.push((least + most) / 2)
    }
    return middles
  }

  private correction(difference: number, escapes: number[]): void {
    const zigzag = difference < 0 ? -2 * difference - 1 : 2 * difference
    const stored = Math.min(zigzag, ESCAPE)
    this.low.push(stored & 255)
    this.high.push(stored >> 8)
    if (stored === ESCAPE) pushVarint(escapes, zigzag)
  }
}

function pushVarint(out: number[], value: number): void {
  let rest = value
  for (; rest > 127; rest = Math.floor(rest / 128)) out.push((rest % 128) + 128)
  out.push(rest)
}

/** One bone's turns as quaternions that never jump to their negative, and whether it is mirrored. */
function rotationTrack(matrices: readonly Keyframe[], name: string): { quats: number[]; sign: number } {
  const sign = determinant(matrices[0]!) < 0 ? -1 : 1
  const quats: number[] = []
  for (const matrix of matrices) {
    const quat = quaternionOf(matrix, sign)
    if (!quat) throw unfit(name, 'is scaled or sheared')
    const last = quats.slice(-4)
    const turned = last.reduce((dot, value, c) => dot + value * quat[c], 0) < 0
    quats.push(...(turned ? quat.map((value) => -value) : quat))
  }
  return { quats, sign }
}

function determinant(m: Keyframe): number {
  const [a, b, c, , d, e, f, , g, h, i] = m
  return a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g)
}

/** The unit quaternion of a 3x4 matrix, or nothing when the matrix is not a plain rotation. */
function quaternionOf(m: Keyframe, sign: number): number[] | undefined {
  const entry = (row: number, column: number) => sign * m[row * 4 + column]!
  const [xx, yy, zz] = [entry(0, 0), entry(1, 1), entry(2, 2)]
  // Each sum is four times the square of one component; the largest gives the best root.
  const squares = [1 + xx - yy - zz, 1 - xx + yy - zz, 1 - xx - yy + zz, 1 + xx + yy + zz]
  const largest = squares.indexOf(Math.max(...squares))
  const products = [
    [squares[0], entry(1, 0) + entry(0, 1), entry(0, 2) + entry(2, 0), entry(2, 1) - entry(1, 2)],
    [entry(1, 0) + entry(0, 1), squares[1], entry(2, 1) + entry(1, 2), entry(0, 2) - entry(2, 0)],
    [entry(0, 2) + entry(2, 0), entry(2, 1) + entry(1, 2), squares[2], entry(1, 0) - entry(0, 1)],
    [entry(2, 1) - entry(1, 2), entry(0, 2) - entry(2, 0), entry(1, 0) - entry(0, 1), squares[3]],
  ][largest]
  if (!products) return
  const length = Math.hypot(...products)
  const quat = products.map((value) => value / length)
  const rebuilt = new Float64Array(12)
  writeRotation(rebuilt, quat, 0, 1)
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 3; column++) {
      if (!(Math.abs(rebuilt[row * 4 + column] - entry(row, column)) < RIGID)) return
    }
  }
  return quat
}

/** The component that is safe to leave out: large, and of one sign throughout. Else -1. */
function steadyComponent(quats: readonly number[]): number {
  const least = [0, 1, 2, 3].map((c) => {
    const sign = Math.sign(quats[c])
    let smallest = 1
    for (let k = c; k < quats.length; k += 4) smallest = Math.min(smallest, sign * quats[k])
    return smallest
  })
  const best = Math.max(...least)
  return best >= SAFE_DROP ? least.indexOf(best) : -1
}

/** The other three components, of the sign that makes the left-out one positive. */
function withoutComponent(quats: readonly number[], drop: number): number[] {
  const sign = Math.sign(quats[drop])
  return quats.filter((_, k) => k % 4 !== drop).map((value) => sign * value)
}
