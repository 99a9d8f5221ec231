import { type Matrix4, Vector3 } from 'three'
import { worldOf } from '../motion/feet/leg-solver'

import { lengthsOf, type WalkingRig } from '../motion/feet/measures'
import type { LimbBones } from '../motion/torso-rig'
import type { Frames } from '../options/frames'
import { otherSide, SIDES, type Side } from '../renderer/rig/sides'
import type { Holds } from './solve/pose-holds'

/** An arm whose wrist is so far below its shoulder hangs, in its own lengths: a hand that rests on her bends it. */
const HANGS = 0.88

/** What stays where it is while she stands at ease: told from where her hands are, for a stance says nothing else of them. */
export function holdsAtEase(rig: WalkingRig, stance: Frames): Holds {
  const world = worldOf(rig, stance)
  const arms = { l: rig.reaches[0], r: rig.reaches[1] }
  const hands: Partial<Record<Side, number>> = {}
  for (const side of SIDES) {
    if (hangs(world, arms[side])) continue
    const { shin, foot } = arms[otherSide(side)]
    hands[side] = nearest(world, arms[side].foot[0], [
      rig.hips,
      rig.chest,
      rig.chain.at(-1)!,
      shin[0],
      foot[0],
    ])
  }
  return { steadiness: 'at ease', hands, feet: { l: null, r: null } }
}

function hangs(world: readonly Matrix4[], arm: LimbBones): boolean {
  const [upper, lower] = lengthsOf(world, arm)
  const drop = world[arm.thigh[0]].elements[13] - world[arm.foot[0]].elements[13]
  return drop > HANGS * (upper + lower)
}

function nearest(world: readonly Matrix4[], hand: number, joints: readonly number[]): number {
  at.setFromMatrixPosition(world[hand])
  const away = joints.map((joint) => at.distanceTo(other.setFromMatrixPosition(world[joint])))
  return joints[away.indexOf(Math.min(...away))]
}

const at = new Vector3()
const other = new Vector3()
