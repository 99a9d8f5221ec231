import { MathUtils, Vector3 } from 'three'
import type { Avatar3D } from '../../renderer/avatar3d'
import type { BoneRecord, Frames } from '../../skeleton/frames'
import { outwards } from '../../skeleton/sides'

import { PosedBones } from '../posed-bones'
import { solveLimb } from '../solve-limb'
import {
  assertClearance,
  type Clearance,
  clearanceReport,
  HEAD_RADIUS,
  type HeadBall,
} from './body-clearance'
import { type ArmLimb, armMoves, handTurnOf, limbsOf, placesOf, tableOf } from './lay-arm'

/** How far resting hands keep off her, metres: they sway. */
const MARGIN = 0.016
const PASSES = 10
/** A hand nearer to the height of its shoulder than this doesn't hang, metres. */
const HANGS = 0.1
/** How far a hand goes out in one pass, metres: as deep as it is, and some more. */
const NUDGE = Object.freeze({ least: 0.012, most: 0.035, more: 0.009 })
const TOUCH = 1e-6
/** The middle of a head that nobody measured, in the head bone's space, metres. */
const HEAD_CENTRE = new Vector3(0, 0.12, 0)

/** Her head as clearances take it. */
export const headBallOf = ({
  headReferencePoint,
  headRadius,
}: Pick<Avatar3D, 'headReferencePoint' | 'headRadius'>): HeadBall => ({
  offset: headReferencePoint ?? HEAD_CENTRE,
  radius: headRadius || HEAD_RADIUS,
})

/**
 * A stance whose hanging hands are moved out of her hips and thighs, for a body that couldn't be measured. The very
 * frames where nothing had to move. Throws, in words for the user, when there is no room for them.
 */
export function clearRestingHands(bones: readonly BoneRecord[], frames: Frames, head: HeadBall): Frames {
  const posed = new PosedBones(bones).read(frames)
  const table = tableOf(posed)
  const limbs = limbsOf(posed)
  let clearance = clearanceReport(table, head, MARGIN)
  if (clearance.least >= -TOUCH) return frames
  for (let pass = 0; pass < PASSES && clearance.least < -TOUCH; pass++) {
    for (const limb of limbs) nudge(posed, limb, clearance)
    clearance = clearanceReport(table, head, MARGIN)
  }
  assertClearance(table, head, MARGIN)
  const cleared = [...frames]
  for (const { upper, fore, end } of limbs) {
    for (const i of [...upper, ...fore, ...end]) cleared[i] = posed.frameAt(i, posed.matrices[i])
  }
  return cleared
}

function nudge({ matrices }: PosedBones, limb: ArmLimb, { sides, hands }: Clearance): void {
  const { gap } = sides[limb.side]
  const at = placesOf(limb, matrices)
  const { shoulder, elbow, wrist } = at
  if ((gap >= -TOUCH && hands >= -TOUCH) || wrist.y > shoulder.y - HANGS) return
  const out = outwards(limb.side)
  const by = MathUtils.clamp(NUDGE.more - gap, NUDGE.least, NUDGE.most)
  const end = new Vector3(out * by, 0.002, 0.002).add(wrist)
  const pole = new Vector3(out * 0.035, 0, 0.02).add(elbow)
  const joint = new Vector3()
  solveLimb(shoulder, end, pole, [shoulder.distanceTo(elbow), elbow.distanceTo(wrist)], joint, end)
  const hand = handTurnOf(limb, matrices)
  const moves = armMoves(at, { shoulder, elbow: joint, wrist: end }, hand, hand)
  for (const part of ['upper', 'fore', 'end'] as const) {
    for (const i of limb[part]) matrices[i].premultiply(moves[part])
  }
}
