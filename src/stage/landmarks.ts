import { localName, namespaceOf } from '../skeleton/bone-names'
import { type Side, sideOf } from '../skeleton/sides'
import { type BoneKind, boneKind } from './bone-kinds'

/** World coordinates in metres. */
export type Point = readonly [x: number, y: number, z: number]

export interface BonePosition {
  readonly name: string
  readonly position: Point
}

const LIMB = ['hip', 'knee', 'ankle', 'toe', 'shoulder', 'elbow', 'wrist'] as const
export type Limbs = Record<(typeof LIMB)[number], Point | null>

/** The joints a body is measured by, as it stands now. */
export interface Landmarks extends Readonly<Record<Side, Limbs>> {
  readonly pelvis: Point
  readonly neck: Point
  readonly head: Point | null
  /** Her leg's length, metres. */
  readonly unit: number
  /** From pelvis to neck, metres. */
  readonly torso: number
  /** Unit vectors: from pelvis to neck, and where her feet point. */
  readonly up: Point
  readonly forward: Point | null
}

interface Joint {
  readonly kind: BoneKind
  readonly side: Side | null
  readonly local: string
  readonly position: Point
}

/** Unprefixed body bones that make a rig of their own, whatever else the model carries. */
const OWN_RIG = 6
const PELVIS = new Set(['root.x', 'hips', 'pelvis', 'j_bip_c_hips'])
/** A figure without measurable legs, in parts of its torso. */
const LEGS = 1.6
const NOWHERE = 1e-6 // metres

/** Null for a rig without a pelvis or a neck: it has neither belly nor legs to be found by. */
export function landmarks(bones: readonly BonePosition[]): Landmarks | null {
  const joints = mainRig(bones)
  const of = (kind: BoneKind, side?: Side): Joint[] =>
    joints.filter((joint) => joint.kind === kind && (side === undefined || joint.side === side))
  const pelvis = pelvisOf(of)
  if (!pelvis) return null
  const neckBone = nearest(of('neck'), pelvis)
  const head = nearest(of('head'), neckBone ?? pelvis)
  const neck = neckBone ?? farthest(of('spine'), pelvis)
  if (!neck) return null
  const torso = distance(pelvis, neck)
  if (torso < NOWHERE) return null

  const limbs = (side: Side): Limbs => {
    const hip = nearest(of('thigh', side), pelvis)
    const knee = nearest(of('calf', side), hip ?? pelvis)
    const ankle = nearest(of('foot', side), knee ?? hip ?? pelvis)
    const shoulder = nearest(of('upperArm', side), neck)
    const elbow = nearest(of('forearm', side), shoulder ?? neck)
    const hands = of('hand', side)
    const wrists = hands.filter(({ local }) => /hand|wrist/.test(local))
    return {
      hip,
      knee,
      ankle,
      toe: nearest(of('toe', side), ankle),
      shoulder,
      elbow,
      wrist: nearest(wrists, elbow ?? shoulder ?? neck) ?? nearest(hands, elbow ?? neck),
    }
  }
  const l = limbs('l')
  const r = limbs('r')
  const up = unitVector(subtract(neck, pelvis))!
  return {
    pelvis,
    neck,
    head,
    l,
    r,
    torso,
    up,
    unit: legLength(l, r) ?? LEGS * torso,
    forward: front(l, r, up),
  }
}

/** Armour and props may bring skeletons of their own: only the body's counts. */
function mainRig(bones: readonly BonePosition[]): Joint[] {
  const rigs = new Map<string, Joint[]>([['', []]])
  for (const { name, position } of bones) {
    const kind = boneKind(name)
    if (!kind || !isPoint(position)) continue
    const rig = rigs.get(namespaceOf(name)) ?? []
    rigs.set(namespaceOf(name), rig)
    rig.push({ kind, side: sideOf(name), local: localName(name).toLowerCase(), position })
  }
  const own = rigs.get('')!
  if (own.length >= OWN_RIG) return own
  return [...rigs.values()].reduce((most, rig) => (rig.length > most.length ? rig : most))
}

function pelvisOf(of: (kind: BoneKind, side?: Side) => Joint[]): Point | null {
  const bones = of('pelvis')
  const bone = bones.find(({ local }) => PELVIS.has(local)) ?? bones[0]
  if (bone) return bone.position
  const [l] = of('thigh', 'l')
  const [r] = of('thigh', 'r')
  return l && r ? along(l.position, r.position, 0.5) : null
}

/** Of equals the first; without a point to be near to, the first of all. */
function nearest(joints: readonly Joint[], to: Point | null): Point | null {
  const [first] = joints
  if (!first || !to) return first?.position ?? null
  const best = joints.reduce((a, b) => (distance(b.position, to) < distance(a.position, to) ? b : a))
  return best.position
}

function farthest(joints: readonly Joint[], from: Point): Point | null {
  if (joints.length === 0) return null
  return joints.reduce((a, b) => (distance(b.position, from) > distance(a.position, from) ? b : a)).position
}

function legLength(...legs: readonly Limbs[]): number | null {
  const lengths = legs.flatMap(({ hip, knee, ankle }) =>
    hip && knee && ankle ? [distance(hip, knee) + distance(knee, ankle)] : [],
  )
  return lengths.length > 0 ? lengths.reduce((sum, length) => sum + length, 0) / lengths.length : null
}

/** Where her feet point; without feet, at a right angle to her hips. */
function front(l: Limbs, r: Limbs, up: Point): Point | null {
  const feet = [l, r].flatMap(({ ankle, toe }) => {
    const foot = ankle && toe ? subtract(toe, ankle) : null
    const flat = foot && Math.hypot(...foot) > NOWHERE ? level(foot, up) : null
    return flat ? [flat] : []
  })
  if (feet.length > 0) return unitVector(feet.reduce((sum, foot) => moved(sum, foot, 1)))
  if (!l.hip || !r.hip) return null
  const [x, y, z] = subtract(l.hip, r.hip)
  return level([y * up[2] - z * up[1], z * up[0] - x * up[2], x * up[1] - y * up[0]], up)
}

const level = (vector: Point, up: Point): Point | null => unitVector(moved(vector, up, -dot(vector, up)))

export const isPoint = (value: unknown): value is Point =>
  Array.isArray(value) && value.length === 3 && value.every(Number.isFinite)

export const dot = (a: Point, b: Point): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const subtract = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const distance = (a: Point, b: Point): number => Math.hypot(...subtract(a, b))
/** The point that share of the way from a to b. */
export const along = (a: Point, b: Point, share: number): Point => moved(a, subtract(b, a), share)
/** A point moved by so many times a vector. */
const moved = (a: Point, vector: Point, times: number): Point => [
  a[0] + vector[0] * times,
  a[1] + vector[1] * times,
  a[2] + vector[2] * times,
]

function unitVector(vector: Point): Point | null {
  const length = Math.hypot(...vector)
  return length > NOWHERE ? [vector[0] / length, vector[1] / length, vector[2] / length] : null
}
