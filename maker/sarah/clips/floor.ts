import type { ClipOf } from '../../motion/library'
import { type Act, type Beat, type Beats, type HandTo, mirrored } from '../../person/acting/act'
import { handDown, SHAPES } from '../hands'
import { alive } from './life'

/** A hand that leans on the knee that is up, on the way down and on the way up. */
const ON_KNEE: HandTo = {
  on: 'stage',
  at: [0.119, 0.56, 0.062],
  bend: [0.8, 0.2, -0.9],
  facing: [
    [-0.21, -0.17, 0.96],
    [0.08, -0.98, -0.16],
  ],
}

/** Out of the knee's way while it comes up. */
const OVER_KNEE: HandTo = {
  at: [0.27, 1.13, 0.2],
  bend: [0.6, -0.3, -1],
  facing: [
    [-0.2, 0.1, 1],
    [-0.3, -0.9, 0.1],
  ],
}

/** Hands on their way to her thighs while she sinks onto her heels: close by, elbows at her sides. */
const BEFORE_HER: HandTo = {
  at: [0.17, 1.04, 0.2],
  bend: [0.25, -0.3, -1],
  facing: [
    [-0.15, -0.5, 0.85],
    [-0.1, -0.85, -0.5],
  ],
}

/*
 * To the floor as one does it without hands: a foot goes back, its knee comes down, the other foot joins it, and she
 * sits back on her heels. And up again the same way.
 */

/** Her toes bent under, the heel up: how a foot stands behind a knee that is on the floor. */
const TUCKED = { z: -72.8, y: 0, pitch: 80, free: 0, toes: 0, kneel: 1 }
/** A foot that she sits on, its sole up. */
const LAID = {
  x: 0,
  z: -64,
  y: -0.4,
  pitch: 156,
  out: 0,
  low: 0,
  carry: 0,
  free: 1,
  toes: 12,
  turn: 0,
  kneel: 1,
}
const TURNING = { z: -66, y: 9, pitch: 116, free: 0.8, toes: -45, kneel: 1 }

/** Her right foot stands ahead and aside; on her knees both legs lie alike. */
const alike = <F extends { readonly z: number }>(foot: F) => ({ ...foot, x: 3, z: foot.z - 5 })

const ON_ONE_KNEE: Beat = {
  body: { x: 0, y: -48, z: -27, pitch: 4, tilt: 0 },
  spine: { pitch: 4, tilt: 0 },
  head: { pitch: 8 },
  // Out of the way of the thigh that comes up beside it.
  armR: { tilt: -5 },
  footR: alike(TUCKED),
}
/** Her left hip up, so that its knee is off the floor while that leg swings past the other. */
const OFF_LEFT_KNEE: Beat = { body: { x: -3, y: -46, z: -24, tilt: 10 }, spine: { tilt: -8 } }
const ON_BOTH_KNEES: Beat = {
  body: { x: 0, y: -47, z: -22, pitch: 3, tilt: 0 },
  spine: { pitch: 2, tilt: 0 },
  armR: { tilt: 0 },
  footL: TUCKED,
  footR: alike(TUCKED),
}
/** Her right foot lies farther back: turned by as much, both thighs reach the floor. */
export const ON_HEELS: Beat = {
  body: { x: -1.2, y: -71.5, z: -53, pitch: -2, turn: 2, tilt: 0 },
  spine: { pitch: 5 },
  footL: LAID,
  footR: alike(LAID),
}

/** A hand at rest on its thigh while she sits on her heels, or so many metres above it. */
const onThigh = (side: 1 | -1, above = 0): HandTo => ({
  on: 'stage',
  at: [side * 0.135, 0.285 + above, -0.415],
  bend: [side * 0.5, -0.4, -0.85],
  facing: [
    [-side * 0.25, -0.5, 0.9],
    [0, -0.9, -0.5],
  ],
})
const onBothThighs = (above = 0): Beat => ({
  handL: onThigh(1, above),
  handR: onThigh(-1, above),
  fingersL: SHAPES.onThigh,
  fingersR: SHAPES.onThigh,
})

const OVER_THIGH: HandTo = { ...onThigh(1), at: [0.13, 0.46, -0.28] }
const BESIDE_THIGH: HandTo = { ...onThigh(-1), at: [-0.29, 0.33, -0.44] }

/** Down in 2.9 seconds. */
const down = (at: number): Beats => [
  [
    at + 0.3,
    { body: { x: 4, y: -4, tilt: 2, z: 0 }, head: { pitch: 12, turn: -8 }, footR: { z: 0, y: 0, pitch: 6 } },
  ],
  [at + 0.55, { footR: { z: -36, y: 11, pitch: 30, x: 0, turn: 0 } }],
  // A foot comes down where it stays.
  [at + 0.75, { footR: { z: -74, y: 6 } }],
  [
    at + 0.85,
    {
      footR: { ...alike({ z: -72.8 }), y: 0, pitch: 52 },
      body: { x: 2, y: -14, z: -22, pitch: 10 },
      spine: { pitch: 6 },
    },
  ],
  // Each knee comes down on its place.
  [at + 0.8, { kneeR: { aim: 0 } }],
  [at + 1.15, { kneeR: { aim: 1 } }],
  [at + 1.2, { footR: { kneel: 0 } }],
  [at + 1.55, ON_ONE_KNEE],
  [at + 0.6, { handL: null }],
  [at + 1.1, { handL: OVER_KNEE }],
  [at + 1.48, { handL: ON_KNEE }],
  [at + 1.58, { handL: ON_KNEE }],
  [at + 1.72, { footL: { z: 0, y: 0, pitch: 0, free: 0, toes: 0 } }],
  [at + 1.78, { footL: { z: -3, y: 2.5, pitch: 8 } }],
  [at + 1.72, { handL: { ...ON_KNEE, at: [0.15, 0.7, 0.02] } }],
  [at + 1.95, { handL: OVER_KNEE }],
  [at + 1.95, { footL: { kneel: 0 } }],
  [at + 2.08, { footL: { z: -70, y: 7 } }],
  [at + 1.9, { footL: { z: -32, y: 15, pitch: 45 }, ...OFF_LEFT_KNEE }],
  [at + 2, { footL: { z: -57, y: 15 } }],
  [at + 1.6, { handR: null }],
  [at + 2.5, { handL: BEFORE_HER, handR: mirrored(BEFORE_HER) }],
  // The foot that joins the other goes on to turn over: it doesn't set down its toes for that.
  [at + 2.2, { ...ON_BOTH_KNEES, footL: { ...TUCKED, y: 2 }, head: { pitch: 4, turn: 0 } }],
  [at + 2.33, { footL: { y: 4.5 }, footR: { y: 4.5 } }],
  [
    at + 2.5,
    { footL: TURNING, footR: alike(TURNING), body: { y: -53, z: -34, pitch: 10 }, spine: { pitch: 8 } },
  ],
  [at + 2.95, { ...ON_HEELS, head: { pitch: 1 } }],
]

/** And up in as much. */
const up = (at: number): Beats => [
  [at, { ...ON_HEELS, head: { pitch: 2, turn: 0 } }],
  [
    at + 0.4,
    {
      footL: TURNING,
      footR: alike(TURNING),
      body: { y: -54, z: -34, pitch: 14 },
      spine: { pitch: 9 },
      head: { pitch: 6 },
    },
  ],
  [at + 0.6, { footL: { y: 5 }, footR: { y: 5 } }],
  // The foot that goes ahead doesn't set down its toes before.
  [at + 0.75, { ...ON_BOTH_KNEES, footL: { ...TUCKED, y: 2 } }],
  [at + 0.75, { handR: mirrored(BEFORE_HER) }],
  [at + 0.95, { handL: OVER_KNEE }],
  [at + 2, { handR: null }],
  [at + 1.3, { handL: OVER_KNEE }],
  [at + 1.6, { handL: ON_KNEE }],
  [at + 1.78, { handL: { ...ON_KNEE, at: [0.135, 0.73, 0.04] } }],
  [at + 2.5, { handL: null }],
  [at + 0.84, { footL: { z: -72, y: 6, kneel: 1 } }],
  [at + 1.04, { footL: { kneel: 0 } }],
  [at + 0.96, { footL: { z: -58, y: 15 } }],
  [at + 1.12, { footL: { z: -32, y: 15, pitch: 40 }, ...OFF_LEFT_KNEE }],
  [at + 1.34, { footL: { z: -2.5, y: 3.5, pitch: 9 } }],
  [at + 1.42, { ...ON_ONE_KNEE, footL: { z: 0, y: 0, pitch: 0, free: 0, toes: 0, turn: 0 } }],
  [
    at + 1.58,
    {
      body: { x: 1, y: -43, z: -20, pitch: 16 },
      spine: { pitch: 10 },
      footR: alike(TUCKED),
      footL: { z: 0 },
    },
  ],
  [
    at + 2.1,
    {
      body: { x: 4, y: -9, z: -8, pitch: 8, tilt: 2 },
      spine: { pitch: 5 },
      head: { pitch: 3 },
      footR: { ...alike({ z: -72.8 }), y: 0, pitch: 50 },
    },
  ],
  [at + 1.8, { footR: { kneel: 0 }, kneeR: { aim: 1 } }],
  [at + 2.1, { kneeR: { aim: 0 } }],
  [at + 2.2, { footR: { z: -72, y: 6 } }],
  [at + 2.35, { footR: { z: -40, y: 11, pitch: 32 } }],
  [at + 2.65, { footR: { x: 0, z: 0, y: 0, pitch: 0, free: 0, toes: 0, turn: 0 } }],
  [at + 3, { body: { x: 0, y: 0, z: 0, pitch: 0, tilt: 0 }, spine: { pitch: 0 }, head: { pitch: 0 } }],
]

/** The hand that she lets herself down on, and pushes herself up from. */
const PROPPED: HandTo = { on: 'stage', ...handDown('r', [-0.36, -0.5], [-0.45, 0.89], [-0.4, 0.2, -1]) }

/** On one hip, both feet beside her, leaning on the hand of the other side. */
const BESIDE: Beat = {
  body: { x: -9, y: -80.3, z: -56, pitch: 0, turn: -2, tilt: 9 },
  spine: { pitch: 4, tilt: 2, turn: 2 },
  head: { pitch: -1, tilt: 6, turn: 0 },
  footL: { ...LAID, x: 27, z: -48, turn: -37 },
  footR: { ...LAID, x: 25, z: -56, turn: -32 },
  handR: PROPPED,
  fingersR: SHAPES.resting,
  handL: {
    on: 'stage',
    at: [0.11, 0.2, -0.314],
    bend: [1, 0.3, -0.2],
    facing: [
      [-0.37, -0.43, 0.83],
      [0.17, -0.92, -0.36],
    ],
  },
  fingersL: SHAPES.onThigh,
}

export const SITTING: ClipOf<Act> = {
  id: 'sit-on-floor',
  label: 'Sit on the floor',
  category: 'Poses',
  aliases: ['sit down', 'sit', 'take a seat', 'kneel', '坐下', '坐着', '坐好', '坐地上'],
  face: { smile: 0.5 },
  requiresFreeHands: true,
  motion: {
    seconds: 14,
    fps: 20,
    beats: [
      ...down(0),
      [3.1, onBothThighs(0.03)],
      [3.5, { ...ON_HEELS, ...onBothThighs() }],
      [3.9, { handR: onThigh(-1) }],
      [4.1, { handL: OVER_THIGH }],
      [4.2, { handR: BESIDE_THIGH }],
      [4.6, BESIDE],
      [5.4, { head: { pitch: -1, turn: 14, tilt: 7 }, spine: { turn: -6 } }],
      [6.6, { head: { pitch: -1, turn: 15, tilt: 7 }, spine: { turn: -6 } }],
      [7.3, { head: { pitch: -3, turn: -8, tilt: -3 }, spine: { turn: -13 } }],
      [8.6, { ...BESIDE, head: { pitch: 1, turn: -6, tilt: -2 }, spine: { turn: -13, tilt: 2, pitch: 4 } }],
      [9.7, { ...ON_HEELS, handR: BESIDE_THIGH, fingersR: null, head: { tilt: 0, turn: 0 } }],
      [9.15, { handL: OVER_THIGH }],
      [9.7, { handL: onThigh(1, 0.05) }],
      [10.3, onBothThighs()],
      ...up(10.4),
      [11, { fingersL: null, fingersR: null }],
    ],
    layers: [alive({ seconds: 14, breaths: 4 })],
  },
}
