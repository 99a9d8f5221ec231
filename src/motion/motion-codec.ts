import { isRecord } from '../skeleton/record'
import type { ClipPack } from './clip'

/**
 * The compact form of a motion clip: the pack's fields as JSON, then every bone's track as 16-bit
 * corrections to a straight-line prediction. Low and high bytes stand in planes of their own,
 * because that compresses well. All numbers are little-endian.
 *
 *   magic · header length (u32) · header (JSON) · flags · precisions · references
 *   · rotation bytes (low, high) · translation bytes (low, high) · escapes
 */

export const CMO_MAGIC = 'CMO2'
export const CMO_VERSION = 2

export const CMO_LIMITS = Object.freeze({
  headerBytes: 2 ** 22,
  bones: 4096,
  frames: 10000,
  /** Bones times frames: 48 MiB once decoded. */
  samples: 2 ** 20,
  /** Metres, exclusive. */
  value: 10000,
})

/** What a bone's flag byte says. Bits 5 and 6 name the component left out of a three-part quaternion. */
export const CMO_FLAGS = Object.freeze({
  /** The rotation changes: one value a frame instead of one for all. */
  rotation: 1,
  translation: 2,
  /** The rotation part is mirrored. */
  negate: 4,
  /** The bone's matrix is relative to another bone's. */
  relative: 8,
  /** Three quaternion components are stored, the fourth is rebuilt. */
  three: 16,
})

/** Where a flag names the component that is left out. */
export const DROP_SHIFT = 5
const MAX_QUAT_STEP = 1 / 64
const MAX_POS_STEP = 0.01 // metres
const MIN_STEP = 1e-9
/** In both planes: the value stands among the escapes. */
export const ESCAPE = 0xffff

const fail = (reason: string) => new Error(`Invalid motion clip (${reason})`)

/**
 * Reads a compact clip. Every length and value is checked before it is used and no byte outside
 * the file is read; a flawed file throws. Of the pack's own fields only the bones and frames are
 * checked here. The keyframes are views of one block.
 */
export function decodeMotionClip(source: ArrayBuffer | ArrayBufferView): ClipPack {
  const bytes = bytesOf(source)
  const { header, end } = readHeader(bytes)
  const { clip, frameCount } = header
  const count = clip.bones.length

  const flags = take(bytes, end, count)
  if (flags.some((flag) => flag & 128 || (flag & 96 && !(flag & CMO_FLAGS.three)))) throw fail('flags')
  const precisions = take(bytes, end + count, count)

  const varints = new Varints(bytes, end + 2 * count)
  const references = new Int32Array(count).fill(-1)
  for (let b = 0; b < count; b++) {
    if (!(flags[b] & CMO_FLAGS.relative)) continue
    const reference = varints.next()
    if (reference >= count || reference === b) throw fail('reference')
    references[b] = reference
  }
  const order = referenceOrder(references)
  if (!order) throw fail('reference loop')

  let rotationValues = 0
  let translationValues = 0
  for (const flag of flags) {
    rotationValues += rotationFrames(flag, frameCount) * storedComponents(flag)
    translationValues += translationFrames(flag, frameCount) * 3
  }
  const planes = take(bytes, varints.at, 2 * (rotationValues + translationValues))
  const escapes = new Varints(bytes, varints.at + planes.length)
  const rotationPlanes = new Planes(planes.subarray(0, 2 * rotationValues), escapes)
  const translationPlanes = new Planes(planes.subarray(2 * rotationValues), escapes)

  const rotations: Float64Array[] = []
  const translations: Float64Array[] = []
  for (let b = 0; b < count; b++) {
    const flag = flags[b]
    const rotationStep = header.quatStep / 2 ** (precisions[b] >> 4)
    const translationStep = header.posStep / 2 ** (precisions[b] & 15)
    const turns = rotationPlanes.track(rotationFrames(flag, frameCount), storedComponents(flag))
    rotations.push(quaternions(turns, flag, rotationStep))
    const moves = translationPlanes.track(translationFrames(flag, frameCount), 3)
    translations.push(metres(moves, translationStep))
  }
  if (escapes.at !== bytes.length) throw fail('trailing bytes')

  const data = new Float32Array(frameCount * count * 12)
  for (const b of order) {
    const sign = flags[b] & CMO_FLAGS.negate ? -1 : 1
    fillBone(data, count, frameCount, b, sign, rotations[b], translations[b], references[b])
  }
  // Assigning keeps the field's place among the header's keys.
  clip.frames = Array.from({ length: frameCount }, (_, f) =>
    data.subarray(f * count * 12, (f + 1) * count * 12),
  )
  return clip
}

/**
 * The order in which each relative bone comes after the bone it is relative to, or null when the
 * references loop. One entry a bone: the index it is relative to, or -1.
 */
export function referenceOrder(references: ArrayLike<number>): number[] | null {
  const FRESH = 0
  const WALKING = 1
  const DONE = 2
  const state = new Uint8Array(references.length)
  const order: number[] = []
  for (let start = 0; start < references.length; start++) {
    const walk: number[] = []
    for (let b = start; b >= 0 && state[b] !== DONE; b = references[b]) {
      if (state[b] !== FRESH) return null
      state[b] = WALKING
      walk.push(b)
    }
    for (const b of walk.reverse()) {
      state[b] = DONE
      order.push(b)
    }
  }
  return order
}

/**
 * Full quaternions (x, y, z, w, one after another) from three stored integers each.
 * `drop` is the component left out, which is never negative.
 */
export function expandQuats(
  values: ArrayLike<number>,
  count: number,
  drop: number,
  step: number,
): Float64Array {
  const quats = new Float64Array(count * 4)
  for (let k = 0; k < count; k++) {
    let rest = 1
    for (let c = 0, from = k * 3; c < 4; c++) {
      if (c === drop) continue
      const value = values[from++] * step
      quats[k * 4 + c] = value
      rest -= value * value
    }
    quats[k * 4 + drop] = Math.sqrt(Math.max(0, rest))
  }
  return quats
}

/**
 * Writes one bone's matrices into the block of all keyframes. A track of a single rotation or
 * translation serves every frame. The matrices of `reference` (or -1) must already stand there:
 * they are read as stored, in 32 bits, so that a writer gets the same numbers.
 */
export function fillBone(
  data: Float32Array,
  bones: number,
  frames: number,
  bone: number,
  sign: number,
  rotations: ArrayLike<number>,
  translations: ArrayLike<number>,
  reference: number,
): void {
  const own = new Float64Array(12)
  const turning = rotations.length > 4
  const moving = translations.length > 3
  for (let f = 0; f < frames; f++) {
    writeRotation(own, rotations, turning ? f * 4 : 0, sign)
    const t = moving ? f * 3 : 0
    own[3] = translations[t]
    own[7] = translations[t + 1]
    own[11] = translations[t + 2]
    const to = (f * bones + bone) * 12
    if (reference < 0) data.set(own, to)
    else writeProduct(data, to, (f * bones + reference) * 12, own)
  }
}

/** A quaternion as the rotation part of a 3x4 matrix, row after row; `sign` -1 mirrors it. */
export function writeRotation(out: Float64Array, quats: ArrayLike<number>, at: number, sign: number): void {
  const x = quats[at]
  const y = quats[at + 1]
  const z = quats[at + 2]
  const w = quats[at + 3]
  const s = 2 / (x * x + y * y + z * z + w * w)
  out[0] = sign * (1 - s * (y * y + z * z))
  out[1] = sign * s * (x * y - w * z)
  out[2] = sign * s * (x * z + w * y)
  out[4] = sign * s * (x * y + w * z)
  out[5] = sign * (1 - s * (x * x + z * z))
  out[6] = sign * s * (y * z - w * x)
  out[8] = sign * s * (x * z - w * y)
  out[9] = sign * s * (y * z + w * x)
  out[10] = sign * (1 - s * (x * x + y * y))
}

/** Both are 3x4 matrices, row after row: the one at `from` times `own`. */
function writeProduct(data: Float32Array, to: number, from: number, own: Float64Array): void {
  for (let row = 0; row < 12; row += 4) {
    const a = data[from + row]
    const b = data[from + row + 1]
    const c = data[from + row + 2]
    for (let column = 0; column < 4; column++) {
      const carried = column === 3 ? data[from + row + 3] : 0
      data[to + row + column] = a * own[column] + b * own[4 + column] + c * own[8 + column] + carried
    }
  }
}

interface Header {
  frameCount: number
  quatStep: number
  posStep: number
  clip: ClipPack
}

function bytesOf(source: unknown): Uint8Array {
  if (source instanceof Uint8Array) return source
  if (source instanceof ArrayBuffer) return new Uint8Array(source)
  if (ArrayBuffer.isView(source)) return new Uint8Array(source.buffer, source.byteOffset, source.byteLength)
  throw fail('not bytes')
}

function readHeader(bytes: Uint8Array): { header: Header; end: number } {
  if (bytes.length < 8) throw fail('truncated')
  if (String.fromCharCode(...bytes.subarray(0, 4)) !== CMO_MAGIC) throw fail('magic')
  const length = new DataView(bytes.buffer, bytes.byteOffset).getUint32(4, true)
  const end = 8 + length
  if (length < 2 || length > CMO_LIMITS.headerBytes || end > bytes.length) throw fail('header length')

  const header = parseHeader(bytes.subarray(8, end))
  if (!isRecord(header) || header.format !== 'cmo' || header.version !== CMO_VERSION) throw fail('version')
  const { frameCount, quatStep, posStep, clip } = header
  if (!Number.isInteger(frameCount) || !within(frameCount, 1, CMO_LIMITS.frames)) throw fail('frame count')
  if (!within(quatStep, MIN_STEP, MAX_QUAT_STEP) || !within(posStep, MIN_STEP, MAX_POS_STEP)) {
    throw fail('steps')
  }
  if (!isRecord(clip) || clip.frames !== null || !isNameList(clip.bones)) throw fail('bones')
  const count = clip.bones.length
  if (!within(count, 1, CMO_LIMITS.bones) || count * frameCount > CMO_LIMITS.samples) throw fail('size')
  return { header: { frameCount, quatStep, posStep, clip: clip as unknown as ClipPack }, end }
}

function parseHeader(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    throw fail('header')
  }
}

function isNameList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((name) => typeof name === 'string')
}

function within(value: unknown, least: number, greatest: number): value is number {
  return typeof value === 'number' && value >= least && value <= greatest
}

function take(bytes: Uint8Array, at: number, length: number): Uint8Array {
  if (at + length > bytes.length) throw fail('truncated')
  return bytes.subarray(at, at + length)
}

/** Whole numbers of one to five bytes, seven bits each, the lowest first. */
class Varints {
  constructor(
    private readonly bytes: Uint8Array,
    public at: number,
  ) {}

  next(): number {
    let value = 0
    for (let k = 0; k < 5; k++) {
      if (this.at >= this.bytes.length) throw fail('truncated')
      const byte = this.bytes[this.at++]
      value += (byte & 127) * 128 ** k
      if (byte < 128) {
        if (value > 0xffffffff) break
        return value
      }
    }
    throw fail('varint')
  }
}

/** The values of all tracks of one kind: their low bytes, then their high bytes. */
class Planes {
  private at = 0
  private readonly count: number

  constructor(
    private readonly bytes: Uint8Array,
    private readonly escapes: Varints,
  ) {
    this.count = bytes.length / 2
  }

  /** The next track's whole numbers, frame after frame (the file has component after component). */
  track(frames: number, components: number): Float64Array {
    const values = new Float64Array(frames * components)
    for (let c = 0; c < components; c++) {
      let before = 0
      let last = 0
      for (let f = 0; f < frames; f++) {
        const value = predicted(f, last, before) + this.correction()
        values[f * components + c] = value
        before = last
        last = value
      }
    }
    return values
  }

  private correction(): number {
    const stored = this.bytes[this.at] | (this.bytes[this.at + this.count] << 8)
    this.at++
    const zigzag = stored === ESCAPE ? this.escapes.next() : stored
    return zigzag % 2 ? -(zigzag + 1) / 2 : zigzag / 2
  }
}

/** The value expected at a frame: on a straight line through the two before it. */
export function predicted(frame: number, last: number, before: number): number {
  return frame < 2 ? last : 2 * last - before
}

const rotationFrames = (flag: number, frames: number) => (flag & CMO_FLAGS.rotation ? frames : 1)
const translationFrames = (flag: number, frames: number) => (flag & CMO_FLAGS.translation ? frames : 1)
const storedComponents = (flag: number) => (flag & CMO_FLAGS.three ? 3 : 4)

function quaternions(values: Float64Array, flag: number, step: number): Float64Array {
  const quats =
    flag & CMO_FLAGS.three
      ? expandQuats(values, values.length / 3, (flag >> DROP_SHIFT) & 3, step)
      : values.map((value) => value * step)
  for (let at = 0; at < quats.length; at += 4) {
    const length = quats[at] ** 2 + quats[at + 1] ** 2 + quats[at + 2] ** 2 + quats[at + 3] ** 2
    if (!(length > 0.5 && length < 1.5)) throw fail('quaternion')
  }
  return quats
}

function metres(values: Float64Array, step: number): Float64Array {
  const track = values.map((value) => value * step)
  if (!track.every((value) => Math.abs(value) < CMO_LIMITS.value)) throw fail('translation')
  return track
}
