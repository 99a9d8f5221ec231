import type { AuthoredPose, CharacterLibrary } from '../../src/options/character-library'
import type { Vec3 } from '../forms/vec3'
import { Poser, type Stance, type Turn } from '../person/posing'
import { HAND, POSED_BONES, SKELETON } from './skeleton'

const AHEAD: Vec3 = [0, 0, 1]
const ACROSS: Vec3 = [1, 0, 0]

/**
 * She stands on her left leg, the other knee a little bent; arms open 11° from hanging, elbows and fingers soft.
 * Hip, knee and ankle add up, so that both soles stay flat on the floor.
 */
const NATURAL: Stance = {
  root: [0.012, -0.002, 0],
  turns: {
    pelvis: [[AHEAD, 1.3]],
    spine2: [[AHEAD, -1]],
    spine4: [[AHEAD, -1.2]],
    neck: [[ACROSS, 1]],
    head: [
      [AHEAD, 1.8],
      [ACROSS, -1],
    ],
    'clavicle.l': [[AHEAD, -4]],
    'clavicle.r': [[AHEAD, 5]],
    'upperArm.l': [[AHEAD, -24]],
    'upperArm.r': [[AHEAD, 24]],
    'forearm.l': [[ACROSS, -7]],
    'forearm.r': [[ACROSS, -10]],
    'thigh.l': [[AHEAD, -2.1]],
    'foot.l': [[AHEAD, 0.8]],
    'thigh.r': [
      [ACROSS, -6],
      [AHEAD, -3],
    ],
    'shin.r': [[ACROSS, 11]],
    'foot.r': [
      [ACROSS, -5],
      [AHEAD, 1.7],
    ],
  },
  ends: curled({ index: 7, middle: 9, ring: 11, pinky: 13 }),
}

/** The skin under her trousers and shoes, which the page leaves out while she wears them. */
export const COVERED = { min: [-0.24, -0.05, -0.3], max: [0.24, 1.03, 0.3] } as const

export function library(): CharacterLibrary {
  const poser = new Poser(SKELETON.filter((joint) => POSED_BONES.includes(joint.name)))
  const pose = (id: string, label: string, stance: Stance): AuthoredPose => ({
    id,
    label,
    group: 'body',
    deltas: poser.deltas(stance),
  })
  return {
    version: 1,
    characterId: 'sarah',
    name: 'Sarah',
    rest: Object.fromEntries(POSED_BONES.map((name) => [name, true])),
    poses: [pose('natural', 'Natural', NATURAL)],
    naturalPose: 'natural',
    outfits: [
      {
        id: 'casual',
        label: 'Casual',
        nodes: ['Fem-A_Top_Ac_Tshtt', 'Fem-A_Bot_Ac_ChnPnts_1', 'Fem-A_Fot_Ac_Sndlhl'],
        bodyMasks: { 'Top_Sara01A_M.001': [COVERED] },
      },
    ],
    defaultOutfit: 'casual',
  }
}

/** Fingers bent towards the palm by so many degrees at each joint, on both hands. */
export function curled(degrees: Readonly<Record<string, number>>): Record<string, Turn[]> {
  const [x, y, z] = HAND.thumb
  return Object.fromEntries(
    Object.entries(degrees).flatMap(([finger, bend]) =>
      [1, 2, 3].flatMap((joint): [string, Turn[]][] => [
        [`${finger}${joint}.l`, [[[x, y, z], -bend]]],
        [`${finger}${joint}.r`, [[[-x, y, z], bend]]],
      ]),
    ),
  )
}
