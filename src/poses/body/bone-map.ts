import type { Matrix4 } from 'three'
import { SIDES, type Side } from '../../skeleton/sides'
import { type LandmarkName, landmarkOf, roleOf, spineNumber, splitName } from './bone-roles'

/** One bone of a rig, in any order. */
export interface BodyJoint {
  /** As its author named it. */
  readonly name: string
  /** The parent's place in the same list, or -1. */
  readonly parent: number
  /** The rest matrix relative to its parent node (metres). */
  readonly rest: Matrix4
  /** The model-space matrix of a parent that is no joint of the list. */
  readonly base?: Matrix4
}

/** A bone that turns with a segment. */
export interface BodyMember {
  /** The joint's index. */
  readonly i: number
  /** The fraction of the segment's twist that it takes. */
  readonly share: number
  /** The fraction of the hand's or the foot's turn about the limb that it also takes. */
  readonly carry: number
}

interface FoundMember extends BodyMember {
  readonly namespace: string
  readonly name: string
}

export interface SegmentBones {
  readonly members: readonly BodyMember[]
  /** The joint that shows the segment's whole turn. */
  readonly primary: number
  /** The joint that stands where the segment turns. */
  readonly pivot: number
}

/** Which joints make up which segments of a body. */
export interface BoneMap {
  readonly segments: ReadonlyMap<string, SegmentBones>
  /** From the pelvis up: "spine1", "spine2" and so on. */
  readonly spineNames: readonly string[]
  readonly landmarks: Readonly<Record<Side, ReadonlyMap<LandmarkName, number>>>
  /** Segments that a body can't do without and this rig lacks. */
  readonly missing: readonly string[]
}

/** What turns on a twist bone stands at the far end of the segment; these stand at its joint. First choice first. */
const PIVOT: ReadonlyMap<string, readonly RegExp[]> = new Map([
  ['upperArm', [/^(c_)?arm_twist\./, /^(c_)?arm_stretch\./, /^(left|right)arm$/i]],
  ['forearm', [/^(c_)?forearm_stretch\./, /^(left|right)forearm$/i]],
  ['thigh', [/^(c_)?thigh_twist\./, /^(c_)?thigh_stretch\./, /^(left|right)upleg$/i]],
  ['shin', [/^(c_)?leg_stretch\./, /^(left|right)leg$/i]],
])

const LIMBS = ['upperArm', 'forearm', 'hand', 'thigh', 'shin', 'foot']

export function mapBones(joints: readonly BodyJoint[]): BoneMap {
  const found = new Map<string, FoundMember[]>()
  const landmarks = { l: new Map<LandmarkName, number>(), r: new Map<LandmarkName, number>() }
  joints.forEach((joint, i) => {
    const { namespace, name } = splitName(joint.name)
    const role = roleOf(name)
    if (role) {
      const members = found.get(role.segment) ?? []
      found.set(role.segment, members)
      members.push({ i, namespace, name, share: role.share, carry: role.carry })
    }
    const mark = landmarkOf(name)
    if (mark && !landmarks[mark.side].has(mark.landmark)) landmarks[mark.side].set(mark.landmark, i)
  })
  const named = countSpine(found)
  const main = mainNamespace([...found.values()])
  const segments = new Map([...named].map(([name, members]) => [name, chooseBones(name, members, main)]))
  const spineNames = [...segments.keys()].filter((name) => name.startsWith('spine')).sort()
  const needed = [
    'pelvis',
    'head',
    'spine1',
    ...SIDES.flatMap((side) => LIMBS.map((limb) => `${limb}.${side}`)),
  ]
  return { segments, spineNames, landmarks, missing: needed.filter((name) => !segments.has(name)) }
}

/** Numbers the spine from the pelvis up without gaps: rigs begin at different numbers. */
function countSpine(found: ReadonlyMap<string, FoundMember[]>): Map<string, FoundMember[]> {
  const spine = [...found.keys()].filter((name) => spineNumber(name) !== null)
  spine.sort((a, b) => spineNumber(a)! - spineNumber(b)!)
  const nameOf = (name: string) => (spine.includes(name) ? `spine${spine.indexOf(name) + 1}` : name)
  return new Map([...found].map(([name, members]) => [nameOf(name), members]))
}

/** The namespace of the rig that is read; armour may bring a second skeleton that only follows. */
function mainNamespace(segments: readonly (readonly FoundMember[])[]): string {
  const counts = new Map<string, number>()
  for (const { namespace } of segments.flat()) counts.set(namespace, (counts.get(namespace) ?? 0) + 1)
  const most = Math.max(0, ...counts.values())
  return [...counts].find(([, count]) => count === most)?.[0] ?? ''
}

function chooseBones(segment: string, members: readonly FoundMember[], main: string): SegmentBones {
  const own = members.filter(({ namespace }) => namespace === main)
  const choice = own.length ? own : members
  const primary = choice.find(({ share, carry }) => share === 1 && carry === 0) ?? choice[0]
  const pivot = (PIVOT.get(segment.slice(0, -2)) ?? [])
    .map((pattern) => choice.find(({ name }) => pattern.test(name)))
    .find((member) => member !== undefined)
  return {
    members: members.map(({ i, share, carry }) => ({ i, share, carry })),
    primary: primary.i,
    pivot: (pivot ?? primary).i,
  }
}
