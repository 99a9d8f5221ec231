import { Matrix4, Vector3 } from 'three'
import { type Frame, type FrameSource, type Frames, LASTING } from '../../skeleton/frames'
import { type BodyCapsule, defaultCapsules } from './body-capsules'
import { framesOf } from './body-frames'
import { type BodyKinematics, blankKinematics, carried, fk, turned } from './body-kinematics'
import { type BodyRest, type MeasuredHeight, readRest } from './body-rest'
import type { BodyFollower, BodySegment } from './body-segment'
import { buildSegments } from './body-segments'
import { type BodyJoint, type BodyMember, mapBones } from './bone-map'
import { findFollowers } from './followers'
import type { JointAngles } from './joint-angles'
import { hingeErrors, readAngles } from './read-angles'
import type { SeatPoint } from './seat-points'

export type { BodyJoint } from './bone-map'

interface PoseBodyOptions extends MeasuredHeight {
  /** Her volume; from her proportions when it isn't given. */
  readonly capsules?: readonly BodyCapsule[]
}

/**
 * An anatomical body over any rig: the same angles give the same pose whatever its bones' own axes.
 * Everything is read from where the bones stand at rest. Positions are in the model's space (metres).
 */
export class PoseBody implements BodyRest {
  /** Joint indices, every parent before its children. */
  readonly order: readonly number[]
  /** Rest matrices in the model's space, by joint. */
  readonly restModel: readonly Matrix4[]
  readonly spineNames: readonly string[]
  /** Segments that this rig lacks and a body can't do without. */
  readonly missing: readonly string[]
  /** Whether the rig has a whole body. Without one there is nothing below this line. */
  readonly supported: boolean

  /** Each after those it hangs from. */
  readonly segments: readonly BodySegment[] = []
  readonly byName: ReadonlyMap<string, BodySegment> = new Map()
  readonly memberOf: ReadonlyMap<number, { readonly segment: BodySegment; readonly member: BodyMember }> =
    new Map()
  /** Joints outside the segments that hang from no other joint. */
  readonly follow: ReadonlyMap<number, BodyFollower> = new Map()
  readonly L!: Vector3
  readonly U!: Vector3
  readonly F!: Vector3
  readonly rest!: BodyRest['rest']
  readonly floor!: number
  readonly headTop!: Vector3
  readonly height!: number
  /** Her volume at rest. */
  capsules: readonly BodyCapsule[] = []
  /** Room for the pose whose frames are made. */
  private readonly posed!: BodyKinematics
  /** How far from the axis of its rod her skin is at a spot, by the spot's name (metres); as far as the rod where it wasn't measured. */
  skin: ReadonlyMap<string, number> = new Map()
  /** What of her hips may touch the floor; none where it wasn't measured. */
  seat: readonly SeatPoint[] = []

  constructor(
    readonly joints: readonly BodyJoint[],
    { capsules, ...measured }: PoseBodyOptions = {},
  ) {
    const depths = joints.map((_, i) => this.depth(i))
    this.order = joints.map((_, i) => i).sort((a, b) => depths[a] - depths[b])
    this.restModel = this.modelMatrices(joints.map(({ rest }) => rest))
    const bones = mapBones(joints)
    this.spineNames = bones.spineNames
    this.missing = bones.missing
    this.supported = bones.missing.length === 0
    if (!this.supported) return
    const stance = readRest(bones, this.restModel, measured)
    this.L = stance.L
    this.U = stance.U
    this.F = stance.F
    this.rest = stance.rest
    this.floor = stance.floor
    this.headTop = stance.headTop
    this.height = stance.height
    this.segments = buildSegments(bones, this.restModel, stance)
    this.posed = blankKinematics(this.segments)
    this.byName = new Map(this.segments.map((segment) => [segment.name, segment]))
    this.memberOf = new Map(
      this.segments.flatMap((segment) => segment.members.map((member) => [member.i, { segment, member }])),
    )
    this.follow = findFollowers(this)
    this.capsules = capsules ?? defaultCapsules(this)
  }

  /** Where a pose has every segment. Writes into `out` when it is given, for loops that pose her often. */
  fk(angles: JointAngles, out = blankKinematics(this.segments)): BodyKinematics {
    return fk(this.segments, angles, out)
  }

  /** A pose as frames in the joints' order; fingers, toes and face keep the template's own frames. */
  frames(angles: JointAngles, template: Frames, source: FrameSource = LASTING): Frame[] {
    return framesOf(this, template, this.fk(angles, this.posed), source)
  }

  /** The angles of the pose that frames show. Neck and head are told as their sum. */
  read(frames: Frames): JointAngles {
    return readAngles(this, frames)
  }

  /** By how much each elbow and knee bends other than about its hinge (degrees). */
  hingeError(frames: Frames): Record<string, number> {
    return hingeErrors(this, frames)
  }

  /** Model-space matrices of frames, by joint. */
  model(frames: Frames): Matrix4[] {
    return this.modelMatrices(frames.map(({ m }) => m))
  }

  /** A place on a resting segment, carried by that segment into a pose. */
  carried(pose: BodyKinematics, segment: BodySegment | string, point: Vector3, out?: Vector3): Vector3 {
    return carried(pose, this.segment(segment), point, out)
  }

  /** A direction told for the anatomical position, turned with a segment into a pose. */
  turned(pose: BodyKinematics, segment: BodySegment | string, direction: Vector3, out?: Vector3): Vector3 {
    return turned(pose, this.segment(segment), direction, out)
  }

  worldRestOf(joint: number): Vector3 {
    return new Vector3().setFromMatrixPosition(this.restModel[joint])
  }

  /** How many ancestors a joint has. */
  depth(joint: number): number {
    let depth = 0
    for (let at = this.joints[joint].parent; at >= 0; at = this.joints[at].parent) depth++
    return depth
  }

  private segment(segment: BodySegment | string): BodySegment {
    return typeof segment === 'string' ? this.byName.get(segment)! : segment
  }

  private modelMatrices(local: readonly Matrix4[]): Matrix4[] {
    const model: Matrix4[] = []
    for (const i of this.order) {
      const { parent, base } = this.joints[i]
      model[i] = (model[parent] ?? base ?? new Matrix4()).clone().multiply(local[i])
    }
    return model
  }
}
