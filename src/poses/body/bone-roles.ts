import { localName, namespaceOf } from '../../skeleton/bone-names'
import type { Side } from '../../skeleton/sides'

/** What a bone does in the body. */
export interface BoneRole {
  /** The segment's name; a spine bone's gets its final number once all are known. */
  readonly segment: string
  /** The fraction of the segment's twist about its length that the bone takes. */
  readonly share: number
  /** The fraction of the turn of the hand (or foot) that it also takes, as the radius follows a palm. */
  readonly carry: number
}

/** A bone that only marks a place. */
export type LandmarkName = 'toe' | 'middle1' | 'index1' | 'pinky1' | 'middle3'

export interface BoneName {
  /** The rig that the bone belongs to, for characters that carry a second one. */
  readonly namespace: string
  readonly name: string
}

type Rule = readonly [name: RegExp, segment: string, share: number, carry: number]

/** Bones of the middle. The part in brackets numbers a spine bone. */
const TRUNK: readonly Rule[] = [
  [/^(?:c_)?root\.x$|^hips$|^pelvis$/i, 'pelvis', 1, 0],
  [/^(?:c_)?spine_0(\d)\.x$/, 'spine', 1, 0],
  [/^c_spine_0(\d)_bend\.x$/, 'spine', 1, 0],
  [/^spine(\d?)$/i, 'plain-spine', 1, 0],
  [/^(?:c_)?neck(?:_0?1)?\.x$|^neck$/i, 'neck', 1, 0],
  [/^subneck_twist_\d\.x$/, 'neck', 0.5, 0],
  [/^(?:c_)?head\.x$|^head$/i, 'head', 1, 0],
]

/** Bones of a limb, by their names without the side. */
const LIMBS: ReadonlyMap<string, readonly [segment: string, share: number, carry: number]> = new Map([
  ['shoulder', ['clavicle', 1, 0]],
  ['arm_twist', ['upperArm', 0.15, 0]],
  ['arm_twist_2', ['upperArm', 0.55, 0]],
  ['arm_stretch', ['upperArm', 1, 0]],
  ['forearm_stretch', ['forearm', 1, 0]],
  ['forearm_twist_2', ['forearm', 1, 0.45]],
  ['forearm_twist', ['forearm', 1, 0.85]],
  ['hand', ['hand', 1, 0]],
  ['thigh_twist', ['thigh', 0.2, 0]],
  ['thigh_twist_2', ['thigh', 0.6, 0]],
  ['thigh_stretch', ['thigh', 1, 0]],
  ['leg_stretch', ['shin', 1, 0]],
  ['leg_twist_2', ['shin', 1, 0.4]],
  ['leg_twist', ['shin', 1, 0.8]],
  ['foot', ['foot', 1, 0]],
])

/** The same for rigs that write the side first and have one bone for each segment. */
const PLAIN_LIMBS: ReadonlyMap<string, string> = new Map([
  ['shoulder', 'clavicle'],
  ['arm', 'upperArm'],
  ['forearm', 'forearm'],
  ['hand', 'hand'],
  ['upleg', 'thigh'],
  ['leg', 'shin'],
  ['foot', 'foot'],
])

const LANDMARK: readonly (readonly [name: RegExp, landmark: LandmarkName])[] = [
  [/^(?:toes|(?:c_)?toes_01)\.[lr]$|^(?:left|right)toe_?base$/i, 'toe'],
  [/^(?:middle1|(?:c_)?middle1_base)\.[lr]$|^(?:left|right)handmiddle1$/i, 'middle1'],
  [/^(?:index1|(?:c_)?index1_base)\.[lr]$|^(?:left|right)handindex1$/i, 'index1'],
  [/^(?:pinky1|(?:c_)?pinky1_base)\.[lr]$|^(?:left|right)handpinky1$/i, 'pinky1'],
  [/^(?:c_)?middle3\.[lr]$|^(?:left|right)handmiddle3$/i, 'middle3'],
]

const LIMB_NAME = /^(?:c_)?(\w+)\.([lr])$/
const PLAIN_LIMB_NAME = /^(left|right)([a-z]+)$/i

export function splitName(full: string): BoneName {
  return { namespace: namespaceOf(full), name: localName(full).replace(/^mixamorig\d*[_:]?/i, '') }
}

/** The segment that a bone is part of, by its name without a namespace. Null for fingers, clothes and the like. */
export function roleOf(name: string): BoneRole | null {
  for (const [pattern, segment, share, carry] of TRUNK) {
    const match = pattern.exec(name)
    if (match) return { segment: segment + (match[1] ?? ''), share, carry }
  }
  const limb = LIMB_NAME.exec(name)
  const entry = limb && LIMBS.get(limb[1])
  if (entry) return { segment: `${entry[0]}.${limb[2]}`, share: entry[1], carry: entry[2] }
  const plain = PLAIN_LIMB_NAME.exec(name)
  const segment = plain && PLAIN_LIMBS.get(plain[2].toLowerCase())
  return segment ? { segment: `${segment}.${sideOf(name)}`, share: 1, carry: 0 } : null
}

/** The place that a bone marks, by its name without a namespace. */
export function landmarkOf(name: string): { landmark: LandmarkName; side: Side } | null {
  const found = LANDMARK.find(([pattern]) => pattern.test(name))
  return found ? { landmark: found[1], side: sideOf(name) } : null
}

const sideOf = (name: string): Side => (/\.r$|^right/i.test(name) ? 'r' : 'l')

/** The number of a spine segment before the final count, or null for any other segment. */
export function spineNumber(segment: string): number | null {
  const match = /^(?:plain-)?spine(\d?)$/.exec(segment)
  return match && Number(match[1])
}
