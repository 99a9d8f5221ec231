import { Quaternion, Vector3 } from 'three'
import { FINGERS } from '../../hands/fingers/hand-shapes'
import type { PoseSkeleton, SolvedSegment } from '../../skeleton/pose-skeleton'
import { otherSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { InsideHit, SkinProfile } from './skin-profile'
import { type EditablePose, squarePart } from './turned-pose'

export type Solved = ReadonlyMap<string, SolvedSegment>

/** A ball that has to stay outside of her (metres). */
export interface ProbeSphere {
  readonly name: string
  readonly at: Vector3
  readonly radius: number
}

/** What of her a probe is in. */
export interface SurfaceHit extends InsideHit {
  readonly segment: string
  readonly part: string
}

/** How `land` looks for her: with a ball of radius `pad`, so far (metres). */
interface Landing {
  readonly pad: number
  readonly reach: number
}

const STEP = 0.004 // metres
const NOTHING: ReadonlySet<string> = new Set()

/** Metres. */
const PROBES = Object.freeze({ wrist: 0.024, joint: 0.0085, tip: 0.007, elbow: 0.03, tipBeyond: 0.022 })
const FOREARM = [0.35, 0.55, 0.75, 0.9]
/** From this curl on a finger is out of the way. */
const CLOSED = 0.7
/** An upper arm lies against her chest, but its bone stays outside. */
const UPPER_ARM = [0.45, 0.7, 0.9]
const PRESSED = -0.01 // metres
/** An elbow rests against her ribs and the other arm. */
const ELBOW_RESTS = ['spine5', 'spine4', 'spine3']

/** Her skin and clothes, measured once and carried by her segments into any pose. Space and units as the skeleton's. */
export class BodySurface {
  private readonly fingers: Sides<{ name: string; from: Vector3; radius: number }[]>

  constructor(
    readonly skeleton: PoseSkeleton,
    private readonly profiles: ReadonlyMap<string, SkinProfile>,
  ) {
    this.fingers = { l: fingerProbes(skeleton, 'l'), r: fingerProbes(skeleton, 'r') }
  }

  /**
   * How far from a segment's joint a place on its skin is, told as a share of the skin's length along the segment
   * (metres). Null for one without skin of its own.
   */
  heightOn(segment: string, share: number): number | null {
    return this.profiles.get(segment)?.heightAt(share) ?? null
  }

  /** The deepest place in which a ball is inside her, leaving out some segments; null outside. */
  depth(
    solved: Solved,
    point: Vector3,
    skip: ReadonlySet<string> = NOTHING,
    pad = 0,
  ): (InsideHit & { readonly segment: string }) | null {
    let deepest: (InsideHit & { readonly segment: string }) | null = null
    for (const [segment, profile] of this.profiles) {
      if (skip.has(segment)) continue
      const { q, pivot } = solved.get(segment)!
      const hit = profile.inside(local.copy(point).sub(pivot).applyQuaternion(back.copy(q).invert()), pad, q)
      if (hit && hit.depth > (deepest?.depth ?? 0)) deepest = { ...hit, segment }
    }
    return deepest
  }

  /** Where a ball that moves along a direction comes to lie on her; null when it misses. */
  land(
    solved: Solved,
    from: Vector3,
    inward: Vector3,
    skip: ReadonlySet<string>,
    { pad, reach }: Landing,
  ): Vector3 | null {
    const way = inward.clone().normalize()
    for (let gone = 0; gone <= reach; gone += STEP) {
      const at = from.clone().addScaledVector(way, gone)
      if (this.depth(solved, at, skip, pad)) return at.addScaledVector(way, -STEP)
    }
    return null
  }

  /** What the deepest part of an arm is in, with `margin` about it (metres); null when it is clear. */
  worst(pose: EditablePose, side: Side, margin: number): SurfaceHit | null {
    const solved = this.skeleton.solve(pose)
    const own = [`upperArm.${side}`, `forearm.${side}`]
    const other = `upperArm.${otherSide(side)}`
    const skips = new Set(own)
    const elbowSkips = new Set([...own, ...ELBOW_RESTS, other])
    const samples = this.samples(solved, side).filter(({ name }) => !isElsewhere(name, pose, side))
    const hit = this.deepest(solved, samples, margin, ({ name }) => (name === 'elbow' ? elbowSkips : skips))
    return hit?.part === 'upperArm' ? { ...hit, out: this.wayRound(solved, side, hit.out) } : hit
  }

  /** An upper arm comes out of her trunk on the side where its hand is: in front of her, or behind. */
  private wayRound(solved: Solved, side: Side, out: Vector3): Vector3 {
    const [hips, chest] = ['pelvis', 'spine5'].map((name) => solved.get(name)!)
    const trunk = chest.pivot.clone().sub(hips.pivot).normalize()
    const ahead = squarePart(this.skeleton.forward.clone().applyQuaternion(chest.q), trunk).normalize()
    const hand = solved.get(`hand.${side}`)!.pivot.clone().sub(chest.pivot)
    return out.dot(ahead) * hand.dot(ahead) < 0 ? out.clone().reflect(ahead) : out
  }

  /** The deepest of several probes. */
  deepest(
    solved: Solved,
    probes: readonly ProbeSphere[],
    margin: number,
    skips: (probe: ProbeSphere) => ReadonlySet<string>,
  ): SurfaceHit | null {
    let deepest: SurfaceHit | null = null
    for (const probe of probes) {
      const hit = this.depth(solved, probe.at, skips(probe), probe.radius + margin)
      if (hit && hit.depth > (deepest?.depth ?? 0)) deepest = { ...hit, part: probe.name }
    }
    return deepest
  }

  /** The balls that an arm is tested by: wrist, fingers as they lie at rest, elbow, forearm and upper arm. */
  samples(solved: Solved, side: Side): ProbeSphere[] {
    const { q, pivot: wrist } = solved.get(`hand.${side}`)!
    const elbow = solved.get(`forearm.${side}`)!.pivot
    const shoulder = solved.get(`upperArm.${side}`)!.pivot
    return [
      { name: 'wrist', at: wrist, radius: PROBES.wrist },
      ...this.fingers[side].map(({ name, from, radius }) => ({
        name,
        at: from.clone().applyQuaternion(q).add(wrist),
        radius,
      })),
      { name: 'elbow', at: elbow, radius: PROBES.elbow },
      ...FOREARM.map((t) => ({
        name: 'forearm',
        at: elbow.clone().lerp(wrist, t),
        radius: 0.028 - 0.006 * t,
      })),
      ...UPPER_ARM.map((t) => ({
        name: 'upperArm',
        at: shoulder.clone().lerp(elbow, t),
        radius: PRESSED,
      })),
    ]
  }
}

/** Fingers that a pose closes lie in the palm, and the one that touches her is where it was put: not as they rest. */
function isElsewhere(probe: string, { fingers, contacts }: EditablePose, side: Side): boolean {
  const digit = FINGERS.findIndex((finger) => probe.startsWith(finger))
  if (digit < 0) return false
  const touches = 'by' in (contacts?.[side] ?? {})
  return (fingers?.[side]?.[digit] ?? 0) > CLOSED || (touches && FINGERS[digit] === 'index')
}

const local = new Vector3()
const back = new Quaternion()

/** Finger joints and tips, relative to the wrist at rest. */
export function fingerProbes(skeleton: PoseSkeleton, side: Side) {
  const wrist = skeleton.byName.get(`hand.${side}`)!.pivot
  return FINGERS.flatMap((finger) => {
    const joints = [1, 2, 3].flatMap((n) => {
      const name = `${finger}${n}.${side}`
      const at = skeleton.worldRest(name) ?? skeleton.worldRest(`c_${name}`)
      return at ? { name, from: at.sub(wrist), radius: PROBES.joint } : []
    })
    const [last, before] = [joints.at(-1), joints.at(-2)]
    if (!last || !before) return joints
    const beyond = last.from.clone().sub(before.from).setLength(PROBES.tipBeyond)
    return [...joints, { name: `${finger} tip`, from: beyond.add(last.from), radius: PROBES.tip }]
  })
}

/** The segments that are solid. Hands and collarbones never stand in anybody's way. */
export const SOLID: ReadonlySet<string> = new Set([
  ...['pelvis', 'spine1', 'spine2', 'spine3', 'spine4', 'spine5', 'neck', 'head'],
  ...SIDES.flatMap((side) =>
    ['thigh', 'shin', 'upperArm', 'forearm', 'foot'].map((kind) => `${kind}.${side}`),
  ),
])
