import { MathUtils, type Matrix4, type Object3D, Vector3 } from 'three'
import { outwards, type Side } from '../../skeleton/sides'
import { type ArmBones, opening } from '../arm-bones'
import type { HandModel } from '../fingers/hand-anatomy'
import type { ShapeAngles } from '../fingers/hand-shapes'
import { handCapsules, handScale, mostCurled } from '../fingers/resting-hand'

/** What resting arms are kept clear with. */
export interface ArmBody {
  /** Those of a second rig included. */
  readonly hands: readonly HandModel[]
  /** How thick the skin or glove on each hand bone is, where that could be measured (metres). */
  readonly radii: ReadonlyMap<Object3D, number>
  /** Her fingers as they hang. */
  readonly shape: Readonly<ShapeAngles>
}

/** How many points each part is tried with. */
export interface SampleDensity {
  readonly capsule: number
  readonly forearm: number
  /** Shares of the way from shoulder to elbow: higher up an arm always touches her trunk. */
  readonly upper: readonly number[]
}

/** How far a point is from what must not be touched (metres). What is farther than `cap` needn't be told apart. */
export interface Surroundings {
  distance(x: number, y: number, z: number, cap?: number): number
}

/** How far a joint is outside of what her hands are led round, metres; negative inside. */
export type JointGap = (x: number, y: number, z: number) => number

/** Her width, seen from the front (metres). */
export interface BodyWidth {
  front(x: number, side: Side): number
}

/** How far hands and arms keep away from her body and clothes, metres. */
const MARGIN = Object.freeze({ hand: 0.011, arm: 0.004 })
/** Skin about the arm's bones, metres: at the elbow, at the wrist, and above the elbow. */
const RADIUS = Object.freeze({ elbow: 0.031, wrist: 0.024, upper: 0.036 })

interface Sample {
  /** The shoulder that it turns about. */
  px: number
  py: number
  /** From there to the point; its z is where it is. */
  qx: number
  qy: number
  z: number
  /** What its arm is opened by as it was read, degrees. */
  open: number
  radius: number
  margin: number
  part: string
  /** A point of her own hand as it hangs, not as closed as it gets. */
  shown: boolean
  /** Her own wrist, or a joint of a finger of hers as it hangs. */
  joint: boolean
}

/** A point of a hand, in the hand bone's space. */
interface HandSample {
  readonly at: Vector3
  readonly radius: number
  readonly part: string
  readonly shown: boolean
  readonly joint: boolean
}

const shoulder = new Vector3()
const elbow = new Vector3()
const wrist = new Vector3()
const point = new Vector3()

/**
 * Points on the skin of one arm, to be tried at any opening: they turn about the shoulder in the frontal plane of
 * the space that they are read in. Reading again allocates nothing.
 */
export class ArmSamples {
  private readonly samples: Sample[] = []
  private count = 0
  private readonly hands: readonly { readonly arm: ArmBones; readonly points: readonly HandSample[] }[]
  private readonly scale: number

  constructor(
    private readonly own: ArmBones,
    arms: readonly ArmBones[],
    { hands, radii, shape }: ArmBody,
    private readonly density: SampleDensity,
  ) {
    const hers = hands.find(({ side, scope }) => side === own.side && !scope)
    this.scale = hers ? handScale(hers) : 1
    this.hands = hands.flatMap((hand) => {
      const arm = arms.find(({ scope }) => scope === hand.scope)
      if (!arm || hand.side !== own.side || !isWorn(hand, radii)) return []
      return [{ arm, points: handSamples(hand, radii, shape, density.capsule) }]
    })
  }

  /** Takes the arm as it is in a pose. */
  read(matrices: readonly Matrix4[]): void {
    this.count = 0
    for (const { arm, points } of this.hands) {
      const open = this.place(arm, matrices)
      for (const { at, radius, part, shown, joint } of points) {
        point.copy(at).applyMatrix4(matrices[arm.hand])
        this.add(point, open, radius, MARGIN.hand, part, shown, joint)
      }
    }
    const open = this.place(this.own, matrices)
    const { forearm, upper } = this.density
    for (let i = 0; i < forearm; i++) {
      const t = i / (forearm - 1)
      const radius = MathUtils.lerp(RADIUS.elbow, RADIUS.wrist, t) * this.scale
      this.add(point.lerpVectors(elbow, wrist, t), open, radius, MARGIN.arm, 'forearm', false)
    }
    for (const t of upper) {
      const radius = RADIUS.upper * this.scale
      this.add(point.lerpVectors(shoulder, elbow, t), open, radius, MARGIN.arm, 'arm', false)
    }
  }

  /** Whether the arm keeps its margins with so many degrees of opening. */
  isClear(degrees: number, around: Surroundings): boolean {
    return this.turned(degrees, (x, y, { z, radius, margin }) => {
      const needed = radius + margin
      return around.distance(x, y, z, needed) >= needed
    })
  }

  /** The least distance beyond the margins with the arm opened by so many degrees, metres, and the part that has it. */
  clearance(degrees: number, around: Surroundings): { readonly gap: number; readonly part: string } {
    let gap = Number.POSITIVE_INFINITY
    let part = ''
    this.turned(degrees, (x, y, sample) => {
      const own = around.distance(x, y, sample.z) - sample.radius - sample.margin
      if (own < gap) {
        gap = own
        part = sample.part
      }
      return true
    })
    return { gap, part }
  }

  /** The least gap of her wrist and her fingers' joints with the arm opened by so many degrees, metres. */
  jointGap(degrees: number, gapOf: JointGap): number {
    let gap = Number.POSITIVE_INFINITY
    this.turned(degrees, (x, y, { z, joint }) => {
      if (joint) gap = Math.min(gap, gapOf(x, y, z))
      return true
    })
    return gap
  }

  /** How far outside her outline the hand then stands, seen from the front, metres; negative before or behind her. */
  front(degrees: number, outline: BodyWidth): number {
    let out = Number.POSITIVE_INFINITY
    this.turned(degrees, (x, _, { shown, radius }) => {
      if (shown) out = Math.min(out, outline.front(x, this.own.side) - radius)
      return true
    })
    return out
  }

  /** Visits the samples where an opening has them, for as long as `visit` says so. True when it saw them all. */
  private turned(degrees: number, visit: (x: number, y: number, sample: Sample) => boolean): boolean {
    const sign = outwards(this.own.side)
    let open = Number.NaN
    let cos = 1
    let sin = 0
    for (let i = 0; i < this.count; i++) {
      const sample = this.samples[i]
      if (sample.open !== open) {
        open = sample.open
        const angle = sign * (degrees - open) * MathUtils.DEG2RAD
        cos = Math.cos(angle)
        sin = Math.sin(angle)
      }
      const { px, py, qx, qy } = sample
      if (!visit(px + qx * cos - qy * sin, py + qx * sin + qy * cos, sample)) return false
    }
    return true
  }

  /** Sets the joints to an arm's, and gives how far it is opened. */
  private place(arm: ArmBones, matrices: readonly Matrix4[]): number {
    shoulder.setFromMatrixPosition(matrices[arm.shoulder])
    elbow.setFromMatrixPosition(matrices[arm.elbow])
    wrist.setFromMatrixPosition(matrices[arm.hand])
    return opening(shoulder, elbow, arm.side)
  }

  private add(
    at: Vector3,
    open: number,
    radius: number,
    margin: number,
    part: string,
    shown: boolean,
    joint = false,
  ): void {
    if (this.count === this.samples.length) this.samples.push({ ...BLANK })
    const sample = this.samples[this.count++]
    sample.px = shoulder.x
    sample.py = shoulder.y
    sample.qx = at.x - shoulder.x
    sample.qy = at.y - shoulder.y
    sample.z = at.z
    sample.open = open
    sample.radius = radius
    sample.margin = margin
    sample.part = part
    sample.shown = shown
    sample.joint = joint
  }
}

const BLANK: Sample = {
  px: 0,
  py: 0,
  qx: 0,
  qy: 0,
  z: 0,
  open: 0,
  radius: 0,
  margin: 0,
  part: '',
  shown: false,
  joint: false,
}

/** A second rig's hand counts where something that shows is on it. */
function isWorn({ scope, hand, joints }: HandModel, radii: ReadonlyMap<Object3D, number>): boolean {
  return !scope || radii.has(hand) || joints.some(({ node }) => radii.has(node))
}

/** The hand as it hangs, and as closed as it then gets. */
function handSamples(
  hand: HandModel,
  radii: ReadonlyMap<Object3D, number>,
  shape: Readonly<ShapeAngles>,
  count: number,
): HandSample[] {
  const prefix = hand.scope ? 'gauntlet ' : ''
  return [shape, mostCurled(shape)].flatMap((each) =>
    handCapsules(hand, each, radii).flatMap(({ from, to, radius, part }) =>
      Array.from({ length: count }, (_, i) => ({
        at: from.clone().lerp(to, i / (count - 1)),
        radius,
        part: `${prefix}${part}`,
        shown: !hand.scope && each === shape,
        joint: !hand.scope && each === shape && i === 0 && !part.startsWith('thumb'),
      })),
    ),
  )
}
