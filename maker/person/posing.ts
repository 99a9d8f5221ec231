import { Bone, Matrix4, Object3D, Quaternion, Vector3 } from 'three'
import { type BoneRecord, type Frames, type MatrixRows, matrix, parts } from '../../src/skeleton/frames'
import { type JointedPose, PoseSkeleton, type Rotation } from '../../src/skeleton/pose-skeleton'
import type { Vec3 } from '../forms/vec3'
import type { Joint } from '../rig/skeleton'
import { type Facing, type Reach, reached } from './reach'

/** A turn about an axis of the model's rest space, in degrees, by the right hand. */
export type Turn = readonly [axis: Vec3, degrees: number]

/** A stance as an animator says it: everything is measured from rest, and what is left out stays there. */
export interface Stance {
  /** How far the pelvis moves, metres. */
  readonly root?: Vec3
  /** Body segment ("spine3", "upperArm.l") to turns, the first one made first. */
  readonly turns?: Readonly<Record<string, readonly Turn[]>>
  /** Finger or toe bone to its turns. */
  readonly ends?: Readonly<Record<string, readonly Turn[]>>
  /** "hand.l" or "foot.r" to its place. It comes before turns of the same limb. */
  readonly reach?: Readonly<Record<string, Reach>>
  /** Where on the stage the whole figure stands, metres from the middle, and which way it is turned, degrees. */
  readonly stage?: { readonly at: Vec3; readonly turn: number }
}

/** Turns stances into the changes of every posed bone's rest matrix that the character's library holds. */
export class Poser {
  readonly skeleton: PoseSkeleton
  readonly #bones: readonly BoneRecord[]
  readonly #rest: Frames
  readonly #facing: Readonly<Record<string, Facing>>

  /**
   * @param joints Those under pose control, parents before children.
   * @param facing Where "hand.l" and the like point and face at rest.
   */
  constructor(joints: readonly Joint[], facing: Readonly<Record<string, Facing>>) {
    this.#facing = facing
    const armature = new Object3D()
    const nodes = new Map<string, Bone>()
    this.#bones = joints.map(({ name, parent, at, turn }) => {
      const node = new Bone()
      node.name = name
      const above = nodes.get(parent ?? '') ?? armature
      above.add(node)
      nodes.set(name, node)
      const world = new Matrix4().compose(new Vector3(...at), new Quaternion(...(turn ?? [0, 0, 0, 1])), ONE)
      const local = above.matrixWorld.clone().invert().multiply(world)
      local.decompose(node.position, node.quaternion, node.scale)
      node.updateMatrixWorld(true)
      return { node, name, world, rest: parts(local) }
    })
    this.#rest = this.#bones.map((bone) => bone.rest)
    this.skeleton = new PoseSkeleton(this.#bones, this.#rest)
  }

  /** One matrix for every posed bone, as rows: what its rest matrix is multiplied by, in the model's space. */
  deltas(stance: Stance): Record<string, MatrixRows> {
    const rotations: Record<string, Rotation> = {}
    for (const [segment, turns] of Object.entries(stance.turns ?? {}))
      rotations[segment] = turned(turns).toArray()
    const root = stance.root ?? [0, 0, 0]
    for (const [end, reach] of Object.entries(stance.reach ?? {}))
      Object.assign(rotations, reached(this.skeleton, rotations, root, end, reach, this.#facing[end]!))
    const locals = this.locals({ root, rotations }, stance.ends ?? {})
    locals.forEach((local, i) => {
      const { node } = this.#bones[i]!
      local.decompose(node.position, node.quaternion, node.scale)
      node.updateMatrixWorld(true)
    })
    const { at, turn } = stance.stage ?? { at: [0, 0, 0], turn: 0 }
    const stage = new Matrix4().makeRotationY((turn * Math.PI) / 180).setPosition(...at)
    return Object.fromEntries(
      this.#bones.map(({ node, name, world }) => {
        const delta = stage.clone().multiply(node.matrixWorld).multiply(world.clone().invert())
        return [name, rows(delta)]
      }),
    )
  }

  /** Every bone's matrix relative to its parent, in the order of the joints. */
  locals(pose: JointedPose, ends: NonNullable<Stance['ends']>): Matrix4[] {
    const body = this.skeleton.place(this.skeleton.turnsOf(pose), this.#rest)
    return this.#bones.map((bone, i) => {
      const turns = ends[bone.name]
      return body[i]?.clone() ?? (turns ? endFrame(bone, turned(turns)) : bone.rest.m)
    })
  }

  /** The pose that changes of rest matrices put the body in: the way back from `deltas`, without fingers and toes. */
  read(deltas: Readonly<Record<string, MatrixRows>>): JointedPose {
    const frames = this.#bones.map(({ name, world, rest }) => {
      const delta = deltas[name]
      return delta ? parts(matrix(delta).multiply(world)) : rest
    })
    return this.skeleton.read(frames)
  }
}

/** A matrix as the library holds it. */
export function rows(matrix: Matrix4): MatrixRows {
  const flat = matrix
    .clone()
    .transpose()
    .elements.map((v) => Math.round(v * 1e5) / 1e5 || 0)
  return [0, 4, 8, 12].map((at) => flat.slice(at, at + 4))
}

const ONE = new Vector3(1, 1, 1)

function turned(turns: readonly Turn[]): Quaternion {
  const whole = new Quaternion()
  for (const [axis, degrees] of turns)
    whole.premultiply(
      new Quaternion().setFromAxisAngle(new Vector3(...axis).normalize(), (degrees * Math.PI) / 180),
    )
  return whole
}

/** A finger bone's local matrix after a turn about its own joint, whose axis is given in the model's space. */
function endFrame({ world, rest }: BoneRecord, turn: Quaternion): Matrix4 {
  const parent = world.clone().multiply(rest.m.clone().invert())
  const joint = new Vector3().setFromMatrixPosition(world)
  const posed = new Matrix4().makeRotationFromQuaternion(turn).multiply(world).setPosition(joint)
  return parent.invert().multiply(posed)
}
