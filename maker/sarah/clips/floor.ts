import type { ClipOf } from '../../motion/library'
import type { Act, Beat, HandTo } from '../../person/act'
import { alive } from './life'

type Beats = readonly (readonly [time: number, beat: Beat])[]

/*
 * To the floor as one does it without hands: a foot goes back, its knee comes down, the other foot joins it, and she
 * sits back on her heels. And up again the same way.
 */

/** Her toes bent under, the heel up: how a foot stands behind a knee that is on the floor. */
const TUCKED = { z: -70, y: 0, pitch: 80, free: 0, toes: 0 }
/** A foot that she sits on, its sole up. */
const LAID = { z: -64, y: -1.2, pitch: 143, free: 1, toes: 0, turn: 0 }
const TURNING = { z: -66, y: 7, pitch: 116, free: 0.8, toes: -45 }

const ON_ONE_KNEE: Beat = {
  body: { x: 0, y: -48, z: -27, pitch: 4, tilt: 0 },
  spine: { pitch: 4 },
  head: { pitch: 8 },
  footR: TUCKED,
}
const ON_BOTH_KNEES: Beat = {
  body: { x: 0, y: -47, z: -22, pitch: 3, tilt: 0 },
  spine: { pitch: 2 },
  footL: TUCKED,
  footR: TUCKED,
}
const ON_HEELS: Beat = {
  body: { x: -1.2, y: -72.5, z: -60, pitch: -2, tilt: -1.3 },
  spine: { pitch: 5 },
  footL: LAID,
  footR: LAID,
}

/** A hand at rest on its thigh while she sits on her heels. */
const onThigh = (side: 1 | -1): HandTo => ({
  on: 'stage',
  at: [side * 0.145, 0.34, -0.4],
  bend: [side * 0.7, -0.4, -0.8],
  facing: [
    [-side * 0.3, -0.3, 0.9],
    [0, -0.95, -0.3],
  ],
})
const onBothThighs: Beat = { handL: onThigh(1), handR: onThigh(-1) }

/** Down in 2.9 seconds. */
const down = (at: number): Beats => [
  [
    at + 0.3,
    { body: { x: 4, y: -4, tilt: 2, z: 0 }, head: { pitch: 12, turn: -8 }, footR: { z: 0, y: 0, pitch: 6 } },
  ],
  [at + 0.55, { footR: { z: -34, y: 7, pitch: 30 } }],
  [
    at + 0.85,
    { footR: { z: -70, y: 0, pitch: 52 }, body: { x: 2, y: -14, z: -22, pitch: 10 }, spine: { pitch: 6 } },
  ],
  [at + 1.55, ON_ONE_KNEE],
  [at + 1.65, { footL: { z: 0, y: 0, pitch: 0, free: 0, toes: 0 } }],
  [at + 1.9, { footL: { z: -36, y: 6, pitch: 45 }, body: { x: -3, y: -46, z: -24, tilt: -3 } }],
  [at + 2.2, { ...ON_BOTH_KNEES, head: { pitch: 4, turn: 0 } }],
  [at + 2.33, { footL: { y: 4.5 }, footR: { y: 4.5 } }],
  [at + 2.5, { footL: TURNING, footR: TURNING, body: { y: -53, z: -34, pitch: 10 }, spine: { pitch: 8 } }],
  [at + 2.95, { ...ON_HEELS, head: { pitch: 1 } }],
]

/** And up in as much. */
const up = (at: number): Beats => [
  [at, { ...ON_HEELS, head: { pitch: 2, turn: 0 } }],
  [
    at + 0.4,
    {
      footL: TURNING,
      footR: TURNING,
      body: { y: -54, z: -34, pitch: 14 },
      spine: { pitch: 9 },
      head: { pitch: 6 },
    },
  ],
  [at + 0.6, { footL: { y: 5 }, footR: { y: 5 } }],
  [at + 0.75, ON_BOTH_KNEES],
  [at + 1.02, { footL: { z: -36, y: 6, pitch: 40 }, body: { x: -3, y: -46, z: -24, tilt: -3 } }],
  [at + 1.3, { ...ON_ONE_KNEE, footL: { z: 0, y: 0, pitch: 0, free: 0, toes: 0, turn: 0 } }],
  [
    at + 1.5,
    { body: { x: 1, y: -43, z: -20, pitch: 16 }, spine: { pitch: 10 }, footR: TUCKED, footL: { z: 0 } },
  ],
  [
    at + 2.1,
    {
      body: { x: 4, y: -9, z: -8, pitch: 8, tilt: 2 },
      spine: { pitch: 5 },
      head: { pitch: 3 },
      footR: { z: -70, y: 0, pitch: 50 },
    },
  ],
  [at + 2.35, { footR: { z: -36, y: 5, pitch: 32 } }],
  [at + 2.65, { footR: { z: 0, y: 0, pitch: 0, free: 0, toes: 0, turn: 0 } }],
  [at + 3, { body: { x: 0, y: 0, z: 0, pitch: 0, tilt: 0 }, spine: { pitch: 0 }, head: { pitch: 0 } }],
]

export const SITTING: ClipOf<Act> = {
  id: 'sit-on-floor',
  label: 'Sit on the floor',
  category: 'Poses',
  aliases: ['sit down', 'sit', 'take a seat', 'kneel', '坐下', '坐着', '坐好', '坐地上'],
  face: { smile: 0.5 },
  motion: {
    seconds: 14,
    beats: [
      ...down(0),
      [2.3, { handL: null, handR: null }],
      [3.1, onBothThighs],
      [4.6, { head: { pitch: -1, turn: 14, tilt: 5 }, spine: { turn: 4 } }],
      [6.2, { head: { pitch: -1, turn: 15, tilt: 5 }, spine: { turn: 4 } }],
      [7.2, { head: { pitch: -2, turn: -8, tilt: -6 }, spine: { turn: -3 } }],
      [9, { head: { pitch: 1, turn: -6, tilt: -5 }, spine: { turn: -3 } }],
      [10, { head: { tilt: 0 }, spine: { turn: 0 } }],
      [10.3, onBothThighs],
      [11.2, { handL: null, handR: null }],
      ...up(10.4),
    ],
    layers: [alive({ seconds: 14, breaths: 4 })],
  },
}

/** One hand in the other, in her lap. */
const inLap: Beat = {
  handL: {
    on: 'stage',
    at: [0.1, 0.36, -0.345],
    bend: [0.55, -0.5, -0.7],
    facing: [
      [-0.86, -0.16, 0.48],
      [0.1, -0.95, -0.2],
    ],
  },
  handR: {
    on: 'stage',
    at: [-0.1, 0.345, -0.33],
    bend: [-0.55, -0.5, -0.7],
    facing: [
      [0.86, -0.2, 0.48],
      [0.1, 0.95, 0.3],
    ],
  },
}

const ASLEEP: Beat = {
  body: { pitch: 1 },
  spine: { pitch: 17, tilt: -5 },
  head: { pitch: 30, tilt: -13, turn: 6 },
}

export const NAP: ClipOf<Act> = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', 'doze', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  // Heavy lids already on the way down: the face is the same all through a clip.
  face: { channels: { eyeBlinkLeft: 0.9, eyeBlinkRight: 0.9 } },
  motion: {
    seconds: 36,
    fps: 20,
    beats: [
      ...down(0),
      [2.3, { handL: null, handR: null }],
      [3.3, inLap],
      // Her head sinks, comes up with a start, and sinks for good.
      [5.6, { head: { pitch: 24, tilt: -5 }, spine: { pitch: 11 } }],
      [5.95, { head: { pitch: 3, tilt: 0 }, spine: { pitch: 4 } }],
      [6.8, { head: { pitch: 5, tilt: 1 }, spine: { pitch: 5 } }],
      [9.6, ASLEEP],
      [18, { head: { pitch: 31, tilt: -14, turn: 6 } }],
      [19.4, { head: { pitch: 27, tilt: 9, turn: -4 }, spine: { pitch: 16, tilt: 3 } }],
      [29.2, { head: { pitch: 29, tilt: 11, turn: -4 }, spine: { pitch: 17, tilt: 4 } }],
      // Awake: up comes her head, and she sits up straight.
      [30.3, { head: { pitch: -6, tilt: 0, turn: 0 }, spine: { pitch: -3, tilt: 0 } }],
      [31.6, { head: { pitch: 0 }, spine: { pitch: 3 } }],
      [32, inLap],
      [33.2, { handL: null, handR: null }],
      ...up(32.2),
    ],
    layers: [alive({ seconds: 36, breaths: 8, depth: 1.5 })],
  },
}
