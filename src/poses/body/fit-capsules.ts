import { Vector3 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import { type BodyCapsule, defaultCapsules, footCapsule, limitTrunk } from './body-capsules'
import type { BodySegment } from './body-segment'
import type { PoseBody } from './pose-body'

/** Points of her skin and clothes at rest, in the model's space (metres), by the segment that carries them. */
export type BodyPoints = ReadonlyMap<string, readonly Vector3[]>

/** Fewer points say less than her proportions do. */
const FEWEST = 40

/** Where a limb's rod begins and ends along the bone, and the part of the points' distances that is its radius. */
const LIMBS = {
  upperArm: { from: 0.06, to: 0.94, radius: 0.6 },
  forearm: { from: 0.04, to: 0.96, radius: 0.6 },
  hand: { from: 0.15, to: 0.5, radius: 0.55 },
  thigh: { from: 0.08, to: 0.92, radius: 0.62 },
  shin: { from: 0.04, to: 0.96, radius: 0.6 },
} as const

/** Near its joints a limb is wider than along its length. */
const INSIDE = { from: 0.15, to: 0.85 }

/** The least radii, in heights of the body. */
const LEAST = { trunk: 0.035, head: 0.03, limb: 0.012 }

/** How far her hips reach below their joints (heights of the body). */
const HIPS_END = 0.06

/** A foot's radius comes from how high its middle is; it stays between these heights of the body. */
const FOOT = { height: 0.45, over: 1.6, least: 0.012, most: 0.05 }

/**
 * Her volume as rounded rods fitted to her, with a pause after each; by proportions where there are too few points.
 */
export function* fitCapsules(body: PoseBody, points: BodyPoints): Generator<void, BodyCapsule[]> {
  const usual = new Map(defaultCapsules(body).map((capsule) => [capsule.seg, capsule]))
  const slices = trunkSlices(body, points)
  const names = [
    ...['pelvis', ...body.spineNames, 'head', 'neck'].filter((name) => body.byName.has(name)),
    ...SIDES.flatMap((side) => [...Object.keys(LIMBS), 'foot'].map((kind) => `${kind}.${side}`)),
  ]
  const fitted: BodyCapsule[] = []
  for (const name of names) {
    const own = slices.get(name) ?? points.get(name) ?? []
    fitted.push(own.length < FEWEST ? usual.get(name)! : rodFor(body, body.byName.get(name)!, own))
    yield
  }
  return limitTrunk(body, fitted)
}

function rodFor(body: PoseBody, segment: BodySegment, points: readonly Vector3[]): BodyCapsule {
  const { kind, side } = segment
  if (kind === 'head') return head(body, points)
  if (kind === 'neck') return neck(segment, points)
  if (kind === 'foot') return foot(body, segment, points, side!)
  return kind in LIMBS
    ? limb(body, segment, points, LIMBS[kind as keyof typeof LIMBS])
    : trunk(body, segment, points)
}

/**
 * The points of hips and spine by the height of each segment. What carries them doesn't tell: one vertebra
 * may move her chest and the next one her back, and neither alone shows how deep she is there.
 * A skirt doesn't count: she would sit on its hem, off the floor.
 */
function trunkSlices(body: PoseBody, points: BodyPoints): BodyPoints {
  const { byName, spineNames, U } = body
  const names = ['pelvis', ...spineNames]
  const slices = new Map<string, Vector3[]>(names.map((name) => [name, []]))
  const starts = spineNames.map((name) => byName.get(name)!.pivot.dot(U))
  const lowest = hipsEnd(body)
  for (const point of names.flatMap((name) => points.get(name) ?? [])) {
    if (point.dot(U) < lowest) continue
    const above = starts.filter((start) => point.dot(U) >= start).length
    slices.get(names[above])!.push(point)
  }
  return slices
}

/** The height below which what hangs from her hips is a skirt, at rest (metres). */
export const hipsEnd = ({ rest, U, height }: PoseBody): number => rest.l.hip.dot(U) - HIPS_END * height

/** The value that a part `p` of the numbers lies below; 0 for none. Unlike the largest, it ignores stray points. */
export function percentile(values: readonly number[], p: number): number {
  const sorted = Float64Array.from(values).sort()
  return sorted[Math.min(sorted.length - 1, Math.round((sorted.length - 1) * p))] ?? 0
}

/**
 * The middle of what the numbers span. A median won't do for where a part of her is: a face has many
 * more vertices than the back of a head, and would pull it forward.
 */
const middleOf = (values: readonly number[]): number =>
  (percentile(values, 0.01) + percentile(values, 0.99)) / 2

/** Across her, as deep as the slice of her and as wide. */
function trunk({ L, U, F, height }: PoseBody, { name, pivot }: BodySegment, points: readonly Vector3[]) {
  const along = (axis: Vector3) => points.map((point) => point.dot(axis) - pivot.dot(axis))
  const [lefts, ups, fronts] = [along(L), along(U), along(F)]
  const [left, up, front] = [middleOf(lefts), middleOf(ups), middleOf(fronts)]
  const apart = (values: readonly number[], from: number) => values.map((value) => Math.abs(value - from))
  const r = Math.max(LEAST.trunk * height, percentile(apart(fronts, front), 0.8))
  const half = Math.max(0.001, percentile(apart(lefts, left), 0.9) - 0.8 * r)
  const middle = pivot.clone().addScaledVector(L, left).addScaledVector(U, up).addScaledVector(F, front)
  return {
    seg: name,
    a: middle.clone().addScaledVector(L, -half),
    b: middle.clone().addScaledVector(L, half),
    r,
  }
}

function head({ L, U, F, height }: PoseBody, points: readonly Vector3[]): BodyCapsule {
  const left = middleOf(points.map((point) => point.dot(L)))
  const front = middleOf(points.map((point) => point.dot(F)))
  const heights = points.map((point) => point.dot(U))
  const [low, high] = [percentile(heights, 0.01), percentile(heights, 0.99)]
  const widths = points.map((point) => Math.hypot(point.dot(L) - left, point.dot(F) - front))
  const r = Math.max(LEAST.head * height, percentile(widths, 0.7))
  const at = (up: number) =>
    new Vector3().addScaledVector(L, left).addScaledVector(F, front).addScaledVector(U, up)
  const middle = (low + high) / 2
  return { seg: 'head', a: at(Math.min(low + r, middle)), b: at(Math.max(high - r, middle)), r }
}

function neck({ name, pivot, end }: BodySegment, points: readonly Vector3[]): BodyCapsule {
  const dir = end.clone().sub(pivot).normalize()
  const widths = points.map((point) => across(point.clone().sub(pivot), dir).length())
  return { seg: name, a: pivot, b: end, r: percentile(widths, 0.5) }
}

function limb(
  { height }: PoseBody,
  { name, kind, pivot, end }: BodySegment,
  points: readonly Vector3[],
  shape: (typeof LIMBS)[keyof typeof LIMBS],
): BodyCapsule {
  const length = pivot.distanceTo(end)
  const dir = end.clone().sub(pivot).normalize()
  const own = points.map((point) => point.clone().sub(pivot))
  const reaches = own.map((point) => point.dot(dir))
  const inside = own
    .filter((_, i) => reaches[i] > INSIDE.from * length && reaches[i] < INSIDE.to * length)
    .map((point) => across(point, dir))
  const offset = inside.reduce((sum, point) => sum.add(point), new Vector3())
  offset.divideScalar(inside.length || 1)
  const widths = inside.map((point) => point.distanceTo(offset))
  const r = Math.max(LEAST.limb * height, percentile(widths, shape.radius))
  // How many of the points at its wrist count with a hand hangs on how the skin there is shared out.
  const beyond = reaches.filter((reach) => reach > INSIDE.from * length)
  const tip = kind === 'hand' ? percentile(beyond, 0.97) - 0.6 * r : 0
  const start = pivot.clone().add(offset)
  return {
    seg: name,
    a: start.clone().addScaledVector(dir, shape.from * length),
    b: start.addScaledVector(dir, Math.max(shape.to * length, tip)),
    r,
  }
}

function foot(body: PoseBody, { pivot, toeDir }: BodySegment, points: readonly Vector3[], side: Side) {
  const { U, L, floor, height } = body
  const reaches = points.map((point) => point.clone().sub(pivot).dot(toeDir!))
  const heights = points.map((point) => point.dot(U) - floor)
  const thickness = percentile(heights, FOOT.height) / FOOT.over
  const r = Math.min(FOOT.most * height, Math.max(FOOT.least * height, thickness))
  const heel = pivot.clone().addScaledVector(toeDir!, percentile(reaches, 0.03) + r)
  const rod = footCapsule(body, side, r, heel)
  const tip = percentile(reaches, 0.94) - 0.8 * r
  const toes = Math.max(0, tip - rod.b.clone().sub(pivot).dot(toeDir!))
  const out = across(L, toeDir!).normalize()
  const widths = points.map((point) => Math.abs(point.clone().sub(pivot).dot(out)))
  return { ...rod, sole: { toes, half: Math.max(r, percentile(widths, 0.9)) } }
}

/** The part of `v` square to a unit direction. */
const across = (v: Vector3, dir: Vector3): Vector3 => v.clone().addScaledVector(dir, -v.dot(dir))
