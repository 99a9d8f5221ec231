import { MathUtils, Quaternion, Vector3 } from 'three'
import { swingTwist } from '../../skeleton/joint-curves'
import { SIDES, type Side } from '../../skeleton/sides'
import type { BodyCapsule, SoleShape } from '../body/body-capsules'
import { type BodyKinematics, blankKinematics } from '../body/body-kinematics'
import type { BodySpot } from '../body/body-spots'
import type { JointAngles } from '../body/joint-angles'
import { type BodyVolumes, isOfArm, isTrunk, lowest } from '../body/pose-collide'
import type { BodyTouch } from './pose-contacts'

/** How far along a thigh she sits on it. */
export const SEAT_THIGH = 0.6

/** How far below the elbow the forearm may rest for the elbow to count as down (metres). */
const FOREARM_REST = 0.001

/** How much more than the front of a leg the side that looks up counts where a hand lies on it. */
const ON_TOP = 3

/** Her toes are straight on a foot whose back faces down so far, and free to bend from the second on (cosines). */
const STRAIGHT_TOES = [-0.6, -0.25] as const

/** A hand's rod runs to the fingertips; this much of it reaches to the knuckles of a fist. */
const KNUCKLES = 0.37

/** A fist, or a hand pressed flat. */
export type HandForm = 'fist' | 'flat'

/**
 * Her volume in one pose after another, asked for the places that touch the ground or herself. Heights
 * are along her up axis, in the model's space (metres). What it gives is valid until the next pose.
 */
export class PosedBody {
  readonly pose: BodyKinematics
  readonly capsules: readonly BodyCapsule[]
  private readonly byName: ReadonlyMap<string, BodyCapsule>
  /** The two highest spine segments and the head: what lies flat when she does. */
  private readonly upper: readonly BodyCapsule[]
  private readonly bearing: Readonly<Record<'legs' | 'thighs' | 'seat', readonly BodyCapsule[]>>
  private readonly up: Vector3
  private hands: Readonly<Partial<Record<string, HandForm>>> = {}

  constructor(readonly volumes: BodyVolumes) {
    const { body } = volumes
    this.up = body.U
    this.pose = blankKinematics(body.segments)
    this.capsules = volumes.pose(this.pose)
    this.byName = new Map(this.capsules.map((capsule) => [capsule.seg, capsule]))
    const legs = this.capsules.filter(({ seg }) => !isOfArm(body.byName.get(seg)!))
    const seat = legs.filter(({ seg }) => isTrunk(body.byName.get(seg)!))
    const thighs = SIDES.flatMap((side) => this.byName.get(`thigh.${side}`) ?? [])
    this.bearing = { legs, thighs: [...seat, ...thighs], seat }
    this.upper = ['head', ...body.spineNames.slice(-2)].flatMap((name) => this.byName.get(name) ?? [])
  }

  set(angles: JointAngles): void {
    this.volumes.body.fk(angles, this.pose)
    this.volumes.pose(this.pose, this.capsules)
  }

  /** Gives her hands their shapes, for all that asks how low she is. Without one their fingers are loosely bent. */
  shapeHands({ l, r }: Readonly<Partial<Record<Side, HandForm>>>): void {
    this.hands = { 'hand.l': l, 'hand.r': r }
  }

  /** The capsule of a segment that she has. */
  capsule(segment: string): BodyCapsule {
    return this.byName.get(segment)!
  }

  height(point: Vector3): number {
    return point.dot(this.up)
  }

  /** Her lowest point of all. */
  lowest(): number {
    let least = Number.POSITIVE_INFINITY
    for (const capsule of this.capsules) least = Math.min(least, this.lowestOf(capsule))
    return least
  }

  /**
   * How low she is on her legs, her seat or, between her knees and a seat, on either. Her arms give way to
   * the floor, and so do her feet where they don't bear her: she would rise on their tips.
   */
  lowestBearing(on: 'legs' | 'thighs' | 'seat'): number {
    let least = Number.POSITIVE_INFINITY
    for (const capsule of this.bearing[on]) least = Math.min(least, this.lowestOf(capsule))
    return least
  }

  lowestOf(capsule: BodyCapsule): number {
    if (capsule.seg === 'pelvis' && this.volumes.body.seat.length) return this.lowestOfHips()
    if (capsule.sole) return this.lowestOfFoot(capsule, capsule.sole)
    const { seg, a, b, r } = capsule
    const shape = this.hands[seg]
    if (shape === 'fist')
      return Math.min(this.height(a), this.height(scratch.lerpVectors(a, b, KNUCKLES))) - r
    if (shape !== 'flat') return lowest(capsule, this.up)
    const { heel, tips } = this.palm(capsule)
    return Math.min(heel, tips)
  }

  /** How high the heel and the fingertips of a flat hand are. Its rod is as thick as bent fingers and a thumb make it. */
  palm({ seg, a, b, r }: BodyCapsule): { heel: number; tips: number } {
    const { body } = this.volumes
    // Hanging at her side it faces her thigh.
    scratch.copy(body.L).multiplyScalar(-body.byName.get(seg)!.sgn)
    const down = Math.min(0, body.turned(this.pose, seg, scratch, scratch).dot(this.up))
    const thick = Math.hypot(down * (body.skin.get(seg) ?? r), Math.sqrt(1 - down ** 2) * r)
    return { heel: this.height(a) - thick, tips: this.height(b) - thick }
  }

  /** By the ball where her toes bend, by the tip of her shoe on the foot's back, and by its edge on the side. */
  private lowestOfFoot(foot: BodyCapsule, { toes }: SoleShape): number {
    const { seg, a, b } = foot
    const back = this.volumes.body.turned(this.pose, seg, this.up, scratch).dot(this.up)
    const straight = 1 - MathUtils.smoothstep(back, ...STRAIGHT_TOES)
    const [heel, ball] = [this.height(a), this.height(b)]
    const tip = ball + (toes * straight * (ball - heel)) / (a.distanceTo(b) || 1)
    return Math.min(heel, ball, tip) - this.under(foot)
  }

  /** How far she reaches down from the axis of a rod: a foot on its side is as broad as its sole (metres). */
  under({ seg, r, sole }: BodyCapsule): number {
    if (!sole) return r
    const { body } = this.volumes
    const edge = body.turned(this.pose, seg, body.L, scratch).dot(this.up)
    return r + (sole.half - r) * edge ** 2
  }

  /** By her skin and clothes, which her thighs draw along. */
  private lowestOfHips(): number {
    const hips = this.riseWith('pelvis', upHips)
    const left = this.riseWith('thigh.l', upLeft)
    const right = this.riseWith('thigh.r', upRight)
    let least = Number.POSITIVE_INFINITY
    for (const { at, thighs } of this.volumes.body.seat) {
      const ofHips = (1 - thighs.l - thighs.r) * (hips + at.dot(upHips))
      const ofThighs = thighs.l * (left + at.dot(upLeft)) + thighs.r * (right + at.dot(upRight))
      least = Math.min(least, ofHips + ofThighs)
    }
    return least
  }

  /**
   * A resting point's height once a segment has carried it is its part along `up` and what this gives. A leg that
   * turns about its length leaves the skin by its joint where it is.
   */
  private riseWith(segment: string, up: Vector3): number {
    const { D, at } = this.pose
    const { pivot, restAxis } = this.volumes.body.byName.get(segment)!
    const hips = D.get('pelvis')!
    swingTwist(turn.copy(hips).invert().multiply(D.get(segment)!), restAxis, swing, twist)
    up.copy(this.up).applyQuaternion(turn.copy(hips).multiply(swing).invert())
    return this.height(at.get(segment)!) - pivot.dot(up)
  }

  /** A spot's place and its way out of her. */
  spot({ segment, capsule, t, normal, depth }: BodySpot, point: Vector3, way: Vector3): void {
    const { a, b } = this.capsules[capsule]
    this.volumes.body.turned(this.pose, segment, normal, way)
    point.lerpVectors(a, b, t).addScaledVector(way, depth)
  }

  /** Where a contact wants a part of her to be, on her skin, and the way out of her there. */
  touched({ spot, beside, flat }: BodyTouch, point: Vector3, way: Vector3): void {
    const { body } = this.volumes
    this.spot(spot, point, way)
    if (flat) this.layOnTop(spot, point, way)
    if (beside) point.addScaledVector(body.turned(this.pose, spot.segment, body.L, scratch), beside)
  }

  /** Round a leg that is turned out, from its front to the side that looks up: a hand beside it would slip off. */
  private layOnTop({ capsule, depth }: BodySpot, point: Vector3, way: Vector3): void {
    const { a, b } = this.capsules[capsule]
    const rising = Math.max(0, this.height(way))
    point.addScaledVector(way, -depth)
    scratch.subVectors(b, a).normalize()
    scratch.multiplyScalar(-this.height(scratch)).add(this.up)
    way.addScaledVector(scratch, ON_TOP * rising).normalize()
    point.addScaledVector(way, depth)
  }

  /** The direction out of a foot's back, opposite to its sole. */
  instep(side: Side, out: Vector3): Vector3 {
    return this.volumes.body.turned(this.pose, `foot.${side}`, this.up, out)
  }

  /** How high heel and ball of a foot are when it stands on its whole sole. */
  sole(side: Side): { heel: number; ball: number } {
    const { a, b, r } = this.capsule(`foot.${side}`)
    const down = r * this.instep(side, scratch).dot(this.up)
    return { heel: this.height(a) - down, ball: this.height(b) - down }
  }

  /** What she sits on: hips and the upper part of her thighs. */
  seatHeight(): number {
    let least = this.lowestOf(this.capsule('pelvis'))
    for (const side of SIDES) {
      const { a, b, r } = this.capsule(`thigh.${side}`)
      const end = this.height(scratch.lerpVectors(a, b, SEAT_THIGH))
      least = Math.min(least, this.height(a) - r, end - r)
    }
    return least
  }

  kneeHeight(side: Side): number {
    const thigh = this.capsule(`thigh.${side}`)
    const shin = this.capsule(`shin.${side}`)
    return Math.min(this.height(thigh.b) - thigh.r, this.height(shin.a) - shin.r)
  }

  /** The end of thigh or shin that she kneels on. */
  knee(side: Side): Vector3 {
    const thigh = this.capsule(`thigh.${side}`)
    const shin = this.capsule(`shin.${side}`)
    return this.height(thigh.b) - thigh.r < this.height(shin.a) - shin.r ? thigh.b : shin.a
  }

  /** Her hips and her upper back, when she lies. */
  trunkHeights(): { pelvis: number; upper: number } {
    const waist = this.capsule(this.volumes.body.spineNames[0])
    let upper = Number.POSITIVE_INFINITY
    for (const capsule of this.upper) upper = Math.min(upper, this.lowestOf(capsule))
    return { pelvis: Math.min(this.lowestOf(this.capsule('pelvis')), this.lowestOf(waist)), upper }
  }

  /** An elbow that she leans on, or the forearm with it. */
  elbowHeight(side: Side, elbow: BodySpot): number {
    this.spot(elbow, scratch, way)
    return Math.min(this.height(scratch), this.lowestOf(this.capsule(`forearm.${side}`)) + FOREARM_REST)
  }
}

const scratch = new Vector3()
const way = new Vector3()
const turn = new Quaternion()
const swing = new Quaternion()
const twist = new Quaternion()
const upHips = new Vector3()
const upLeft = new Vector3()
const upRight = new Vector3()
