import type { Bone, Object3D } from 'three'
import { localName, namespaceOf } from '../../skeleton/bone-names'
import { nameOf } from '../../skeleton/frames'
import type { Side } from '../../skeleton/sides'
import { FINGERS, type Finger } from './hand-shapes'

/** The prefix that a bone has in a second rig. */
export const rigPrefix = (node: Object3D): string => namespaceOf(nameOf(node))

const plainName = (node: Object3D): string => localName(nameOf(node)).toLowerCase()

const fingerOf = (name: string): Finger | undefined => FINGERS.find((finger) => name.includes(finger))

const isBone = (node: Object3D): node is Bone => 'isBone' in node

const HAND = /^(?:(?:c_)?hand[._]([lr])|(left|right)hand)$/

/** Which hand a bone is, when it is one with fingers under it. */
export function handSide(node: Object3D): Side | null {
  const [, letter, word] = HAND.exec(plainName(node)) ?? []
  const side = letter ?? word?.[0]
  if (!side || !isBone(node)) return null
  return node.children.some((child) => fingerOf(plainName(child))) ? (side as Side) : null
}

/** The bones of each finger of a hand, from the palm outwards. A finger has two of them or more. */
export function chainsOf(hand: Object3D): Map<Finger, Bone[]> {
  const chains = new Map<Finger, Bone[]>()
  for (const child of hand.children) {
    const name = plainName(child)
    const finger = fingerOf(name)
    if (!finger || !isBone(child) || name.includes('toe') || chains.has(finger)) continue
    const chain = [child]
    for (let next = followed(child, finger); next; next = followed(next, finger)) chain.push(next)
    if (chain.length > 1) chains.set(finger, chain)
  }
  return chains
}

/** A bone with more than one child of the finger's name ends it: the others are nails and the like. */
function followed(bone: Bone, finger: Finger): Bone | null {
  const next = bone.children.filter((child) => isBone(child) && fingerOf(plainName(child)) === finger)
  return next.length === 1 ? (next[0] as Bone) : null
}
