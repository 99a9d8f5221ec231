import { Matrix4, Vector3 } from 'three'
import { type Frame, type Frames, mix, ownFrame } from './frames'
import { curveQ, curveV } from './joint-curves'
import type { JointTurns, PoseSkeleton } from './pose-skeleton'

/** What every body bone has beyond its joint's turn: twist sharing, stretch and shear of the rig itself, by bone index. */
type Extras = readonly (Frame | undefined)[]

/** What a set of frames is as joint turns, and what it has beyond them. */
interface Reading {
  readonly skeleton: PoseSkeleton
  readonly frames: Frames
  readonly joints: JointTurns
  /** Null until somebody blends a pose that was itself blended. */
  extras: Extras | null
  /** What they come from meanwhile. */
  blend: { readonly from: Extras; readonly to: Extras; readonly t: number } | null
  used: number
}

/** Enough for two clips that blend: the keyframes around each moment, and what she came from. */
const KEPT = 24
/**
 * The readings used last. Not a `WeakMap`: one that gains poses in every frame makes each short garbage
 * collection take several times as long.
 */
const readings: Reading[] = []
let uses = 0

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
  const joints = {
    root: new Vector3().lerpVectors(from.joints.root, to.joints.root, t),
    turns: from.joints.turns.map((turn, k) => turn.clone().slerp(to.joints.turns[k], t)),
  }
  return rebuild(skeleton, joints, from, to, t, loose)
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
  const [j0, j1, j2, j3] = [read(skeleton, a0).joints, from.joints, to.joints, read(skeleton, b1).joints]
  const joints = {
    root: curveV(j0.root, j1.root, j2.root, j3.root, t),
    turns: j1.turns.map((turn, k) => curveQ(j0.turns[k], turn, j2.turns[k], j3.turns[k], t)),
  }
  return rebuild(skeleton, joints, from, to, t, loose)
}

function rebuild(
  skeleton: PoseSkeleton,
  joints: JointTurns,
  from: Reading,
  to: Reading,
  t: number,
  loose: Frames,
): Frames {
  const placed = skeleton.place(joints, loose)
  const blend = { from: extrasOf(from), to: extrasOf(to), t }
  const frames = loose.map((frame, i) => {
    const matrix = placed[i]
    return matrix ? ownFrame(matrix.multiply(mix(blend.from[i]!, blend.to[i]!, t, extra))) : frame
  })
  // Most blends go on into another one, which then needn't take them apart again.
  keep({ skeleton, frames, joints, extras: null, blend, used: ++uses })
  return frames
}

const extra = new Matrix4()

function extrasOf(reading: Reading): Extras {
  const { extras, blend } = reading
  if (extras) return extras
  const { from, to, t } = blend!
  reading.extras = from.map((frame, i) => frame && ownFrame(mix(frame, to[i]!, t)))
  reading.blend = null
  return reading.extras
}

function read(skeleton: PoseSkeleton, frames: Frames): Reading {
  for (const reading of readings) {
    if (reading.frames !== frames || reading.skeleton !== skeleton) continue
    reading.used = ++uses
    return reading
  }
  const joints = skeleton.readTurns(frames)
  const extras = skeleton
    .place(joints, frames)
    .map((rigid, i) => rigid && ownFrame(rigid.invert().multiply(frames[i].m)))
  return keep({ skeleton, frames, joints, extras, blend: null, used: ++uses })
}

/** Keeps a reading in place of the one that was longest of no use. */
function keep(reading: Reading): Reading {
  if (readings.length < KEPT) {
    readings.push(reading)
    return reading
  }
  let least = 0
  for (let k = 1; k < KEPT; k++) if (readings[k].used < readings[least].used) least = k
  readings[least] = reading
  return reading
}
