import { clamp, smoothstep } from '../../skeleton/easing'
import { SIDES } from '../../skeleton/sides'
import { type JointAngles, type SideAngles, swungArm } from '../body/joint-angles'
import { ROM } from '../body/pose-rom'
import type { Route } from './route'

/** How many places of a way are looked at and bent, its end included. */
export const LOOKED_AT = 48

/** So long before and after a place its bend is felt: a long way needn't go round all along for what is in it once (ms). */
const REACH = 800

/** The angles of both sides that may differ from the straight way. */
export const BENDS = 16

/** Degrees by angle, her left side first: see `bentSide` for the order. */
export type Bends = Float64Array

/** Where hip and knee bend among the angles of a side. */
const FOLDS = [4, 7]

/**
 * A way between two poses, like a band from one to the other: straight at first, and bent at one place after another.
 * Its ends stay.
 */
export class BentWay {
  /** By place. */
  bends: readonly Bends[] = Array.from({ length: LOOKED_AT + 1 }, () => new Float64Array(BENDS))
  private readonly here = new Float64Array(BENDS)
  /** Where she was when she began to follow the bends; null when she is to begin. */
  private since: number | null = 0

  /**
   * How far each angle gives way at a place, 0 to 1. Folded otherwise over feet that stay where they are, or over
   * a knee and a foot, a leg would take her hips out from over them, and she would fall.
   */
  readonly gives: readonly Float64Array[]

  constructor(private readonly route: Route) {
    this.gives = this.bends.map((_, place) => {
      const e = place / LOOKED_AT
      const free = 1 - route.share(e, 'feet') - route.share(e, 'knee')
      return Float64Array.from({ length: BENDS }, (_, k) =>
        FOLDS.includes(k % (BENDS / SIDES.length)) ? free : 1,
      )
    })
  }

  /** Bends a way that she is on already. She takes as long to get into the bends as she has gone without them. */
  take(bends: readonly Bends[]): void {
    this.bends = bends
    this.since = null
  }

  /** The pose at a part of the way, 0 to 1. */
  at(e: number): JointAngles {
    this.since ??= e
    const angles = this.around(e, this.shareAt(e))()
    this.route.settle(angles, e)
    return angles
  }

  /** How much of the bends she has at a part of the way. */
  shareAt(e: number): number {
    return this.since ? clamp(e / this.since - 1, 0, 1) : 1
  }

  /**
   * Her joints at a part of the way, or by so much further off the straight way. They don't say where she is.
   * @param share How much of the bends there is.
   */
  around(e: number, share = 1): (further?: Bends) => JointAngles {
    const { route, bends, here } = this
    const i = Math.min(LOOKED_AT - 1, Math.floor(e * LOOKED_AT))
    const part = e * LOOKED_AT - i
    const straight = route.at(e)
    return (further) => {
      for (let k = 0; k < BENDS; k++) {
        here[k] = share * (bends[i][k] + (bends[i + 1][k] - bends[i][k]) * part) + (further?.[k] ?? 0)
      }
      const [l, r] = SIDES.map((side, s) => bentSide(straight[side], here, (s * BENDS) / SIDES.length))
      return { ...straight, l, r }
    }
  }

  /** Bends it at one place, and less and less before and after it, as far as it gives way there. */
  bend(place: number, by: Bends): void {
    const far = (REACH / this.route.duration) * LOOKED_AT
    const [before, after] = [Math.min(place, far), Math.min(LOOKED_AT - place, far)]
    for (let i = Math.ceil(place - before); i < place + after; i++) {
      const share = smoothstep(i < place ? 1 - (place - i) / before : 1 - (i - place) / after)
      for (let k = 0; k < BENDS; k++) this.bends[i][k] += share * this.gives[i][k] * by[k]
    }
  }

  /** Pulls it taut: what is a corner goes, and so does in time what no longer has to be bent. */
  tighten(): void {
    const { bends } = this
    const before = bends.map((bend) => bend.slice())
    for (let i = 1; i < LOOKED_AT; i++) {
      for (let k = 0; k < BENDS; k++) bends[i][k] = (before[i - 1][k] + before[i + 1][k]) / 2
    }
  }
}

function bentSide(angles: SideAngles, bends: Bends, first: number): SideAngles {
  const [forward, out, turn, elbow, flex, abd, rot, knee] = bends.subarray(first)
  const { shoulder, hip } = angles
  const arm = swungArm(shoulder, forward, out)
  return {
    ...angles,
    shoulder: { ...arm, rot: arm.rot + turn },
    elbow: { flex: bent(angles.elbow.flex, elbow, ROM.elbow.flex) },
    hip: { flex: hip.flex + flex, abd: hip.abd + abd, rot: hip.rot + rot },
    knee: { flex: bent(angles.knee.flex, knee, ROM.knee.flex) },
  }
}

/** Bends a joint as far as it goes. One that she has further already stays there. */
const bent = (angle: number, by: number, [least, most]: readonly [number, number]): number =>
  clamp(angle + by, Math.min(least, angle), Math.max(most, angle))
