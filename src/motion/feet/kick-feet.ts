import { Line3, MathUtils, Matrix4, Quaternion, Vector3 } from 'three'
import { localName } from '../../skeleton/bone-names'
import { smoothstep } from '../../skeleton/easing'
import type { BoneRecord, FrameSource, Frames } from '../../skeleton/frames'
import { turnOf } from '../../skeleton/frames'
import { otherSide, SIDES, type Side, type Sides } from '../../skeleton/sides'
import type { LegBones } from '../torso-rig'
import { kneeSide, moveAbout, solveLeg, worldOf } from './leg-solver'
import { lengthsOf, type WalkingRig } from './measures'
import { PoseDraft } from './pose-draft'

const KICKS: ReadonlySet<string> = new Set([
  'flying-fist-kick',
  'spartan-kick',
  'boxing-guard-right-straight-kick',
  'simple-kick',
  'roundhouse-kick',
])

/** Whether a clip is a kick whose feet came from another rig. */
export const kickClip = (id: string): boolean => KICKS.has(id)

/** What a foot can do against its shin, degrees. */
const LIMITS = Object.freeze({
  /** Either way about the shin. */
  yaw: 12,
  /** Toes pulled up, and pointed. */
  pitch: [-25, 30] as const,
  /** Either way about the foot's own length. */
  roll: 12,
  /** Either way, of the toes in the shoe. */
  flex: 10,
})

/** As shares of the leg's length. */
const CLEAR = Object.freeze({
  /** A foot so much higher than the other is raised. */
  raised: 0.08,
  /** How far it stays from the shin she stands on. */
  gap: 0.11,
})

/** Bends of the knee (radians) between which its own front takes over from the shin's. */
const STRAIGHT = 0.08
const BENT = 0.2

interface KickLeg extends LegBones {
  readonly footIndex: number
  readonly toeIndex: number
  /** 1 for her left leg, -1 for her right one: the way out. */
  readonly out: 1 | -1
  /** Unit directions of the natural stance: the hinge across the foot, and the sole's up. */
  readonly across: Vector3
  readonly soleUp: Vector3
  /** Each toe's bones, its root first. */
  readonly toeGroups: readonly (readonly number[])[]
  /** Hip to ankle, metres. */
  readonly length: number
}

const UP = Object.freeze(new Vector3(0, 1, 0))

/**
 * Puts the feet of kick clips right, keyframe by keyframe: their ankles and toes were carried over from
 * another rig and point where no foot can. Only leg bones change, and a second rig's copies of them.
 */
export class KickFeet {
  /** How every bone is turned in the natural stance. */
  private readonly rest: readonly Quaternion[]
  private readonly forward: Vector3
  private readonly draft: PoseDraft

  private constructor(
    rig: WalkingRig,
    private readonly legs: Sides<KickLeg>,
    stance: readonly Matrix4[],
  ) {
    this.rest = stance.map((matrix) => turnOf(matrix, new Quaternion()))
    this.draft = new PoseDraft(rig)
    this.forward = toLeft(stance, legs).cross(UP).normalize()
  }

  /** Null for a rig without ankle and toe bones of the usual names. `stance` is her natural one. */
  static make(rig: WalkingRig, bones: readonly BoneRecord[], stance: Frames): KickFeet | null {
    const world = worldOf(rig, stance)
    const [l, r] = SIDES.map((side) => readLeg(rig.legs[side], side, bones, world))
    return l && r ? new KickFeet(rig, { l, r }, world) : null
  }

  apply(frames: Frames, source: FrameSource): Frames {
    const draft = this.draft.take(frames)
    const { world } = draft
    for (const side of SIDES) draft.touch(this.legs[side])
    // Clearing the shin turns the foot with the leg, so the limits of the ankle have the last word.
    for (let pass = 0; pass < 2; pass++) {
      for (const side of SIDES) this.align(world, this.legs[side])
      for (const side of SIDES) this.clear(world, side)
    }
    for (const side of SIDES) this.align(world, this.legs[side])
    return draft.frames(source)
  }

  /** Brings a foot within what its ankle can do, and its toes within the shoe. */
  private align(world: readonly Matrix4[], leg: KickLeg): void {
    const knee = at(world, leg.shin[0])
    const ankle = at(world, leg.footIndex)
    const upper = knee.clone().sub(at(world, leg.thigh[0])).normalize()
    const shin = ankle.clone().sub(knee).normalize()
    const toes = () => at(world, leg.toeIndex).sub(ankle).normalize()
    const turn = (axis: Vector3, angle: number) =>
      turnGroup(world, leg.foot, ankle, quaternion.setFromAxisAngle(axis, angle))

    const ahead = square(toes(), shin)
    if (ahead) {
      const yaw = angleAbout(shin, this.kneeFront(world, leg, upper, shin), ahead)
      turn(shin, within(yaw, -LIMITS.yaw, LIMITS.yaw) - yaw)
    }
    const pitch = Math.asin(MathUtils.clamp(toes().dot(shin), -1, 1))
    const bent = within(pitch, ...LIMITS.pitch) - pitch
    if (Math.abs(bent) > 1e-7) turn(toes().cross(shin).normalize(), bent)

    const along = toes()
    const soleUp = square(leg.soleUp.clone().applyQuaternion(this.turned(world, leg.footIndex)), along)
    const legUp = square(shin.clone().negate(), along)
    if (soleUp && legUp) {
      const roll = angleAbout(along, legUp, soleUp)
      turn(along, within(roll, -LIMITS.roll, LIMITS.roll) - roll)
    }
    for (const toe of leg.toeGroups) this.flex(world, leg, toe)
  }

  /** Where the knee points. A straight leg has no bend that tells, so its shin does. */
  private kneeFront(world: readonly Matrix4[], leg: KickLeg, upper: Vector3, shin: Vector3): Vector3 {
    const bend = upper.angleTo(shin)
    const byShin = this.forward.clone().applyQuaternion(this.turned(world, leg.shin[0]))
    const fallback = square(byShin, shin) ?? byShin
    const byKnee = square(upper.clone(), shin) ?? fallback
    return byKnee.lerp(fallback, smoothstep((BENT - bend) / (BENT - STRAIGHT))).normalize()
  }

  /** Leaves a toe nothing but a little bend across the foot. */
  private flex(world: readonly Matrix4[], { footIndex, across }: KickLeg, toe: readonly number[]): void {
    const foot = this.turned(world, footIndex)
    const own = foot.clone().invert().multiply(this.turned(world, toe[0]))
    const sign = own.w < 0 ? -1 : 1
    const bend = 2 * Math.atan2(sign * (own.x * across.x + own.y * across.y + own.z * across.z), sign * own.w)
    const wanted = foot.multiply(quaternion.setFromAxisAngle(across, within(bend, -LIMITS.flex, LIMITS.flex)))
    wanted.multiply(this.turned(world, toe[0]).invert())
    turnGroup(world, toe, at(world, toe[0]), wanted)
  }

  /** Moves a raised foot off the shin she stands on. */
  private clear(world: Matrix4[], side: Side): void {
    const leg = this.legs[side]
    const standing = this.legs[otherSide(side)]
    const ankle = at(world, leg.footIndex)
    const ground = at(world, standing.footIndex)
    if (ankle.y - ground.y < CLEAR.raised * leg.length) return
    const shin = new Line3(ground, at(world, standing.shin[0]))
    const toe = at(world, leg.toeIndex)
    const near = [ankle, ankle.clone().lerp(toe, 0.5), toe].map((point) =>
      shin.closestPointToPoint(point, true, new Vector3()).distanceTo(point),
    )
    const missing = CLEAR.gap * leg.length - Math.min(...near)
    if (missing <= 0) return
    const goal = ankle.clone().addScaledVector(toLeft(world, this.legs), leg.out * missing)
    solveLeg(world, leg, goal, kneeSide(world, leg) ?? this.forward)
  }

  /** How a bone is turned since the natural stance. */
  private turned(world: readonly Matrix4[], i: number): Quaternion {
    return turnOf(world[i], new Quaternion()).multiply(quaternion.copy(this.rest[i]).invert())
  }
}

function readLeg(
  leg: LegBones,
  side: Side,
  bones: readonly BoneRecord[],
  stance: readonly Matrix4[],
): KickLeg | null {
  const name = (i: number) => localName(bones[i].name)
  const footIndex = leg.foot.find((i) => name(i) === `foot.${side}`)
  const toeIndex = leg.foot.find((i) => [`toes_01.${side}`, `c_toes_ring1.${side}`].includes(name(i)))
  if (footIndex === undefined || toeIndex === undefined) return null

  const ahead = at(stance, toeIndex).sub(at(stance, footIndex)).normalize()
  const shin = at(stance, footIndex).sub(at(stance, leg.shin[0])).normalize()
  const roots = leg.foot.filter(
    (i) => name(i) === `toes_01.${side}` || /^c_toes_[a-z]+1\.[lr]$/.test(name(i)),
  )
  const [thigh, calf] = lengthsOf(stance, leg)
  return {
    ...leg,
    footIndex,
    toeIndex,
    out: side === 'l' ? 1 : -1,
    across: ahead.clone().cross(UP).normalize(),
    soleUp: square(shin.negate(), ahead) ?? UP,
    toeGroups: roots.map((root) => {
      const toeName = /^c_toes_[a-z]+/.exec(name(root))?.[0]
      return toeName ? leg.foot.filter((i) => name(i).startsWith(toeName)) : [root]
    }),
    length: thigh + calf,
  }
}

const at = (world: readonly Matrix4[], i: number): Vector3 => new Vector3().setFromMatrixPosition(world[i])

const toLeft = (world: readonly Matrix4[], { l, r }: Sides<LegBones>): Vector3 =>
  at(world, l.thigh[0]).sub(at(world, r.thigh[0])).normalize()

/** The unit part of a vector square to an axis, in place; null when there is none to speak of. */
function square(vector: Vector3, axis: Vector3): Vector3 | null {
  vector.addScaledVector(axis, -vector.dot(axis))
  return vector.length() > 1e-4 ? vector.normalize() : null
}

/** The angle from one direction to another about an axis, radians. */
function angleAbout(axis: Vector3, from: Vector3, to: Vector3): number {
  return Math.atan2(from.clone().cross(to).dot(axis), from.dot(to))
}

/** An angle held between two limits given in degrees. */
const within = (angle: number, least: number, most: number): number =>
  MathUtils.clamp(angle, least * MathUtils.DEG2RAD, most * MathUtils.DEG2RAD)

const quaternion = new Quaternion()
const move = new Matrix4()

function turnGroup(
  world: readonly Matrix4[],
  group: readonly number[],
  about: Vector3,
  turn: Quaternion,
): void {
  moveAbout(about, about, move.makeRotationFromQuaternion(turn))
  for (const i of group) world[i].premultiply(move)
}
