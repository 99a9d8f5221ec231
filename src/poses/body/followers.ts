import { Vector3 } from 'three'
import type { BodyFollower, BodySegment } from './body-segment'
import type { PoseBody } from './pose-body'

/** How much a skirt's bone below the hip stays behind its thigh. */
const CLOTH_TO_PELVIS = 0.45

/** Cloth hangs from the hip from this far above it, in heights of the body. */
const HIP_CLOTH = 0.02

/**
 * What each loose bone moves with: the first bone of a skirt or a braid goes with the segment it
 * is nearest to. One at the model's origin is a control, not a part of her, and stays.
 */
export function findFollowers(body: PoseBody): Map<number, BodyFollower> {
  const { joints, memberOf, segments, U, height } = body
  const followers = new Map<number, BodyFollower>()
  joints.forEach(({ parent }, i) => {
    const at = body.worldRestOf(i)
    if (memberOf.has(i) || parent >= 0 || at.lengthSq() < 1e-8) return
    const segment = nearest(segments, at)
    const hangs = segment.kind === 'thigh' && at.dot(U) < segment.pivot.dot(U) + HIP_CLOTH * height
    followers.set(i, { segment, toPelvis: hangs ? CLOTH_TO_PELVIS : 0 })
  })
  return followers
}

function nearest(segments: readonly BodySegment[], point: Vector3): BodySegment {
  const distances = segments.map(({ pivot, end }) => distanceToSegment(point, pivot, end))
  return segments[distances.indexOf(Math.min(...distances))]
}

/** From a point to the nearest place on the line from `a` to `b`. */
export function distanceToSegment(point: Vector3, a: Vector3, b: Vector3): number {
  const axis = b.clone().sub(a)
  const along = point.clone().sub(a).dot(axis) / Math.max(axis.lengthSq(), 1e-12)
  return point.distanceTo(new Vector3().copy(a).addScaledVector(axis, Math.min(1, Math.max(0, along))))
}
