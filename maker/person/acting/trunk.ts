/*
 * Turns control values into a root place and local rotations for pelvis, spine, neck, head and
 * clavicles, laid over a natural stance. The constructor solves that stance once, and chest, neck,
 * head and hip-borne places are measured against it. `pose` works upwards, because neck and head
 * depend on the chest turn that pelvis and spine add up to.
 */
import { Quaternion, Vector3 } from 'three'
import type { JointedPose, PoseSkeleton, Rotation } from '../../../src/skeleton/pose-skeleton'
import type { Vec3 } from '../../forms/vec3'
import type { Values } from '../../motion/pose'
import { reader, shiftOf, turned, turnOf } from '../../motion/readings'
import type { Reach } from '../reach'
import { SIDES, type Side } from './sides'

const SPINE = ['spine1', 'spine2', 'spine3', 'spine4', 'spine5']
/** What each vertebra takes of a bend: a back turns higher up than it bows. */
const BOWS = [0.24, 0.24, 0.2, 0.16, 0.16]
/**
 * Like the bows, these add up to 1, so the chest gets the whole turn: of 10, spine1 takes 0.8 and
 * spine5 2.8.
 */
const TURNS = [0.08, 0.15, 0.22, 0.27, 0.28]
/**
 * The chest's own bend is split between the upper two and added to their share of the spine's.
 */
const CHEST = [0, 0, 0, 0.5, 0.5]

/** How much of her chest's turn her head takes along. */
const FOLLOWS = 0.3

/** Where the pelvis is, metres from rest, and how every segment of the trunk is turned. */
export interface TrunkPose {
  readonly root: Vec3
  /**
   * Each is relative to the segment that carries it; only the pelvis is turned on the stage
   * itself.
   */
  readonly rotations: Readonly<Record<string, Rotation>>
}

/** Pelvis, spine, neck, head and shoulder blades. */
export class Trunk {
  readonly #skeleton: PoseSkeleton
  readonly #natural: JointedPose
  readonly #standing: ReturnType<PoseSkeleton['solve']>

  constructor(skeleton: PoseSkeleton, natural: JointedPose) {
    this.#skeleton = skeleton
    this.#natural = natural
    this.#standing = skeleton.solve(natural)
  }

  pose(values: Values): TrunkPose {
    const value = reader(values)
    const rotations: Record<string, Rotation> = {}
    const pelvis = turnOf(value, 'body').multiply(this.#turn('pelvis'))
    rotations.pelvis = pelvis.toArray()
    const chest = pelvis.clone()
    SPINE.forEach((name, i) => {
      const turn = turned(
        value('spine', 'pitch') * BOWS[i]! + value('chest', 'pitch') * CHEST[i]!,
        value('spine', 'turn') * TURNS[i]! + value('chest', 'turn') * CHEST[i]!,
        value('spine', 'tilt') * BOWS[i]! + value('chest', 'tilt') * CHEST[i]!,
      ).multiply(this.#turn(name))
      rotations[name] = turn.toArray()
      chest.multiply(turn)
    })

    // The chest's turn away from the natural stance; the clone keeps `chest` whole for the neck
    // below.
    const turn = chest.clone().multiply(this.#standing.get('spine5')!.q.clone().invert())
    const looks = new Quaternion()
      .slerp(turn, FOLLOWS + value('head', 'follow'))
      .multiply(turnOf(value, 'head'))
    // The neck goes halfway from chest to gaze. `slerp` overwrites `turn`, which is no longer the
    // chest's afterwards.
    const neck = turn.slerp(looks, 0.5).multiply(this.#standing.get('neck')!.q)
    // Taking out the parent's turn makes these local. `invert` works in place, so `chest` here and
    // `neck` next are spent once read.
    rotations.neck = chest.invert().multiply(neck).toArray()
    rotations.head = neck.invert().multiply(looks).multiply(this.#standing.get('head')!.q).toArray()
    for (const side of SIDES) {
      const part = `shoulder${side.toUpperCase()}`
      const up = value(part, 'up') + value(`clavicle.${side}`, 'up')
      rotations[`clavicle.${side}`] = this.clavicle(side, up, value(part, 'ahead'))
    }
    const root = new Vector3(...this.#natural.root).add(shiftOf(value, 'body'))
    return { root: root.toArray(), rotations }
  }

  clavicle(side: Side, up: number, ahead = 0): Rotation {
    // The sides mirror each other: the same `up` or `ahead` needs opposite angles left and right.
    const sign = side === 'l' ? 1 : -1
    return turned(0, -sign * ahead, sign * up)
      .multiply(this.#turn(`clavicle.${side}`))
      .toArray()
  }

  /** A place that is meant for her natural stance, taken along by her pelvis. */
  onHips({ at, bend, facing }: Reach, pose: JointedPose): Reach {
    const [then, now] = [this.#standing, this.#skeleton.solve(pose)].map((solved) => solved.get('pelvis')!)
    const turn = now!.q.clone().multiply(then!.q.clone().invert())
    const turned = (way: Vec3) => new Vector3(...way).applyQuaternion(turn).toArray()
    // Turned about the natural pelvis pivot, then set down at the present one, so it keeps its
    // place relative to the pelvis.
    const place = new Vector3(...at).sub(then!.pivot).applyQuaternion(turn).add(now!.pivot)
    return {
      at: place.toArray(),
      bend: turned(bend),
      ...(facing && { facing: [turned(facing[0]), turned(facing[1])] as const }),
    }
  }

  /** How her chest is turned on the stage, from her natural stance. */
  chestTurn(rotations: Readonly<Record<string, Rotation>>): Quaternion {
    const chest = new Quaternion()
    for (const name of ['pelvis', ...SPINE]) chest.multiply(new Quaternion(...rotations[name]!))
    return chest.multiply(this.#standing.get('spine5')!.q.clone().invert())
  }

  #turn(name: string): Quaternion {
    return new Quaternion(...this.#natural.rotations[name]!)
  }
}
