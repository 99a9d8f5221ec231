import type { Vec3 } from '../forms/vec3'
import { bar, closedRound, type HeldThing } from '../person/grasp'
import type { Turn } from '../person/posing'
import type { Facing, Reach } from '../person/reach'
import { FINGERS, HAND } from './landmarks'
import { FORE_END, GRIP } from './wardrobe/things'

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

/** Fingers folded until their tips touch the palm: a straighter middle joint would leave a hole that one sees through. */
const FOLDED = {
  index: [74, 110, 70],
  middle: [77, 110, 70],
  ring: [77, 109, 70],
  pinky: [76, 106, 68],
} as const satisfies Record<string, Bend>

/** Hardly arched, so that every fingertip touches the floor that the palm lies on. */
const LAID = {
  index: [-1, -11, -7],
  middle: [-3, -9, -5],
  ring: [-5, -8, -5],
  pinky: [-4, -10, -6],
  thumb: [11, 4, 2],
  away: [-12, 4, 2],
  parted: -2,
} as const satisfies HandShape

/** The fingers laid round what the hand holds. */
function closed(held: HeldThing): Pick<HandShape, 'index' | 'middle' | 'ring' | 'pinky'> {
  const [index, middle, ring, pinky] = FINGERS.map((finger) => closedRound(finger, held))
  return { index: index!, middle: middle!, ring: ring!, pinky: pinky! }
}

export const SHAPES = {
  /** Hardly bent at the index finger, more with each one after it. */
  relaxed: {
    index: [3, 8, 4],
    middle: [8, 12, 7],
    ring: [13, 15, 9],
    pinky: [16, 17, 10],
    thumb: [12, 6, 8],
    parted: -2,
  },
  /** The same with nothing to do: every finger falls in a little more. */
  soft: {
    index: [7, 14, 8],
    middle: [10, 17, 10],
    ring: [13, 19, 11],
    pinky: [15, 21, 12],
    thumb: [12, 8, 10],
    parted: -2,
  },
  /** As it lies on a table, the thumb beside the palm. */
  flat: { ...alike([-11, -13, -7]), thumb: [8, 2, 0], away: [-9, -3, 0], parted: -4.5 },
  /** Laid on the floor. */
  resting: LAID,
  /** Laid on a thigh, which falls away from the middle finger to both sides. */
  onThigh: { ...LAID, index: [6, -10, -6], pinky: [-1, -10, -6] },
  /** Round the side of her hip. */
  onHip: {
    index: [6, 7, 4],
    middle: [12, 18, 10],
    ring: [17, 7, 4],
    pinky: [27, -5, -3],
    thumb: [14, 6, 8],
    away: [-13, 0, 0],
    parted: -2,
  },
  // The thumb lies over the folded fingers, not among them.
  fist: { ...FOLDED, thumb: [13, 24, 15], under: [7, 9, 5], away: [17, 15, 10] },
  peace: {
    ...FOLDED,
    index: [-9, -12, -7],
    middle: [-11, -14, -8],
    thumb: [20, 32, 19],
    under: [8, 11, 6],
    away: [16, 15, 10],
    parted: 7,
  },
  point: {
    ...FOLDED,
    index: [-8, -12, -7],
    thumb: [20, 23, 13],
    under: [9, 9, 4],
    away: [16, 15, 9],
  },
  thumbsUp: { ...FOLDED, thumb: [-32, -10, -14] },
  /** Round a grip, the index finger straight beside the trigger. */
  grip: {
    ...closed(bar(GRIP)),
    index: [2, 2, 2],
    thumb: [9, 15, 11],
    under: [41, 5, -1],
    away: [27, -6, -18],
    parted: -2,
  },
  /** Round something broad that lies in the palm: fingers up on one side of it, the thumb along the other. */
  cradle: {
    ...closed(bar(FORE_END)),
    thumb: [8, -8, -8],
    under: [-30, 0, -5],
    away: [27, 40, 4],
    parted: -4,
  },
  /** Half of a heart: fingers over its top and down to meet the other hand's, the thumb down to its point. */
  halfHeart: {
    index: [8, 60, 40],
    middle: [5, 66, 44],
    ring: [2, 59, 40],
    pinky: [-3, 37, 25],
    thumb: [23, 0, 0],
    under: [-50, 0, 0],
    away: [79, 1, 12],
    parted: -4,
  },
} as const satisfies Record<string, HandShape>

/**
 * A hand that lies on the floor, its fingers towards `ahead`; both places are [x, z]. The ball of the thumb holds that
 * side of the palm up.
 */
export function handDown(
  side: 'l' | 'r',
  at: readonly [x: number, z: number],
  ahead: readonly [x: number, z: number],
  bend: Vec3,
): Reach {
  const tilt = side === 'l' ? 0.11 : -0.11
  return {
    at: [at[0], 0.022, at[1]],
    bend,
    facing: [
      [ahead[0], 0.01, ahead[1]],
      [tilt * ahead[1], -1, -tilt * ahead[0]],
    ],
  }
}

/** Half of a heart before her chest, her fingertips and thumb `apart` metres from the other hand's. */
export function heartHalf(side: 1 | -1, apart = 0): Reach {
  return {
    at: [side * (0.106 + apart / 2), 1.27, 0.19],
    bend: [side, -0.5, 0.1],
    facing: [
      [-side * 0.588, 0.81, 0],
      [-side * 0.81, -0.588, 0],
    ],
  }
}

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
