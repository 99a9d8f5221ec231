import { Matrix4, Quaternion, Vector3 } from 'three'
import { SIDES } from '../renderer/rig/sides'
import { type BoneRecord, type Frames, parentSpace, parts } from './frames'
import { swingTwist } from './joint-curves'
import { CARRIES, layoutFor, NEXT_JOINT } from './segment-layout'

export type Rotation = readonly [x: number, y: number, z: number, w: number]

/**
 * A pose as joint turns: nothing in it can stretch or shorten a limb.
 * Meaningful only for the skeleton that read it, because it is measured from that skeleton's rest.
 */
export interface JointedPose {
  /** How far the pelvis is from its rest place (metres). */
  readonly root: readonly [x: number, y: number, z: number]
  /** Segment name to its turn against its parent segment, from rest. A missing one is no turn. */
  readonly rotations: Readonly<Record<string, Rotation>>
  /** What she rests on, when that isn't simply what is lowest. */
  readonly support?: 'seat' | 'knees'
}

export interface Member {
  /** Index in the bone list. */
  readonly i: number
  readonly name: string
  /** How much of the segment's twist about its length it takes. */
  readonly share: number
}

export interface Segment {
  readonly name: string
  readonly parent: Segment | null
  /** The joint's rest position. */
  readonly pivot: Vector3
  /** The pivot bone's index in the bone list. */
  readonly primary: number
  readonly members: readonly Member[]
  /** On upper arm, forearm, thigh and shin: the unit direction to the next joint at rest. */
  axis?: Vector3
  /** On a hand: the unit direction from the wrist to the middle finger. */
  fingers?: Vector3
  /** On a hand: the unit direction from the pinky to the index finger. */
  across?: Vector3 | null
  /** On a foot: from the ankle to the toes, not of unit length. */
  toes?: Vector3
  /** On a foot: the toes' rest position. */
  toeRest?: Vector3 | null
}

/** A sphere of her body that may touch the floor, carried by a segment. */
export interface Contact {
  readonly seg: Segment
  /** Rest position. */
  readonly point: Vector3
  readonly radius: number
}

export interface SolvedSegment {
  /** The whole turn from rest. */
  readonly q: Quaternion
  /** Where the joint is. */
  readonly pivot: Vector3
  /** The turn against the parent. */
  readonly local: Quaternion
  readonly parentQ: Quaternion
}

const REQUIRED = ['pelvis', 'spine5', 'head']
const REQUIRED_SIDES = ['upperArm', 'forearm', 'hand', 'thigh', 'shin', 'foot']
/** Full names that show a physically connected body, its limbs hanging from one another. */
const NESTED_CHILD = /^(c_)?(arm|forearm|spine|neck|hand)/
const NESTED_PARENT = /^(c_)?(arm|forearm|spine|neck|shoulder)/

/** How far a contact may lie below the floor before it counts as sunk (metres). */
const SUNK = 0.004

const IDENTITY = Object.freeze([0, 0, 0, 1]) as Rotation

/**
 * The jointed body over a rig whose export left pelvis, spine, head and limbs as siblings.
 * Immutable. Positions and turns are in the space of the rest frames it was built on: the
 * armature's, or the model's for a rig whose limbs are real chains. Lengths are metres.
 */
export class PoseSkeleton {
  /** Rest matrices by bone, in the skeleton's space. */
  readonly rest: readonly Matrix4[]
  /** The rig's limbs hang from one another instead of lying side by side. */
  readonly nestedBody: boolean
  /** Bone name without its rig's prefix to its index. */
  readonly index: ReadonlyMap<string, number>
  /** Every parent before its children. */
  readonly segments: readonly Segment[]
  readonly byName: ReadonlyMap<string, Segment>
  /** The indices of the bones that `place` gives matrices. */
  readonly placed: ReadonlySet<number>
  /** The whole body was found. Without it there are no axes, no ground and no contacts. */
  readonly complete: boolean
  readonly left = new Vector3(1, 0, 0)
  readonly up = new Vector3(0, 1, 0)
  readonly forward = new Vector3(0, 0, 1)
  /** The floor's height along `up`. */
  readonly ground: number = 0
  readonly contacts: readonly Contact[] = []

  /** Per bone, the bone that is its node's direct parent, or -1. */
  private readonly parents: readonly number[]
  /** Per bone, the space its topmost frame is given in; only a nested rig needs it. */
  private readonly spaces: readonly Matrix4[]
  private readonly restTurns: readonly Quaternion[]
  /** Where `place` solves its poses. */
  private readonly placing = new Map<string, SolvedSegment>()

  constructor(
    readonly bones: readonly BoneRecord[],
    rest: Frames,
  ) {
    const places = new Map(bones.map((bone, i) => [bone.node as object, i]))
    this.parents = bones.map((bone) => places.get(bone.node.parent as object) ?? -1)
    this.nestedBody = bones.some((bone, i) => {
      const parent = bones[this.parents[i]]
      return parent !== undefined && NESTED_CHILD.test(bone.name) && NESTED_PARENT.test(parent.name)
    })
    this.spaces = bones.map(parentSpace)
    this.rest = this.nestedBody ? this.worldMatrices(rest) : rest.map((frame) => frame.m.clone())
    this.restTurns = this.rest.map(turnOf)
    this.index = new Map(bones.map((bone, i) => [bone.name.slice(bone.name.lastIndexOf(':') + 1), i]))
    this.segments = buildSegments(this.index, this.rest)
    this.byName = new Map(this.segments.map((segment) => [segment.name, segment]))
    this.placed = new Set(this.segments.flatMap(({ members }) => members.map(({ i }) => i)))
    this.complete =
      REQUIRED.every((name) => this.byName.has(name)) &&
      SIDES.every((side) => REQUIRED_SIDES.every((name) => this.byName.has(`${name}.${side}`)))
    if (!this.complete) return
    this.measureLimbs()
    this.measureBody()
    this.ground = Math.min(...this.solePoints().map((point) => point.dot(this.up)))
    this.contacts = this.bodyContacts()
  }

  /** Where a pose has every segment. */
  solve(pose: JointedPose): Map<string, SolvedSegment> {
    return this.solveInto(new Map(), pose)
  }

  /** The same into a map that a call before has filled. */
  private solveInto(solved: Map<string, SolvedSegment>, pose: JointedPose): Map<string, SolvedSegment> {
    for (const { name, parent, pivot: rest } of this.segments) {
      let segment = solved.get(name)
      if (!segment) {
        segment = {
          q: new Quaternion(),
          pivot: new Vector3(),
          local: new Quaternion(),
          parentQ: new Quaternion(),
        }
        solved.set(name, segment)
      }
      const { q, pivot, local, parentQ } = segment
      local.set(...(pose.rotations[name] ?? IDENTITY)).normalize()
      const base = parent && solved.get(parent.name)
      if (base) {
        parentQ.copy(base.q)
        pivot.copy(rest).sub(parent.pivot).applyQuaternion(base.q).add(base.pivot)
      } else {
        parentQ.identity()
        pivot.set(...pose.root).add(rest)
      }
      q.copy(parentQ).multiply(local)
    }
    return solved
  }

  /** The pose as frames. Bones outside the segments keep the template's own frames. */
  frames(pose: JointedPose, template: Frames): Frames {
    const placed = this.place(pose, template)
    return template.map((frame, i) => (placed[i] ? parts(placed[i]) : frame))
  }

  /** Local matrices of the segments' bones in a pose, by bone index; nothing for every other bone. */
  place(pose: JointedPose, template: Frames): (Matrix4 | undefined)[] {
    const placed: (Matrix4 | undefined)[] = template.map(() => undefined)
    const solved = this.solveInto(this.placing, pose)
    for (const segment of this.segments) {
      const { pivot } = solved.get(segment.name)!
      back.makeTranslation(-segment.pivot.x, -segment.pivot.y, -segment.pivot.z)
      for (const member of segment.members) {
        placed[member.i] = new Matrix4()
          .makeRotationFromQuaternion(memberTurn(segment, member, solved))
          .setPosition(pivot)
          .multiply(back)
          .multiply(this.rest[member.i])
      }
    }
    return this.nestedBody ? this.localMatrices(placed, template) : placed
  }

  /** The pose that a set of frames is in. */
  read(frames: Frames): JointedPose {
    const matrices = this.nestedBody ? this.worldMatrices(frames) : frames.map((frame) => frame.m)
    const turns = new Map<Segment, Quaternion>()
    const rotations: Record<string, Rotation> = {}
    for (const segment of this.segments) {
      // A limb's far bone holds the whole turn; a twist bone only a share of it.
      const { i } = segment.members.find((member) => member.share === 1)!
      const turn = turnOf(matrices[i]).multiply(this.restTurns[i].clone().invert())
      turns.set(segment, turn)
      const base = segment.parent && turns.get(segment.parent)
      rotations[segment.name] = (base ? base.clone().invert().multiply(turn) : turn.clone()).toArray()
    }
    const pelvis = this.segments[0]
    if (!pelvis) return { root: [0, 0, 0], rotations }
    const root = new Vector3().setFromMatrixPosition(matrices[pelvis.primary]).sub(pelvis.pivot)
    return { root: root.toArray(), rotations }
  }

  /** The pose moved up or down until what bears her weight touches the floor. Needs a complete skeleton. */
  grounded<P extends JointedPose>(pose: P): P {
    const bears = ({ seg }: Contact) => {
      if (pose.support === 'seat') return seg.name === 'pelvis'
      return pose.support !== 'knees' || seg.name.startsWith('shin')
    }
    const lowest = Math.min(...this.heights(pose).filter((_, i) => bears(this.contacts[i])))
    const root = new Vector3(...pose.root).addScaledVector(this.up, this.ground - lowest)
    return { ...pose, root: root.toArray() }
  }

  /** What lies below the floor, and how deep (metres). Needs a complete skeleton. */
  sunk(pose: JointedPose): { segment: string; depth: number }[] {
    return this.heights(pose)
      .map((height, i) => ({ segment: this.contacts[i].seg.name, depth: this.ground - height }))
      .filter(({ depth }) => depth > SUNK)
  }

  /** The height along `up` of every contact's lowest point, in the contacts' order. */
  heights(pose: JointedPose): number[] {
    const solved = this.solve(pose)
    return this.contacts.map(({ seg, point, radius }) => {
      const { q, pivot } = solved.get(seg.name)!
      return point.clone().sub(seg.pivot).applyQuaternion(q).add(pivot).dot(this.up) - radius
    })
  }

  /** The pose a fraction of the way from one to the other: joints the short way, the pelvis straight. */
  between(a: JointedPose, b: JointedPose, t: number): JointedPose {
    const rotations: Record<string, Rotation> = {}
    for (const { name } of this.segments) {
      rotations[name] = rotationOf(a, name).slerp(rotationOf(b, name), t).toArray()
    }
    return { root: new Vector3(...a.root).lerp(new Vector3(...b.root), t).toArray(), rotations }
  }

  /** The largest joint turn between two poses (radians). */
  distance(a: JointedPose, b: JointedPose): number {
    return Math.max(0, ...this.segments.map(({ name }) => rotationOf(a, name).angleTo(rotationOf(b, name))))
  }

  /** A bone's rest position, carried by its real parents: fingers hang from the hand, toes from the foot. */
  worldRest(name: string): Vector3 | null {
    const start = this.index.get(name)
    if (start === undefined) return null
    const matrix = this.rest[start].clone()
    if (!this.nestedBody) {
      for (let i = this.parents[start]; i >= 0; i = this.parents[i]) matrix.premultiply(this.rest[i])
    }
    return new Vector3().setFromMatrixPosition(matrix)
  }

  /** A nested rig's frames carried into the skeleton's space through their real parents. */
  worldFrames(frames: Frames): Frames {
    return this.nestedBody ? this.worldMatrices(frames).map(parts) : frames
  }

  private worldMatrices(frames: Frames): Matrix4[] {
    const world: Matrix4[] = []
    frames.forEach((frame, i) => {
      world.push((world[this.parents[i]] ?? this.spaces[i]).clone().multiply(frame.m))
    })
    return world
  }

  /** Placed bones of a nested rig relative to their parents, which may themselves have been placed. */
  private localMatrices(placed: (Matrix4 | undefined)[], template: Frames): (Matrix4 | undefined)[] {
    const world: Matrix4[] = []
    return placed.map((matrix, i) => {
      const space = world[this.parents[i]] ?? this.spaces[i]
      world.push(matrix ?? space.clone().multiply(template[i].m))
      return matrix && space.clone().invert().multiply(matrix)
    })
  }

  private joint(name: string): Segment {
    return this.byName.get(name)!
  }

  private measureLimbs(): void {
    for (const [name, next] of Object.entries(NEXT_JOINT)) {
      const segment = this.joint(name)
      segment.axis = this.joint(next).pivot.clone().sub(segment.pivot).normalize()
    }
    for (const side of SIDES) {
      const base = (finger: string) =>
        this.worldRest(`${finger}1.${side}`) ?? this.worldRest(`c_${finger}1_base.${side}`)
      const hand = this.joint(`hand.${side}`)
      const [index, middle, pinky] = [base('index'), base('middle'), base('pinky')]
      hand.fingers = middle ? middle.sub(hand.pivot).normalize() : this.joint(`forearm.${side}`).axis!.clone()
      hand.across = index && pinky ? index.sub(pinky).normalize() : null
      const foot = this.joint(`foot.${side}`)
      foot.toeRest = this.worldRest(`toes_01.${side}`)
      foot.toes = foot.toeRest ? foot.toeRest.clone().sub(foot.pivot) : new Vector3(0, -1, 1)
    }
  }

  private measureBody(): void {
    this.left.subVectors(this.joint('thigh.l').pivot, this.joint('thigh.r').pivot).normalize()
    const spine = this.joint('spine5').pivot.clone().sub(this.joint('pelvis').pivot)
    spine.addScaledVector(this.left, -spine.dot(this.left))
    // She stands flat-footed, so up is the armature's own axis that is nearest to her spine.
    const [x, y, z] = spine.toArray()
    const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)]
    if (ax > ay && ax > az) this.up.set(Math.sign(x), 0, 0)
    else if (ay >= az) this.up.set(0, Math.sign(y) || 1, 0)
    else this.up.set(0, 0, Math.sign(z))
    this.forward.crossVectors(this.left, this.up).normalize()
    this.left.crossVectors(this.up, this.forward).normalize()
  }

  private solePoints(): Vector3[] {
    return SIDES.flatMap((side) => {
      const { pivot, toeRest } = this.joint(`foot.${side}`)
      return toeRest ? [pivot, toeRest] : [pivot]
    })
  }

  private bodyContacts(): Contact[] {
    const at = (name: string, radius: number): Contact => {
      const seg = this.joint(name)
      return { seg, point: seg.pivot, radius }
    }
    const head = this.joint('head')
    return [
      ...SIDES.flatMap((side) => {
        const foot = this.joint(`foot.${side}`)
        const height = foot.pivot.dot(this.up) - this.ground
        const heel = foot.pivot
          .clone()
          .addScaledVector(this.up, 0.01 - height)
          .addScaledVector(this.forward, -0.03)
        const toes = foot.toeRest
          ? [
              {
                seg: foot,
                point: foot.toeRest,
                radius: Math.max(0.005, foot.toeRest.dot(this.up) - this.ground),
              },
            ]
          : []
        return [
          at(foot.name, 0.04),
          { seg: foot, point: heel, radius: 0.01 },
          ...toes,
          at(`shin.${side}`, 0.055),
          at(`hand.${side}`, 0.03),
          at(`forearm.${side}`, 0.04),
        ]
      }),
      at('pelvis', 0.11),
      at('spine5', 0.11),
      { seg: head, point: head.pivot.clone().addScaledVector(this.up, 0.1), radius: 0.1 },
    ]
  }
}

function buildSegments(index: ReadonlyMap<string, number>, rest: readonly Matrix4[]): Segment[] {
  const built = new Map<string, Segment>()
  for (const { name, parent: parentName, pivot, members: listed } of layoutFor((bone) => index.has(bone))) {
    const primary = index.get(pivot)
    const parent = parentName === null ? null : built.get(parentName)
    if (primary === undefined || parent === undefined) continue
    const found = listed.flatMap(([bone, share]) => {
      const i = index.get(bone)
      return i === undefined ? [] : [{ i, name: bone, share }]
    })
    // A converted rig may lack the far bone that holds the whole turn: the joint's own bone then takes it.
    const whole = found.some((member) => member.share === 1)
    const members = whole
      ? found
      : found.map((member) => (member.i === primary ? { ...member, share: 1 } : member))
    built.set(name, {
      name,
      parent,
      pivot: new Vector3().setFromMatrixPosition(rest[primary]),
      primary,
      members,
    })
  }
  return [...built.values()]
}

const back = new Matrix4()
const turn = new Quaternion()
const swing = new Quaternion()
const twist = new Quaternion()

/** How one bone of a segment is turned from rest, with its share of the twists along the limb. Good until the next call. */
function memberTurn(segment: Segment, member: Member, solved: Map<string, SolvedSegment>): Quaternion {
  const { q, local, parentQ } = solved.get(segment.name)!
  turn.copy(q)
  if (!segment.axis) return turn
  if (member.share < 1) {
    swingTwist(local, segment.axis, swing, twist)
    turn.copy(parentQ).multiply(swing).multiply(share(twist, member.share))
  }
  const carried = CARRIES[segment.name]
  const taken = carried?.shares.find(([bone]) => bone === member.name)
  if (!carried || !taken) return turn
  swingTwist(solved.get(carried.end)!.local, segment.axis, swing, twist)
  return turn.multiply(share(twist, taken[1]))
}

const part = new Quaternion()

/** A fraction of a turn, the short way. Good until the next call. */
function share(turn: Quaternion, fraction: number): Quaternion {
  return part.identity().slerp(turn, fraction)
}

function rotationOf(pose: JointedPose, segment: string): Quaternion {
  return new Quaternion(...(pose.rotations[segment] ?? IDENTITY))
}

function turnOf(matrix: Matrix4): Quaternion {
  const turn = new Quaternion()
  matrix.decompose(new Vector3(), turn, new Vector3())
  return turn.normalize()
}
