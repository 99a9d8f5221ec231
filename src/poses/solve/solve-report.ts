import { Vector3 } from 'three'
import type { JointAngles } from '../body/joint-angles'
import { type RangeMove, romViolations } from '../body/pose-rom'
import { BodySupport } from './body-support'
import { groundGaps } from './ground-gaps'
import type { Touch } from './pose-contacts'
import type { PoseTask } from './pose-task'
import type { PosedBody } from './posed-body'

/**
 * The verdict on a solved pose. Lengths are centimetres of a 1.7 m body, so that reports of people
 * of any height compare.
 */
export interface SolveReport {
  /** A person could take and hold this pose. */
  readonly ok: boolean
  /** Joints outside their ranges. */
  readonly rom: readonly RangeMove[]
  /** The largest sideways bend of an elbow or a knee (degrees). */
  readonly hinge: number
  /** Her parts that go into each other, by segment. */
  readonly penetrations: readonly { readonly a: string; readonly b: string; readonly depth: number }[]
  readonly belowFloorCm: number
  /** What is to bear her is down. */
  readonly grounded: boolean
  /** How far inside what bears her her weight is, negative outside; null where that doesn't matter. */
  readonly balanceCm: number | null
  /** Every contact, and how far it is from being made. */
  readonly contacts: readonly { readonly part: string; readonly on: string; readonly errorCm: number }[]
  /** Every contact is made. */
  readonly reached: boolean
  /** How far the joints were asked past what a person can do. */
  readonly asked: readonly RangeMove[]
  /** How far the pose is from what was asked, and how strained. */
  readonly natural: number
  /** How many runs the solver made. */
  readonly tries: number
}

/** Metres of a 1.7 m body. */
const DOWN = 0.015
const MADE = 0.03
const UNDER_FLOOR = 0.01

/** She may lean out over what bears her by so much (centimetres of a 1.7 m body). */
const FALLS = -1

/** Judges a placed pose. How natural it is and what it took are the solver's to add. */
export function report(
  angles: JointAngles,
  task: PoseTask,
  posed: PosedBody,
  scale: number,
): Omit<SolveReport, 'natural' | 'tries'> {
  posed.set(angles)
  const { volumes, capsules } = posed
  const cm = (metres: number, decimals: number) => Number(((metres / scale) * 100).toFixed(decimals))
  const rom = romViolations(angles)
  const penetrations = volumes.penetrations(capsules, { slack: task.slack })
  const below = Math.max(0, task.floor - posed.lowest())
  const errors = task.touches.map((touch) => touchError(touch, posed, scale))
  const grounded = task.touches.every((touch, i) => !bears(touch) || errors[i] <= DOWN * scale)
  const support = new BodySupport(posed, task.floor, scale)
  const balanceCm = task.balance ? cm(-support.judged(task.onGround), 2) : null
  return {
    ok:
      rom.length === 0 &&
      penetrations.length === 0 &&
      below <= UNDER_FLOOR * scale &&
      grounded &&
      (balanceCm === null || balanceCm >= FALLS),
    rom,
    hinge: 0, // the solver's elbows and knees can't bend any other way
    penetrations: penetrations.map(({ a, b, depth }) => ({ a, b, depth: cm(depth, 2) })),
    belowFloorCm: cm(below, 2),
    grounded,
    balanceCm,
    contacts: task.touches.map(({ contact: { part, on } }, i) => ({ part, on, errorCm: cm(errors[i], 1) })),
    reached: errors.every((error) => error <= MADE * scale),
    asked: task.asked,
  }
}

/** Whether a contact holds her up. Hands and elbows on the floor only steady her. */
function bears(touch: Touch): boolean {
  return touch.kind === 'ground' && touch.part !== 'hand' && touch.part !== 'elbow'
}

/** How far a contact is from being made (metres). */
function touchError(touch: Touch, posed: PosedBody, scale: number): number {
  if (touch.kind === 'free') return 0
  if (touch.kind === 'ground') {
    const gaps: number[] = []
    groundGaps(posed, touch, scale, gaps)
    return Math.max(...gaps.map(Math.abs))
  }
  const [part, spot, way] = [new Vector3(), new Vector3(), new Vector3()]
  posed.spot(touch.part, part, way)
  posed.touched(touch, spot, way)
  return part.distanceTo(spot.addScaledVector(way, touch.gap))
}

/** How bad a report is: not human is worst, then contacts not made, then the rest of what is wrong. */
export function score(report: SolveReport): number {
  const { ok, reached, penetrations, belowFloorCm, grounded, balanceCm, contacts, natural } = report
  const depth = penetrations.reduce((sum, pair) => sum + pair.depth, 0)
  const short = contacts.reduce((sum, { errorCm }) => sum + Math.max(0, errorCm - 1), 0)
  const fall = Math.max(0, -(balanceCm ?? 0))
  return (
    (ok ? 0 : 1000) +
    (reached ? 0 : 20) +
    4 * (depth + 3 * belowFloorCm + (grounded ? 0 : 5) + fall) +
    0.3 * short +
    3 * natural
  )
}
