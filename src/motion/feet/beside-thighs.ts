import { Vector3 } from 'three'
import { segmentDistance } from '../../poses/segment-distance'
import type { LimbBones } from '../torso-rig'
import { kneeSide, solveLeg } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** So far from the middle of a thigh a hand is beside it, whatever it wears, metres. */
const CLEAR = 0.14
/** A thigh that is so near to where the source has it takes no hand along, metres. */
const NEAR = 0.015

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
/** How far a thigh is from where the source has it. */
const step = new Vector3()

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

  /**
   * Takes her hands along with her legs as they are now. How far depends on the source alone: pushed out of a thigh
   * only once they are in it, they leapt to its other side.
   */
  apply(draft: PoseDraft): void {
    const { world } = draft
    for (const pair of this.pairs) {
      const { arm } = pair
      this.measure(world, pair, step)
      step.subVectors(pair.apart, step)
      const far = step.length()
      const along = Math.min(far, far + CLEAR - pair.apart.length()) - NEAR
      if (along <= 0) continue
      draft.touch(arm)
      solveLeg(world, arm, wrist.add(step.setLength(along)), kneeSide(world, arm) ?? BEHIND)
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
