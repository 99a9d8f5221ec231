import type { Side } from '../../skeleton/sides'
import { smoother } from '../../skeleton/talk-smooth'

/**
 * What beats move in an arm, degrees: `elbow` lifts the hand, `wrist` bends it toward the palm, `pron` turns the
 * palm up, `out` takes the upper arm away from her side and `fwd` forward.
 */
export interface ArmBeat {
  elbow: number
  wrist: number
  pron: number
  out: number
  fwd: number
}

/** How a channel moves: its value at full preparation and at the apex, degrees. */
type Swing = readonly [prep: number, apex: number]

interface Variant {
  /** 0 for the head alone. */
  readonly arms: 0 | 1 | 2
  readonly channels: Readonly<Partial<Record<keyof ArmBeat, Swing>>>
  /** How readily it is drawn. */
  readonly weight: number
}

export type BeatVariant = 'down' | 'palm' | 'chop' | 'sweep' | 'nod'

/** The strokes she has. None moves the wrist: it trails the elbow. */
export const VARIANTS: Readonly<Record<BeatVariant, Variant>> = Object.freeze({
  down: { arms: 1, channels: { elbow: [8, -11], fwd: [1.5, -3] }, weight: 1.3 },
  palm: { arms: 1, channels: { elbow: [3, 5], pron: [0, 13], out: [0, 4] }, weight: 1 },
  chop: { arms: 2, channels: { elbow: [6, -8], fwd: [1, -2] }, weight: 0.5 },
  sweep: { arms: 1, channels: { elbow: [4, 3], pron: [0, 7], out: [-1.5, 6] }, weight: 0.7 },
  nod: { arms: 0, channels: {}, weight: 0.55 },
})

/** The upper arm runs this much ahead of the forearm, seconds. */
export const SHOULDER_LEAD = 0.04

/** The wrist bends by `gain` for each degree that the elbow moved over the last `lag` seconds. */
export const TRAIL = Object.freeze({ lag: 0.07, gain: 0.18 })

/** Each arm's share of a stroke with both. */
const BOTH_ARMS = 0.7
/** How much of the arms' beats a phrase rest takes away. */
const CALM = 0.85
/** Share of its recoil after which a stroke has swung back furthest, and how far that is. */
const REBOUND = Object.freeze({ at: 0.6, size: -0.12 })

/** Radians at a full stroke. */
const HEAD = Object.freeze({ nod: 0.055, lift: 0.012, roll: 0.012, yaw: 0.01 })
const TORSO = Object.freeze({ lean: 0.022, sway: 0.01 })

/** One planned stroke. Times are seconds on the caller's clock. */
export interface BeatStroke {
  readonly apex: number
  /** The stressed syllable it serves. */
  readonly stress: number
  /** How much the apex comes ahead of it. */
  readonly lead: number
  readonly prep: number
  readonly recoil: number
  /** A factor on the variant's degrees. */
  readonly amp: number
  readonly variant: BeatVariant
  readonly side: Side | 'both' | 'none'
  readonly strength: number
  /** How much of a nod it carries, 0 to 1. */
  readonly nod: number
  readonly lean: number
  /** Strokes in a row on this side, this one included. */
  readonly run: number
  /** -1 to 1, so that no two nods are alike. */
  readonly jitter: { readonly roll: number; readonly yaw: number }
}

/** What the beats add to her at one moment. Arms in degrees, head and torso in radians. */
export interface BeatSample {
  readonly l: ArmBeat
  readonly r: ArmBeat
  /** A positive pitch nods down. */
  readonly head: { pitch: number; yaw: number; roll: number }
  /** Lean goes forward, sway to her left. */
  readonly torso: { lean: number; sway: number }
  /** How much a phrase rest calms her arms, 0 to 1. */
  rest: number
}

/** How much of a stroke's preparation and of its apex shows. */
export interface StrokeWeights {
  prep: number
  stroke: number
}

export function stillSample(): BeatSample {
  const arm = (): ArmBeat => ({ elbow: 0, wrist: 0, pron: 0, out: 0, fwd: 0 })
  return {
    l: arm(),
    r: arm(),
    head: { pitch: 0, yaw: 0, roll: 0 },
    torso: { lean: 0, sway: 0 },
    rest: 0,
  }
}

/** The stroke's weights at `t`: it lifts, strikes at the apex, swings back a little past rest and settles. */
export function strokeCurve(
  { apex, prep, recoil }: Pick<BeatStroke, 'apex' | 'prep' | 'recoil'>,
  t: number,
  into: StrokeWeights = { prep: 0, stroke: 0 },
): StrokeWeights {
  const start = apex - prep
  const ready = apex - 0.35 * prep
  const back = apex + REBOUND.at * recoil
  const end = apex + recoil
  into.prep = 0
  into.stroke = 0
  if (t <= start || t >= end) return into
  if (t < ready) into.prep = glide(t, start, 0, ready, 1)
  else if (t < apex) {
    into.prep = glide(t, ready, 1, apex, 0)
    into.stroke = glide(t, ready, 0, apex, 1)
  } else if (t < back) into.stroke = glide(t, apex, 1, back, REBOUND.size)
  else into.stroke = glide(t, back, REBOUND.size, end, 0)
  return into
}

/** What all the strokes add at `t`, with her arms calmed by `rest` and her wrists stiff. Overwrites `into`. */
export function sampleStrokes(
  strokes: readonly BeatStroke[],
  t: number,
  rest: number,
  into: BeatSample,
): void {
  clear(into.l)
  clear(into.r)
  clear(into.head)
  clear(into.torso)
  into.rest = rest
  for (const stroke of strokes) addStroke(stroke, t, into)
  calm(into.l, 1 - CALM * rest)
  calm(into.r, 1 - CALM * rest)
}

const forearm: StrokeWeights = { prep: 0, stroke: 0 }
const shoulder: StrokeWeights = { prep: 0, stroke: 0 }

function addStroke(stroke: BeatStroke, t: number, { l, r, head, torso }: BeatSample): void {
  const { side, amp, nod, lean, jitter } = stroke
  strokeCurve(stroke, t, forearm)
  strokeCurve(stroke, t + SHOULDER_LEAD, shoulder)
  if (side === 'l' || side === 'both') addArm(stroke, side === 'both' ? BOTH_ARMS : 1, l)
  if (side === 'r' || side === 'both') addArm(stroke, side === 'both' ? BOTH_ARMS : 1, r)
  const nodded = forearm.stroke * nod * amp
  head.pitch += HEAD.nod * nodded - HEAD.lift * forearm.prep * nod * amp
  head.roll += HEAD.roll * nodded * jitter.roll
  head.yaw += HEAD.yaw * nodded * jitter.yaw
  const leant = (0.8 * forearm.stroke + 0.2 * forearm.prep) * lean * amp
  torso.lean += TORSO.lean * leant
  torso.sway += TORSO.sway * leant * jitter.yaw
}

function addArm({ variant, amp }: BeatStroke, share: number, arm: ArmBeat): void {
  const { channels } = VARIANTS[variant]
  for (const channel in channels) {
    const name = channel as keyof ArmBeat
    const swing = channels[name]
    if (!swing) continue
    const weights = name === 'out' || name === 'fwd' ? shoulder : forearm
    arm[name] += (swing[0] * weights.prep + swing[1] * weights.stroke) * amp * share
  }
}

/** From one value to another with neither speed nor acceleration at either end. */
function glide(t: number, from: number, start: number, to: number, end: number): number {
  return start + (end - start) * smoother((t - from) / (to - from))
}

function clear<T extends Record<keyof T, number>>(values: T): void {
  for (const name in values) values[name] = 0 as T[typeof name]
}

function calm(arm: ArmBeat, share: number): void {
  for (const name in arm) arm[name as keyof ArmBeat] *= share
}
