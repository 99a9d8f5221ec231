import { Euler, MathUtils, type Matrix4, Quaternion, Vector3 } from 'three'
import type { JointedPose, Rotation } from '../../src/options/pose-skeleton'
import type { Vec3 } from '../forms/vec3'
import { ramp } from '../motion/curve'
import type { Values } from '../motion/pose'
import type { Figure, Posture } from '../motion/puppet'
import type { Joint } from '../rig/skeleton'
import { Poser, type Stance } from './posing'
import { type Facing, type Reach, reached } from './reach'

/*
 * How a person moves. Her trunk is said by turns and her feet by their places on the floor, which they keep while
 * they stand. Arms swing from the shoulder between the places that key poses give the hands, so that hands travel
 * in arcs, the forearm and the hand a moment late. Everything is measured from her natural stance.
 *
 * Parts and their channels (centimetres, degrees; `x` to her left, `y` up, `z` ahead; a positive `pitch` lowers the
 * front, `turn` goes to her left, `tilt` lifts her left side):
 * - `body`: where her pelvis is and how it is turned. `spine`, `chest`: bends on top of it.
 * - `head`: its direction on the stage; `follow` says how much more of her chest's turn it takes than usual.
 * - `shoulderL`, `shoulderR`: `up` and `ahead`.
 * - `armL`, `armR`: turns of the whole arm besides its pose; `twist` about its length, `elbow` folds it.
 * - `wristL`, `wristR`: `bend` towards the palm, `side` towards the thumb, `roll`.
 * - `footL`, `footR`: place and turn on the stage; a positive `pitch` rolls it over its ball, a negative one over its
 *   heel, unless it is `free` (0 to 1) to turn about its ankle; `carry` (0 to 1) lets her pelvis take it along, `out`
 *   parts the knee from the other.
 */

export type Side = 'l' | 'r'

/** A hand as numbers that can be blended: degrees of each joint, or of the whole hand. */
export type Fingers = Readonly<Record<string, number | readonly number[]>>

export interface ActorBody {
  /** The bones under pose control, parents before children. */
  readonly joints: readonly Joint[]
  /** Where hands and feet point and face at rest. */
  readonly facing: Readonly<Record<string, Facing>>
  /** The changes of rest matrices that make her natural stance. */
  readonly natural: Parameters<Poser['read']>[0]
  /** Her hand at ease, with every number that other shapes may have. */
  readonly relaxed: Fingers
  readonly fingers: (side: Side, shape: Fingers) => NonNullable<Stance['ends']>
}

/** Where a hand is held on the stage, whatever her body does. */
export interface Grip {
  /** 0 to 1 */
  readonly weight: number
  readonly reach: Reach
}

/** Everything about one moment. */
export interface Moment {
  /** What the parts say at a time; arms and hands are read a little earlier. */
  readonly values: (time: number) => Values
  readonly grip: (side: Side, time: number) => Grip | null
  readonly time: number
}

const CM = 0.01
const SIDES: readonly Side[] = ['l', 'r']
const SPINE = ['spine1', 'spine2', 'spine3', 'spine4', 'spine5']
/** What each vertebra takes of a bend: a back turns higher up than it bows. */
const BOWS = [0.24, 0.24, 0.2, 0.16, 0.16]
const TURNS = [0.08, 0.15, 0.22, 0.27, 0.28]

/** How much of her chest's turn her head takes along. */
const FOLLOWS = 0.3
/** How late forearm, hand and fingers follow the upper arm, seconds. */
const LATE = { forearm: 0.035, hand: 0.07, fingers: 0.09, hanging: 0.1 }

/** A leg is never quite straight, as a share of its length, and reaches that softly (metres). */
const LEG = { reach: 0.9985, soft: 0.004 }
/** How high the middle of a knee is that rests on the floor, metres. */
const KNEE = 0.05
/** Where the heel touches the floor, from the ankle. */
const HEEL_BACK = 0.035

interface ArmFrame {
  /** Between hanging and overhead, so that blends never pass half a turn. */
  readonly middle: Quaternion
  readonly axis: Vector3
  readonly hinge: Vector3
  readonly palmwards: Vector3
  readonly thumbwards: Vector3
  readonly along: Vector3
}

/** A person that clips are made for: what the parts say in, joints in model space out. */
export class Actor implements Figure {
  readonly puppet: Figure['puppet']
  readonly rest: readonly Vector3[]
  readonly parent: readonly number[]
  readonly limbs = [{ name: 'footL' }, { name: 'footR' }]
  readonly natural: JointedPose
  readonly #poser: Poser
  readonly #index: ReadonlyMap<string, number>
  readonly #standing: ReturnType<Poser['skeleton']['solve']>
  readonly #arms: Readonly<Record<Side, ArmFrame>>

  constructor(readonly body: ActorBody) {
    const { joints, facing } = body
    this.puppet = { joints, chains: {} }
    this.#index = new Map(joints.map(({ name }, i) => [name, i]))
    this.rest = joints.map(({ at }) => new Vector3(...at))
    this.parent = joints.map(({ parent }) => this.#index.get(parent ?? '') ?? -1)
    this.#poser = new Poser(joints, facing)
    this.natural = this.#poser.read(body.natural)
    this.#standing = this.#poser.skeleton.solve(this.natural)
    this.#arms = { l: this.#armFrame('l'), r: this.#armFrame('r') }
  }

  find(name: string): number {
    const index = this.#index.get(name)
    if (index === undefined) throw new Error(`The skeleton has no joint "${name}"`)
    return index
  }

  pose(moment: Moment): Posture {
    const { time, values } = moment
    const now = values(time)
    const trunk = this.#trunk(now)
    const standing: Posture['standing'] = {}
    const feet = this.#feet(now, trunk)
    const rotations = { ...trunk.rotations }
    for (const { name, turns, stands } of feet) {
      Object.assign(rotations, turns)
      standing[name] = stands
    }
    const earlier = this.#chestTurn(this.#trunk(values(time - LATE.hanging)))
    for (const side of SIDES) Object.assign(rotations, this.#arm(side, moment, rotations, earlier))
    for (const side of SIDES) {
      const grip = moment.grip(side, time)
      if (grip) Object.assign(rotations, this.#gripped(side, grip, { root: trunk.root, rotations }))
    }
    const ends = { ...this.#toes(now), ...this.#hand('l', moment), ...this.#hand('r', moment) }
    return { ...this.#placed({ root: trunk.root, rotations }, ends), standing }
  }

  /**
   * The arm that brings a hand to a place, as channels. Without a moment of the trunk the place is meant for her
   * natural stance, and goes along with her chest.
   */
  armTo(side: Side, reach: Reach, now?: Values): Record<string, Record<string, number>> {
    const { root, rotations } = now ? this.#trunk(now) : { ...this.natural, root: vec(this.natural.root) }
    const end = `hand.${side}`
    const solve = (up: number) => {
      const raised = { ...rotations, [`clavicle.${side}`]: this.#clavicle(side, up, 0) }
      return reached(this.#poser.skeleton, raised, root, end, reach, this.body.facing[end]!)
    }
    // The shoulder blade goes along with an arm that rises past the horizontal.
    const upper = solve(0)[`upperArm.${side}`]!
    const height = this.#arms[side].axis.clone().applyQuaternion(new Quaternion(...upper)).y
    const up = 24 * ramp(height, -0.35, 1)
    const turns = solve(up)
    const channels: Record<string, Record<string, number>> = { [`clavicle.${side}`]: { up } }
    for (const segment of ['upperArm', 'forearm', 'hand']) {
      const name = `${segment}.${side}`
      const [turn, from] = [turns[name] ?? this.natural.rotations[name], this.natural.rotations[name]].map(
        (rotation) => this.#blendable(name, new Quaternion(...rotation!)),
      )
      channels[name] = {
        qx: turn!.x - from!.x,
        qy: turn!.y - from!.y,
        qz: turn!.z - from!.z,
        qw: turn!.w - from!.w,
      }
    }
    return channels
  }

  #trunk(values: Values): { root: Vec3; rotations: Record<string, Rotation> } {
    const value = reader(values)
    const natural = (name: string) => new Quaternion(...this.natural.rotations[name]!)
    const rotations: Record<string, Rotation> = {}
    const pelvis = bend(value, 'body').multiply(natural('pelvis'))
    rotations.pelvis = pelvis.toArray()
    const chest = pelvis.clone()
    SPINE.forEach((name, i) => {
      const upper = i > 2 ? 0.5 : 0
      const turn = turned(
        value('spine', 'pitch') * BOWS[i]! + value('chest', 'pitch') * upper,
        value('spine', 'turn') * TURNS[i]! + value('chest', 'turn') * upper,
        value('spine', 'tilt') * BOWS[i]! + value('chest', 'tilt') * upper,
      ).multiply(natural(name))
      rotations[name] = turn.toArray()
      chest.multiply(turn)
    })
    const turn = chest.clone().multiply(this.#standing.get('spine5')!.q.clone().invert())
    const follow = FOLLOWS + value('head', 'follow')
    const looks = new Quaternion().slerp(turn, follow).multiply(bend(value, 'head'))
    const [neck, head] = ['neck', 'head'].map((name) => this.#standing.get(name)!.q)
    const neckTurn = turn.clone().slerp(looks, 0.5).multiply(neck!)
    rotations.neck = chest.clone().invert().multiply(neckTurn).toArray()
    rotations.head = neckTurn.clone().invert().multiply(looks.multiply(head!)).toArray()
    for (const side of SIDES) {
      const part = side === 'l' ? 'shoulderL' : 'shoulderR'
      const up = value(part, 'up') + value(`clavicle.${side}`, 'up')
      rotations[`clavicle.${side}`] = this.#clavicle(side, up, value(part, 'ahead'))
    }
    const root = vec(this.natural.root)
    return {
      root: [
        root[0] + value('body', 'x') * CM,
        root[1] + value('body', 'y') * CM,
        root[2] + value('body', 'z') * CM,
      ],
      rotations,
    }
  }

  #clavicle(side: Side, up: number, ahead: number): Rotation {
    const sign = side === 'l' ? 1 : -1
    return turned(0, -sign * ahead, sign * up)
      .multiply(new Quaternion(...this.natural.rotations[`clavicle.${side}`]!))
      .toArray()
  }

  /** How her chest is turned on the stage, from her natural stance. */
  #chestTurn({ rotations }: { rotations: Readonly<Record<string, Rotation>> }): Quaternion {
    const chest = new Quaternion()
    for (const name of ['pelvis', ...SPINE]) chest.multiply(new Quaternion(...rotations[name]!))
    return chest.multiply(this.#standing.get('spine5')!.q.clone().invert())
  }

  /** Both legs. Her pelvis, and so `trunk`, comes down as far as the feet on the floor need it. */
  #feet(values: Values, trunk: { root: Vec3; rotations: Record<string, Rotation> }) {
    const value = reader(values)
    const { skeleton } = this.#poser
    const pelvis = this.#standing.get('pelvis')!
    const turn = new Quaternion(...trunk.rotations.pelvis!).multiply(pelvis.q.clone().invert())
    const feet = SIDES.map((side) => {
      const name = side === 'l' ? 'footL' : 'footR'
      const foot = this.#standing.get(`foot.${side}`)!
      const carry = value(name, 'carry')
      const facing = turned(0, value(name, 'turn'), 0)
      const roll = turned(value(name, 'pitch'), 0, value(name, 'tilt'))
      const ball = this.rest[this.find(`toes_01.${side}`)]!.clone().sub(this.rest[this.find(`foot.${side}`)]!)
      const heel = new Vector3(0, -foot.pivot.y, -HEEL_BACK)
      const pivot = (value(name, 'pitch') > 0 ? ball : heel).multiplyScalar(
        (1 - carry) * (1 - value(name, 'free')),
      )
      const rolled = pivot.clone().sub(pivot.applyQuaternion(roll)).applyQuaternion(facing)
      const offset = new Vector3(value(name, 'x'), value(name, 'y'), value(name, 'z')).multiplyScalar(CM)
      const onStage = foot.pivot.clone().add(offset).add(rolled)
      const hangs = foot.pivot.clone().sub(pelvis.pivot).add(offset).applyQuaternion(turn)
      hangs.add(pelvis.pivot).add(new Vector3(...trunk.root).sub(new Vector3(...this.natural.root)))
      const at = onStage.lerp(hangs, carry)
      const whole = facing.clone().slerp(turn, carry).multiply(roll).multiply(foot.q)
      return { side, name, at, rolled, facing, whole, carry, height: value(name, 'y') }
    })
    const lengths = new Map(feet.map(({ side }) => [side, this.#legLength(side)]))
    const standing = skeleton.solve(trunk)
    let drop = 0
    for (const { side, at, carry, height } of feet) {
      const hip = standing.get(`thigh.${side}`)!.pivot
      const reach = lengths.get(side)! * LEG.reach
      const ahead = Math.hypot(hip.x - at.x, hip.z - at.z)
      const over = hip.y - at.y - Math.sqrt(Math.max(0, reach ** 2 - ahead ** 2))
      const soft = over > 0.1 ? over : LEG.soft * Math.log1p(Math.exp(over / LEG.soft))
      drop = Math.max(drop, soft * (1 - carry) * (1 - ramp(height, 2, 6)))
    }
    trunk.root = [trunk.root[0], trunk.root[1] - drop, trunk.root[2]]

    const legs = () =>
      feet.map(({ side, name, at, rolled, facing, whole, carry, height }) => {
        const sign = side === 'l' ? 1 : -1
        const out = turned(0, sign * value(name, 'out'), 0)
        const ahead = new Vector3(0, 0, 1).applyQuaternion(facing.clone().slerp(turn, 0.5 + carry / 2))
        const bends = ahead.applyQuaternion(out).add(new Vector3(0, 0.6, 0))
        const hip = skeleton.solve(trunk).get(`thigh.${side}`)!.pivot
        const free = Math.max(carry, ramp(height, 0.3, 2.5))
        const to = hip.clone().lerp(at, 1 - free * (1 - eased(hip.distanceTo(at), lengths.get(side)!)))
        const reach: Reach = { at: to.toArray(), bend: bends.toArray() }
        const turns = reached(skeleton, trunk.rotations, trunk.root, `foot.${side}`, reach, NO_FACING)
        const solved = skeleton.solve({ root: trunk.root, rotations: { ...trunk.rotations, ...turns } })
        const foot = solved.get(`foot.${side}`)!
        turns[`foot.${side}`] = foot.parentQ.clone().invert().multiply(whole).toArray()
        const stands = carry < 0.01 && Math.abs(height) < 0.15 ? foot.pivot.clone().sub(rolled) : null
        return { name, turns, stands, knee: solved.get(`shin.${side}`)!.pivot.y }
      })
    let solved = legs()
    // A knee that comes down on the floor bears her: her pelvis sinks no further than that allows.
    for (let pass = 0; pass < 8; pass++) {
      const sunk = KNEE - Math.min(...solved.map(({ knee }) => knee))
      if (sunk < 1e-4) break
      trunk.root = [trunk.root[0], trunk.root[1] + sunk, trunk.root[2]]
      solved = legs()
    }
    return solved
  }

  #legLength(side: Side): number {
    const [hip, knee, ankle] = ['thigh', 'shin', 'foot'].map(
      (name) => this.#poser.skeleton.byName.get(`${name}.${side}`)!.pivot,
    )
    return hip!.distanceTo(knee!) + knee!.distanceTo(ankle!)
  }

  #arm(
    side: Side,
    { values, time }: Moment,
    rotations: Readonly<Record<string, Rotation>>,
    earlier: Quaternion,
  ): Record<string, Rotation> {
    const frame = this.#arms[side]
    const letter = side.toUpperCase()
    const [arm, elbow, hand] = [0, LATE.forearm, LATE.hand].map((late) => reader(values(time - late)))
    const part = `arm${letter}`
    const posed = this.#blended(`upperArm.${side}`, arm!)
    // An arm that was given nothing to do is a pendulum: it hangs on down, and lags when her chest turns.
    const away = posed.angleTo(new Quaternion(...this.natural.rotations[`upperArm.${side}`]!))
    const hangs = 1 - ramp(away, 0.06, 0.4)
    const upper = bend(arm!, part)
      .multiply(posed)
      .multiply(new Quaternion().setFromAxisAngle(frame.axis, rad(arm!(part, 'twist'))))
    if (hangs > 0) {
      const chest = this.#chestTurn({ rotations })
      const lag = chest.clone().invert().multiply(earlier)
      const down = new Vector3(0, -1, 0)
      const falls = new Quaternion().setFromUnitVectors(down, down.clone().applyQuaternion(chest.invert()))
      upper.premultiply(new Quaternion().slerp(lag, hangs * 0.55))
      upper.premultiply(new Quaternion().slerp(falls, hangs * 0.4))
    }
    const fold = new Quaternion().setFromAxisAngle(frame.hinge, rad(elbow!(part, 'elbow')))
    const wrist = (channel: string, axis: Vector3) =>
      new Quaternion().setFromAxisAngle(axis, rad(hand!(`wrist${letter}`, channel)))
    return {
      [`upperArm.${side}`]: upper.toArray(),
      [`forearm.${side}`]: fold.multiply(this.#blended(`forearm.${side}`, elbow!)).toArray(),
      [`hand.${side}`]: this.#blended(`hand.${side}`, hand!)
        .multiply(wrist('roll', frame.along))
        .multiply(wrist('side', frame.thumbwards))
        .multiply(wrist('bend', frame.palmwards))
        .toArray(),
    }
  }

  /** The arm that holds on to a place, as far as the grip's weight. */
  #gripped(side: Side, { weight, reach }: Grip, pose: JointedPose): Record<string, Rotation> {
    const end = `hand.${side}`
    const root = vec(pose.root)
    const turns = reached(this.#poser.skeleton, pose.rotations, root, end, reach, this.body.facing[end]!)
    return Object.fromEntries(
      Object.entries(turns).map(([name, turn]) => [
        name,
        new Quaternion(...pose.rotations[name]!).slerp(new Quaternion(...turn), weight).toArray(),
      ]),
    )
  }

  #hand(side: Side, { values, time }: Moment): NonNullable<Stance['ends']> {
    const part = `fingers${side.toUpperCase()}`
    const shape: Record<string, number | number[]> = {}
    Object.entries(this.body.relaxed).forEach(([name, at], i) => {
      const value = reader(values(time - LATE.fingers - 0.012 * i))
      shape[name] =
        typeof at === 'number'
          ? at + value(part, name)
          : at.map((bends, joint) => bends + value(part, `${name}${joint}`))
    })
    return this.body.fingers(side, shape)
  }

  #toes(values: Values): NonNullable<Stance['ends']> {
    const value = reader(values)
    return Object.fromEntries(
      SIDES.map((side) => {
        const name = `foot${side.toUpperCase()}`
        const flat = (1 - value(name, 'carry')) * (1 - ramp(value(name, 'y'), 0, 3.5))
        const bends = value(name, 'toes') - Math.max(0, value(name, 'pitch')) * flat
        return [`toes_01.${side}`, [[[1, 0, 0] as const, bends] as const]]
      }),
    )
  }

  #placed(pose: JointedPose, ends: NonNullable<Stance['ends']>): Omit<Posture, 'standing'> {
    const worlds: Matrix4[] = []
    this.#poser.locals(pose, ends).forEach((local, i) => {
      const above = worlds[this.parent[i]!]
      worlds.push(above ? above.clone().multiply(local) : local)
    })
    return {
      at: worlds.map((world) => new Vector3().setFromMatrixPosition(world)),
      turn: worlds.map((world, i) => {
        const rest = new Quaternion(...(this.puppet.joints[i]!.turn ?? [0, 0, 0, 1]))
        return new Quaternion().setFromRotationMatrix(world).multiply(rest.invert())
      }),
      swell: worlds.map(() => 1),
    }
  }

  #armFrame(side: Side): ArmFrame {
    const at = (name: string) => this.#poser.skeleton.byName.get(`${name}.${side}`)!.pivot
    const upper = at('forearm').clone().sub(at('upperArm'))
    const whole = at('hand').clone().sub(at('upperArm'))
    const axis = upper.clone().normalize()
    const sign = side === 'l' ? 1 : -1
    const [along, palm] = this.body.facing[`hand.${side}`]!.map((v) => new Vector3(...v).normalize())
    const palmwards = along!.clone().cross(palm!).normalize()
    const thumb = palmwards.clone().multiplyScalar(-sign)
    return {
      middle: new Quaternion().setFromUnitVectors(axis, new Vector3(sign * 0.75, 0, 0.66).normalize()),
      axis,
      hinge: new Vector3(0, 0, -1).cross(whole).normalize(),
      along: along!,
      palmwards,
      thumbwards: along!.clone().cross(thumb).normalize(),
    }
  }

  /** A turn whose numbers can be blended one by one. */
  #blendable(name: string, turn: Quaternion): Quaternion {
    const [segment, side] = name.split('.') as [string, Side]
    const q = segment === 'upperArm' ? this.#arms[side].middle.clone().invert().multiply(turn) : turn.clone()
    return q.w < 0 ? q.set(-q.x, -q.y, -q.z, -q.w) : q
  }

  #blended(name: string, value: Reader): Quaternion {
    const [segment, side] = name.split('.') as [string, Side]
    const q = this.#blendable(name, new Quaternion(...this.natural.rotations[name]!))
    q.set(q.x + value(name, 'qx'), q.y + value(name, 'qy'), q.z + value(name, 'qz'), q.w + value(name, 'qw'))
    q.normalize()
    return segment === 'upperArm' ? q.premultiply(this.#arms[side].middle) : q
  }
}

/** How much of a distance a leg that is free reaches, so that its knee eases into full length. */
function eased(distance: number, length: number): number {
  const straight = 0.97 * length
  const over = Math.max(0, distance - straight)
  const room = 0.029 * length
  return Math.min(distance, straight + room * (1 - Math.exp(-over / room))) / distance
}

const NO_FACING: Facing = [
  [0, 0, 1],
  [0, -1, 0],
]

type Reader = (part: string, channel: string) => number

const reader =
  (values: Values): Reader =>
  (part, channel) =>
    values.get(`${part}.${channel}`) ?? 0

const rad = MathUtils.degToRad
const vec = ([x, y, z]: readonly [number, number, number]): Vec3 => [x, y, z]

function turned(pitch: number, turn: number, tilt: number): Quaternion {
  return new Quaternion().setFromEuler(new Euler(rad(pitch), rad(turn), rad(tilt), 'YXZ'))
}

function bend(value: Reader, part: string): Quaternion {
  return turned(value(part, 'pitch'), value(part, 'turn'), value(part, 'tilt'))
}
