import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three'
import type { RigBones } from '../renderer/rig/rig'
import { namespaceOf } from '../skeleton/bone-names'
import {
  type BoneRecord,
  type Frame,
  type FrameSource,
  type Frames,
  LASTING,
  mix,
  mixFrame,
  type PoseScratch,
  parentSpace,
  parts,
} from '../skeleton/frames'
import { blendsJointed, jointedBlend } from '../skeleton/jointed-blend'
import { PACES } from '../skeleton/paces'
import { PoseSkeleton } from '../skeleton/pose-skeleton'
import { wholeLimbs } from '../skeleton/whole-limbs'
import { FloorKeeper } from './floor-keeper'

/** A blend between two whole poses, timed by how far she turns. */
export interface PoseTransition {
  /** ms */
  readonly duration: number
  /** The largest turn of a rig's pelvis (radians). */
  readonly turnAngle: number
  /**
   * The pose at a fraction that the caller has eased, made of frames from the blend's source. At either end the very ones
   * it leads between.
   */
  readonly sample: (t: number) => Frames
}

/** A bone that hangs from no other bone of the list. */
interface Root {
  readonly i: number
  readonly node: Object3D
  /** The name prefix of the rig it belongs to. */
  readonly scope: string
  readonly space: Matrix4
  readonly inverseSpace: Matrix4
}

/** The roots of one rig under its pelvis's turn, at the start and at the end of the blend. */
interface RigGroup {
  readonly from: Frame
  readonly to: Frame
  readonly members: readonly { readonly root: Root; readonly from: Frame; readonly to: Frame }[]
}

/**
 * Blends one pose into another. Rigs leave pelvis, spine, head and limbs as siblings, which on their
 * own would choose opposite half turns and pull her apart: so they all turn with their pelvis first.
 */
export function createPoseTransition(
  bones: readonly BoneRecord[],
  from: Frames,
  target: Frames,
  rigs: readonly { readonly bones: Pick<RigBones, 'hips'> }[] = [],
  source: FrameSource = LASTING,
): PoseTransition {
  const { roots } = bodyOf(bones)
  const groups = rigs.flatMap((rig) => groupRig(rig.bones.hips, roots, from, target) ?? [])
  const turnAngle = Math.max(0, ...groups.map((group) => group.from.q.angleTo(group.to.q)))
  return {
    duration: Math.max(PACES.blend.least, (turnAngle / Math.PI) * PACES.blend.halfTurn),
    turnAngle,
    sample: (t) => blendTogether(bones, from, target, t, groups, source),
  }
}

/** One moment of such a blend. */
export function poseBetween(
  bones: readonly BoneRecord[],
  from: Frames,
  target: Frames,
  t: number,
  rigs: readonly { readonly bones: Pick<RigBones, 'hips'> }[],
  source: FrameSource,
): Frames {
  const { roots, placed } = bodyOf(bones)
  const isPlaced = roots.every(({ i }) => placed.has(i))
  const groups = isPlaced ? [] : rigs.flatMap((rig) => groupRig(rig.bones.hips, roots, from, target) ?? [])
  return blendTogether(bones, from, target, t, groups, source)
}

function blendTogether(
  bones: readonly BoneRecord[],
  from: Frames,
  target: Frames,
  t: number,
  groups: readonly RigGroup[],
  source: FrameSource,
): Frames {
  if (t <= 0) return from
  if (t >= 1) return target
  const { skeleton, placed } = bodyOf(bones)
  const blend = blendBones(bones, from, target, t, source, placed)
  for (const group of groups) turnTogether(group, t, blend, placed)
  return jointedBlend(skeleton, from, target, t, blend, source)
}

/**
 * The same blend for a body whose feet nobody places: what bears it neither sinks nor floats. One that has to roll over
 * takes its time.
 */
export function keptOnFloor(bones: readonly BoneRecord[], blend: PoseTransition): PoseTransition {
  const floor = keeperOf(bones)
  const [from, to] = [blend.sample(0), blend.sample(1)]
  const way = floor.between(from, to)
  return {
    ...blend,
    duration: Math.max(blend.duration, PACES.blend.halfTurn * (floor.allFours?.rolls(from, to) ?? 0)),
    sample: (t) => (t <= 0 || t >= 1 ? blend.sample(t) : way(t, blend.sample)),
  }
}

/**
 * Lets a joint model drive a blend that still starts and ends exactly on the given frames.
 * What those have beyond the model is handed over on the joints' own clock, so no part of her leads.
 * @param at The model's frames at an eased fraction, made in `scratch` as the blend's own are: good until the next one.
 */
export function onOneClock(
  bones: readonly BoneRecord[],
  at: (e: number) => Frames,
  start: Frames,
  target: Frames,
  scratch: PoseScratch,
): (e: number) => Frames {
  const { skeleton } = bodyOf(bones)
  const first = at(0)
  const last = at(1)
  const differences = first.map((frame, i) => {
    const before = difference(frame, start[i])
    const after = difference(last[i], target[i])
    return (before || after) && { before: before ?? NONE, after: after ?? NONE }
  })
  return (e) => {
    scratch.begin()
    const frames = at(e).map((frame, i) => {
      const extra = differences[i]
      return extra
        ? scratch.next().set(mix(extra.before, extra.after, e, beyond).premultiply(frame.m))
        : frame
    })
    // Handed over by itself, a foot leaves its shin.
    return wholeLimbs(skeleton, start, target, e, frames, scratch)
  }
}

const beyond = new Matrix4()

const NONE = parts(new Matrix4())

function difference(model: Frame, exact: Frame): Frame | null {
  return model === exact ? null : parts(model.m.clone().invert().multiply(exact.m))
}

const NO_BONES: ReadonlySet<number> = new Set()

/**
 * Every bone by itself a fraction of the way between two poses, also while one of them moves on.
 * Those in `except` stay as in `a`, for callers that place them otherwise.
 */
export function blendBones(
  bones: readonly BoneRecord[],
  a: Frames,
  b: Frames,
  t: number,
  source: FrameSource,
  except = NO_BONES,
): Frame[] {
  const { rooted } = bodyOf(bones)
  return a.map((frame, i) => {
    if (frame === b[i] || except.has(i)) return frame
    const via = rooted.has(i) ? null : detour(bones[i].rest.q, frame, b[i])
    const out = source.next()
    if (!via) return mixFrame(frame, b[i], t, out)
    return t < 0.5 ? mixFrame(frame, via, 2 * t, out) : mixFrame(via, b[i], 2 * t - 1, out)
  })
}

/** Up to this cosine of half the angle, the way past a joint's rest is taken though it is the longer one. */
const FARTHEST_WAY = -0.7

/**
 * Where a joint passes half-way, when its shortest way would take it behind its socket: a hind leg
 * that goes from stretched ahead to stretched behind swings under the belly, not through the back.
 */
function detour(rest: Quaternion, from: Frame, to: Frame): Frame | null {
  const [a, b] = [from.q, to.q]
  // A rotation and its negation are the same turn: each is taken on the side of the rest.
  const side = rest.dot(a) < 0 === rest.dot(b) < 0 ? 1 : -1
  const cosine = side * a.dot(b)
  if (cosine >= 0 || cosine < FARTHEST_WAY) return null
  const { p, s, residual } = parts(mix(from, to, 0.5))
  const q = new Quaternion(a.x + side * b.x, a.y + side * b.y, a.z + side * b.z, a.w + side * b.w).normalize()
  return parts(new Matrix4().compose(p, q, s).multiply(residual))
}

function findRoots(bones: readonly BoneRecord[]): Root[] {
  const controlled = new Set<Object3D>(bones.map((bone) => bone.node))
  return bones.flatMap((bone, i) => {
    for (let node = bone.node.parent; node; node = node.parent) if (controlled.has(node)) return []
    const space = parentSpace(bone)
    const scope = namespaceOf(bone.name)
    return { i, node: bone.node, scope, space, inverseSpace: space.clone().invert() }
  })
}

function groupRig(
  hips: Object3D | null,
  roots: readonly Root[],
  from: Frames,
  target: Frames,
): RigGroup | null {
  const anchor = roots.find(({ node }) => isWithin(hips, node))
  const members = roots.filter((root) => root.scope === anchor?.scope)
  if (!anchor || members.length < 2) return null
  const turnIn = (frames: Frames) => rigid(anchor.space.clone().multiply(frames[anchor.i].m))
  const a = turnIn(from)
  const b = turnIn(target)
  const under = (turn: Frame, root: Root, frames: Frames) =>
    parts(turn.m.clone().invert().multiply(root.space).multiply(frames[root.i].m))
  return {
    from: a,
    to: b,
    members: members.map((root) => ({ root, from: under(a, root, from), to: under(b, root, target) })),
  }
}

/** Puts every root of a rig back under the one turn of its pelvis, but for those that her joints place. */
function turnTogether(group: RigGroup, t: number, blend: Frame[], placed: ReadonlySet<number>): void {
  const turn = mix(group.from, group.to, t)
  for (const { root, from, to } of group.members) {
    if (placed.has(root.i)) continue
    blend[root.i] = parts(mix(from, to, t).premultiply(turn).premultiply(root.inverseSpace))
  }
}

function isWithin(node: Object3D | null, ancestor: Object3D): boolean {
  for (let at = node; at; at = at.parent) if (at === ancestor) return true
  return false
}

/** Where a matrix is and how it is turned, without its scale. */
function rigid(matrix: Matrix4): Frame {
  const { p, q } = parts(matrix)
  return parts(new Matrix4().compose(p, q, new Vector3(1, 1, 1)))
}

/** What a bone list is as a body. */
interface Body {
  readonly roots: readonly Root[]
  /** Their indices. */
  readonly rooted: ReadonlySet<number>
  /** Over the authored rest; null where none can be built. */
  readonly skeleton: PoseSkeleton | null
  /** The bones that its joints place where they are turned: those need no blend of their own. */
  readonly placed: ReadonlySet<number>
  readonly floor: FloorKeeper
}

const bodies = new WeakMap<readonly BoneRecord[], Body>()

function bodyOf(bones: readonly BoneRecord[]): Body {
  const known = bodies.get(bones)
  if (known) return known
  const roots = findRoots(bones)
  const skeleton = skeletonOf(bones)
  const rooted = new Set(roots.map(({ i }) => i))
  const placed = skeleton && blendsJointed(skeleton) ? skeleton.placed : NO_BONES
  const body = { roots, rooted, skeleton, placed, floor: new FloorKeeper(bones, roots, skeleton) }
  bodies.set(bones, body)
  return body
}

/** Keeps a body of these bones on the floor while it blends. */
export const keeperOf = (bones: readonly BoneRecord[]): FloorKeeper => bodyOf(bones).floor

function skeletonOf(bones: readonly BoneRecord[]): PoseSkeleton | null {
  try {
    return new PoseSkeleton(
      bones,
      bones.map((bone) => bone.rest),
    )
  } catch {
    return null // Malformed bones: she blends bone by bone.
  }
}
