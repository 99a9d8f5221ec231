import { handPlace, RULE, type RulePoint } from '../../options/hand-behind-back'
import { otherSide } from '../../skeleton/sides'

type Side = 'l' | 'r'
const SIDES = ['l', 'r'] as const
type Point = readonly [x: number, y: number, z: number]

/** A stretch of a clip, seconds. */
export type Stretch = readonly [start: number, end: number]

/** The columns of a clip's keyframes that are measured. -1 for a bone that she doesn't have. */
export interface MeasureBones {
  readonly chest: number
  readonly head: number
  /** Upper arm, forearm and hand: where they begin is her shoulder, elbow and wrist. */
  readonly l: ArmColumns
  readonly r: ArmColumns
  readonly rule?: Readonly<Record<RulePoint, number>> | null
  /** Her ankles. */
  readonly feet?: Readonly<Record<Side, number>> | null
}
export interface ArmColumns {
  readonly u: number
  readonly f: number
  readonly k: number
}

/** What a talking clip was measured to be. Lengths are in arms of hers, times in clip seconds. */
export interface ClipFeatures {
  readonly fps: number
  /** Keyframes. */
  readonly n: number
  readonly duration: number
  /** Her arm in the clip's own unit of length. */
  readonly arm: number
  /** Per keyframe 12 numbers: left elbow, left wrist, right elbow, right wrist, each from her chest. */
  readonly P: Float32Array
  /** How `P` changes, a second. */
  readonly V: Float32Array
  /** Per keyframe, how fast the faster of her arms moves. */
  readonly speed: Float32Array
  /** The strokes of her hands. */
  readonly peaks: readonly number[]
  /** Where she isn't talking: a hand at her head, on her other arm, far across her or behind her. */
  readonly blocked: readonly Stretch[]
  /** Per keyframe 6 numbers: left and right ankle. */
  readonly feet: Float32Array | null
  /** From her feet to her chest, unit length. */
  readonly up: Point
}

/** What a wrist may not do in a clip that only talks. In arms of hers. */
const BLOCK = Object.freeze({
  aboveShoulder: 0.12,
  nearHead: 0.26,
  onOtherArm: 0.16,
  /** Closer to the other wrist, it is a hand in her other hand. */
  handInHand: 0.22,
  across: 0.3,
  behind: 0.15,
  /** Added on either side, seconds. */
  pad: 0.3,
})
/** How far out to its own side a wrist still counts as behind her lower back, in arms. */
const OUTWARD = 0.4

/** Strokes of both hands closer together than this are one, seconds. */
const ONE_STROKE = 0.18
/** Half the window over which her hands' speed is smoothed, seconds. */
const SMOOTH = 0.05
/** What an elbow adds to its hand's speed. */
const ELBOW_SHARE = 0.5

/** Measures a clip from its keyframes, each 12 numbers a column with the place at 3, 7 and 11. */
export function clipFeatures(
  frames: readonly Float32Array[],
  fps: number,
  bones: MeasureBones,
): ClipFeatures {
  if (!frames.length) throw new Error('This clip has no keyframes')
  const n = frames.length
  const arm = Math.max(1e-6, (armLength(frames[0], bones.l) + armLength(frames[0], bones.r)) / 2)
  const P = armPlaces(frames, bones, arm)
  const V = velocities(P, n, fps)
  const left = handSpeed(V, n, 0, fps)
  const right = handSpeed(V, n, 6, fps)
  return {
    fps,
    n,
    duration: (n - 1) / fps,
    arm,
    P,
    V,
    speed: left.map((speed, i) => Math.max(speed, right[i])),
    peaks: thin([...findPeaks(left, fps), ...findPeaks(right, fps)].sort((a, b) => a - b)),
    blocked: joinStretches([
      ...findBlocked(frames, fps, bones, arm),
      ...(bones.rule ? lowerBackBlocked(frames, fps, bones.rule) : []),
    ]),
    feet: bones.feet ? anklePlaces(frames, bones.feet, arm) : null,
    up: bones.feet ? upOf(frames[0], bones.feet, bones.chest) : UP,
  }
}

const UP: Point = [0, 1, 0]
const ORIGIN: Point = [0, 0, 0]

function place(frame: Float32Array, column: number): Point {
  if (column < 0) return ORIGIN
  const at = column * 12
  return [frame[at + 3], frame[at + 7], frame[at + 11]]
}

const minus = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const middle = (a: Point, b: Point): Point => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2]
const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2])

function armLength(frame: Float32Array, { u, f, k }: ArmColumns): number {
  const elbow = place(frame, f)
  return distance(place(frame, u), elbow) + distance(elbow, place(frame, k))
}

function armPlaces(
  frames: readonly Float32Array[],
  { chest, l, r }: MeasureBones,
  arm: number,
): Float32Array {
  const P = new Float32Array(frames.length * 12)
  frames.forEach((frame, i) => {
    const from = place(frame, chest)
    ;[l.f, l.k, r.f, r.k].forEach((column, j) => {
      const at = minus(place(frame, column), from)
      P.set([at[0] / arm, at[1] / arm, at[2] / arm], i * 12 + j * 3)
    })
  })
  return P
}

function velocities(P: Float32Array, n: number, fps: number): Float32Array {
  const V = new Float32Array(P.length)
  if (n < 2) return V
  for (let i = 0; i < n; i++) {
    const a = Math.max(0, i - 1)
    const b = Math.min(n - 1, i + 1)
    for (let k = 0; k < 12; k++) V[i * 12 + k] = (P[b * 12 + k] - P[a * 12 + k]) * (fps / (b - a))
  }
  return V
}

/** How fast one hand moves in every keyframe, smoothed. `at` is where its elbow stands among the 12 numbers. */
function handSpeed(V: Float32Array, n: number, at: number, fps: number): Float32Array {
  const length = (i: number) => Math.hypot(V[i], V[i + 1], V[i + 2])
  const raw = Float32Array.from({ length: n }, (_, i) => {
    const elbow = i * 12 + at
    return length(elbow + 3) + ELBOW_SHARE * length(elbow)
  })
  const half = Math.max(1, Math.round(SMOOTH * fps))
  return raw.map((_, i) => {
    const near = raw.subarray(Math.max(0, i - half), i + half + 1)
    return near.reduce((sum, speed) => sum + speed, 0) / near.length
  })
}

function thin(times: readonly number[]): number[] {
  return times.filter((t, i) => i === 0 || t - times[i - 1] >= ONE_STROKE)
}

/** When a speed curve peaks, seconds. A peak stands out from what is around it, and from the one before. */
export function findPeaks(
  speed: ArrayLike<number>,
  fps: number,
  { gap = 0.25, window = 0.3, prominence = 0.2 } = {},
): number[] {
  const values = Array.from(speed)
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  const deviation = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length)
  const reach = Math.round(window * fps)
  const peaks: number[] = []
  let height = 0
  for (let i = 1; i < values.length - 1; i++) {
    const value = values[i]
    if (value < values[i - 1] || value <= values[i + 1] || value <= mean) continue
    const least = Math.min(...values.slice(Math.max(0, i - reach), i + reach + 1))
    if (value - least < prominence * (deviation || 1e-9)) continue
    const close = peaks.length > 0 && i / fps - peaks[peaks.length - 1] < gap
    if (close && value <= height) continue
    if (close) peaks.pop()
    peaks.push(i / fps)
    height = value
  }
  return peaks
}

/** Keyframes that are looked at to tell which way she faces. */
const FRONT_SAMPLES = 60

/** Stretches in which a hand is where no talking hand is. */
export function findBlocked(
  frames: readonly Float32Array[],
  fps: number,
  bones: MeasureBones,
  arm: number,
  pad: number = BLOCK.pad,
): Stretch[] {
  const across = minus(place(frames[0], bones.l.u), place(frames[0], bones.r.u))
  const width = Math.hypot(...across) || 1
  const left: Point = [across[0] / width, across[1] / width, across[2] / width]
  const front = frontSign(frames, bones, forwardOf(left))
  const marked = frames.map((frame) =>
    SIDES.some((side) => isElsewhere(frame, bones, side, { arm, left, front })),
  )
  return runs(marked, fps, pad)
}

/** Level, square to her left. */
function forwardOf(left: Point): Point {
  const length = Math.hypot(left[0], left[2]) || 1
  return [-left[2] / length, 0, left[0] / length]
}

/** Her front is where her hands spend the clip: 1 when `forward` points there, else -1. */
function frontSign(frames: readonly Float32Array[], { l, r }: MeasureBones, forward: Point): 1 | -1 {
  const step = Math.max(1, Math.floor(frames.length / FRONT_SAMPLES))
  let sum = 0
  for (let i = 0; i < frames.length; i += step) {
    const between = middle(place(frames[i], l.u), place(frames[i], r.u))
    for (const { k } of [l, r]) sum += dot(minus(place(frames[i], k), between), forward)
  }
  return sum < 0 ? -1 : 1
}

function isElsewhere(
  frame: Float32Array,
  bones: MeasureBones,
  side: Side,
  { arm, left, front }: { arm: number; left: Point; front: 1 | -1 },
): boolean {
  const own = bones[side]
  const other = bones[otherSide(side)]
  const wrist = place(frame, own.k)
  const shoulder = place(frame, own.u)
  if (wrist[1] - shoulder[1] > BLOCK.aboveShoulder * arm) return true
  if (bones.head >= 0 && distance(wrist, place(frame, bones.head)) < BLOCK.nearHead * arm) return true

  const elbow = place(frame, other.f)
  const otherWrist = place(frame, other.k)
  const toArm = Math.min(toSegment(wrist, place(frame, other.u), elbow), toSegment(wrist, elbow, otherWrist))
  if (toArm < BLOCK.onOtherArm * arm && distance(wrist, otherWrist) > BLOCK.handInHand * arm) return true

  const outward = dot(minus(wrist, place(frame, bones.chest)), left) * (side === 'l' ? 1 : -1)
  if (outward < -BLOCK.across * arm) return true

  const [leftShoulder, rightShoulder] = [place(frame, bones.l.u), place(frame, bones.r.u)]
  const forward = forwardOf(minus(leftShoulder, rightShoulder))
  const ahead = dot(minus(wrist, middle(leftShoulder, rightShoulder)), forward) * front
  return ahead < -BLOCK.behind * arm
}

function toSegment(point: Point, a: Point, b: Point): number {
  const along = minus(b, a)
  const t = Math.min(1, Math.max(0, dot(minus(point, a), along) / (dot(along, along) || 1)))
  return distance(point, [a[0] + along[0] * t, a[1] + along[1] * t, a[2] + along[2] * t])
}

/** Stretches in which a wrist is behind her lower back, or soon will be. */
export function lowerBackBlocked(
  frames: readonly Float32Array[],
  fps: number,
  rule: Readonly<Record<RulePoint, number>>,
  pad: number = BLOCK.pad,
): Stretch[] {
  const columns = Object.entries(rule) as [RulePoint, number][]
  const marked = frames.map((frame) => {
    const points = Object.fromEntries(columns.map(([point, column]) => [point, place(frame, column)]))
    return SIDES.some((side) => {
      const at = handPlace(points, side)
      return at !== null && at.f < RULE.behind && at.u > RULE.low && at.u < RULE.high && at.o < OUTWARD
    })
  })
  return runs(marked, fps, pad)
}

/** The runs of marked keyframes in seconds, each widened by `pad`. */
function runs(marked: readonly boolean[], fps: number, pad: number): Stretch[] {
  const end = (marked.length - 1) / fps
  const found: Stretch[] = []
  for (let i = 0; i < marked.length; i++) {
    if (!marked[i]) continue
    const from = i
    while (marked[i + 1]) i++
    found.push([Math.max(0, from / fps - pad), Math.min(end, i / fps + pad)])
  }
  return joinStretches(found)
}

/** The stretches in order, those that touch or overlap made one. */
export function joinStretches(stretches: readonly Stretch[]): Stretch[] {
  const joined: [number, number][] = []
  for (const [start, end] of [...stretches].sort((a, b) => a[0] - b[0])) {
    const last = joined.at(-1)
    if (last && start <= last[1]) last[1] = Math.max(last[1], end)
    else joined.push([start, end])
  }
  return joined
}

function anklePlaces(
  frames: readonly Float32Array[],
  { l, r }: Readonly<Record<Side, number>>,
  arm: number,
): Float32Array {
  const feet = new Float32Array(frames.length * 6)
  frames.forEach((frame, i) => {
    feet.set([...place(frame, l), ...place(frame, r)], i * 6)
  })
  return feet.map((value) => value / arm)
}

function upOf(frame: Float32Array, { l, r }: Readonly<Record<Side, number>>, chest: number): Point {
  const up = minus(place(frame, chest), middle(place(frame, l), place(frame, r)))
  const length = Math.hypot(...up)
  return length < 1e-6 ? UP : [up[0] / length, up[1] / length, up[2] / length]
}
