import { Quaternion, Vector3 } from 'three'
import type { JointedPose, PoseSkeleton, Rotation } from '../../../src/skeleton/pose-skeleton'
import { ramp } from '../../motion/curve'
import type { Values } from '../../motion/pose'
import { type Reader, rad, reader, turnOf } from '../../motion/readings'
import { type Facing, type Reach, reached } from '../reach'
import type { Side } from './sides'
import type { Trunk } from './trunk'

/** How late forearm and hand follow the upper arm, seconds. */
const LATE = { forearm: 0.035, hand: 0.07 }
/** How far an arm lags behind a chest that turns, and how far it hangs on down when she leans. */
const PENDULUM = { lags: 0.55, falls: 0.85 }
/** How far her shoulder blade rises with an arm that points straight up, degrees. */
const BLADE = 24

const DOWN = new Vector3(0, -1, 0)

/** What a hand can hold on to. */
export type Held = 'stage' | 'hips'

/** Where a hand is held, whatever the rest of her does. */
export interface Grip {
  readonly on: Held
  /** 0 to 1 */
  readonly weight: number
  readonly reach: Reach
}

/**
 * One arm. Key poses say where its hand goes; between them its joints turn from one pose to the next, so that hands
 * travel in arcs. Each joint's turn is blended number by number, as its difference from her natural stance.
 */
export class Arm {
  readonly #side: Side
  readonly #skeleton: PoseSkeleton
  readonly #natural: JointedPose
  readonly #trunk: Trunk
  readonly #facing: Facing
  /** Between hanging and overhead: seen from there no pose is half a turn away. */
  readonly #middle: Quaternion
  /** At rest: along the upper arm, what the elbow turns about, and what the wrist turns about. */
  readonly #axes: Readonly<Record<'upper' | 'elbow' | 'roll' | 'side' | 'bend', Vector3>>

  constructor(side: Side, skeleton: PoseSkeleton, natural: JointedPose, trunk: Trunk, facing: Facing) {
    this.#side = side
    this.#skeleton = skeleton
    this.#natural = natural
    this.#trunk = trunk
    this.#facing = facing
    const sign = side === 'l' ? 1 : -1
    const at = (name: string) => skeleton.byName.get(`${name}.${side}`)!.pivot
    const upper = at('forearm').clone().sub(at('upperArm')).normalize()
    const whole = at('hand').clone().sub(at('upperArm'))
    const [along, palm] = [new Vector3(...facing[0]).normalize(), new Vector3(...facing[1]).normalize()]
    const bend = along.clone().cross(palm).normalize()
    this.#middle = new Quaternion().setFromUnitVectors(upper, new Vector3(sign * 0.75, 0, 0.66).normalize())
    this.#axes = {
      upper,
      elbow: new Vector3(0, 0, -1).cross(whole).normalize(),
      roll: along,
      side: along.clone().cross(bend).multiplyScalar(-sign).normalize(),
      bend,
    }
  }

  /**
   * What brings the hand to a place, as channels. A place that isn't held is meant for her natural stance, and goes
   * along with her chest.
   * @param held what the hand will hold on to, and how her trunk is then
   */
  to(place: Reach, held?: { on: Held; values: Values }): Record<string, Record<string, number>> {
    const { root, rotations } = held ? this.#trunk.pose(held.values) : this.#natural
    const reach = held?.on === 'hips' ? this.#trunk.onHips(place, { root, rotations }) : place
    const solve = (up: number) => {
      const blade = { [`clavicle.${this.#side}`]: this.#trunk.clavicle(this.#side, up) }
      return this.#reached({ root, rotations: { ...rotations, ...blade } }, reach)
    }
    const upper = new Quaternion(...solve(0)[this.#name('upperArm')]!)
    const up = BLADE * ramp(this.#axes.upper.clone().applyQuaternion(upper).y, -0.35, 1)
    const turns = solve(up)
    const channels: Record<string, Record<string, number>> = { [this.#name('clavicle')]: { up } }
    for (const segment of ['upperArm', 'forearm', 'hand']) {
      const name = this.#name(segment)
      const from = this.#numbers(segment, this.#natural.rotations[name]!)
      const to = this.#numbers(segment, turns[name] ?? this.#natural.rotations[name]!)
      channels[name] = { qx: to.x - from.x, qy: to.y - from.y, qz: to.z - from.z, qw: to.w - from.w }
    }
    return channels
  }

  /** Lets the arm hang, as channels. */
  down(): Record<string, Record<string, number>> {
    const still = { qx: 0, qy: 0, qz: 0, qw: 0 }
    const segments = ['upperArm', 'forearm', 'hand'].map((segment) => [this.#name(segment), still])
    return { [this.#name('clavicle')]: { up: 0 }, ...Object.fromEntries(segments) }
  }

  /**
   * @param chest how her chest is turned now, from her natural stance
   * @param earlier how it was a moment ago
   */
  pose(
    values: (time: number) => Values,
    time: number,
    chest: Quaternion,
    earlier: Quaternion,
  ): Record<string, Rotation> {
    const letter = this.#side.toUpperCase()
    const part = `arm${letter}`
    const shoulder = reader(values(time))
    const elbow = reader(values(time - LATE.forearm))
    const wrist = reader(values(time - LATE.hand))
    const about = (axis: Vector3, degrees: number) => new Quaternion().setFromAxisAngle(axis, rad(degrees))

    const posed = this.#blended('upperArm', shoulder)
    // An arm that was given nothing to do is a pendulum.
    const away = posed.angleTo(new Quaternion(...this.#natural.rotations[this.#name('upperArm')]!))
    const hangs = 1 - ramp(away, 0.06, 0.4)
    const back = chest.clone().invert()
    const lag = new Quaternion().slerp(back.clone().multiply(earlier), hangs * PENDULUM.lags)
    const fall = new Quaternion().setFromUnitVectors(DOWN, DOWN.clone().applyQuaternion(back))
    const upper = new Quaternion()
      .slerp(fall, hangs * PENDULUM.falls)
      .multiply(lag)
      .multiply(turnOf(shoulder, part))
      .multiply(posed)
      .multiply(about(this.#axes.upper, shoulder(part, 'twist')))

    const forearm = about(this.#axes.elbow, elbow(part, 'elbow')).multiply(this.#blended('forearm', elbow))
    const hand = this.#blended('hand', wrist)
    for (const channel of ['roll', 'side', 'bend'] as const)
      hand.multiply(about(this.#axes[channel], wrist(`wrist${letter}`, channel)))
    return {
      [this.#name('upperArm')]: upper.toArray(),
      [this.#name('forearm')]: forearm.toArray(),
      [this.#name('hand')]: hand.toArray(),
    }
  }

  /** The arm that holds on to a place, as far as the grip's weight. */
  hold({ weight, on, reach }: Grip, pose: JointedPose): Record<string, Rotation> {
    const place = on === 'hips' ? this.#trunk.onHips(reach, pose) : reach
    return Object.fromEntries(
      Object.entries(this.#reached(pose, place)).map(([name, turn]) => [
        name,
        new Quaternion(...pose.rotations[name]!).slerp(new Quaternion(...turn), weight).toArray(),
      ]),
    )
  }

  #reached({ root, rotations }: JointedPose, reach: Reach): Record<string, Rotation> {
    return reached(this.#skeleton, rotations, root, this.#name('hand'), reach, this.#facing)
  }

  #name(segment: string): string {
    return `${segment}.${this.#side}`
  }

  /** A turn as numbers that can be blended one by one. */
  #numbers(segment: string, turn: Rotation): Quaternion {
    const q = new Quaternion(...turn)
    if (segment === 'upperArm') q.premultiply(this.#middle.clone().invert())
    return q.w < 0 ? q.set(-q.x, -q.y, -q.z, -q.w) : q
  }

  #blended(segment: string, value: Reader): Quaternion {
    const name = this.#name(segment)
    const { x, y, z, w } = this.#numbers(segment, this.#natural.rotations[name]!)
    const q = new Quaternion(
      x + value(name, 'qx'),
      y + value(name, 'qy'),
      z + value(name, 'qz'),
      w + value(name, 'qw'),
    ).normalize()
    return segment === 'upperArm' ? q.premultiply(this.#middle) : q
  }
}
