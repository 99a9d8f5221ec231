import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES, type Side, sideOf } from '../../skeleton/sides'
import { DEG } from '../body/joint-angles'
import { type EditablePose, TurnedPose } from '../body/turned-pose'
import { lowerBody, moveFoot, moveHand, swingLegUp, twistThigh } from './limb-moves'

const LIFTS = 40
const PLANTS = 24

/** How high over its rest height a standing foot may be and still be meant to stand (metres). */
const HANGING = Object.freeze({ from: 0.008, to: 0.2, near: 0.006, gain: 0.002 })
/** The cosine of her lean up to which she stands upright. */
const UPRIGHT = 0.7
/** A thigh that points up by more than this cosine has its knee drawn up. */
const DRAWN_UP = 0.35

/** The pose grounded, with limbs out of the floor and standing feet on it, and what had to be moved. */
export function onTheFloor(
  skeleton: PoseSkeleton,
  given: EditablePose,
): { pose: EditablePose; lifted: string[] } {
  const lifted = new Set<string>()
  let pose = skeleton.grounded(given)
  for (let step = 0; step < LIFTS; step++) {
    const [deepest] = skeleton
      .sunk(pose)
      .filter(({ segment }) => /^(foot|hand|forearm|shin)/.test(segment))
      .sort((a, b) => b.depth - a.depth)
    if (!deepest) break
    lifted.add(deepest.segment)
    pose = skeleton.grounded(lift(skeleton, pose, deepest))
  }
  for (const side of SIDES) {
    if (!stands(skeleton, pose, side)) continue
    pose = skeleton.grounded(plant(skeleton, pose, side))
    lifted.add(`planted.${side}`)
  }
  return { pose, lifted: [...lifted] }
}

/** Carries a foot that is held up straight down to the floor. */
export function setDown(skeleton: PoseSkeleton, pose: EditablePose, side: Side): EditablePose {
  const by = gapOf(skeleton, pose, side) - HANGING.near
  return moveFoot(skeleton, pose, side, skeleton.up.clone().multiplyScalar(-by))
}

function lift(
  skeleton: PoseSkeleton,
  pose: EditablePose,
  { segment, depth }: { readonly segment: string; readonly depth: number },
): EditablePose {
  const side = sideOf(segment)!
  const up = (most: number) => skeleton.up.clone().multiplyScalar(Math.min(most, depth + 0.002))
  if (segment.startsWith('shin')) {
    const [hip, knee] = ['thigh.l', 'shin.l'].map((name) => skeleton.byName.get(name)!.pivot)
    return swingLegUp(skeleton, pose, side, Math.asin(Math.min(0.3, (depth + 0.002) / hip.distanceTo(knee))))
  }
  if (!segment.startsWith('foot')) return moveHand(skeleton, pose, side, up(0.05))
  const raised = moveFoot(skeleton, pose, side, up(0.04))
  if (new TurnedPose(skeleton, pose).along(`thigh.${side}`).dot(skeleton.up) > DRAWN_UP) return raised
  const sunk = (at: EditablePose) =>
    Math.max(
      0,
      ...skeleton.sunk(skeleton.grounded(at)).map((found) => (found.segment === segment ? found.depth : 0)),
    )
  const [one, other] = [5, -5].map((degrees) => twistThigh(skeleton, pose, side, degrees * DEG))
  const turned = sunk(one) <= sunk(other) ? one : other
  return sunk(turned) < depth - HANGING.gain ? turned : raised
}

/** How far an ankle is over its height at rest (metres). */
function gapOf(skeleton: PoseSkeleton, pose: EditablePose, side: Side): number {
  const foot = `foot.${side}`
  const now = skeleton.solve(skeleton.grounded(pose)).get(foot)!.pivot
  return now.dot(skeleton.up) - skeleton.byName.get(foot)!.pivot.dot(skeleton.up)
}

function stands(skeleton: PoseSkeleton, pose: EditablePose, side: Side): boolean {
  // A foot on its toes has its ankle up, and stands.
  if (pose.feet?.[side] || (pose.support && pose.support !== 'chair')) return false
  const chest = skeleton.solve(pose).get('spine3') ?? skeleton.solve(pose).get('spine5')
  if (skeleton.up.clone().applyQuaternion(chest!.q).dot(skeleton.up) <= UPRIGHT) return false
  const gap = gapOf(skeleton, pose, side)
  return gap >= HANGING.from && gap <= HANGING.to
}

function plant(skeleton: PoseSkeleton, given: EditablePose, side: Side): EditablePose {
  let pose = given
  const down = (at: EditablePose, by: number) =>
    moveFoot(skeleton, at, side, skeleton.up.clone().multiplyScalar(-by))
  for (let step = 0; step < PLANTS; step++) {
    const gap = gapOf(skeleton, pose, side)
    if (gap <= HANGING.near) break
    const lowered = down(pose, Math.min(0.02, gap))
    const closes = (next: EditablePose) => gapOf(skeleton, next, side) < gap - HANGING.gain
    if (closes(lowered)) {
      pose = lowered
      continue
    }
    // On what she sits on she stays.
    if (pose.support) break
    // Her leg is straight already: all of her comes down with it.
    const by = Math.min(0.03, gap)
    const sunk = down(lowerBody(skeleton, pose, by), by)
    if (!closes(sunk)) break
    pose = sunk
  }
  return pose
}
