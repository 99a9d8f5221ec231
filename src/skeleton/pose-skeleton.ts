import { Matrix4, Quaternion, Vector3 } from 'three'
import { localName, namespaceOf } from './bone-names'
import { type BoneRecord, type Frames, parentSpace, parts, turnOf } from './frames'
import { swingTwist } from './joint-curves'
import { CARRIES, layoutFor, NEXT_JOINT } from './segment-layout'
import { SIDES } from './sides'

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
  /** What she rests on, when that isn't simply what is lowest. On a chair she stays as high as `root` has her. */
  readonly support?: 'seat' | 'knees' | 'chair'
}

/** A `JointedPose` in the form that every frame can afford: by segment, in the skeleton's order. */
export interface JointTurns {
  /** How far the pelvis is from its rest place (metres). */
  readonly root: Vector3
  readonly turns: readonly Quaternion[]
}

export interface Member {
  /** Index in the bone list. */
  readonly i: number
  readonly name: string
  /** How much of the segment's twist about its length it takes. */
  readonly share: number
  /** How much it takes of the twist of the segment at the limb's end. */
  readonly carried: number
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

/** Scratch for one segment's turns in space. */
function newSolved(): SolvedSegment {
  return { q: new Quaternion(), pivot: new Vector3(), local: new Quaternion(), parentQ: new Quaternion() }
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

const touching = new Vector3()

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
  /** By contact: the place of its segment. */
  private readonly touched: readonly number[] = []

  /** Per bone, the bone that is its node's direct parent, or -1. */
  private readonly parents: readonly number[]
  /** Per bone, the space its topmost frame is given in; only a nested rig needs it. */
  private readonly spaces: readonly Matrix4[]
  /** By segment: its parent's place in the list, or -1. */
  private readonly above: readonly number[]
  /** By segment: the place of the one whose twist its members carry, or -1. */
  private readonly ends: readonly number[]
  /** By segment: the member that holds the whole turn, and the way back from its turn at rest. */
  private readonly readers: readonly { readonly i: number; readonly unrest: Quaternion }[]
  /** By bone: its place at rest as seen from its segment's joint. */
  private readonly hung: readonly Matrix4[]
  /** Where `place` solves its poses. */
  private readonly placing: readonly SolvedSegment[]
  /** What `place` answers. */
  private readonly places: readonly (Matrix4 | undefined)[]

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
    const namesakes = namesakesOf(bones)
    this.index = new Map([...namesakes].map(([name, [own]]) => [name, own]))
    this.segments = buildSegments(namesakes, this.rest)
    this.byName = new Map(this.segments.map((segment) => [segment.name, segment]))
    this.placed = new Set(this.segments.flatMap(({ members }) => members.map(({ i }) => i)))
    this.above = this.segments.map(({ parent }) => (parent ? this.segments.indexOf(parent) : -1))
    this.ends = this.segments.map(({ name }) =>
      this.segments.findIndex((segment) => segment.name === CARRIES[name]?.end),
    )
    this.readers = this.segments.map(({ members }) => {
      // A limb's far bone holds the whole turn; a twist bone only a share of it.
      const { i } = members.find(({ share }) => share === 1)!
      return { i, unrest: turnOf(this.rest[i], new Quaternion()).invert() }
    })
    this.hung = this.hangBones()
    this.placing = this.segments.map(newSolved)
    this.places = bones.map((_, i) => (this.placed.has(i) ? new Matrix4() : undefined))
    this.complete =
      REQUIRED.every((name) => this.byName.has(name)) &&
      SIDES.every((side) => REQUIRED_SIDES.every((name) => this.byName.has(`${name}.${side}`)))
    if (!this.complete) return
    this.measureLimbs()
    this.measureBody()
    this.ground = Math.min(...this.solePoints().map((point) => point.dot(this.up)))
    this.contacts = this.bodyContacts()
    this.touched = this.contacts.map(({ seg }) => this.segments.indexOf(seg))
  }

  /** Where a pose has every segment. */
  solve(pose: JointedPose): Map<string, SolvedSegment> {
    const solved = this.solveInto(this.segments.map(newSolved), this.turnsOf(pose))
    return new Map(this.segments.map(({ name }, k) => [name, solved[k]]))
  }

  private solveInto(solved: readonly SolvedSegment[], { root, turns }: JointTurns): readonly SolvedSegment[] {
    this.segments.forEach(({ parent, pivot: rest }, k) => {
      const { q, pivot, local, parentQ } = solved[k]
      local.copy(turns[k]).normalize()
      const base = solved[this.above[k]]
      if (parent && base) {
        parentQ.copy(base.q)
        pivot.copy(rest).sub(parent.pivot).applyQuaternion(base.q).add(base.pivot)
      } else {
        parentQ.identity()
        pivot.copy(root).add(rest)
      }
      q.copy(parentQ).multiply(local)
    })
    return solved
  }

  /** The pose as frames. Bones outside the segments keep the template's own frames. */
  frames(pose: JointedPose, template: Frames): Frames {
    const placed = this.place(this.turnsOf(pose), template)
    return template.map((frame, i) => (placed[i] ? parts(placed[i]) : frame))
  }

  /**
   * Local matrices of the segments' bones in a pose, by bone index; nothing for every other bone.
   * Good until the next call.
   */
  place(pose: JointTurns, template: Frames): readonly (Matrix4 | undefined)[] {
    const { places } = this
    const solved = this.solveInto(this.placing, pose)
    this.segments.forEach(({ axis, members }, k) => {
      const end = solved[this.ends[k]]?.local
      for (const member of members) {
        places[member.i]!.makeRotationFromQuaternion(memberTurn(solved[k], member, axis, end))
          .setPosition(solved[k].pivot)
          .multiply(this.hung[member.i])
      }
    })
    if (this.nestedBody) this.hangOnParents(places, template)
    return places
  }

  /** The pose that a set of frames is in. */
  read(frames: Frames): JointedPose {
    const { root, turns } = this.readTurns(frames)
    const rotations = Object.fromEntries(this.segments.map(({ name }, k) => [name, turns[k].toArray()]))
    return { root: root.toArray(), rotations }
  }

  /** The same for a layer that reads one in every frame. Written into `out`. */
  readTurns(frames: Frames, out = this.noTurns()): JointTurns {
    const nested = this.nestedBody ? this.worldMatrices(frames) : null
    const matrixOf = (i: number) => nested?.[i] ?? frames[i].m
    const whole = this.placing
    this.readers.forEach(({ i, unrest }, k) => {
      const { q } = whole[k]
      turnOf(matrixOf(i), q).multiply(unrest)
      const base = whole[this.above[k]]
      if (base) out.turns[k].copy(base.q).invert().multiply(q)
      else out.turns[k].copy(q)
    })
    const pelvis = this.segments[0]
    if (pelvis) out.root.setFromMatrixPosition(matrixOf(pelvis.primary)).sub(pelvis.pivot)
    return out
  }

  /** Her rest, to be filled with another pose. */
  noTurns(): JointTurns {
    return { root: new Vector3(), turns: this.segments.map(() => new Quaternion()) }
  }

  /** The same pose in the form that `place` takes. */
  turnsOf({ root, rotations }: JointedPose): JointTurns {
    const turns = this.segments.map(({ name }) => new Quaternion(...(rotations[name] ?? IDENTITY)))
    return { root: new Vector3(...root), turns }
  }

  /** The pose moved up or down until what bears her weight touches the floor. Needs a complete skeleton. */
  grounded<P extends JointedPose>(pose: P): P {
    if (pose.support === 'chair') return pose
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
    return this.turnedHeights(this.turnsOf(pose))
  }

  /** The same for a layer that asks in every frame. */
  turnedHeights(pose: JointTurns): number[] {
    const solved = this.solveInto(this.placing, pose)
    return this.contacts.map(({ seg, point, radius }, i) => {
      const { q, pivot } = solved[this.touched[i]]
      return touching.copy(point).sub(seg.pivot).applyQuaternion(q).add(pivot).dot(this.up) - radius
    })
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

  /** Makes placed bones of a nested rig relative to their parents, which may themselves have been placed. */
  private hangOnParents(placed: readonly (Matrix4 | undefined)[], template: Frames): void {
    const world: Matrix4[] = []
    template.forEach(({ m }, i) => {
      const space = world[this.parents[i]] ?? this.spaces[i]
      const matrix = placed[i]
      world.push(matrix?.clone() ?? space.clone().multiply(m))
      matrix?.premultiply(space.clone().invert())
    })
  }

  private hangBones(): Matrix4[] {
    const hung = [...this.rest]
    for (const { pivot, members } of this.segments) {
      const back = new Matrix4().makeTranslation(-pivot.x, -pivot.y, -pivot.z)
      for (const { i } of members) hung[i] = back.clone().multiply(this.rest[i])
    }
    return hung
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

/**
 * Bones by their names without prefix, her own first. Those of her armour go with them: left to themselves, gauntlets
 * lay 7 cm beside her hands on the way from pose to pose.
 */
function namesakesOf(bones: readonly BoneRecord[]): Map<string, number[]> {
  const namesakes = new Map<string, number[]>()
  bones.forEach(({ name }, i) => {
    const known = namesakes.get(localName(name))
    if (!known) namesakes.set(localName(name), [i])
    else if (namespaceOf(name)) known.push(i)
    else known.unshift(i)
  })
  return namesakes
}

function buildSegments(
  namesakes: ReadonlyMap<string, readonly number[]>,
  rest: readonly Matrix4[],
): Segment[] {
  const built = new Map<string, Segment>()
  for (const { name, parent: parentName, pivot, members: listed } of layoutFor((bone) =>
    namesakes.has(bone),
  )) {
    const primary = namesakes.get(pivot)?.[0]
    const parent = parentName === null ? null : built.get(parentName)
    if (primary === undefined || parent === undefined) continue
    const found = listed.flatMap(([bone, share]) => {
      const carried = CARRIES[name]?.shares.find(([carrier]) => carrier === bone)?.[1] ?? 0
      return (namesakes.get(bone) ?? []).map((i) => ({ i, name: bone, share, carried }))
    })
    // A converted rig may lack the far bone that holds the whole turn: the joint's own bone then takes it.
    const whole = found.some((member) => member.share === 1)
    const members = whole
      ? found
      : found.map((member) => (member.name === pivot ? { ...member, share: 1 } : member))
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

const turn = new Quaternion()
const swing = new Quaternion()
const twist = new Quaternion()

/**
 * How one bone of a segment is turned from rest, with its share of the twists along the limb. `end` is the turn
 * of the segment at the limb's end against this one. Good until the next call.
 */
function memberTurn(
  { q, local, parentQ }: SolvedSegment,
  { share: taken, carried }: Member,
  axis: Vector3 | undefined,
  end: Quaternion | undefined,
): Quaternion {
  turn.copy(q)
  if (!axis) return turn
  if (taken < 1) {
    swingTwist(local, axis, swing, twist)
    turn.copy(parentQ).multiply(swing).multiply(share(twist, taken))
  }
  if (!end || carried === 0) return turn
  swingTwist(end, axis, swing, twist)
  return turn.multiply(share(twist, carried))
}

const part = new Quaternion()

/** A fraction of a turn, the short way. Good until the next call. */
function share(turn: Quaternion, fraction: number): Quaternion {
  return part.identity().slerp(turn, fraction)
}

function rotationOf(pose: JointedPose, segment: string): Quaternion {
  return new Quaternion(...(pose.rotations[segment] ?? IDENTITY))
}
