import type { Vector3 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import type { PoseBody } from './pose-body'

/**
 * A rounded rod of her volume at rest, carried by a segment. Across the trunk it runs from her right
 * to her left, along a limb from its joint on, in the head upwards and in a foot from heel to ball.
 */
export interface BodyCapsule {
  /** The segment's name. */
  readonly seg: string
  /** The ends of its axis, in the model's space (metres). */
  readonly a: Vector3
  readonly b: Vector3
  readonly r: number
  /** What a foot is beyond its rod. */
  readonly sole?: SoleShape
}

/** Metres. */
export interface SoleShape {
  /** How far the toes reach on from the ball. They bend where the sole meets the floor. */
  readonly toes: number
  /** From the foot's middle line to its edge. */
  readonly half: number
}

/** Radius in heights of the body, and the part of the bone that the rod covers. */
const LIMBS = {
  upperArm: { r: 0.03, from: 0.08, to: 0.92 },
  forearm: { r: 0.024, from: 0.05, to: 0.95 },
  hand: { r: 0.02, from: 0.25, to: 0.8 },
  thigh: { r: 0.045, from: 0.1, to: 0.92 },
  shin: { r: 0.032, from: 0.05, to: 0.95 },
} as const

/** Radii in heights of the body. */
const FOOT = 0.022
const HEAD = { r: 0.058, half: 0.025, forward: 0.01 }
const NECK = 0.03

/** From this part of the way from hips to shoulders up, the trunk is narrowed. */
const UPPER_TRUNK = 0.55

/** A rod keeps at least this half length, so that it keeps its direction (metres). */
const HALF_LEAST = 0.001

/** Her volume from her proportions alone, for a body whose meshes can't be measured. */
export function defaultCapsules(body: PoseBody): BodyCapsule[] {
  const { byName, height } = body
  const neck = byName.get('neck')
  return [
    ...limitTrunk(body, trunk(body)),
    head(body),
    ...(neck ? [{ seg: 'neck', a: neck.pivot, b: neck.end, r: NECK * height }] : []),
    ...SIDES.flatMap((side) => [...limbs(body, side), footCapsule(body, side, FOOT * height)]),
  ]
}

/**
 * Keeps the upper trunk narrower than the shoulders, so that an arm swung across her front
 * meets the chest itself and not a rod that reaches out to the shoulder.
 */
export function limitTrunk(body: PoseBody, list: readonly BodyCapsule[]): BodyCapsule[] {
  const { rest, byName, L, U, height } = body
  const arm = list.find(({ seg }) => seg === 'upperArm.l')?.r ?? LIMBS.upperArm.r * height
  const reach = Math.abs(rest.l.shoulder.clone().sub(rest.r.shoulder).dot(L)) / 2 - 0.9 * arm
  const hips = rest.l.hip.dot(U)
  const rise = rest.l.shoulder.dot(U) - hips || 1
  return list.map((capsule) => {
    const { seg, a, b, r } = capsule
    if (!seg.startsWith('spine')) return capsule
    const upper = (byName.get(seg)!.pivot.dot(U) - hips) / rise
    const half = a.distanceTo(b) / 2
    const most = Math.max(HALF_LEAST, reach - r)
    if (upper < UPPER_TRUNK || half + r <= reach || most >= half) return capsule
    const middle = a.clone().lerp(b, 0.5)
    const out = b.clone().sub(a).normalize().multiplyScalar(most)
    return { seg, a: middle.clone().sub(out), b: middle.add(out), r }
  })
}

/** A foot that touches the floor from heel to ball. The heel may be measured; else it follows from the foot's length. */
export function footCapsule(
  { byName, rest, U, floor }: PoseBody,
  side: Side,
  r: number,
  heel?: Vector3,
): BodyCapsule {
  const { name, pivot, toeDir } = byName.get(`foot.${side}`)!
  const length = rest[side].toe.clone().sub(pivot).dot(toeDir!)
  const on = (along: number) => pivot.clone().addScaledVector(toeDir!, along)
  const lifted = (point: Vector3) => point.clone().addScaledVector(U, floor + r - point.dot(U))
  return {
    seg: name,
    a: lifted(heel ?? on(r - Math.min(0.28 * length, 1.2 * r))),
    b: lifted(on(0.92 * length - 0.5 * r)),
    r,
  }
}

function trunk({ spineNames, byName, rest, height, L, F }: PoseBody): BodyCapsule[] {
  const hips = 0.95 * rest.l.hip.distanceTo(rest.r.hip)
  const shoulders = rest.l.shoulder.distanceTo(rest.r.shoulder)
  return ['pelvis', ...spineNames].map((seg, i) => {
    const t = i / spineNames.length
    const r = height * (0.075 - 0.01 * t)
    const half = Math.min((hips + (0.8 * shoulders - hips) * t) / 2, shoulders / 2 - 0.018 * height + 0.2 * r)
    const { pivot, end } = byName.get(seg)!
    const middle = pivot
      .clone()
      .lerp(end, 0.5)
      .addScaledVector(F, 0.012 * height)
    const out = L.clone().multiplyScalar(Math.max(HALF_LEAST, half - 0.6 * r))
    return { seg, a: middle.clone().sub(out), b: middle.add(out), r }
  })
}

function head({ byName, height, U, F }: PoseBody): BodyCapsule {
  const { pivot, end } = byName.get('head')!
  const middle = pivot
    .clone()
    .lerp(end, 0.5)
    .addScaledVector(F, HEAD.forward * height)
  return {
    seg: 'head',
    a: middle.clone().addScaledVector(U, -HEAD.half * height),
    b: middle.clone().addScaledVector(U, HEAD.half * height),
    r: HEAD.r * height,
  }
}

function limbs({ byName, height }: PoseBody, side: Side): BodyCapsule[] {
  return Object.entries(LIMBS).map(([kind, { r, from, to }]) => {
    const { name, pivot, end } = byName.get(`${kind}.${side}`)!
    return { seg: name, a: pivot.clone().lerp(end, from), b: pivot.clone().lerp(end, to), r: r * height }
  })
}
