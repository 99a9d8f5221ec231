import type { Vector3 } from 'three'
import {
  armSamples,
  type BoneTable,
  bodyProxies,
  HEAD_RADIUS,
  type HeadBall,
} from '../../hands/rest/body-clearance'
import type { PoseSkeleton } from '../../skeleton/pose-skeleton'
import { SIDES } from '../../skeleton/sides'
import { alongHer, legLength, type Triple } from '../body/body-numbers'
import type { EditablePose } from '../body/turned-pose'

/** A box that she sits on, in the skeleton's space, metres. */
export interface VirtualSeat {
  readonly centre: Vector3
  /** Across her, up and ahead. */
  readonly size: Triple
}

/** In lengths of her leg: the seat's size, and how far its middle is under her hip joints and ahead of her hips. */
const SEAT = Object.freeze({ size: [0.62, 0.035, 0.5] as Triple, under: 0.094 / 0.87 + 0.0175, ahead: 0.06 })

/** The seat under a pose that sits. */
export function seatUnder(skeleton: PoseSkeleton, pose: EditablePose): VirtualSeat {
  const leg = legLength(skeleton)
  const solved = skeleton.solve(pose)
  const [left, right] = SIDES.map((side) => solved.get(`thigh.${side}`)!.pivot)
  const centre = left
    .clone()
    .lerp(right, 0.5)
    .add(alongHer(skeleton, [0, -SEAT.under * leg, SEAT.ahead * leg]))
  const [width, height, depth] = SEAT.size
  return { centre, size: [width * leg, height * leg, depth * leg] }
}

/** The air between her back and the wall she leans against, and how far into it nothing is noticed, metres. */
const WALL = Object.freeze({ off: 0.012, slack: 0.002 })

/** How far back a wall is that the rearmost of her body leans against: the z of its front in the model's space, metres. */
export function wallBehind(body: BoneTable, head: HeadBall): number {
  const backs = bodyProxies(body, head, head.radius / HEAD_RADIUS).map(
    ({ a, b, ra, rb }) => Math.min(a.z, b.z) - Math.max(ra, rb),
  )
  return Math.min(...backs) - WALL.off
}

/** Throws, in words for whoever wrote the pose, for hands that are in the wall. */
export function assertOffWall(body: BoneTable, wall: number): void {
  const inside = SIDES.some((side) =>
    armSamples(body, side, 1).some(({ at, radius }) => at.z - radius < wall - WALL.slack),
  )
  if (!inside) return
  throw new Error(
    'That hand position would pass through the virtual wall. Bring the hands forward or choose a free-standing pose.',
  )
}
