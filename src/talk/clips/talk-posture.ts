import { MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import type { ClipRetargeting, PreparedClip } from '../../motion/clip'
import { kneeSide, solveLeg, worldOf } from '../../motion/feet/leg-solver'
import { rowsToMatrix } from '../../motion/keyframes'
import type { LegBones, TorsoRig } from '../../motion/torso-rig'
import { localName, namespaceOf } from '../../skeleton/bone-names'
import { type BoneRecord, type Frames, parts } from '../../skeleton/frames'
import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import { MOTION_IDS } from '../talk-motions'

/**
 * Talking clips that play whole were made on a body built differently from hers: they stand with bent
 * knees, a leaning chest and a pushed head. Here such a clip is measured against her natural stance once,
 * and each of its poses is brought into her own posture. Its nods, bows and turns stay, and so do its feet.
 */
const POSTURE = Object.freeze({
  /** A segment that leans no further than this from hers stays as the clip has it, degrees. */
  band: 2,
  /** The most she is raised, in lengths of her legs. */
  lift: 0.08,
  /** How softly the lifts of both legs are joined, metres. */
  soft: 0.002,
  /** The fastest that she rises or sinks, metres a second. */
  rate: 0.05,
  /** Keyframes measured for the leans. */
  samples: 150,
})

/** Base and top of the spine, base of the neck, head: each segment begins at one of them. */
type Joints = readonly [base: number, top: number, neck: number, head: number]
/** How far each segment leans forward, degrees: trunk, upper spine, neck, head. */
type Leans = readonly [number, number, number, number]

/** What becomes of a bone: hung again, kept with its shoulder, turned with a segment (1 to 4), or only raised (0). */
type Role = 'leg' | 'arm' | 'mirror' | 0 | 1 | 2 | 3 | 4

/** Her rig as the correction reads it. */
export interface PostureRig {
  readonly torso: TorsoRig
  readonly legs: Sides<LegBones>
  readonly joints: Joints
  readonly roles: readonly (Role | null)[]
  /** From a second rig's bone to her own of the same name. */
  readonly mirror: ReadonlyMap<number, number>
  /** Where each arm begins, and the side of each of its bones. */
  readonly shoulder: Partial<Record<Side, number>>
  readonly armSide: ReadonlyMap<number, Side>
}

interface LegMeasure {
  /** Thigh and shin, metres. */
  readonly length: number
  /** The distance from hip to ankle in her stance, in lengths of the leg. */
  readonly ratio: number
  /** Where the knee points, a unit direction. */
  readonly side: Vector3
}

/** What a clip needs to stand as she does. */
export interface PostureCorrection {
  /** Degrees that each segment is turned back. */
  readonly lean: Leans
  /** Metres that she is raised, per keyframe. */
  readonly lift: Float32Array
  readonly legs: Sides<LegMeasure>
  /** From her right to her left in her stance. */
  readonly across: Vector3
  /** The most lift, metres. */
  readonly cap: number
}

/** Whether a clip was fitted to her from another figure, so that its posture isn't hers. */
export function uprightClip(id: string, retargeting: ClipRetargeting | undefined): boolean {
  const reference = retargeting?.wristReference
  return MOTION_IDS.includes(id) && typeof reference === 'string' && reference.includes('palm')
}

const TAIL = /(^|:)c?_?tail/i

/** Somebody with a tail stands on four legs: its arms are legs. */
export const hasTail = (bones: readonly BoneRecord[]): boolean => bones.some(({ name }) => TAIL.test(name))

const SPINE = /^(c_)?spine_?0?\d+(\.x)?$/i
/** Heights that count as level, metres. */
const LEVEL = 1e-6

/** Maps her rig; null for one that has no upright human trunk on two legs. */
export function postureRig(torso: TorsoRig | null, bones: readonly BoneRecord[]): PostureRig | null {
  const { hips, legs } = torso ?? {}
  if (!torso || hips === undefined || !legs?.l || !legs.r || hasTail(bones)) {
    return null
  }
  const rest = worldOf(
    torso,
    bones.map((bone) => bone.rest),
  )
  const heights = rest.map(({ elements }) => elements[13])
  const scope = namespaceOf(bones[torso.chest].name)
  const own = bones.map(({ name }) => namespaceOf(name) === scope)

  const spine = bones.flatMap((bone, i) =>
    own[i] && SPINE.test(localName(bone.name)) && heights[i] >= heights[hips] - LEVEL ? [i] : [],
  )
  const top = spine.reduce((best, i) => (heights[i] > heights[best] ? i : best), spine[0])
  const neck = torso.chain.find((i) => /neck/i.test(localName(bones[i].name)))
  const joints = [torso.chain[0], top, neck, torso.chain[torso.chain.length - 1]]
  if (joints.includes(undefined)) return null
  const rises = joints.every((joint, k) => k === 0 || heights[joints[k - 1]!] < heights[joint!])
  if (!rises) return null

  const [, , , head] = joints as unknown as Joints
  const segment = (i: number) => (heights[i] >= heights[top] - 1e-4 ? 2 : 1)
  const roles: (Role | null)[] = bones.map(() => null)
  for (const side of SIDES) {
    const { thigh, shin, foot } = legs[side]!
    for (const i of [...thigh, ...shin, ...foot]) roles[i] = 'leg'
  }
  for (const i of torso.chain)
    roles[i] = i === head ? 4 : /neck/i.test(localName(bones[i].name)) ? 3 : segment(i)
  for (const [i, link] of torso.anchor) {
    const carrier = roles[link]
    roles[i] = carrier === 4 || carrier === 3 ? carrier : segment(i)
  }
  roles[top] = 2
  for (const collarbone of Object.values(torso.clav)) if (collarbone !== undefined) roles[collarbone] = 2
  const armSide = new Map(SIDES.flatMap((side) => [...torso.arms[side]].map((i) => [i, side] as const)))
  for (const i of armSide.keys()) roles[i] ??= 'arm'
  roles[hips] = 0

  const mirror = new Map<number, number>()
  bones.forEach((bone, i) => {
    if (torso.par[i] >= 0 || roles[i] !== null) return
    const twin = bones.findIndex(
      (other, k) => k !== i && own[k] && roles[k] !== null && localName(other.name) === localName(bone.name),
    )
    if (twin >= 0) mirror.set(i, twin)
    roles[i] = twin >= 0 ? 'mirror' : 0
  })
  return {
    torso,
    legs: legs as Sides<LegBones>,
    joints: joints as unknown as Joints,
    roles,
    mirror,
    shoulder: shouldersOf(torso, rest, own),
    armSide,
  }
}

/** The bone of each arm that lies nearest to its collarbone. */
function shouldersOf(
  { clav, arms }: TorsoRig,
  rest: readonly Matrix4[],
  own: readonly boolean[],
): PostureRig['shoulder'] {
  const shoulders: Partial<Record<Side, number>> = {}
  for (const side of SIDES) {
    const collarbone = clav[side]
    if (collarbone === undefined) continue
    placeOf(rest[collarbone], a)
    const distance = (i: number) => placeOf(rest[i], b).distanceToSquared(a)
    const bones = [...arms[side]].filter((i) => own[i])
    if (bones.length > 0) {
      shoulders[side] = bones.reduce((best, i) => (distance(i) < distance(best) ? i : best))
    }
  }
  return shoulders
}

const a = new Vector3()
const b = new Vector3()
const c = new Vector3()
const UP = Object.freeze(new Vector3(0, 1, 0))
const placeOf = ({ elements }: Matrix4, out: Vector3) => out.set(elements[12], elements[13], elements[14])

/** Her level direction from right to left; null when her hip joints lie over each other. */
function acrossOf({ legs }: PostureRig, world: readonly Matrix4[], out: Vector3): Vector3 | null {
  placeOf(world[legs.l.thigh[0]], out).sub(placeOf(world[legs.r.thigh[0]], b)).setY(0)
  return out.lengthSq() < 1e-12 ? null : out.normalize()
}

const side = new Vector3()

function leans(rig: PostureRig, world: readonly Matrix4[]): Leans | null {
  const across = acrossOf(rig, world, side)
  if (!across) return null
  const forward = c.crossVectors(across, UP).normalize()
  const lean = (direction: Vector3) => Math.atan2(direction.dot(forward), direction.y) * MathUtils.RAD2DEG
  const [base, top, neck, head] = rig.joints
  const between = (from: number, to: number) => lean(placeOf(world[to], a).sub(placeOf(world[from], b)))
  const { elements } = world[head]
  return [
    between(base, top),
    between(top, neck),
    between(neck, head),
    lean(a.set(elements[4], elements[5], elements[6])),
  ]
}

/** How far she rises until the less bent leg is as straight as in her stance, metres. */
function liftIn(
  { legs }: PostureRig,
  world: readonly Matrix4[],
  { legs: measures, cap }: Pick<PostureCorrection, 'legs' | 'cap'>,
): number {
  const [l, r] = SIDES.map((one) => {
    const { thigh, shin, foot } = legs[one]
    const hip = placeOf(world[thigh[0]], a)
    const ankle = placeOf(world[foot[0]], b)
    const knee = placeOf(world[shin[0]], c)
    const reach = (hip.distanceTo(knee) + knee.distanceTo(ankle)) * measures[one].ratio
    const level = Math.hypot(hip.x - ankle.x, hip.z - ankle.z)
    return reach > level ? Math.sqrt(reach ** 2 - level ** 2) - (hip.y - ankle.y) : -1
  })
  const least = Math.min(l, r)
  const joined = Math.exp((least - l) / POSTURE.soft) + Math.exp((least - r) / POSTURE.soft)
  return MathUtils.clamp(least - POSTURE.soft * Math.log(joined), 0, cap)
}

/** Measures a clip against her natural stance; null when it can't be corrected. */
export function uprightOf(
  rig: PostureRig | null,
  stance: Frames,
  clip: Pick<PreparedClip, 'frames' | 'indices' | 'fps'>,
): PostureCorrection | null {
  if (!rig || !clip.frames.length || stance.length !== rig.roles.length) return null
  const natural = worldOf(rig.torso, stance)
  const own = leans(rig, natural)
  const across = acrossOf(rig, natural, new Vector3())
  if (!own || !across) return null
  const legs = { l: measureLeg(natural, rig.legs.l, across), r: measureLeg(natural, rig.legs.r, across) }
  const cap = (POSTURE.lift * (legs.l.length + legs.r.length)) / 2

  const step = Math.max(1, Math.floor(clip.frames.length / POSTURE.samples))
  const world: Matrix4[] = stance.map(() => new Matrix4())
  const lift = new Float32Array(clip.frames.length)
  const rows: Leans[] = []
  clip.frames.forEach((frame, k) => {
    readWorld(rig.torso, frame, clip.indices, world)
    lift[k] = liftIn(rig, world, { legs, cap })
    const leant = k % step === 0 && leans(rig, world)
    if (leant) rows.push(leant)
  })
  levelOut(lift, POSTURE.rate / (clip.fps > 0 ? clip.fps : 30))
  const lean = own.map((natural, segment) => {
    const median = medianOf(rows.map((row) => row[segment] - natural))
    return Math.sign(median) * Math.max(0, Math.abs(median) - POSTURE.band)
  })
  return { lean: lean as unknown as Leans, lift, legs, across, cap }
}

function measureLeg(world: readonly Matrix4[], leg: LegBones, across: Vector3): LegMeasure {
  const hip = placeOf(world[leg.thigh[0]], a)
  const knee = placeOf(world[leg.shin[0]], b)
  const ankle = placeOf(world[leg.foot[0]], c)
  const length = hip.distanceTo(knee) + knee.distanceTo(ankle)
  const ratio = Math.min(hip.distanceTo(ankle) / length, 1 - 1e-5)
  const knees = kneeSide(world, leg) ?? new Vector3().crossVectors(across, UP).normalize()
  return { length, ratio, side: knees }
}

function readWorld(
  { order, par }: TorsoRig,
  frame: Float32Array,
  indices: readonly number[],
  world: readonly Matrix4[],
): void {
  for (const i of order) {
    rowsToMatrix(frame, indices[i] * 12, world[i])
    if (par[i] >= 0) world[i].premultiply(world[par[i]])
  }
}

/** The highest curve under these values that rises and falls by no more than `most` a step, in place. */
function levelOut(values: Float32Array, most: number): void {
  for (let k = 1; k < values.length; k++) values[k] = Math.min(values[k], values[k - 1] + most)
  for (let k = values.length - 2; k >= 0; k--) values[k] = Math.min(values[k], values[k + 1] + most)
}

function medianOf(values: number[]): number {
  if (!values.length) return 0
  values.sort((x, y) => x - y)
  const half = values.length >> 1
  return values.length % 2 ? values[half] : (values[half - 1] + values[half]) / 2
}

const matrix = new Matrix4()
const raise = new Matrix4()
const turn = new Quaternion()
const across = new Vector3()
const ankle = new Vector3()
const pole = new Vector3()
/** Where each segment's turns bring her, from the pelvis up. */
const turned = [0, 1, 2, 3, 4].map(() => new Matrix4())

/** A pose of a clip in her own posture. `keyframe` is its place among the clip's keyframes, when it has one. */
export function upright(
  rig: PostureRig | null,
  correction: PostureCorrection | null,
  pose: Frames,
  keyframe: number | null,
): Frames {
  if (!rig || !correction || pose.length !== rig.roles.length) return pose
  const world = worldOf(rig.torso, pose)
  if (!acrossOf(rig, world, across)) return pose
  const lift = keyframe === null ? liftIn(rig, world, correction) : valueAt(correction.lift, keyframe)
  raise.makeTranslation(0, lift, 0)
  turnSegments(rig, correction, world)
  const moves = corrections(rig, world, lift)
  hangLegs(rig, correction, world, moves)
  for (const [i, twin] of rig.mirror) moves[i] = moves[twin] ?? raise.clone()
  return framesOf(rig.torso, pose, world, moves)
}

/** Each segment goes back by its own lean less that of the one below, about its own lowest joint. */
function turnSegments({ joints }: PostureRig, { lean }: PostureCorrection, world: readonly Matrix4[]): void {
  turned[0].identity()
  let below = 0
  joints.forEach((joint, k) => {
    const pivot = placeOf(world[joint], a).applyMatrix4(turned[k])
    turn.setFromAxisAngle(across, -(lean[k] - below) * MathUtils.DEG2RAD)
    turned[k + 1].makeRotationFromQuaternion(turn).setPosition(pivot)
    turned[k + 1].multiply(matrix.makeTranslation(-pivot.x, -pivot.y, -pivot.z)).multiply(turned[k])
    below = lean[k]
  })
}

/** What moves each bone but those of her legs; null for one that only follows its parent. */
function corrections(
  { roles, shoulder, armSide }: PostureRig,
  world: readonly Matrix4[],
  lift: number,
): (Matrix4 | null)[] {
  const arms = new Map(
    SIDES.map((one) => {
      const bone = shoulder[one]
      if (bone === undefined) return [one, raise.clone()]
      placeOf(world[bone], a)
      b.copy(a).applyMatrix4(turned[2]).sub(a)
      return [one, new Matrix4().makeTranslation(b.x, b.y + lift, b.z)]
    }),
  )
  return roles.map((role, i) => {
    if (role === 'arm') return arms.get(armSide.get(i)!)!
    return typeof role === 'number' ? new Matrix4().multiplyMatrices(raise, turned[role]) : null
  })
}

/** Hangs her legs again from the raised hips to the clip's ankles, with her own knees. */
function hangLegs(
  { legs }: PostureRig,
  correction: PostureCorrection,
  world: readonly Matrix4[],
  moves: (Matrix4 | null)[],
): void {
  const hung = [...world]
  turn.setFromUnitVectors(correction.across, across)
  for (const one of SIDES) {
    const leg = legs[one]
    const bones = [...leg.thigh, ...leg.shin, ...leg.foot]
    placeOf(world[leg.foot[0]], ankle)
    for (const i of bones) hung[i] = raise.clone().multiply(world[i])
    pole.copy(correction.legs[one].side).applyQuaternion(turn)
    const reached = solveLeg(hung, leg, ankle, pole)
    matrix.makeTranslation(ankle.x - reached.x, ankle.y - reached.y, ankle.z - reached.z)
    for (const i of leg.foot) hung[i].premultiply(matrix)
    for (const i of bones) moves[i] = matrix.copy(world[i]).invert().premultiply(hung[i]).clone()
  }
}

function framesOf(
  { order, par }: TorsoRig,
  pose: Frames,
  world: readonly Matrix4[],
  moves: readonly (Matrix4 | null)[],
): Frames {
  const placed: Matrix4[] = []
  const shown = [...pose]
  for (const i of order) {
    const move = moves[i]
    const above = par[i] < 0 ? null : placed[par[i]]
    if (!move) {
      placed[i] = above ? above.clone().multiply(pose[i].m) : pose[i].m
      continue
    }
    placed[i] = move.clone().multiply(world[i])
    shown[i] = parts(above ? matrix.copy(above).invert().multiply(placed[i]) : placed[i])
  }
  return shown
}

function valueAt(curve: Float32Array, position: number): number {
  const at = MathUtils.clamp(position, 0, curve.length - 1)
  const i = Math.floor(at)
  const next = curve[Math.min(curve.length - 1, i + 1)]
  return curve[i] + (next - curve[i]) * (at - i)
}
