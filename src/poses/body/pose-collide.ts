import { Vector3 } from 'three'
import type { BodyCapsule } from './body-capsules'
import { type BodyKinematics, carried } from './body-kinematics'
import type { BodySegment } from './body-segment'
import type { PoseBody } from './pose-body'
import { segmentDistance } from './segment-distance'

/** Two of her parts that must not go into each other. */
export interface CapsulePair {
  /** Places in the capsule list, the smaller first. */
  readonly i: number
  readonly j: number
  /** Which of the two counts only in part: the first (0), the second (1) or neither (-1). */
  readonly trim: -1 | 0 | 1
  /** The fraction of that one's axis, from its joint on, that is left out. */
  readonly from: number
  /** How deep the two lie in each other at rest, which is allowed in every pose (metres). */
  allow: number
}

export interface Penetration {
  readonly a: string
  readonly b: string
  /** Metres. */
  readonly depth: number
}

/** A limb is part of the trunk near its joint; this fraction of it is left out against the trunk. */
const ROOTS: Partial<Record<BodySegment['kind'], { readonly from: number; readonly never: string }>> = {
  upperArm: { from: 0.4, never: 'neck' },
  thigh: { from: 0.35, never: 'pelvis' },
}

/** What a segment weighs, of her whole mass. The spine shares what the trunk has above the pelvis. */
const MASS = Object.freeze({
  pelvis: 0.1247,
  trunk: 0.4257,
  head: 0.0668,
  upperArm: 0.0255,
  forearm: 0.0138,
  hand: 0.0056,
  thigh: 0.1478,
  shin: 0.0481,
  foot: 0.0129,
})
/** The neck's part of what head and neck weigh together. */
const NECK_MASS = 0.15

/** How deep two parts may go into each other: skin gives, more on thick limbs (metres, and a fraction of the radius). */
const SOFT = { least: 0.003, ofRadius: 0.05 }

/** Her volume and her weight, as rounded rods on the segments of one body. */
export class BodyVolumes {
  readonly capsules: readonly BodyCapsule[]
  readonly pairs: readonly CapsulePair[]
  readonly mass: ReadonlyMap<string, number>
  /** What lies in each other at rest has been measured. */
  calibrated = false

  private readonly segments: readonly BodySegment[]
  private readonly places: readonly number[]

  constructor(
    readonly body: PoseBody,
    capsules: readonly BodyCapsule[] = body.capsules,
  ) {
    this.capsules = capsules
      .filter(({ seg }) => body.byName.has(seg))
      .map((capsule) => ({ ...capsule, a: capsule.a.clone(), b: capsule.b.clone() }))
    this.places = this.capsules.map((_, i) => i)
    this.segments = this.capsules.map(({ seg }) => body.byName.get(seg)!)
    this.pairs = this.segments.flatMap((first, i) =>
      this.segments.flatMap((second, j) => (j > i ? (pairOf(first, second, i, j) ?? []) : [])),
    )
    this.mass = new Map(body.segments.map((segment) => [segment.name, massOf(segment, body)]))
  }

  /** The capsules in a pose. Writes into `out`, an earlier answer, when it is given: all, or those at some places. */
  pose(
    pose: BodyKinematics,
    out: readonly BodyCapsule[] = this.blank(),
    places: readonly number[] = this.places,
  ): readonly BodyCapsule[] {
    for (const i of places) {
      carried(pose, this.segments[i], this.capsules[i].a, out[i].a)
      carried(pose, this.segments[i], this.capsules[i].b, out[i].b)
    }
    return out
  }

  /** Takes what lies in each other in this pose, her rest, as how she is built. */
  calibrate(rest: BodyKinematics): this {
    const posed = this.pose(rest)
    for (const pair of this.pairs) pair.allow = Math.max(0, this.overlap(posed, pair))
    this.calibrated = true
    return this
  }

  /** How deep a pair lies in each other (metres); negative when apart. */
  overlap(posed: readonly BodyCapsule[], { i, j, trim, from }: CapsulePair): number {
    const first = posed[i]
    const second = posed[j]
    const a1 = trim === 0 ? trimmed.lerpVectors(first.a, first.b, from) : first.a
    const a2 = trim === 1 ? trimmed.lerpVectors(second.a, second.b, from) : second.a
    return first.r + second.r - segmentDistance(a1, first.b, a2, second.b).d
  }

  /** What goes deeper into each other than it may. `slack` is more room by pair, for parts that are to touch (metres). */
  penetrations(
    posed: readonly BodyCapsule[],
    { tol, slack = [] }: { readonly tol?: number; readonly slack?: ArrayLike<number> } = {},
  ): Penetration[] {
    return this.pairs.flatMap((pair, k) => {
      const most = tol === undefined ? this.softness(pair) : pair.allow + tol
      const depth = this.overlap(posed, pair) - most - (slack[k] ?? 0)
      return depth > 0 ? [{ a: posed[pair.i].seg, b: posed[pair.j].seg, depth }] : []
    })
  }

  /** How deep a pair may lie in each other in any pose: as she is built, and as her skin gives (metres). */
  softness({ i, j, allow }: CapsulePair): number {
    return allow + SOFT.least + SOFT.ofRadius * Math.min(this.capsules[i].r, this.capsules[j].r)
  }

  centerOfMass(posed: readonly BodyCapsule[], out = new Vector3()): Vector3 {
    out.set(0, 0, 0)
    let whole = 0
    for (const { seg, a, b } of posed) {
      const mass = this.mass.get(seg) ?? 0
      out.addScaledVector(a, mass / 2).addScaledVector(b, mass / 2)
      whole += mass
    }
    return whole > 0 ? out.divideScalar(whole) : out
  }

  private blank(): BodyCapsule[] {
    return this.capsules.map((capsule) => ({ ...capsule, a: new Vector3(), b: new Vector3() }))
  }
}

const trimmed = new Vector3()

/** The height of a capsule's lowest point. */
export const lowest = ({ a, b, r }: BodyCapsule, up: Vector3): number => Math.min(a.dot(up), b.dot(up)) - r

/** Whether a segment is of the trunk, with neck and head, and not of a limb. */
export const isTrunk = ({ side }: BodySegment): boolean => side === null

const ARM_KINDS: readonly string[] = ['clavicle', 'upperArm', 'forearm', 'hand']

export const isOfArm = ({ kind }: BodySegment): boolean => ARM_KINDS.includes(kind)

function groupOf(segment: BodySegment): string {
  if (!segment.side) return 'trunk'
  return `${isOfArm(segment) ? 'arm' : 'leg'}.${segment.side}`
}

function pairOf(first: BodySegment, second: BodySegment, i: number, j: number): CapsulePair | null {
  if (groupOf(first) === groupOf(second)) return null
  if (first.kind === 'clavicle' || second.kind === 'clavicle') return null
  const whole: CapsulePair = { i, j, trim: -1, from: 0, allow: 0 }
  if (isTrunk(first) === isTrunk(second)) return whole
  const [trunk, limb] = isTrunk(first) ? [first, second] : [second, first]
  const root = ROOTS[limb.kind]
  if (!root) return whole
  return trunk.name === root.never ? null : { ...whole, trim: limb === first ? 0 : 1, from: root.from }
}

function massOf({ kind }: BodySegment, { spineNames, byName }: PoseBody): number {
  if (kind === 'clavicle') return 0
  if (kind === 'spine') return (MASS.trunk - MASS.pelvis) / spineNames.length
  if (kind === 'neck') return MASS.head * NECK_MASS
  if (kind === 'head' && byName.has('neck')) return MASS.head * (1 - NECK_MASS)
  return MASS[kind]
}
