import { Quaternion } from 'three'
import type { Side } from '../../skeleton/sides'
import type { Ankle, FootReading, Leg, Spot } from './foot-reading'
import type { StepPlan } from './plan'

/** What a foot stands on. */
export type Sole = 'heel' | 'ball'

/** Where a foot is planted: the place of its heel (the ankle's own point) or ball, and the foot's heading. */
export interface Pin extends Spot {
  readonly kind: Sole
}

/** Passed through: the source has it. */
interface Free {
  readonly mode: 'free'
}

export interface Planted {
  readonly mode: 'pin'
  pin: Pin
}

/** Where a foot left the floor. It may still roll on the part that stood there. */
interface Left {
  /** Its ankle then. */
  from: Spot
  pin: Pin | null
}

/** Lifted by the source and joining its swing. Times in seconds. */
export interface Following extends Left {
  readonly mode: 'follow'
  readonly t0: number
  /** How far it has joined the source, 0 to 1; never less than before. */
  k: number
  /** When it was first clear of the floor. */
  upAt: number | null
  /** When it had risen so far that it began to join its source. */
  joinsAt: number | null
  /** The least time it takes to join a source that is far away, seconds. */
  readonly least: number
  /**
   * How high over the floor it was when it was let go, with its blend far above it (metres): it rises from there. Null for
   * a foot that no change of pose kept down.
   */
  readonly left: number | null
}

/** On its way over the floor. Times in seconds. */
export interface Stepping extends Left {
  readonly mode: 'step'
  /** Null while it tracks its source. */
  to: Spot | null
  readonly t0: number
  readonly dur: number
  /** Peak height, metres. */
  readonly lift: number
  /** The change of pose that it belongs to, or null for a step after the source. */
  readonly plan: StepPlan | null
  /** The last step of a change ends exactly on the foot of the pose she changes to. */
  readonly mark: FootReading | null
  /** Where it goes turns with the stage. */
  readonly onStage: boolean
}

/** Moved with the source. */
export interface Carried {
  readonly mode: 'carried'
  /** Where it was when it was handed to its source, and when (seconds). */
  readonly hand: (Spot & { readonly t0: number }) | null
  /** How far it has settled onto its source, 0 to 1. */
  settled: number
}

export type FootHold = Free | Planted | Following | Stepping | Carried

/** One of her feet on the stage. Lengths in metres, times in seconds. */
export interface FootState {
  readonly side: Side
  readonly leg: Leg
  hold: FootHold
  /** The source has this foot on the floor. */
  on: boolean
  /** What it stands on now. */
  kind: Sole
  /** The lowest its ankle and its ball have been in this source. */
  lowA: number
  lowB: number
  /** Its lowest point one frame ago. */
  prevY: number | null
  /** The height of its lowest point over the floor. */
  up: number
  /** How much higher it is than the other foot, or 0. */
  above: number
  falling: boolean
  /** The source ankle's speed, m/s. */
  speed: number
  src: FootReading
  prevSrc: FootReading
  /** How the source's foot is turned. */
  readonly sole: Quaternion
  /** Since when the source stands away from the pin. */
  creep: number | null
  drawn: Ankle | null
  /** The source's foot was turned, so its own leg can't serve. */
  turned: boolean
  /** How far the source was raised to set it on the floor in this frame; less than 0 when lowered. */
  dy: number
  /** How far the blend of a change of pose has it above where it is set. */
  lift: number
  /** How far her pelvis would have to come down for this leg. */
  need: number
}

const NOWHERE: FootReading = Object.freeze({ x: 0, y: 0, z: 0, yaw: 0, ball: null, edge: 0 })

export function newFoot(side: Side, leg: Leg): FootState {
  return {
    side,
    leg,
    hold: { mode: 'free' },
    on: true,
    kind: 'heel',
    lowA: Number.POSITIVE_INFINITY,
    lowB: Number.POSITIVE_INFINITY,
    prevY: null,
    up: 0,
    above: 0,
    falling: false,
    speed: 0,
    src: NOWHERE,
    prevSrc: NOWHERE,
    sole: new Quaternion(),
    creep: null,
    drawn: null,
    turned: false,
    dy: 0,
    lift: 0,
    need: 0,
  }
}
