import { Vector3 } from 'three'
import { segmentDistance } from '../../poses/segment-distance'
import type { LimbBones } from '../torso-rig'
import { kneeSide, solveLeg } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** Metres. */
const HAND = Object.freeze({
  /** So far from the middle of a thigh it is beside it, whatever it wears. */
  clear: 0.14,
  /** So much nearer than the source has it nobody sees it. */
  near: 0.015,
})

/** How firmly a hand that a thigh has run into keeps to the side on which the source has it. */
const SIDE = 4

/** A straight arm's elbow goes backwards. */
const BEHIND = Object.freeze(new Vector3(0, 0, -1))

/** A hand and a thigh. */
interface Pair {
  readonly arm: LimbBones
  readonly leg: LimbBones
  /** From the middle of the thigh to the hand in the source, metres. */
  readonly apart: Vector3
}

const wrist = new Vector3()
const tip = new Vector3()
const hip = new Vector3()
const knee = new Vector3()
const apart = new Vector3()

/** Keeps her hands beside a thigh that steps elsewhere than the source has it: they were led round the source's own. */
export class BesideThighs {
  private readonly pairs: readonly Pair[]
  /** The bone at the end of each hand. */
  private readonly ends = new Map<LimbBones, number>()

  constructor(arms: readonly LimbBones[], legs: readonly LimbBones[]) {
    this.pairs = arms.flatMap((arm) => legs.map((leg) => ({ arm, leg, apart: new Vector3() })))
  }

  /** Takes a source as it is. */
  read({ world }: PoseDraft): void {
    for (const pair of this.pairs) this.measure(world, pair, pair.apart)
  }

  /** Puts her hands beside her legs as they are now. */
  apply(draft: PoseDraft): void {
    const { world } = draft
    for (const pair of this.pairs) {
      const { arm } = pair
      const source = pair.apart.length()
      this.measure(world, pair, apart)
      const off = Math.min(HAND.clear, source) - HAND.near - apart.length()
      if (off <= 0) continue
      apart.addScaledVector(pair.apart, (SIDE * off) / source).setLength(off)
      draft.touch(arm)
      solveLeg(world, arm, wrist.add(apart), kneeSide(world, arm) ?? BEHIND)
    }
  }

  /** The shortest way from the middle of a thigh to a hand. Leaves the wrist's place in `wrist`. */
  private measure(world: PoseDraft['world'], { arm, leg }: Pair, out: Vector3): void {
    wrist.setFromMatrixPosition(world[arm.foot[0]])
    if (!this.ends.has(arm)) this.ends.set(arm, endOf(world, arm))
    tip.setFromMatrixPosition(world[this.ends.get(arm)!])
    hip.setFromMatrixPosition(world[leg.thigh[0]])
    knee.setFromMatrixPosition(world[leg.shin[0]])
    const { s, t } = segmentDistance(wrist, tip, hip, knee)
    out.lerpVectors(wrist, tip, s).sub(hip.lerp(knee, t))
  }
}

/** The bone of a hand that is farthest from its wrist. */
function endOf(world: PoseDraft['world'], { foot }: LimbBones): number {
  const far = (i: number) => wrist.distanceTo(tip.setFromMatrixPosition(world[i]))
  return foot.reduce((a, b) => (far(b) > far(a) ? b : a))
}
