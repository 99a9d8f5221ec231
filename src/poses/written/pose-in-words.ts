import { MathUtils } from 'three'
import type { Side } from '../../skeleton/sides'
import type { Triple } from '../body/body-numbers'
import { DEG } from '../body/joint-angles'
import { HEAD_AHEAD, type HeadTurn } from '../held-pose'
import type { ArmKind } from './arm-kinds'
import type { GeneratedGeometry } from './pose-in-numbers'

/** Where an arm can be told to go: somewhere by itself, or onto her. */
export type ArmPlace = 'keep' | 'relaxed' | ArmKind | 'head' | 'hip' | 'lap' | 'waist'

/** Hands that her artist made for her, by the words they are found by. */
export const HAND_SHAPES = Object.freeze({
  peace: /\bpeace\b/i,
  point: /\bpoint\b/i,
  thumbsup: /\bthumbs? *up\b/i,
  fist: /\bfist\b/i,
})

export type HandShape = keyof typeof HAND_SHAPES

/** One arm of a pose in words. */
export interface MadeArm {
  readonly place: ArmPlace
  /** "natural" opens the fingers. */
  readonly hand: 'keep' | 'natural' | HandShape
  /** Outwards, up and ahead, in lengths of the arm. */
  readonly offset: Triple
}

/** How her body is in a pose in words: as it is now, or a stance, deepened or eased, or numbers. */
export type MadeBody =
  | { readonly kind: 'keep' }
  | { readonly kind: 'authored'; readonly id: string }
  | { readonly kind: 'stance'; readonly id: string; readonly amount: number }
  | { readonly kind: 'numbers'; readonly geometry: GeneratedGeometry }

/** A pose in a few words: what her body, each arm and her head do. */
export interface MadePoseSpec {
  readonly body: MadeBody
  readonly arms: Readonly<Record<Side, MadeArm>>
  readonly head: HeadTurn
}

const KEPT: MadeArm = { place: 'keep', hand: 'keep', offset: [0, 0, 0] }

/** The pose that changes nothing. */
export const AS_SHE_IS: MadePoseSpec = {
  body: { kind: 'keep' },
  arms: { l: KEPT, r: KEPT },
  head: HEAD_AHEAD,
}

/** How she stands when nobody asked for anything. */
export const NATURAL: MadePoseSpec = { ...AS_SHE_IS, body: { kind: 'stance', id: 'natural', amount: 0 } }

/** A body that may be chosen for a pose, as it is described to whoever chooses. */
export interface CatalogueEntry {
  readonly id: string
  readonly body: MadeBody
  readonly description: string
}

type Shift = 'keep' | 'reset' | 'higher' | 'lower' | 'wider' | 'closer' | 'forward' | 'back'
type HeadShift = 'keep' | 'center' | 'left' | 'right' | 'more_left' | 'more_right'

/** What somebody decided to change about a pose. Whatever is missing stays. */
export interface PoseDecision {
  /** The id of a catalogue entry. */
  readonly body?: string
  readonly intensity?: 'keep' | 'more' | 'less' | 'reset'
  readonly leftArm?: ArmPlace
  readonly rightArm?: ArmPlace
  readonly leftHand?: MadeArm['hand']
  readonly rightHand?: MadeArm['hand']
  readonly leftShift?: Shift
  readonly rightShift?: Shift
  readonly tilt?: HeadShift
  readonly turn?: HeadShift
  readonly nod?: 'keep' | 'up' | 'down' | 'center'
}

/** How far one decision goes, and all of them together. */
const STEP = Object.freeze({ amount: 0.15, shift: 0.07, tilt: 8 * DEG, turn: 12 * DEG, nod: 10 * DEG })
const MOST = Object.freeze({ amount: 0.3, shift: 0.14, tilt: 15 * DEG, turn: 25 * DEG })

const SHIFTS: Readonly<Partial<Record<Shift, Triple>>> = {
  wider: [1, 0, 0],
  closer: [-1, 0, 0],
  higher: [0, 1, 0],
  lower: [0, -1, 0],
  forward: [0, 0, 1],
  back: [0, 0, -1],
}

/** A pose with a decision carried out. Throws for a body that the catalogue doesn't have. */
export function adjustPose(
  { body, arms, head }: MadePoseSpec,
  decision: PoseDecision,
  catalogue: readonly CatalogueEntry[],
): MadePoseSpec {
  const { leftArm, rightArm, leftHand, rightHand, leftShift, rightShift, tilt, turn, nod } = decision
  const now = chosenBody(body, decision.body, catalogue)
  const own = now !== body && hasOwnArms(now)
  // Whoever gets up has no lap.
  const kept = (arm: MadeArm) => (own || (now !== body && arm.place === 'lap') ? KEPT : arm)
  return {
    body: deepened(now, decision.intensity),
    arms: {
      l: changedArm(kept(arms.l), leftArm, leftHand, leftShift),
      r: changedArm(kept(arms.r), rightArm, rightHand, rightShift),
    },
    head: {
      roll: turned(head.roll, tilt, -STEP.tilt, MOST.tilt),
      yaw: turned(head.yaw, turn, STEP.turn, MOST.turn),
      pitch: !nod || nod === 'keep' ? head.pitch : NODS[nod],
    },
  }
}

/** Her artist's poses come with their arms, and whoever stands by nature lets hers hang. */
const hasOwnArms = (body: MadeBody): boolean =>
  body.kind === 'authored' || (body.kind === 'stance' && body.id === 'natural')

const NODS = { up: STEP.nod, down: -STEP.nod, center: 0 }

function chosenBody(body: MadeBody, id: string | undefined, catalogue: readonly CatalogueEntry[]): MadeBody {
  if (id === undefined) return body
  const entry = catalogue.find((one) => one.id === id)
  if (!entry) throw new Error('That body pose is unavailable')
  return entry.body
}

function deepened(body: MadeBody, intensity: PoseDecision['intensity'] = 'keep'): MadeBody {
  if (body.kind !== 'stance' || intensity === 'keep') return body
  if (intensity === 'reset') return { ...body, amount: 0 }
  const by = intensity === 'more' ? STEP.amount : -STEP.amount
  return { ...body, amount: MathUtils.clamp(body.amount + by, -MOST.amount, MOST.amount) }
}

function changedArm(
  arm: MadeArm,
  place: ArmPlace = 'keep',
  hand: MadeArm['hand'] = 'keep',
  shift: Shift = 'keep',
): MadeArm {
  const placed: MadeArm = {
    ...arm,
    ...(place !== 'keep' && { place, offset: [0, 0, 0] }),
    ...(hand !== 'keep' && { hand }),
  }
  if (shift === 'reset') return { ...placed, offset: [0, 0, 0] }
  const way = SHIFTS[shift]
  if (!way) return placed
  const [x, y, z] = placed.offset.map((v, i) =>
    MathUtils.clamp(v + way[i] * STEP.shift, -MOST.shift, MOST.shift),
  )
  return { ...placed, offset: [x, y, z] }
}

function turned(angle: number, way: HeadShift = 'keep', step: number, most: number): number {
  if (way === 'keep') return angle
  if (way === 'center') return 0
  const by = way.endsWith('left') ? step : -step
  return MathUtils.clamp((way.startsWith('more') ? angle : 0) + by, -most, most)
}
