import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { supination } from '../hands/wrists/forearm-turn'
import { type Frame, type Frames, parts } from '../skeleton/frames'
import type { Side } from '../skeleton/sides'
import { readForearm } from './arm-triples'
import type { Avatar3DMotion } from './avatar3d-motion'
import { clipSeconds, type PreparedClip } from './clip'
import { worldOf } from './feet/leg-solver'
import type { TorsoRig } from './torso-rig'

/** What is asked for when one arm of a clip plays as a gesture of its own. Seconds. */
export interface ArmRequest {
  side: Side
  from?: number
  to?: number
  in?: number
  out?: number
}

/** A one-arm gesture under way. Seconds of the clip; bones as indices into the bone list. */
export interface ArmGesture {
  readonly side: Side
  readonly from: number
  readonly to: number
  readonly in: number
  readonly out: number
  readonly collarbone: number | undefined
  /** What the arm hangs from: the collarbone, else her chest. */
  readonly base: number
  readonly members: ReadonlySet<number>
  /** Members whose parent stays, each after the bone that it hangs from in a blend. */
  readonly roots: ReadonlyMap<number, number>
  readonly hand: number
  /** Her upper arm, where the arm is raised towards the viewer as in the clip, however her trunk leans or turns. */
  readonly raisedAt?: number
  /** Where the clip's arm begins; made with the first frame. */
  start: Frames | null
  /** The way that each bone's turn takes, so that it never changes its side in mid-blend. */
  readonly ways: Map<number, Vector3>
}

const SHORTEST = 0.2 // seconds
const BLEND = Object.freeze({ usual: 0.4, least: 0.1, most: 2 })

/** The arm of a clip as a gesture; null when her rig or this stretch of the clip gives none. */
export function armSpec(player: Avatar3DMotion, request: ArmRequest, clip: PreparedClip): ArmGesture | null {
  const rig = player.torsoRig()
  const members = rig?.arms[request.side]
  if (!rig || !members?.size) return null
  const length = clipSeconds(clip)
  const from = MathUtils.clamp(finite(request.from, 0), 0, length)
  const to = Math.max(from, Math.min(length, finite(request.to, length)))
  if (to - from < SHORTEST) return null
  const blend = (asked: number | undefined) =>
    Math.max(BLEND.least, Math.min(BLEND.most, (to - from) / 2, finite(asked, BLEND.usual)))
  const collarbone = rig.clav[request.side]
  const base = collarbone ?? rig.chest
  return {
    side: request.side,
    from,
    to,
    in: blend(request.in),
    out: blend(request.out),
    collarbone,
    base,
    members,
    ...hangings(player, rig, request.side, base),
    start: null,
    ways: new Map(),
  }
}

const finite = (value: number | undefined, otherwise: number) =>
  value !== undefined && Number.isFinite(value) ? value : otherwise

/** What each loose bone of the arm hangs from while it is blended: the joint before it, so that the arm keeps its length. */
function hangings(
  { options }: Avatar3DMotion,
  { par, arms }: TorsoRig,
  side: Side,
  base: number,
): Pick<ArmGesture, 'roots' | 'hand'> {
  const { bones, boneGroups } = options.avatar
  const places = new Map<object, number>(options.bones.map(({ node }, i) => [node, i]))
  const joints = [bones.upperArm[side], bones.lowerArm[side], bones.hand[side]].map(
    (node) => (node && places.get(node)) ?? -1,
  )
  const segments = new Map<number, number>()
  const groups = [boneGroups.upperArm, boneGroups.lowerArm, boneGroups.hand, boneGroups.finger]
  groups.forEach((group, k) => {
    for (const node of group[side]) segments.set(places.get(node) ?? -1, Math.min(2, k))
  })
  const members = arms[side]
  const loose = [...members].filter((i) => !members.has(par[i]) && par[i] !== base)
  const hangsFrom = (i: number): number => {
    const joint = joints.indexOf(i)
    const from = joint >= 0 ? (joint > 0 ? joints[joint - 1] : base) : joints[segments.get(i) ?? -1]
    // A joint that is itself part of a chain has no place of its own yet when this one is placed.
    return from !== undefined && from !== i && loose.includes(from) ? from : base
  }
  const roots = new Map<number, number>()
  const place = (i: number): void => {
    if (roots.has(i)) return
    const from = hangsFrom(i)
    if (from !== base) place(from)
    roots.set(i, from)
  }
  loose.forEach(place)
  return { roots, hand: joints[2] }
}

/** `from` with the clip's arm on her own shoulder, `weight` of the way. */
export function showArm(
  player: Avatar3DMotion,
  from: Frames,
  pose: Frames,
  arm: ArmGesture,
  weight: number,
): Frames {
  if (weight <= 0) {
    arm.ways.clear()
    return from
  }
  const rig = player.torsoRig()!
  const fromWorld = worldOf(rig, from)
  const target = armOn(player, rig, { from, fromWorld }, pose, arm)
  if (weight < 1) return blendArm(player, rig, { from, fromWorld }, target, arm, weight)
  arm.ways.clear()
  return target
}

/** A stance, and where it has every bone in her armature's space. */
interface Stance {
  readonly from: Frames
  readonly fromWorld: readonly Matrix4[]
}

/** Her stance with the clip's arm. Her collarbone only makes the move that the clip's makes from its start. */
function armOn(
  { options }: Avatar3DMotion,
  rig: TorsoRig,
  { from, fromWorld }: Stance,
  pose: Frames,
  { collarbone, members, roots, start, raisedAt }: ArmGesture,
): Frames {
  const { par, chest } = rig
  const clip = worldOf(rig, pose)
  const shown = [...from]
  const carry = clip[chest].clone().invert().premultiply(fromWorld[chest])
  if (collarbone !== undefined) {
    const own = placement(worldOf(rig, options.idle), chest, collarbone).premultiply(fromWorld[chest])
    const began = placement(worldOf(rig, start ?? pose), chest, collarbone).invert()
    own.multiply(began.multiply(placement(clip, chest, collarbone)))
    shown[collarbone] = localTo(own, fromWorld[par[collarbone]])
    carry.copy(clip[collarbone]).invert().premultiply(own)
  }
  if (raisedAt !== undefined) turnBack(carry, clip[raisedAt])
  for (const i of members) shown[i] = pose[i]
  for (const i of roots.keys()) shown[i] = localTo(carry.clone().multiply(clip[i]), fromWorld[par[i]])
  return shown
}

/** Takes the turn out of what carries an arm over to her, about its shoulder in the clip. */
function turnBack(carry: Matrix4, shoulder: Matrix4): void {
  const from = new Vector3().setFromMatrixPosition(shoulder)
  const to = from.clone().applyMatrix4(carry)
  carry.makeTranslation(to.sub(from))
}

const placement = (world: readonly Matrix4[], from: number, to: number) =>
  world[from].clone().invert().multiply(world[to])

const inverse = new Matrix4()

function localTo(world: Matrix4, parent: Matrix4 | undefined): Frame {
  return parts(parent ? inverse.copy(parent).invert().multiply(world) : world)
}

/** Blends the arm joint by joint from the shoulder out. */
function blendArm(
  player: Avatar3DMotion,
  rig: TorsoRig,
  { from, fromWorld }: Stance,
  target: Frames,
  arm: ArmGesture,
  weight: number,
): Frames {
  const { collarbone, members, roots, hand, ways } = arm
  const { par, order } = rig
  const hands = ways.has(hand) ? null : handWay(player, { from, fromWorld }, target, arm.side)
  /** A turn that has passed half a turn goes on the way it went in the last frame. */
  const blend = (a: Frame, b: Frame, bone: number): Frame => {
    const last = ways.get(bone)
    const cost = last ? (way: Vector3) => way.distanceToSquared(last) : bone === hand ? hands : null
    const way = wayBetween(a.q, b.q, cost)
    ways.set(bone, way)
    return mix(a, b, weight, way)
  }
  const after = worldOf(rig, target)
  const shown = [...from]
  const placed = new Map<number, Matrix4>()
  if (collarbone !== undefined) {
    const own = blend(from[collarbone], target[collarbone], collarbone)
    shown[collarbone] = own
    const above = fromWorld[par[collarbone]]
    placed.set(collarbone, above ? above.clone().multiply(own.m) : own.m)
  }
  for (const [i, link] of roots) {
    const a = parts(placement(fromWorld, link, i))
    const b = parts(placement(after, link, i))
    const world = blend(a, b, i)
      .m.clone()
      .premultiply(placed.get(link) ?? fromWorld[link])
    placed.set(i, world)
    shown[i] = localTo(world, fromWorld[par[i]])
  }
  for (const i of order) {
    if (members.has(i) && !roots.has(i)) shown[i] = blend(from[i], target[i], i)
  }
  return shown
}

const NO_WAY = 1e-9
const delta = new Quaternion()
const turn = new Quaternion()
const matrix = new Matrix4()

/** How badly a way round suits; of the two ways the better one is taken. */
type Cost = (way: Vector3) => number

/** A frame part of the way between two, turned the given way round. */
function mix(a: Frame, b: Frame, t: number, way: Vector3): Frame {
  const angle = way.length()
  turn.copy(a.q)
  if (angle > NO_WAY) turn.multiply(delta.setFromAxisAngle(way.clone().divideScalar(angle), angle * t))
  const residual = a.residual.clone()
  b.residual.elements.forEach((value, k) => {
    residual.elements[k] += (value - residual.elements[k]) * t
  })
  const position = a.p.clone().lerp(b.p, t)
  return parts(matrix.compose(position, turn, a.s.clone().lerp(b.s, t)).multiply(residual))
}

/** The turn from one rotation to another as its axis times its angle. Without a cost the short way. */
function wayBetween(from: Quaternion, to: Quaternion, cost: Cost | null): Vector3 {
  delta.copy(from).invert().multiply(to)
  if (delta.w < 0) delta.set(-delta.x, -delta.y, -delta.z, -delta.w)
  const short = new Vector3(delta.x, delta.y, delta.z)
  const sine = short.length()
  if (sine <= NO_WAY) return short.set(0, 0, 0)
  const angle = 2 * Math.atan2(sine, delta.w)
  const long = short.clone().multiplyScalar((angle - 2 * Math.PI) / sine)
  short.multiplyScalar(angle / sine)
  return cost && cost(long) < cost(short) ? long : short
}

/** Two forearm readings closer than this go the short way, degrees. */
const SAME = 1
/** A forearm that tells less than this isn't followed. */
const TELLING = 0.3

/** Has the hand turn on its forearm through neutral, as a person turns it. */
function handWay(
  player: Avatar3DMotion,
  { from, fromWorld }: Stance,
  target: Frames,
  side: Side,
): Cost | null {
  const triple = player.armTriples.find(({ model }) => model.side === side)
  if (!triple) return null
  const a = readForearm(triple, from)
  const b = readForearm(triple, target)
  if (Math.min(a.weight, b.weight) <= TELLING || Math.abs(b.deg - a.deg) < SAME) return null
  const roll = supination(side) * (b.deg - a.deg) * MathUtils.DEG2RAD
  // The forearm as the hand sees it.
  const along = a.axis.clone().applyQuaternion(turn.setFromRotationMatrix(fromWorld[triple.hand]).invert())
  return (way) => Math.abs(way.dot(along) - roll)
}
