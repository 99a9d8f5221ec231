import type { Object3D } from 'three'
import { localName, namespaceOf } from '../../skeleton/bone-names'
import { nameOf } from '../../skeleton/frames'
import { type Side, type Sides, sideOf } from '../../skeleton/sides'
import type { Avatar3D } from '../avatar3d'

/** A rig's primary bones by role. */
export interface RigBones {
  head: Object3D | null
  neck: Object3D | null
  chest: Object3D | null
  hips: Object3D | null
  upperArm: Sides<Object3D | null>
  lowerArm: Sides<Object3D | null>
  hand: Sides<Object3D | null>
  eye: Sides<Object3D | null>
}

/** Every bone of an arm's segments, helpers included, parents before children. */
export interface BoneGroups {
  upperArm: Sides<Object3D[]>
  lowerArm: Sides<Object3D[]>
  hand: Sides<Object3D[]>
  finger: Sides<Object3D[]>
}

/** A second humanoid rig that shares the model under its own name prefix. */
export interface SecondaryRig {
  bones: RigBones
  boneGroups: BoneGroups
  /** The prefix of its bones' names, up to and including the last colon. */
  namespace: string
}

/** Bone names as the glTF spells them, in lower case and without their prefix. */
const BONE_PATTERNS = Object.freeze({
  head: /(^|[^a-z])head($|[^a-z]|\.x$)|j_bip_c_head|mixamorighead|^c_head/,
  neck: /(^|[^a-z])neck(_?0?1)?($|[^a-z]|\.x$)|j_bip_c_neck|mixamorigneck/,
  chest: /(^|[^a-z])(spine_?0?[23]|chest|spine2|upperchest)($|[^a-z])|j_bip_c_chest|mixamorigspine1/,
  hips: /(^|[^a-z])(hips|pelvis|root\.x)($|[^a-z])|j_bip_c_hips|mixamorighips/,
  upperArm:
    /(upperarm|upper_arm|uparm|^(c_)?arm(_stretch)?[._]|leftarm$|rightarm$|j_bip_[lr]_upperarm|mixamorig(left|right)arm$)/,
  lowerArm:
    /(lowerarm|lower_arm|^(c_)?forearm(_stretch)?[._]|forearm|j_bip_[lr]_lowerarm|mixamorig(left|right)forearm$)/,
  hand: /((^|[^a-z])hand($|[^a-z])|j_bip_[lr]_hand|mixamorig(left|right)hand$)/,
  eye: /((^|[^a-z])eye($|[^a-z])|c_eye[._]|j_bip_[lr]_faceeye|mixamorig(left|right)eye$)/,
  finger: /(index|middle|ring|pinky|thumb|finger|j_bip_[lr]_(index|middle|ring|little|thumb))/,
})

type Role = keyof typeof BONE_PATTERNS
const ROLES = Object.keys(BONE_PATTERNS) as Role[]

/** Parts of the names of bones that serve the deforming chain without being it. */
const HELPER_TOKENS = [
  'ik_',
  '_ik',
  'offset',
  'twist',
  'stretch',
  'pole',
  '_fk',
  'nostr',
  'ref',
  'track',
  'target',
  'ctrl',
  'control',
  'helper',
  'master',
  'scale_fix',
]

/**
 * Bones that are the joint in spite of a helper's name. The forearm's twist bone sits
 * halfway down; an arm relaxed about it would move its elbow.
 */
const JOINT_NAMES: Partial<Record<Role, ReadonlyMap<string, number>>> = {
  lowerArm: new Map([
    ['c_forearm_stretch.l', -20],
    ['c_forearm_stretch.r', -20],
    ['forearm_stretch.l', -19],
    ['forearm_stretch.r', -19],
  ]),
  upperArm: new Map([
    ['c_arm_twist.l', -20],
    ['c_arm_twist.r', -20],
    ['arm_twist.l', -19],
    ['arm_twist.r', -19],
  ]),
}

interface Candidate {
  node: Object3D
  namespace: string
  /** Lower case, without the prefix. */
  name: string
}

type Candidates = Record<Role, Candidate[]>

/** The rig of a character that has none yet. */
export const noRig = (): { bones: RigBones; boneGroups: BoneGroups } => ({
  bones: {
    head: null,
    neck: null,
    chest: null,
    hips: null,
    upperArm: { l: null, r: null },
    lowerArm: { l: null, r: null },
    hand: { l: null, r: null },
    eye: { l: null, r: null },
  },
  boneGroups: {
    upperArm: { l: [], r: [] },
    lowerArm: { l: [], r: [] },
    hand: { l: [], r: [] },
    finger: { l: [], r: [] },
  },
})

/**
 * Finds her rig by bone names alone, and any second rig in the same model, and keeps
 * the rotations that the head, neck, chest and eyes are turned from.
 */
export function collectBones(avatar: Avatar3D): void {
  const model = avatar.model!
  const { primary, secondary } = findRigs(model)
  avatar.bones = primary.bones
  avatar.boneGroups = primary.boneGroups
  avatar.secondaryBoneRigs = secondary
  const { head, neck, chest, eye } = primary.bones
  for (const bone of [head, neck, chest, eye.l, eye.r]) {
    if (bone) avatar.baseQuaternions.set(bone, bone.quaternion.clone())
  }
}

/** The rig whose head has no prefix, where there is one, and every other rig with hips and two arms. */
export function findRigs(model: Object3D): { primary: SecondaryRig; secondary: SecondaryRig[] } {
  const candidates = findCandidates(model)
  const head = lowest(candidates.head, ({ name, namespace }) => (namespace ? 100 : 0) + helperPenalty(name))
  const scope = head?.namespace ?? ''
  const others = new Set(candidates.hips.map((hips) => hips.namespace))
  others.delete(scope)
  return {
    primary: rigOf(candidates, scope),
    secondary: [...others]
      .map((namespace) => rigOf(candidates, namespace))
      .filter(({ bones }) => bones.hips && bones.upperArm.l && bones.upperArm.r),
  }
}

function findCandidates(model: Object3D): Candidates {
  const candidates = Object.fromEntries(ROLES.map((role) => [role, [] as Candidate[]])) as Candidates
  model.traverse((node) => {
    if (!isBone(node) && !isBone(node.parent)) return
    const full = nameOf(node)
    const candidate = { node, namespace: namespaceOf(full), name: localName(full).toLowerCase() }
    for (const role of ROLES) {
      if (role === 'finger' && candidate.name.includes('toe')) continue
      if (BONE_PATTERNS[role].test(candidate.name)) candidates[role].push(candidate)
    }
  })
  return candidates
}

const isBone = (node: Object3D | null): boolean => !!node && 'isBone' in node

function rigOf(candidates: Candidates, namespace: string): SecondaryRig {
  const of = (role: Role, side?: Side): Candidate[] =>
    candidates[role].filter(
      (candidate) => candidate.namespace === namespace && (!side || sideOf(candidate.name) === side),
    )
  const best = (role: Role, side?: Side): Object3D | null =>
    lowest(of(role, side), ({ name }) => JOINT_NAMES[role]?.get(name) ?? helperPenalty(name))?.node ?? null
  const pair = (role: Role): Sides<Object3D | null> => ({ l: best(role, 'l'), r: best(role, 'r') })
  const group = (role: Role): Sides<Object3D[]> => ({
    l: of(role, 'l').map(({ node }) => node),
    r: of(role, 'r').map(({ node }) => node),
  })
  return {
    namespace,
    bones: {
      head: best('head'),
      neck: best('neck'),
      chest: best('chest'),
      hips: best('hips'),
      upperArm: pair('upperArm'),
      lowerArm: pair('lowerArm'),
      hand: pair('hand'),
      eye: pair('eye'),
    },
    boneGroups: {
      upperArm: group('upperArm'),
      lowerArm: group('lowerArm'),
      hand: group('hand'),
      finger: group('finger'),
    },
  }
}

/** Lower is plainer: the deforming chain has the plainest names of a rig. */
function helperPenalty(name: string): number {
  const tokens = HELPER_TOKENS.filter((token) => name.includes(token)).length
  return tokens * 10 + (name.startsWith('c_') ? 5 : 0) + name.length * 0.01
}

/** The first of the items with the lowest score. */
function lowest<T>(items: readonly T[], score: (item: T) => number): T | null {
  let best: T | null = null
  let least = Number.POSITIVE_INFINITY
  for (const item of items) {
    const value = score(item)
    if (value >= least) continue
    best = item
    least = value
  }
  return best
}
