import type { Vec3 } from '../../forms/vec3'
import type { HandTo } from '../../person/acting/act'
import type { Gesture } from '../../person/acting/speech'
import { type HandShape, SHAPES } from '../hands'

/*
 * What her hands say, as her left hand says it: `x` is how far out to its own side the wrist is, `y` its height and
 * `z` how far ahead of her, metres in her natural stance.
 */

type Place = readonly [x: number, y: number, z: number]
type Say = (...place: Place) => Gesture

/** Between two words. */
export const LOOSE = {
  ...SHAPES.relaxed,
  index: [6, 11, 7],
  middle: [13, 18, 11],
  ring: [18, 22, 13],
  pinky: [17, 20, 12],
  parted: 2,
  under: [0, 0, 0],
  away: [0, 0, 0],
} as const satisfies HandShape
const WIDE: HandShape = {
  ...SHAPES.flat,
  index: [-5, -2, 0],
  middle: [2, 5, 4],
  ring: [7, 9, 6],
  pinky: [2, 5, 3],
  parted: 6,
}
const SPREAD: HandShape = {
  ...SHAPES.flat,
  index: [-9, 2, 4],
  middle: [-4, 7, 6],
  ring: [-2, 8, 6],
  pinky: [-8, 4, 4],
  parted: 10,
}
/** Thumb and forefinger meet, the others fan out. */
const FINE: HandShape = {
  index: [44, 42, 16],
  middle: [22, 24, 12],
  ring: [12, 16, 9],
  pinky: [3, 9, 6],
  thumb: [20, 10, 16],
  under: [40, 8, 0],
  parted: 3,
}

const ELBOW: Vec3 = [0.42, -0.7, -0.9]

/**
 * In a call a narrow picture shows her from the waist up: a hand that goes far out would leave it. From here on (metres)
 * it goes only a part of the way.
 */
const NEAR = { free: 0.17, more: 0.34 }

const hand =
  (fingers: HandShape, along: Vec3, palm: Vec3, bend: Vec3 = ELBOW): Say =>
  (x, y, z) => ({
    to: { at: [Math.min(x, NEAR.free + NEAR.more * (x - NEAR.free)), y, z], bend, facing: [along, palm] },
    fingers: { under: ZERO, away: ZERO, ...fingers },
  })

const ZERO = [0, 0, 0] as const

/** An open hand that holds something out; the palm half up, or all the way. */
export const offers = hand(WIDE, [-0.05, 0.12, 0.95], [-0.3, 0.8, -0.08])
export const gives = hand(WIDE, [0.12, 0.06, 0.95], [-0.06, 0.97, -0.1])
/** The same to the side. */
export const shows = hand(WIDE, [0.38, 0.14, 0.9], [-0.2, 0.85, 0.15])
/** At ease before her, the palm to the other hand. */
export const ready = hand(LOOSE, [-0.32, 0.14, 0.93], [-0.85, 0.28, 0.15])
/** Empty, out to the side from an elbow at her waist: "who knows". */
export const empty = hand(WIDE, [0.62, 0.05, 0.78], [0.05, 0.98, -0.1], [0.1, -1, -0.45])
/** Weighs something in the palm. */
export const weighs = hand(LOOSE, [-0.22, 0.12, 0.95], [-0.35, 0.85, 0])
/** Presses the matter down. */
export const calms = hand(WIDE, [-0.22, 0.08, 0.95], [-0.15, -1, 0.05])
/** The edge of the hand: this much and no more. */
export const parts = hand(SHAPES.flat, [-0.12, 0.3, 0.94], [-1, 0.05, 0])
/** The palm to the viewer. */
export const stops = hand(SHAPES.flat, [-0.1, 0.9, 0.35], [0, -0.3, 1], [0.5, -1, -0.3])
/** Exactly this. */
export const picks = hand(FINE, [-0.35, 0.5, 0.8], [-0.8, -0.3, 0.35])
/** One finger up. */
export const raises = hand(SHAPES.point, [-0.1, 1, 0.2], [-0.35, -0.15, 0.95], [0.4, -1, -0.4])
/** That finger, thrust at the viewer. */
export const jabs = hand(SHAPES.point, [-0.12, 0.2, 1], [-0.45, -0.85, 0.1], [0.5, -0.8, -0.6])
/** Fingers wide, round something big. */
export const holds = hand(SPREAD, [-0.25, 0.35, 0.9], [-0.95, 0.1, 0.25])
export const grasps = hand(SHAPES.fist, [-0.3, 0.45, 0.85], [-0.85, -0.1, -0.4])

/** The fingers that close round the edge of the other hand. */
const CLASPED: HandShape = {
  index: [9, 6, 4],
  middle: [23, 34, 20],
  ring: [29, 36, 21],
  pinky: [26, 12, 8],
  thumb: [9, 6, 8],
  away: [-10, 1, 0],
}
/** Her hands before her, the right one laid over the left, until there is something to say. */
const LOW: Vec3 = [0.75, -0.6, -0.6]
const covered = hand(LOOSE, [-0.9, -0.34, 0.26], [0.02, -0.25, -0.96], LOW)
const covers = hand(CLASPED, [-0.77, -0.63, 0.09], [-0.05, -0.13, -0.99], LOW)
/** The same, lifted so far: metres. */
const folded = (up: number) => ({
  left: covered(0.083, 1.04 + up, 0.218),
  right: covers(0.07, 1.052 + up, 0.26),
})
export const waiting = folded(0)
/** They press each other as she takes something in. */
export const pressed = folded(0.022)
export const oneWaits = { left: null, right: ready(0.13, 1.13, 0.24) }

const held = (fingers: HandShape, at: Vec3, bend: Vec3, along: Vec3, palm: Vec3) => ({
  to: { on: 'hips', at, bend, facing: [along, palm] } satisfies HandTo,
  fingers: { under: ZERO, away: ZERO, ...fingers },
})
export const hip = held(
  SHAPES.onHip,
  [0.236, 1.017, -0.017],
  [1, 0.1, -0.75],
  [-0.21, -0.48, 0.85],
  [-0.63, -0.6, -0.49],
)
/** Behind her back, and on the way there. */
export const behind = held(
  SHAPES.relaxed,
  [0.06, 1.01, -0.19],
  [1, 0.2, -0.5],
  [-0.95, -0.2, 0.05],
  [0, 0.2, -1],
)
export const beside = held(
  SHAPES.relaxed,
  [0.33, 0.94, -0.14],
  [0.35, 0, -1],
  [-0.1, -0.95, -0.1],
  [-0.9, 0, 0.2],
)

export const heart: Gesture = {
  to: {
    at: [0.047, 1.245, 0.139],
    // A low elbow: a raised one lays the forearm across her like a barrier.
    bend: [0.5, -1, 0],
    facing: [
      [-0.55, 0.82, -0.1],
      [-0.39, -0.36, -0.85],
    ],
  },
  // Flat on her chest, which falls away to its middle.
  fingers: {
    ...LOOSE,
    index: [17, -14, -8],
    middle: [25, -16, -10],
    ring: [28, -17, -10],
    pinky: [32, -18, -11],
    thumb: [17, 6, 8],
    away: [-18, 13, 6],
  },
}
export const hipWaits = { left: hip, right: oneWaits.right }
