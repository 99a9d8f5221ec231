import { Quaternion, Vector3 } from 'three'
import type { JointedPose, PoseSkeleton, Rotation } from '../../../src/skeleton/pose-skeleton'
import type { Vec3 } from '../../forms/vec3'
import { ramp } from '../../motion/curve'
import type { Values } from '../../motion/pose'
import { type Reader, reader, shiftOf, turned } from '../../motion/readings'
import type { Stance } from '../posing'
import { type Facing, reached } from '../reach'
import { SIDES, type Side } from './sides'
import type { TrunkPose } from './trunk'

/** A leg that stands is never quite straight, as a share of its length, and comes there softly (metres). */
const STANDS = { reach: 0.9985, soft: 0.004 }
/** The last of its length that a free leg eases into, as shares. */
const SWINGS = { from: 0.97, room: 0.029 }
/** How high the middle of a knee is that rests on the floor, metres. */
const KNEE = 0.05
/** Where each knee rests when she kneels: to its side and ahead, metres. */
const KNEELS = [0.085, -0.165] as const
/** Where the heel touches the floor, from the ankle. */
const HEEL_BACK = 0.035

/**
 * The underside of the toes' tips from their joint at rest, and how far off the floor a lifted foot holds them, metres;
 * how far they bend up, degrees.
 */
const TOES = { tip: [0, -0.016, 0.055], clear: 0.012, bend: 85 } as const

/** A foot in its shoe as balls, from the ankle at rest: heel, instep, both sides of the ball, toes. Metres. */
const SHOE: readonly (readonly [at: Vec3, radius: number])[] = [
  [[0, -0.037, -0.02], 0.035],
  [[0, -0.04, 0.1], 0.032],
  [[0.025, -0.048, 0.115], 0.024],
  [[-0.025, -0.048, 0.115], 0.024],
  [[0.004, -0.051, 0.178], 0.021],
]

/** Where a foot is meant to be. */
interface Foot {
  readonly side: Side
  readonly part: string
  readonly ankle: Vector3
  /** How far rolling over ball or heel has moved the ankle. */
  readonly rolled: Vector3
  readonly facing: Quaternion
  readonly turn: Quaternion
  /** How far she takes it along, and how far it is off the floor: 0 to 1, and centimetres. */
  readonly carry: number
  readonly height: number
}

interface Leg {
  readonly part: string
  readonly turns: Readonly<Record<string, Rotation>>
  /** Its place on the floor while it bears weight. */
  readonly stands: Vector3 | null
  /** The height of its knee. */
  readonly knee: number
  readonly ankle: Vector3
  /** Its foot's whole turn from rest. */
  readonly turn: Quaternion
  readonly carry: number
}

/** A knee that rests on the floor. */
interface Knee {
  readonly side: Side
  readonly at: Vector3
  /** 0 to 1. */
  readonly weight: number
}

/** Metres. */
interface Lengths {
  readonly thigh: number
  readonly shin: number
}

/** Both legs, from the places of the feet. */
export class Legs {
  readonly #skeleton: PoseSkeleton
  readonly #natural: JointedPose
  readonly #standing: ReturnType<PoseSkeleton['solve']>
  readonly #lengths: Readonly<Record<Side, Lengths>>

  constructor(skeleton: PoseSkeleton, natural: JointedPose) {
    this.#skeleton = skeleton
    this.#natural = natural
    this.#standing = skeleton.solve(natural)
    this.#lengths = { l: this.#length('l'), r: this.#length('r') }
  }

  /**
   * The legs, and the trunk they carry: her pelvis comes down as far as feet on the floor need it, and up as far as
   * a knee on the floor does.
   */
  pose(values: Values, trunk: TrunkPose): { trunk: TrunkPose; legs: readonly Leg[] } {
    const value = reader(values)
    const pelvis = new Quaternion(...trunk.rotations.pelvis!)
    pelvis.multiply(this.#standing.get('pelvis')!.q.clone().invert())
    const feet = SIDES.map((side) => this.#foot(side, value, trunk, pelvis))
    const knees = feet.map((foot) => this.#kneel(foot, value))
    let lowered = this.#ontoKnees(knees, raised(trunk, -this.#drop(feet, trunk)))
    const solve = () => feet.map((foot, i) => this.#leg(foot, knees[i]!, value, lowered, pelvis))
    let legs = solve()
    for (let pass = 0; pass < 8; pass++) {
      const sunk = KNEE - Math.min(...legs.map(({ knee }) => knee))
      if (sunk < 1e-4) break
      lowered = raised(lowered, sunk)
      legs = solve()
    }
    return { trunk: lowered, legs }
  }

  /** Toes stay on the floor when the foot rolls over its ball, and bend where they would go through it. */
  toes(values: Values, legs: readonly Leg[]): NonNullable<Stance['ends']> {
    const value = reader(values)
    return Object.fromEntries(
      SIDES.map((side, i) => {
        const part = `foot${side.toUpperCase()}`
        const rolls = (1 - value(part, 'carry')) * (1 - value(part, 'free'))
        const flat = rolls * (1 - ramp(value(part, 'y'), 0, 3.5))
        const bends = value(part, 'toes') - Math.max(0, value(part, 'pitch')) * flat
        const clear = TOES.clear * ramp(value(part, 'y'), 0, 3)
        return [
          `toes_01.${side}`,
          [[[1, 0, 0] as const, this.#overFloor(side, legs[i]!, bends, clear)] as const],
        ]
      }),
    )
  }

  /** The bend nearest to the one wished for that keeps the tips of the toes so far over the floor (degrees, metres). */
  #overFloor(side: Side, { ankle, turn, carry }: Leg, wished: number, clear: number): number {
    const joint = this.#skeleton.byName.get(`foot.${side}`)!.toes!.clone().applyQuaternion(turn).add(ankle)
    const height = (bend: number) =>
      new Vector3(...TOES.tip).applyQuaternion(turned(bend, 0, 0)).applyQuaternion(turn).y + joint.y - clear
    let [under, over] = [wished, -TOES.bend]
    if (height(under) >= 0 || height(over) <= height(under)) return wished
    for (let halving = 0; halving < 12; halving++) {
      const middle = (under + over) / 2
      if (height(middle) < 0) under = middle
      else over = middle
    }
    // A foot that is carried is held above the floor as a whole.
    return over + (wished - over) * Math.min(1, 3 * carry)
  }

  #foot(side: Side, value: Reader, trunk: TrunkPose, pelvis: Quaternion): Foot {
    const part = `foot${side.toUpperCase()}`
    const foot = this.#standing.get(`foot.${side}`)!
    const carry = value(part, 'carry')
    const facing = turned(0, value(part, 'turn'), 0)
    const roll = turned(value(part, 'pitch'), 0, value(part, 'tilt'))
    const ball = this.#skeleton.byName.get(`foot.${side}`)!.toes!.clone()
    const heel = new Vector3(0, -foot.pivot.y, -HEEL_BACK)
    const pivot = value(part, 'pitch') > 0 ? ball : heel
    pivot.multiplyScalar((1 - carry) * (1 - value(part, 'free')))
    const rolled = pivot.clone().sub(pivot.applyQuaternion(roll)).applyQuaternion(facing)

    const offset = shiftOf(value, part)
    const onStage = foot.pivot.clone().add(offset).add(rolled)
    const hips = this.#standing.get('pelvis')!.pivot
    const carried = foot.pivot.clone().sub(hips).add(offset).applyQuaternion(pelvis).add(hips)
    carried.add(new Vector3(...trunk.root)).sub(new Vector3(...this.#natural.root))
    const ankle = onStage.lerp(carried, carry)
    const turn = facing.clone().slerp(pelvis, carry).multiply(roll).multiply(foot.q)
    // Carried past the floor it is held above it.
    const lowest = Math.min(
      ...SHOE.map(([at, radius]) => new Vector3(...at).applyQuaternion(turn).y - radius),
    )
    const sunk = -ankle.y - lowest
    ankle.y += Math.min(1, 3 * carry) * Math.max(0, sunk)
    return {
      side,
      part,
      ankle,
      rolled,
      facing,
      turn,
      carry,
      height: value(part, 'y'),
    }
  }

  /** Where a knee rests on the floor, and how surely. Its foot is drawn or pushed over the floor to where the shin ends. */
  #kneel({ side, part, ankle }: Foot, value: Reader): Knee {
    const weight = value(part, 'kneel')
    const [x, z] = KNEELS
    const at = new Vector3(side === 'l' ? x : -x, KNEE, z).add(shiftOf(value, `knee${side.toUpperCase()}`))
    if (weight === 0) return { side, at, weight }
    const shin = Math.sqrt(this.#lengths[side].shin ** 2 - (ankle.y - at.y) ** 2)
    const away = Math.hypot(ankle.x - at.x, ankle.z - at.z)
    const share = 1 + (shin / away - 1) * weight
    ankle.set(at.x + (ankle.x - at.x) * share, ankle.y, at.z + (ankle.z - at.z) * share)
    return { side, at, weight }
  }

  /** Moves her trunk to where her thighs carry it from the knees that are on the floor. */
  #ontoKnees(knees: readonly Knee[], trunk: TrunkPose): TrunkPose {
    const total = knees.reduce((sum, { weight }) => sum + weight, 0)
    if (total === 0) return trunk
    let carried = trunk
    for (let pass = 0; pass < 8; pass++) {
      const solved = this.#skeleton.solve(carried)
      const shift = new Vector3()
      for (const { side, at, weight } of knees) {
        const hip = solved.get(`thigh.${side}`)!.pivot
        const off = hip.clone().sub(at)
        const missing = this.#lengths[side].thigh - off.length()
        shift.addScaledVector(off.normalize(), (missing * weight) / Math.max(1, total))
      }
      carried = { ...carried, root: shift.add(new Vector3(...carried.root)).toArray() }
    }
    return carried
  }

  /** How far her pelvis comes down so that the feet on the floor reach it, metres. */
  #drop(feet: readonly Foot[], trunk: TrunkPose): number {
    const solved = this.#skeleton.solve(trunk)
    const drops = feet.map(({ side, ankle, carry, height }) => {
      const hip = solved.get(`thigh.${side}`)!.pivot
      const reach = whole(this.#lengths[side]) * STANDS.reach
      const ahead = Math.hypot(hip.x - ankle.x, hip.z - ankle.z)
      const over = hip.y - ankle.y - Math.sqrt(Math.max(0, reach ** 2 - ahead ** 2))
      const soft = over > 0.1 ? over : STANDS.soft * Math.log1p(Math.exp(over / STANDS.soft))
      return soft * (1 - carry) * (1 - ramp(height, 2, 6))
    })
    return Math.max(...drops)
  }

  #leg(foot: Foot, knee: Knee, value: Reader, trunk: TrunkPose, pelvis: Quaternion): Leg {
    const { side, part, ankle, carry, height } = foot
    const name = `foot.${side}`
    // The knee goes between where the foot and where the pelvis face, and up when the leg lies ahead of her, unless it
    // is to lie on the floor beside her.
    const bend = new Vector3(0, 0, 1)
      .applyQuaternion(foot.facing.clone().slerp(pelvis, 0.5 + carry / 2))
      .applyQuaternion(turned(0, (side === 'l' ? 1 : -1) * value(part, 'out'), 0))
      .add(new Vector3(0, 0.6 - value(part, 'low'), 0))
    const hip = this.#skeleton.solve(trunk).get(`thigh.${side}`)!.pivot
    const toKnee = knee.at.clone().sub(hip.clone().lerp(ankle, 0.5)).normalize()
    bend.normalize().lerp(toKnee, Math.max(knee.weight, value(`knee${side.toUpperCase()}`, 'aim')))
    const free = Math.max(carry, ramp(height, 0.3, 2.5))
    const share = eased(hip.distanceTo(ankle), whole(this.#lengths[side]))
    const at = hip.clone().lerp(ankle, 1 - free * (1 - share))

    const reach = { at: at.toArray(), bend: bend.toArray() }
    const turns = reached(this.#skeleton, trunk.rotations, trunk.root, name, reach, NO_FACING)
    const solved = this.#skeleton.solve({ root: trunk.root, rotations: { ...trunk.rotations, ...turns } })
    const { parentQ, pivot } = solved.get(name)!
    turns[name] = parentQ.clone().invert().multiply(foot.turn).toArray()
    const stands = carry < 0.01 && Math.abs(height) < 0.15
    return {
      part,
      turns,
      stands: stands ? pivot.clone().sub(foot.rolled) : null,
      knee: solved.get(`shin.${side}`)!.pivot.y,
      ankle: pivot,
      turn: foot.turn,
      carry,
    }
  }

  #length(side: Side): Lengths {
    const at = (name: string) => this.#skeleton.byName.get(`${name}.${side}`)!.pivot
    return { thigh: at('thigh').distanceTo(at('shin')), shin: at('shin').distanceTo(at('foot')) }
  }
}

const whole = ({ thigh, shin }: Lengths): number => thigh + shin

const NO_FACING: Facing = [
  [0, 0, 1],
  [0, -1, 0],
]

const raised = ({ root: [x, y, z], rotations }: TrunkPose, by: number): TrunkPose => ({
  root: [x, y + by, z],
  rotations,
})

/** The share of a distance that a free leg reaches, so that its knee eases into full length. */
function eased(distance: number, length: number): number {
  const straight = SWINGS.from * length
  const room = SWINGS.room * length
  const over = Math.max(0, distance - straight)
  return Math.min(distance, straight + room * (1 - Math.exp(-over / room))) / distance
}
