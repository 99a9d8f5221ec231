import type { Vec3 } from '../forms/vec3'
import type { Turn } from '../person/posing'
import type { Facing } from '../person/reach'
import { HAND } from './skeleton'

type Bend = readonly [number, number, number]

/** A hand as one would say it: degrees that each joint of a finger bends towards the palm, from rest. */
export interface HandShape {
  readonly index: Bend
  readonly middle: Bend
  readonly ring: Bend
  readonly pinky: Bend
  /** The thumb's joints, swung across the palm. */
  readonly thumb: Bend
  /** The thumb's joints, turned under the palm. */
  readonly under?: Bend
  /** The thumb's joints, bent out of the palm as the fingers bend. */
  readonly away?: Bend
  /** Degrees that the fingers are parted from the middle one; below 0 they close. */
  readonly parted?: number
}

const alike = (bend: Bend) => ({ index: bend, middle: bend, ring: bend, pinky: bend })

export const SHAPES = {
  relaxed: {
    index: [9, 14, 8],
    middle: [15, 19, 11],
    ring: [19, 22, 12],
    pinky: [21, 22, 12],
    thumb: [12, 6, 8],
    parted: -2,
  },
  flat: { ...alike([-11, -13, -7]), thumb: [8, 2, 0], parted: -2 },
  fist: {
    index: [76, 98, 66],
    middle: [78, 98, 66],
    ring: [78, 98, 66],
    pinky: [78, 96, 64],
    thumb: [18, 38, 44],
    under: [50, 16, 8],
  },
  peace: {
    index: [-9, -12, -7],
    middle: [-11, -14, -8],
    ring: [66, 86, 50],
    pinky: [68, 84, 50],
    thumb: [26, 34, 30],
    under: [44, 10, 0],
    parted: 7,
  },
  point: {
    index: [-8, -12, -7],
    middle: [68, 88, 56],
    ring: [70, 88, 56],
    pinky: [70, 86, 54],
    thumb: [20, 34, 36],
    under: [44, 10, 4],
  },
  thumbsUp: {
    index: [76, 98, 66],
    middle: [78, 98, 66],
    ring: [78, 98, 66],
    pinky: [78, 96, 64],
    thumb: [-32, -10, -14],
  },
  /** Round a grip, the index finger along the trigger. */
  grip: {
    index: [28, 30, 18],
    middle: [52, 62, 34],
    ring: [54, 62, 34],
    pinky: [56, 60, 32],
    thumb: [8, 12, 20],
    under: [46, 8, 0],
  },
  /** Round something broad that lies in the palm. */
  cradle: {
    index: [36, 42, 26],
    middle: [38, 44, 28],
    ring: [40, 44, 28],
    pinky: [42, 44, 28],
    thumb: [-4, 4, 10],
    under: [40, 8, 0],
  },
  /** Half of a heart: fingertips turned down to meet the other hand's, the thumb straight. */
  halfHeart: {
    index: [34, 50, 36],
    middle: [35, 51, 37],
    ring: [36, 52, 38],
    pinky: [37, 53, 39],
    thumb: [6, -4, -4],
    away: [66, 4, -4],
    parted: -4,
  },
} as const satisfies Record<string, HandShape>

/** A hand's shape as turns of its finger bones. */
export function fingers(side: 'l' | 'r', shape: HandShape): Record<string, readonly Turn[]> {
  const turns: Record<string, readonly Turn[]> = {}
  const turn = (axis: Vec3, degrees: number): Turn =>
    side === 'l' ? [axis, degrees] : [[-axis[0], axis[1], axis[2]], -degrees]
  const spread = { index: 1, middle: 0, ring: -0.8, pinky: -1.8 }
  for (const finger of ['index', 'middle', 'ring', 'pinky'] as const)
    shape[finger].forEach((bend, i) => {
      const parted = i ? [] : [turn(HAND.back, -spread[finger] * (shape.parted ?? 0))]
      turns[`${finger}${i + 1}.${side}`] = [...parted, turn(HAND.thumb, -bend)]
    })
  shape.thumb.forEach((across, i) => {
    turns[`thumb${i + 1}.${side}`] = [
      turn(HAND.along, shape.under?.[i] ?? 0),
      turn(HAND.back, across),
      turn(HAND.thumb, -(shape.away?.[i] ?? 0)),
    ]
  })
  return turns
}

export const bothHands = (left: HandShape, right: HandShape = left) => ({
  ...fingers('l', left),
  ...fingers('r', right),
})

export const flipped = ([x, y, z]: Vec3): Vec3 => [-x, y, z]
const PALM: Vec3 = [-HAND.back[0], -HAND.back[1], -HAND.back[2]]

/** Where her hands and feet point and face at rest. */
export const FACING: Readonly<Record<string, Facing>> = {
  'hand.l': [HAND.along, PALM],
  'hand.r': [flipped(HAND.along), flipped(PALM)],
  'foot.l': [
    [0.07, 0, 1],
    [0, -1, 0],
  ],
  'foot.r': [
    [-0.07, 0, 1],
    [0, -1, 0],
  ],
}
