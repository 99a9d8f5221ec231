import { Matrix4, Quaternion, Vector3 } from 'three'
import { blendBones } from '../options/avatar3d-pose-transition'
import { clamp } from '../skeleton/easing'
import { type Frame, type FrameSource, type Frames, mixShear, type OwnFrame } from '../skeleton/frames'
import { curveQ, curveV } from '../skeleton/joint-curves'
import { blendsJointed, jointedBlend, jointedCurve } from '../skeleton/jointed-blend'
import type { PoseSkeleton } from '../skeleton/pose-skeleton'
import type { Avatar3DMotion } from './avatar3d-motion'
import type { PreparedClip } from './clip'
import { kickClip } from './feet/kick-feet'

/** A keyframe as the clip has it. Good while her next few frames are made. */
export function rawFrame(player: Avatar3DMotion, clip: PreparedClip, index: number): Frames {
  return clip.rawCache.get(index, (source) => {
    let pose = keyframeAt(clip, index, source)
    if (clip.palm !== null) pose = player.layers.hands?.turnPalms(pose, clip) ?? pose
    return player.straightened(clip, pose, index)
  })
}

/** A keyframe with her hands within their range: what every clip but an untouched one plays. Good for as long. */
export function keyframe(player: Avatar3DMotion, clip: PreparedClip, index: number): Frames {
  return clip.cache.get(index, (source) => {
    let pose = keyframeAt(clip, index, source)
    if (kickClip(clip.id)) pose = player.kickFeet?.apply(pose, source) ?? pose
    return player.layers.hands?.foldHands(pose, clip, index) ?? pose
  })
}

/** Of the way between two keyframes: nearer, it is the keyframe. */
const ON_KEY = 1e-6

/**
 * The clip between its keyframes, on a curve through the four around `seconds`, so that it keeps its
 * speed through each keyframe at any display rate.
 */
export function sampleClip(
  skeleton: PoseSkeleton | null,
  clip: PreparedClip,
  seconds: number,
  read: (index: number) => Frames,
  source: FrameSource,
): Frames {
  const last = clip.frames.length - 1
  const position = seconds * clip.fps
  const nearest = Math.round(position)
  // What looks ahead asks for every so manieth keyframe, but for what rounding takes off it.
  if (Math.abs(position - nearest) < ON_KEY) return read(clamp(nearest, 0, last))
  const i = Math.min(last, Math.max(0, Math.floor(position)))
  const t = position - i
  if (t <= 0 || i === last) return read(i)
  const a0 = read(Math.max(0, i - 1))
  const a = read(i)
  const b = read(i + 1)
  const b1 = read(Math.min(last, i + 2))
  const placed = skeleton?.complete ? skeleton.placed : null
  const loose = a.map((frame, k) =>
    placed?.has(k) ? frame : curveFrame(a0[k], a[k], b[k], b1[k], t, source.next()),
  )
  return jointedCurve(skeleton, a0, a, b, b1, t, loose, source)
}

/**
 * The pose a fraction of the way from `a` to `b`, for this frame of hers. Limbs keep their length where she has
 * a jointed body.
 */
export function blendPoses(player: Avatar3DMotion, a: Frames, b: Frames, t: number): Frames {
  if (t >= 1) return b
  if (t <= 0) return a
  const { skeleton, options, scratch } = player
  const placed = skeleton && blendsJointed(skeleton) ? skeleton.placed : undefined
  const loose = blendBones(options.bones, a, b, t, scratch, placed)
  return jointedBlend(skeleton, a, b, t, loose, scratch)
}

/** `pose` with the bones that `over` has a frame for. */
export function overlay(pose: Frames, over: readonly (Frame | null)[] | null): Frames {
  return over ? pose.map((frame, i) => over[i] ?? frame) : pose
}

/** A keyframe as the file has it. */
export function keyframeAt(clip: PreparedClip, index: number, source: FrameSource): Frames {
  const numbers = clip.frames[index]
  return clip.indices.map((column) => source.next().set(rowsToMatrix(numbers, column * 12)))
}

/** Where a bone of hers is in a keyframe, and how it is turned, in its parent's space. */
export function readBone(
  clip: PreparedClip,
  index: number,
  bone: number,
  at: Vector3,
  turn: Quaternion,
): void {
  rowsToMatrix(clip.frames[index], clip.indices[bone] * 12).decompose(at, turn, scale)
}

const matrix = new Matrix4()

/** A bone's matrix out of a keyframe, whose numbers for it begin at `at`. Without an `out`, good until the next call. */
export function rowsToMatrix(rows: Float32Array, at: number, out = matrix): Matrix4 {
  const e = out.elements
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 4; column++) e[column * 4 + row] = rows[at + row * 4 + column]
  }
  e[3] = e[7] = e[11] = 0
  e[15] = 1
  return out
}

const scale = new Vector3()

function curveFrame(a0: Frame, a: Frame, b: Frame, b1: Frame, t: number, out: OwnFrame): Frame {
  curveV(a0.p, a.p, b.p, b1.p, t, position)
  curveQ(a0.q, a.q, b.q, b1.q, t, turn)
  if (a0.s === a.s && a.s === b.s && b.s === b1.s) scale.copy(a.s)
  else curveV(a0.s, a.s, b.s, b1.s, t, scale)
  if (a.residual === b.residual) return out.setParts(position, turn, scale, a.residual)
  return out.set(mixShear(a, b, t, matrix.compose(position, turn, scale)))
}

const position = new Vector3()
const turn = new Quaternion()
