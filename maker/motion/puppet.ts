import { MathUtils, Quaternion, Vector3 } from 'three'
import type { Vec3 } from '../forms/vec3'
import type { Joint } from '../rig/skeleton'
import { ramp } from './curve'
import type { Flesh } from './flesh'
import { foldLimb, type LimbBones, limbBones } from './limb'
import type { PoseValue, Values } from './pose'
import { reader, shiftOf, turned } from './readings'

/**
 * How a skeleton is moved: which joints make the parts that key poses speak of. Motion is worked out in model space
 * and put on the bones last, so a rig whose bones hang side by side from one node moves like a nested one.
 *
 * Parts and their channels, besides the turns `pitch`, `turn`, `tilt` (degrees) and shifts `x`, `y`, `z` (cm):
 * - `place`: where on the floor the whole figure stands, and which way. Ends that stand stay where they stand.
 * - `body`: shift and turn of the body at its root joint; `lean` tips it over sideways from the floor, to her right;
 *   `swell` (percent) fills its trunk with breath. Upright, a `tilt` twists her about her own length.
 * - `spine`: a bend along the spine. `neck`: a bend of the neck that leaves the head's direction alone.
 * - `head`: its direction on the stage, whatever the body does; `follow` (0 to 1) lets the body take it along.
 * - every limb: shift and turn of its end on the stage; `carry` (0 to 1) lets the body part it hangs from take the
 *   end along; `swivel` turns its elbow or knee about the limb, to her left.
 * - every chain (a tail, an ear): a bend along it.
 */
export interface Puppet {
  readonly joints: readonly Joint[]
  readonly root: string
  readonly spine: readonly string[]
  readonly neck: string
  readonly head: string
  /** What lies loosely on her slides down as she rears up: joints, and how far they turn then, degrees. */
  readonly slides?: Readonly<Record<string, number>>
  readonly limbs: Readonly<Record<string, Limb>>
  readonly chains: Readonly<Record<string, Chain>>
}

export interface Limb {
  /** Root, middle and end joint, and the ball that its toes bend at. */
  readonly joints: readonly [root: string, middle: string, end: string, ball: string]
  /** Where the middle joint points when the limb folds at rest. */
  readonly bend: Vec3
}

export interface Chain {
  readonly joints: readonly string[]
  /** Where the last bone ends at rest, model space, metres. */
  readonly tip: Vec3
  /** How it lags and swings when what carries it moves; without it (a jaw) it is held as posed. */
  readonly sway?: Sway
  /** One of a pair that also bends together, under this name; on side -1 mirrored. */
  readonly pair?: { readonly name: string; readonly side: 1 | -1 }
}

/** How something hangs loosely from a joint, such as an ear. */
export interface Sway {
  /** Its own swinging, hertz: lower is heavier and later. */
  readonly rate: number
  /** 1 comes to rest without swinging past, 0 never does. */
  readonly damping: number
  /** How much it hangs towards the floor, as a share of gravity. */
  readonly weight: number
  /** How far it may leave its own pose, degrees. */
  readonly limit: number
  /** The same on its way up, where it stands out farthest. */
  readonly flies: number
  /** How high on the floor its bones come to lie, metres. */
  readonly lies: number
  /** What it hangs against and never swings into. */
  readonly against?: Flesh
}

/** What the parts of a puppet can do, see `Puppet`. */
type Channel =
  ('x' | 'y' | 'z' | 'pitch' | 'turn' | 'tilt') | ('lean' | 'swell' | 'follow' | 'carry' | 'swivel' | 'toes')

export type PuppetPose<Parts extends string = string> = Readonly<
  Partial<Record<Parts, Readonly<Partial<Record<Channel, PoseValue>>>>>
>

/** All joints at one moment, in model space, in the puppet's joint order. */
export interface Posture {
  readonly at: Vector3[]
  /** Turn from rest. */
  readonly turn: Quaternion[]
  /** Breath: how much thicker than at rest, 1 for not at all. */
  readonly swell: number[]
  /** Where each limb's end stands: its place on the floor while it bears weight, else null. */
  readonly standing: Record<string, Vector3 | null>
}

/** Where a limb's end stands or swings by itself (see `strides`), centimetres and degrees on the stage. */
export interface Footing {
  readonly x: number
  readonly y: number
  readonly z: number
  readonly turn: number
  readonly pitch: number
}

const STANDING: Footing = { x: 0, y: 0, z: 0, turn: 0, pitch: 0 }

export type Footings = ReadonlyMap<string, Footing>

/** What is moved, for whoever only looks at the result. */
export interface Figure {
  readonly puppet: Pick<Puppet, 'joints' | 'chains'>
  readonly rest: readonly Vector3[]
  /** Each joint's parent, -1 for none. */
  readonly parent: readonly number[]
  readonly limbs: readonly { readonly name: string }[]
  find(name: string): number
}

/** A figure of joints alone, parents before children, with nothing that trails behind. */
export function figureOf(joints: readonly Joint[]): Omit<Figure, 'limbs'> {
  const index = new Map(joints.map(({ name }, i) => [name, i]))
  const find = (name: string): number => {
    const found = index.get(name)
    if (found === undefined) throw new Error(`The skeleton has no joint "${name}"`)
    return found
  }
  return {
    puppet: { joints, chains: {} },
    rest: joints.map(({ at }) => new Vector3(...at)),
    parent: joints.map(({ parent }) => (parent === null ? -1 : find(parent))),
    find,
  }
}

const CM = 0.01
/** An end lower than this stands (metres). */
const STANDS = 0.0015

/**
 * How many times its length a limb may be pulled to, while its end stands and while it is free. Drawn figures do it all
 * the time: a short paw that can't get past the chin isn't seen to be up.
 */
const STRETCH = { standing: 1.28, free: 2 }

/** How much farther than the ball the toes reach ahead. */
const TOES = new Vector3(1, 1, 1.6)

interface LimbRig {
  readonly name: string
  readonly joints: readonly number[]
  readonly carrier: number
  readonly bones: LimbBones
  /** From the end joint to the ball, to the tips of the toes, and to the heel below the end joint. */
  readonly ball: Vector3
  readonly toes: Vector3
  readonly heel: Vector3
}

/** Poses a puppet: part values in, joints in model space out. */
export class PuppetRig implements Figure {
  readonly rest: readonly Vector3[]
  readonly parent: readonly number[]
  readonly find: Figure['find']
  readonly limbs: readonly LimbRig[]
  private readonly limbJoints: ReadonlySet<number>

  constructor(readonly puppet: Puppet) {
    const { rest, parent, find } = figureOf(puppet.joints)
    this.rest = rest
    this.parent = parent
    this.find = find
    this.limbs = Object.entries(puppet.limbs).map(([name, limb]) => this.limbRig(name, limb))
    this.limbJoints = new Set(this.limbs.flatMap((limb) => limb.joints))
  }

  pose(values: Values, footings: Footings): Posture {
    const { puppet, rest } = this
    const value = reader(values)
    const posture: Posture = {
      at: rest.map((at) => at.clone()),
      turn: rest.map(() => new Quaternion()),
      swell: rest.map(() => 1),
      standing: {},
    }
    const facing = turned(0, value('place', 'turn'), 0)
    const place = shiftOf(value, 'place')

    const root = this.find(puppet.root)
    const leaning = facing.clone().multiply(turned(0, 0, value('body', 'lean')))
    posture.at[root].add(shiftOf(value, 'body')).applyQuaternion(leaning).add(place)
    posture.turn[root].copy(leaning).multiply(bend(values, 'body', 1))

    const spine = new Set(puppet.spine.map((name) => this.find(name)))
    const neck = this.find(puppet.neck)
    const head = this.find(puppet.head)
    const bends = this.chainBends(values)
    const slides = new Map(Object.entries(puppet.slides ?? {}).map(([name, far]) => [this.find(name), far]))
    puppet.joints.forEach((_, i) => {
      if (i === root || this.limbJoints.has(i)) return
      const parent = this.parent[i]
      if (parent < 0) return
      hang(this, posture, i)
      const turn = posture.turn[i]
      if (spine.has(i)) turn.multiply(bend(values, 'spine', 1 / spine.size))
      else if (i === neck) {
        turn.slerp(this.headTurn(values, facing, turn), 0.45).multiply(bend(values, 'neck', 1))
      } else if (i === head) turn.copy(this.headTurn(values, facing, posture.turn[this.parent[neck]]))
      else if (bends.has(i)) turn.multiply(bends.get(i)!)
      else if (slides.has(i)) turn.multiply(turned(slides.get(i)! * ramp(risen(turn), ...SLIDING), 0, 0))
    })
    for (const i of [root, ...spine]) posture.swell[i] = 1 + value('body', 'swell') / 100
    for (const limb of this.limbs) this.poseLimb(posture, limb, values, footings.get(limb.name))
    return posture
  }

  private headTurn(values: Values, facing: Quaternion, chest: Quaternion): Quaternion {
    const follow = values.get('head.follow') ?? 0
    return facing
      .clone()
      .slerp(chest, follow)
      .multiply(bend(values, 'head', 1))
  }

  private chainBends(values: Values): Map<number, Quaternion> {
    const bends = new Map<number, Quaternion>()
    for (const [name, chain] of Object.entries(this.puppet.chains)) {
      const share = 1 / chain.joints.length
      const own = bend(values, name, share)
      if (chain.pair) own.multiply(bend(values, chain.pair.name, share, chain.pair.side))
      for (const joint of chain.joints) bends.set(this.find(joint), own)
    }
    return bends
  }

  private limbRig(name: string, limb: Limb): LimbRig {
    const joints = limb.joints.map((joint) => this.find(joint))
    const [root, middle, end, ball] = joints.map((i) => this.rest[i]) as [Vector3, Vector3, Vector3, Vector3]
    return {
      name,
      joints,
      carrier: this.parent[joints[0]],
      bones: limbBones(root, middle, end, new Vector3(...limb.bend)),
      ball: ball.clone().sub(end),
      toes: ball.clone().sub(end).multiply(TOES),
      heel: new Vector3(0, -end.y, 0),
    }
  }

  private poseLimb(posture: Posture, limb: LimbRig, values: Values, footing: Footing = STANDING): void {
    const value = (channel: string) => values.get(`${limb.name}.${channel}`) ?? 0
    const [root, middle, end, ball] = limb.joints as [number, number, number, number]
    hang(this, posture, root)
    const aim = this.aim(posture, limb, values, footing)
    const carrier = posture.turn[limb.carrier]
    const swivel = -MathUtils.degToRad(value('swivel'))
    const flat = (1 - value('carry')) * (1 - ramp(aim.height, 0, 0.035))
    const stretch = MathUtils.lerp(STRETCH.free, STRETCH.standing, flat)
    const fold = foldLimb(limb.bones, posture.at[root], aim.at, carrier, swivel, stretch)
    posture.turn[root].copy(fold.upper)
    posture.at[middle].copy(fold.middle)
    posture.turn[middle].copy(fold.lower)
    posture.at[end].copy(fold.end)
    posture.turn[end].copy(aim.turn)

    hang(this, posture, ball)
    const heelUp = Math.max(0, value('pitch') + footing.pitch)
    posture.turn[ball].multiply(turned(-heelUp * flat + value('toes'), 0, 0))
    const stands = value('carry') < 0.01 && aim.height < STANDS
    posture.standing[limb.name] = stands ? fold.end.clone().sub(aim.roll) : null
  }

  /**
   * Where a limb's end is wanted, and how it is turned. `height` is how far it is off the floor, `roll` what rolling
   * over its toes or heel adds to the place it stands on.
   */
  private aim(posture: Posture, limb: LimbRig, values: Values, footing: Footing) {
    const value = (channel: string) => values.get(`${limb.name}.${channel}`) ?? 0
    const rest = this.rest[limb.joints[2]]
    const carry = value('carry')
    const carrier = posture.turn[limb.carrier]
    const pitch = value('pitch') + footing.pitch
    const facing = turned(0, footing.turn, 0)
    const turn = facing
      .clone()
      .slerp(carrier, carry)
      .multiply(turned(pitch, value('turn'), value('tilt')))

    const offset = shiftOf(reader(values), limb.name)
    const at = offset.clone().applyQuaternion(facing).add(rest)
    at.add(new Vector3(footing.x, footing.y, footing.z).multiplyScalar(CM))
    const height = at.y - rest.y
    const pivot = (pitch > 0 ? limb.ball : limb.heel).clone().multiplyScalar(1 - carry)
    const roll = pivot
      .clone()
      .sub(pivot.applyQuaternion(turned(pitch, 0, 0)))
      .applyQuaternion(turned(0, footing.turn + value('turn'), 0))
    const carried = rest
      .clone()
      .add(offset)
      .sub(this.rest[limb.carrier])
      .applyQuaternion(carrier)
      .add(posture.at[limb.carrier])
    at.add(roll).lerp(carried, carry)
    // Carried past the floor it is held above it: neither toes nor heel go through.
    const toes = at.y + limb.toes.clone().applyQuaternion(turn).y - (rest.y + limb.ball.y)
    if (carry > 0) at.y += Math.max(0, -toes, rest.y * 0.6 - at.y)
    return { at, turn, height, roll }
  }
}

/** How far up her chest looks when loose things begin to slide, and when they lie still again, degrees: as she sits, they stay. */
const SLIDING = [46, 66] as const

/** How far what is turned so looks up, degrees; 0 when it looks down. */
function risen(turn: Quaternion): number {
  const { y } = new Vector3(0, 0, 1).applyQuaternion(turn)
  return MathUtils.radToDeg(Math.asin(MathUtils.clamp(y, 0, 1)))
}

function bend(values: Values, part: string, share: number, side = 1): Quaternion {
  const value = (channel: string) => (values.get(`${part}.${channel}`) ?? 0) * share
  return turned(value('pitch'), side * value('turn'), side * value('tilt'))
}

/** Puts a joint where its parent carries it, turned as its parent. */
export function hang({ rest, parent }: Pick<Figure, 'rest' | 'parent'>, posture: Posture, i: number): void {
  const carrier = parent[i]
  const turn = posture.turn[carrier]
  posture.at[i].subVectors(rest[i], rest[carrier]).applyQuaternion(turn).add(posture.at[carrier])
  posture.turn[i].copy(turn)
}
