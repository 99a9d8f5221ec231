import { Matrix4, Quaternion } from 'three'
import { type Frame, type Frames, mix, ownFrame } from './frames'
import { curveQ, hermite } from './joint-curves'
import type { JointedPose, PoseSkeleton, Rotation } from './pose-skeleton'

/** What a set of frames is as joint turns, and what every body bone has beyond them. */
interface Reading {
  readonly skeleton: PoseSkeleton
  readonly frames: Frames
  readonly pose: JointedPose
  /** Twist sharing, stretch and shear of the rig itself, by bone index. */
  readonly residuals: readonly (Frame | undefined)[]
}

/** Enough for two clips that blend: the keyframes around each moment, and what she came from. */
const KEPT = 24
/**
 * The readings made last, in a ring. Not a `WeakMap`: one that gains poses in every frame makes each
 * short garbage collection take several times as long.
 */
const readings: Reading[] = []
let oldest = 0

/**
 * Two sets of frames blended as joint turns, so that every limb keeps its length all the way.
 * `loose` is the bone-by-bone blend of the same two at `t`: fingers, face and toes come from it, and
 * it is answered itself where the body isn't a complete set of siblings, or at either end.
 * Elsewhere nobody reads its frames of the bones that the skeleton places.
 */
export function jointedBlend(
  skeleton: PoseSkeleton | null | undefined,
  a: Frames,
  b: Frames,
  t: number,
  loose: Frames,
): Frames {
  if (!skeleton || !blendsJointed(skeleton) || !(t > 0 && t < 1)) return loose
  const from = read(skeleton, a)
  const to = read(skeleton, b)
  return rebuild(skeleton, skeleton.between(from.pose, to.pose, t), from, to, t, loose)
}

/** Whether blends between the ends turn her joints: the bones in `placed` then need no blend of their own. */
export const blendsJointed = ({ complete, nestedBody }: PoseSkeleton): boolean => complete && !nestedBody

/**
 * A clip between its keyframes `a` and `b`, curved through the ones before and after them.
 * `loose` is the bone-by-bone curve of the same four at `t`, which a complete skeleton reads only for the
 * bones that it doesn't place.
 */
export function jointedCurve(
  skeleton: PoseSkeleton | null | undefined,
  a0: Frames,
  a: Frames,
  b: Frames,
  b1: Frames,
  t: number,
  loose: Frames,
): Frames {
  if (!skeleton?.complete || !(t > 0 && t < 1)) return loose
  const from = read(skeleton, a)
  const to = read(skeleton, b)
  const poses = [read(skeleton, a0).pose, from.pose, to.pose, read(skeleton, b1).pose] as const
  const rotations: Record<string, Rotation> = {}
  for (const { name } of skeleton.segments) {
    for (let k = 0; k < 4; k++) turnOf(poses[k], name, turns[k])
    rotations[name] = curveQ(turns[0], turns[1], turns[2], turns[3], t, turn).toArray()
  }
  const along = (axis: 0 | 1 | 2) => {
    const [p0, p1, p2, p3] = poses
    return hermite(p0.root[axis], p1.root[axis], p2.root[axis], p3.root[axis], t)
  }
  const pose: JointedPose = { root: [along(0), along(1), along(2)], rotations }
  return rebuild(skeleton, pose, from, to, t, loose)
}

function rebuild(
  skeleton: PoseSkeleton,
  pose: JointedPose,
  from: Reading,
  to: Reading,
  t: number,
  loose: Frames,
): Frames {
  const placed = skeleton.place(pose, loose)
  return loose.map((frame, i) => {
    const matrix = placed[i]
    if (!matrix) return frame
    return ownFrame(matrix.multiply(mix(from.residuals[i]!, to.residuals[i]!, t, residual)))
  })
}

const residual = new Matrix4()

function read(skeleton: PoseSkeleton, frames: Frames): Reading {
  const known = readings.find((reading) => reading.frames === frames && reading.skeleton === skeleton)
  if (known) return known
  const pose = skeleton.read(frames)
  const residuals = skeleton
    .place(pose, frames)
    .map((rigid, i) => rigid && ownFrame(rigid.invert().multiply(frames[i].m)))
  const reading = { skeleton, frames, pose, residuals }
  readings[oldest] = reading
  oldest = (oldest + 1) % KEPT
  return reading
}

const turns = [0, 1, 2, 3].map(() => new Quaternion())
const turn = new Quaternion()

function turnOf(pose: JointedPose, segment: string, out: Quaternion): void {
  const turn = pose.rotations[segment]
  if (turn) out.set(...turn)
  else out.identity()
}
