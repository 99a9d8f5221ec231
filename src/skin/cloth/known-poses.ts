import { Line3, Matrix4, type Object3D, Vector3 } from 'three'
import { ramp } from '../../skeleton/easing'
import type { HangingSpec } from './clearance-config'
import { type DrapedPose, pelvisIn } from './draped-poses'
import { LegCarriers, type LegJoints } from './leg-carriers'

const NEAR = Object.freeze({
  /** Cloth lies as in a pose while her thighs and shins lead no farther from it than this in all, and not at all from the second on. */
  lies: [0.55, 0.85],
  /** How much the lean of her pelvis and each metre that her hips are higher count beside that. */
  leans: 0.6,
  height: 2,
  /** Between poses the nearer counts so steeply more, and what counts less than this not at all. */
  steep: 3,
  least: 0.03,
})

/** One of the poses, or its mirror image. */
export interface ClothPose {
  /** Its place among those that were told. */
  readonly pose: number
  readonly isMirrored: boolean
  readonly lines: readonly Vector3[]
  readonly up: Vector3
  readonly hips: number
  /** Her pelvis in it, and back from where its carriers have taken things to rest. */
  readonly pelvis: Matrix4
  readonly toRest: readonly Matrix4[]
  /** What carries cloth, from end to end, in the order of the carriers. */
  readonly limbs: readonly Line3[]
  /** How much it counts now, 0 to 1, and from it to where each carrier is now. */
  share: number
  readonly toNow: readonly Matrix4[]
}

const up = new Vector3()
const ahead = new Vector3()
const line = new Vector3()
const point = new Vector3()

/** Tells how near she is to the poses in which her clothes were laid on her as she was made. */
export class KnownPoses {
  /** How far her clothes lie as they do in them, 0 to 1. */
  near = 0
  private readonly joints: [LegJoints, LegJoints]
  private all: readonly ClothPose[] | null = null
  private readonly carriers: LegCarriers
  private readonly lines = Array.from({ length: 4 }, () => new Vector3())
  private readonly bones: readonly (readonly [Object3D, Object3D, Object3D])[]

  /** @param fromModel From the model's space to the world, as she is loaded. */
  constructor(
    private readonly spec: HangingSpec,
    bones: ReadonlyMap<string, Object3D>,
    fromModel: Matrix4,
    private readonly ground: number,
  ) {
    const { legs } = spec
    this.bones = [legs.l, legs.r].map(([hip, knee, ankle]) => [
      bones.get(hip)!,
      bones.get(knee)!,
      bones.get(ankle)!,
    ])
    const toModel = fromModel.clone().invert()
    this.joints = this.bones.map((leg) =>
      leg.map(({ matrixWorld }) => new Vector3().setFromMatrixPosition(matrixWorld).applyMatrix4(toModel)),
    ) as unknown as [LegJoints, LegJoints]
    this.carriers = new LegCarriers(this.joints)
  }

  /** Worked out once she leaves her feet in such clothes: as a rule she comes in others. */
  get known(): readonly ClothPose[] {
    this.all ??= (this.spec.poses ?? []).flatMap((pose, i) => {
      const own = this.know(pose, i, false)
      const other = this.know(mirrored(pose), i, true)
      return apart(own, other) > NEAR.least ? [own, other] : [own]
    })
    return this.all
  }

  /** @param pelvis From the model's space as she was loaded to now. */
  update(toModel: Matrix4, pelvis: Matrix4): void {
    const { bones, lines, known, carriers } = this
    if (!known.length) return
    lines.forEach((way, i) => {
      const leg = bones[i % 2]
      const part = i >> 1
      way.setFromMatrixPosition(leg[part + 1].matrixWorld)
      way.sub(point.setFromMatrixPosition(leg[part].matrixWorld)).transformDirection(toModel)
    })
    // Which way she faces: her poses are told as seen from before her.
    const { elements } = pelvis
    const heading = Math.hypot(elements[0], elements[2]) || 1
    const cos = elements[0] / heading
    const sin = -elements[2] / heading
    const facing = ({ x, y, z }: Vector3, out: Vector3) => out.set(cos * x - sin * z, y, sin * x + cos * z)
    facing(ahead.set(elements[4], elements[5], elements[6]), up)
    let height = -this.ground
    for (const [hip] of bones)
      height += point.setFromMatrixPosition(hip.matrixWorld).applyMatrix4(toModel).y / 2
    let least = Number.POSITIVE_INFINITY
    let sum = 0
    for (const one of known) {
      let square = NEAR.leans * up.distanceToSquared(one.up) + (NEAR.height * (height - one.hips)) ** 2
      lines.forEach((way, i) => {
        square += facing(way, line).distanceToSquared(one.lines[i])
      })
      least = Math.min(least, square)
      one.share = (square + 1e-3) ** -NEAR.steep
      sum += one.share
    }
    const [lies, far] = NEAR.lies
    this.near = ramp(Math.sqrt(least), [far, lies])
    if (!this.near) return
    carriers.update(pelvis, lines)
    let left = 0
    for (const one of known) {
      one.share = one.share / sum < NEAR.least ? 0 : one.share / sum
      left += one.share
    }
    for (const one of known) {
      one.share /= left
      if (!one.share) continue
      one.toNow.forEach((matrix, i) => {
        matrix.multiplyMatrices(carriers.matrices[i], one.toRest[i])
      })
    }
  }

  private know(pose: DrapedPose, i: number, isMirrored: boolean): ClothPose {
    const { joints } = this
    const pelvis = pelvisIn(pose, joints)
    const lines = pose.lines.map((way) => new Vector3(...way).normalize())
    const carriers = new LegCarriers(joints)
    carriers.update(pelvis, lines)
    return {
      pose: i,
      isMirrored,
      lines,
      up: new Vector3(0, 1, 0).transformDirection(pelvis),
      hips: pose.hips,
      pelvis,
      toRest: carriers.matrices.map((matrix) => matrix.clone().invert()),
      limbs: limbsOf(joints).map((limb, part) => limb.applyMatrix4(carriers.matrices[part])),
      share: 0,
      toNow: carriers.matrices.map(() => new Matrix4()),
    }
  }
}

const mirrored = ({ hips, leans, tilts, lines: [a, b, c, d] }: DrapedPose): DrapedPose => ({
  hips,
  leans,
  tilts: -tilts,
  lines: [b, a, d, c].map(([x, y, z]) => [-x, y, z] as const),
})

const apart = (a: ClothPose, b: ClothPose): number =>
  a.lines.reduce((sum, way, i) => sum + way.distanceToSquared(b.lines[i]), a.up.distanceToSquared(b.up))

/** At rest: from hip to hip, and along each thigh and shin. */
const limbsOf = ([left, right]: readonly LegJoints[]): Line3[] =>
  [
    [left[0], right[0]],
    [left[0], left[1]],
    [right[0], right[1]],
    [left[1], left[2]],
    [right[1], right[2]],
  ].map(([from, to]) => new Line3(from.clone(), to.clone()))
