import { type Matrix4, Quaternion, Vector3 } from 'three'
import type { JointedPose } from '../../../src/skeleton/pose-skeleton'
import type { Values } from '../../motion/pose'
import { type Figure, figureOf, type Posture } from '../../motion/puppet'
import type { Joint } from '../../rig/skeleton'
import { Poser, type Stance } from '../posing'
import type { Facing } from '../reach'
import { Arm, type Grip } from './arm'
import { type Fingers, fingersAt } from './fingers'
import { Legs } from './legs'
import { SIDES, type Side } from './sides'
import { Trunk } from './trunk'

/*
 * How a person moves. Her trunk is said by turns and her feet by their places on the floor, which they keep while
 * they stand. Arms swing from the shoulder between the places that key poses give the hands, the forearm and the
 * hand a moment late. Everything is measured from her natural stance.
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
 *   parts the knee from the other, `low` (0 to 1) lays it down, `kneel` (0 to 1) rests its knee on the floor.
 * - `kneeL`, `kneeR`: moves the place on the floor where the knee rests when she kneels; as far as `aim` (0 to 1) says,
 *   it points there even when it doesn't rest.
 */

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

/** Everything about one moment. */
export interface Moment {
  readonly time: number
  /** What the parts say at a time; arms and hands are read a little earlier. */
  readonly values: (time: number) => Values
  readonly grip: (side: Side) => Grip | null
}

/** How long ago her chest was turned as a hanging arm still is, seconds. */
const LATE = 0.1

/** A person that clips are made for: what the parts say in, joints in model space out. */
export class Actor implements Figure {
  readonly puppet: Figure['puppet']
  readonly rest: readonly Vector3[]
  readonly parent: readonly number[]
  readonly find: Figure['find']
  readonly limbs = [{ name: 'footL' }, { name: 'footR' }]
  readonly arms: Readonly<Record<Side, Arm>>
  readonly #poser: Poser
  readonly #trunk: Trunk
  readonly #legs: Legs

  constructor(readonly body: ActorBody) {
    const { joints, facing } = body
    const figure = figureOf(joints)
    this.puppet = figure.puppet
    this.rest = figure.rest
    this.parent = figure.parent
    this.find = figure.find
    this.#poser = new Poser(joints, facing)
    const { skeleton } = this.#poser
    const natural = this.#poser.read(body.natural)
    this.#trunk = new Trunk(skeleton, natural)
    this.#legs = new Legs(skeleton, natural)
    const arm = (side: Side) => new Arm(side, skeleton, natural, this.#trunk, facing[`hand.${side}`]!)
    this.arms = { l: arm('l'), r: arm('r') }
  }

  pose({ time, values, grip }: Moment): Posture {
    const now = values(time)
    const { trunk, legs } = this.#legs.pose(now, this.#trunk.pose(now))
    const { root } = trunk
    const rotations = Object.assign({ ...trunk.rotations }, ...legs.map(({ turns }) => turns))

    const chest = this.#trunk.chestTurn(rotations)
    const earlier = this.#trunk.chestTurn(this.#trunk.pose(values(time - LATE)).rotations)
    const ends = this.#legs.toes(now, legs)
    for (const side of SIDES) {
      const arm = this.arms[side]
      Object.assign(rotations, arm.pose(values, time, chest, earlier))
      const held = grip(side)
      if (held) Object.assign(rotations, arm.hold(held, { root, rotations }))
      const shape = fingersAt(this.body.relaxed, `fingers${side.toUpperCase()}`, values, time)
      Object.assign(ends, this.body.fingers(side, shape))
    }
    const standing = Object.fromEntries(legs.map(({ part, stands }) => [part, stands]))
    return { ...this.#placed({ root, rotations }, ends), standing }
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
}
