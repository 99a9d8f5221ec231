import { Matrix4, Quaternion, Vector3 } from 'three'
import { unit } from '../../skeleton/easing'
import type { LimbBones } from '../torso-rig'
import { moveAbout } from './leg-solver'
import type { PoseDraft } from './pose-draft'

/** So far from the middle of a thigh the middle of a hand is beside it, whatever it wears, metres. */
const CLEAR = 0.17
/** A hand that lacks no more than this stays where it is, metres. */
const NEAR = 0.005
/** An arm swings as if it were so long, metres: by a hand close to her shoulder it would fly about. */
const ARM = 0.5

/** A hand and a thigh. */
interface Pair {
  readonly arm: LimbBones
  readonly leg: LimbBones
  /** From her shoulder to where the middle of the thigh is nearest to the hand in the source, metres. */
  readonly at: Vector3
  /** How far along the thigh that is, 0 to 1. */
  share: number
  /** How far they are apart there, metres. */
  apart: number
}

const hand = new Vector3()
const tip = new Vector3()
const hip = new Vector3()
const thigh = new Vector3()
const shoulder = new Vector3()
const arc = new Quaternion()
const move = new Matrix4()

/** Keeps her hands beside a thigh that steps elsewhere than the source has it: they were led round the source's own. */
export class BesideThighs {
  private readonly pairs: readonly Pair[]
  /** The bone at the end of each hand. */
  private readonly ends = new Map<LimbBones, number>()

  constructor(arms: readonly LimbBones[], legs: readonly LimbBones[]) {
    this.pairs = arms.flatMap((arm) =>
      legs.map((leg) => ({ arm, leg, at: new Vector3(), share: 0, apart: 0 })),
    )
  }

  /** Takes a source as it is. */
  read({ world }: PoseDraft): void {
    for (const pair of this.pairs) {
      const { arm, leg, at } = pair
      this.middleOf(world, arm)
      hip.setFromMatrixPosition(world[leg.thigh[0]])
      thigh.setFromMatrixPosition(world[leg.shin[0]]).sub(hip)
      pair.share = unit(at.subVectors(hand, hip).dot(thigh) / thigh.lengthSq())
      pair.apart = at.copy(hip).addScaledVector(thigh, pair.share).distanceTo(hand)
      at.sub(shoulder.setFromMatrixPosition(world[arm.thigh[0]]))
    }
  }

  /**
   * Takes a hand that a thigh nears along with it, by what it lacks to be beside it. A thigh that has gone past lets go
   * of it again. Its way tells where to: pushed straight out of a thigh, hands leapt to its other side. Her arms swing
   * whole: a straight one that had to bend for it threw its elbow out.
   */
  apply(draft: PoseDraft): void {
    const { world } = draft
    for (const { arm, leg, at, share, apart } of this.pairs) {
      shoulder.setFromMatrixPosition(world[arm.thigh[0]])
      hip.setFromMatrixPosition(world[leg.thigh[0]])
      thigh.setFromMatrixPosition(world[leg.shin[0]])
      thigh.lerpVectors(hip, thigh, share)
      const lacks = Math.min(apart, CLEAR) - this.middleOf(world, arm).distanceTo(thigh) - NEAR
      if (lacks <= 0) continue
      thigh.sub(shoulder).sub(at)
      draft.touch(arm)
      hand.setFromMatrixPosition(world[arm.foot[0]]).sub(shoulder).normalize()
      thigh.setLength(lacks).addScaledVector(hand, ARM).normalize()
      move.makeRotationFromQuaternion(arc.setFromUnitVectors(hand, thigh))
      moveAbout(shoulder, shoulder, move)
      for (const i of arm.thigh) world[i].premultiply(move)
      for (const i of arm.shin) world[i].premultiply(move)
      for (const i of arm.foot) world[i].premultiply(move)
    }
  }

  /** The middle of a hand, in `hand`. */
  private middleOf(world: PoseDraft['world'], arm: LimbBones): Vector3 {
    if (!this.ends.has(arm)) this.ends.set(arm, endOf(world, arm))
    hand.setFromMatrixPosition(world[arm.foot[0]])
    return hand.lerp(tip.setFromMatrixPosition(world[this.ends.get(arm)!]), 0.5)
  }
}

/** The bone of a hand that is farthest from its wrist. */
function endOf(world: PoseDraft['world'], { foot }: LimbBones): number {
  const far = (i: number) => hand.distanceTo(thigh.setFromMatrixPosition(world[i]))
  hand.setFromMatrixPosition(world[foot[0]])
  return foot.reduce((a, b) => (far(b) > far(a) ? b : a))
}
