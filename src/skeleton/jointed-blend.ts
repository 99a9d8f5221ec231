import { Matrix4 } from 'three'
import { type FrameSource, type Frames, mix, OwnFrame } from './frames'
import { curveQ, curveV } from './joint-curves'
import type { JointTurns, PoseSkeleton } from './pose-skeleton'

/** What a set of frames is as joint turns, and what it has beyond them. */
interface Reading {
  skeleton: PoseSkeleton
  frames: Frames
  joints: JointTurns
  /** What every placed bone has beyond its joint's turn: twist sharing, stretch and shear of the rig itself. By bone index. */
  readonly extras: OwnFrame[]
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
  source: FrameSource,
): Frames {
  if (!skeleton || !blendsJointed(skeleton) || !(t > 0 && t < 1)) return loose
  const from = read(skeleton, a)
  const to = read(skeleton, b)
  const blend = reuse(skeleton)
  blend.joints.root.lerpVectors(from.joints.root, to.joints.root, t)
  blend.joints.turns.forEach((turn, k) => {
    turn.slerpQuaternions(from.joints.turns[k], to.joints.turns[k], t)
  })
  return rebuild(blend, from, to, t, loose, source)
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
  source: FrameSource,
): Frames {
  if (!skeleton?.complete || !(t > 0 && t < 1)) return loose
  const from = read(skeleton, a)
  const to = read(skeleton, b)
  const [j0, j1, j2, j3] = [read(skeleton, a0).joints, from.joints, to.joints, read(skeleton, b1).joints]
  const blend = reuse(skeleton)
  curveV(j0.root, j1.root, j2.root, j3.root, t, blend.joints.root)
  blend.joints.turns.forEach((turn, k) => {
    curveQ(j0.turns[k], j1.turns[k], j2.turns[k], j3.turns[k], t, turn)
  })
  return rebuild(blend, from, to, t, loose, source)
}

/** The frames of a blend whose joints are turned. What it is stays known: most blends go on into another one. */
function rebuild(
  blend: Reading,
  from: Reading,
  to: Reading,
  t: number,
  loose: Frames,
  source: FrameSource,
): Frames {
  const placed = blend.skeleton.place(blend.joints, loose)
  blend.frames = loose.map((frame, i) => {
    const matrix = placed[i]
    if (!matrix) return frame
    const extra = extraOf(blend, i).set(mix(from.extras[i], to.extras[i], t, beyond))
    return source.next().set(matrix.multiply(extra.m))
  })
  return blend.frames
}

const beyond = new Matrix4()

function extraOf({ extras }: Reading, bone: number): OwnFrame {
  extras[bone] ??= new OwnFrame()
  return extras[bone]
}

function read(skeleton: PoseSkeleton, frames: Frames): Reading {
  for (const reading of readings) {
    if (reading.frames !== frames || reading.skeleton !== skeleton) continue
    reading.used = ++uses
    return reading
  }
  const reading = reuse(skeleton)
  reading.frames = frames
  skeleton.readTurns(frames, reading.joints)
  skeleton.place(reading.joints, frames).forEach((rigid, i) => {
    if (rigid) extraOf(reading, i).set(rigid.invert().multiply(frames[i].m))
  })
  return reading
}

/** A reading to be filled, in place of the one that was longest of no use. */
function reuse(skeleton: PoseSkeleton): Reading {
  if (readings.length < KEPT) {
    const reading = { skeleton, frames: [], joints: skeleton.noTurns(), extras: [], used: ++uses }
    readings.push(reading)
    return reading
  }
  let oldest = readings[0]
  for (const reading of readings) if (reading.used < oldest.used) oldest = reading
  if (oldest.skeleton !== skeleton) Object.assign(oldest, { skeleton, joints: skeleton.noTurns() })
  oldest.used = ++uses
  return oldest
}
