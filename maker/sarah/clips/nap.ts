import type { ClipOf } from '../../motion/library'
import { type Act, type Beat, type HandTo, mirrored } from '../../person/acting/act'
import { handDown, SHAPES } from '../hands'
import { alive } from './life'

/** Where her knees come down, ahead of her feet, which haven't moved. */
const KNEES: Beat = { kneeL: { x: 0, y: 0, z: 72 }, kneeR: { x: 0, y: 0, z: 77.4 } }

/** From here on her knees go there. */
const AIMED: Beat = { kneeL: { aim: 1 }, kneeR: { aim: 1 } }

/** Her toes bent under, the heel up. */
const TUCKED = { x: 0, y: 0, z: 0, pitch: 78, turn: 0, tilt: 0, free: 0, kneel: 1 }

/** Sunk down onto her heels, turned as far as her feet stand apart, or one knee would hang in the air. */
const SUNK: Beat = {
  body: { x: -1, y: -69, z: 19, pitch: 2, turn: 19.5, tilt: 0 },
  spine: { pitch: 6, tilt: 0, turn: 0 },
  footL: TUCKED,
  footR: TUCKED,
  ...KNEES,
}

/** Her feet are off the floor before they go elsewhere. */
const LIFTED: Beat = { footL: { x: 0, y: 3, z: 0 }, footR: { x: 0, y: 3, z: 0 } }

/** How far she may turn meanwhile with both knees on the floor. */
const BOTH_KNEES: Beat = { body: { turn: 17 } }

/** Her feet go out to the right from under her, her hips down to the left of them. */
const ASIDE: Beat = {
  body: { x: -5, y: -75, z: 14, pitch: 2, turn: 38, tilt: -24 },
  spine: { pitch: 8, tilt: 8, turn: 0 },
  footL: { x: -18, y: 8, z: 12, free: 1, pitch: 40, turn: -70, tilt: -50 },
  footR: { x: -8, y: 14, z: 15, free: 1, pitch: 40, turn: -70, tilt: -50, kneel: 0 },
  kneeL: { x: 3, z: 58 },
  kneeR: { x: 2, y: 10, z: 60, aim: 1 },
}

/** She turns and curls up before she is down, or her head would leave a phone's picture on its way. */
const TIPPING: Beat = {
  body: { x: -15, y: -75, turn: 78, tilt: -66 },
  spine: { pitch: 50, tilt: 6 },
  head: { pitch: 19, tilt: -15 },
  kneeR: { x: 24, y: 17, z: 49 },
}

/**
 * On her left side, knees drawn up, a hand under her head, the other on that arm, her face to the viewer. So far back
 * that knees and head stay in a phone's picture when it is turned to her side.
 */
const ASLEEP: Beat = {
  body: { x: -20, y: -77.5, z: 0, pitch: 0, turn: 72, tilt: -88.5 },
  spine: { pitch: 61, tilt: 4, turn: 0 },
  head: { pitch: 25, tilt: -31, turn: 0, follow: 0.7 },
  // Farther ahead they lift her knee, and her skirt hangs from it over her face; farther back they reach into her coat.
  footL: { free: 1, x: -32, y: 0, z: 14, pitch: 6, turn: -125, tilt: -85 },
  footR: { free: 1, x: -12, y: 8, z: 10, pitch: 6, turn: -125, tilt: -85 },
  kneeL: { x: 12, z: 52 },
  kneeR: { x: 32, y: 17, z: 43, aim: 1 },
  fingersL: SHAPES.resting,
  handL: {
    on: 'stage',
    at: [0.277, 0.03, -0.13],
    bend: [-0.5, 0, 0.85],
    facing: [
      [0.5, 0, -0.85],
      [0, 1, 0],
    ],
  },
  handR: {
    on: 'stage',
    at: [0.15, 0.1, -0.03],
    bend: [0, 0.2, 1],
    facing: [
      [0.85, 0, -0.52],
      [0, -1, 0],
    ],
  },
}

/** The hand that she pushes herself up from. */
const LEANING: Beat = {
  handL: { on: 'stage', ...handDown('l', [0.25, 0.04], [0.57, -0.82], [0.4, 0.3, -1]) },
  fingersL: SHAPES.resting,
}

/** And lets herself down on: its elbow folds to where it lies as she sleeps, or it would swing past her face. */
const LOWERING: Beat = {
  handL: { on: 'stage', ...handDown('l', [0.25, 0.04], [0.57, -0.82], [-0.5, 0.2, 0.85]) },
  fingersL: SHAPES.resting,
}

/** It turns over its edge on its way under her cheek, or it would go through the floor. */
const TURNS_OVER: HandTo = {
  on: 'stage',
  at: [0.25, 0.065, 0],
  bend: [-0.6, 0.3, -0.2],
  facing: [
    [0.4, 0.1, -0.9],
    [-0.9, 0, -0.4],
  ],
}

/** At rest while she sits on her heels: from there her hands don't reach the floor. */
const ON_THIGH: HandTo = {
  on: 'stage',
  at: [-0.098, 0.307, 0.358],
  bend: [-0.55, -0.4, -0.85],
  facing: [
    [0.11, -0.36, 0.93],
    [0.01, -0.93, -0.36],
  ],
}

const ON_LAP: Beat = {
  handL: mirrored(ON_THIGH),
  handR: ON_THIGH,
  fingersL: SHAPES.onThigh,
  fingersR: SHAPES.onThigh,
}

/** Above it while she still sinks. */
const OVER_LAP: HandTo = { ...ON_THIGH, at: [-0.17, 0.53, 0.35] }
const TO_LAP: Beat = { handL: mirrored(OVER_LAP), handR: OVER_LAP }

/** Her left hand on its way from her lap to the floor beside her. */
const PAST_THIGH: HandTo = { ...mirrored(ON_THIGH), at: [0.22, 0.36, 0.2], bend: [0.8, -0.4, -0.2] }

/** The right one on its way from there to the floor before her. */
const IN_FRONT: HandTo = {
  on: 'stage',
  at: [0.1, 0.365, 0.27],
  bend: [-1, 0, 0.2],
  facing: [
    [0.8, -0.3, -0.2],
    [0, -1, -0.2],
  ],
}

/** Before her mouth. */
const YAWNING: HandTo = {
  at: [-0.1, 1.385, 0.2],
  bend: [-0.8, -1, 0],
  facing: [
    [0.75, 0.65, -0.15],
    [0.1, 0, -1],
  ],
}

/** On the way up and down, before her. */
const raised = (side: 1 | -1): HandTo => ({ at: [side * 0.24, 1.3, 0.26], bend: [side * 0.3, -1, -0.6] })

/** Round her head, on the way behind it and back. */
const PAST_HEAD: HandTo = {
  at: [0.27, 1.58, 0.1],
  bend: [0.45, -0.8, -0.7],
  facing: [
    [-0.3, 0.8, -0.4],
    [-0.8, -0.3, -0.2],
  ],
}

const BEHIND_HEAD: HandTo = {
  at: [0.27, 1.63, -0.155],
  bend: [0.9, 0.9, 0],
  facing: [
    [-0.85, 0.1, -0.5],
    [-0.6, -0.4, 0.5],
  ],
}

/** One arm reaches for the ceiling, the other lies behind her head. */
const REACHING: Beat = {
  handR: {
    at: [-0.14, 1.9, 0.04],
    bend: [-0.5, 0, 1],
    facing: [
      [0.25, 1, -0.15],
      [0.5, 0.2, 1],
    ],
  },
  handL: BEHIND_HEAD,
}

/** On their way down again, or they would swing out of the picture. */
const ELBOWS_AHEAD: HandTo = {
  at: [0.24, 1.56, 0.08],
  bend: [0.45, -0.3, 1],
  facing: [
    [-0.3, 0.9, -0.3],
    [-0.8, -0.3, 0.2],
  ],
}

/** The hand that she pushes herself up from, on the knee that is up. */
const ON_KNEE: HandTo = {
  on: 'stage',
  at: [-0.14, 0.48, 0.52],
  bend: [-0.6, 0.2, -0.8],
  facing: [
    [-0.1, -0.05, 0.99],
    [0, -0.99, -0.05],
  ],
}
const ON_RISING_KNEE: HandTo = {
  ...ON_KNEE,
  at: [-0.14, 0.66, 0.505],
  facing: [
    [-0.1, -0.55, 0.83],
    [0, -0.83, -0.55],
  ],
}

export const NAP: ClipOf<Act> = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', 'doze', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  // Shut as she yawns; once she lies they fall shut, open again, and stay shut. She wakes in the same way before she
  // gets up, and shuts them once more where she stretches farthest.
  face: {
    channels: { eyeBlinkLeft: 0.9, eyeBlinkRight: 0.9 },
    spans: [
      { from: 0.6, to: 2.2 },
      { from: 5.6, to: 6.4 },
      { from: 6.7, to: 27.8 },
      { from: 28.1, to: 28.95 },
      { from: 32.2, to: 33.3 },
    ],
  },
  requiresFreeHands: true,
  motion: {
    seconds: 36.6,
    fps: 20,
    beats: [
      [0, KNEES],
      [0.15, { handR: null }],
      [0.85, { handR: YAWNING, chest: { pitch: -6 }, head: { pitch: -9, tilt: 4 }, spine: { pitch: -3 } }],
      [1.5, { handR: YAWNING, chest: { pitch: -8 }, head: { pitch: -13, tilt: 5 }, spine: { pitch: -4 } }],
      // Her head drops, her knees give way, and she sinks straight down.
      [
        2.1,
        {
          body: { y: -3, z: 0, pitch: 0 },
          spine: { pitch: 8 },
          chest: { pitch: 0 },
          head: { pitch: 22, tilt: 2 },
          handL: null,
          footL: { pitch: 12 },
          footR: { pitch: 12 },
          kneeL: { aim: 0 },
          kneeR: { aim: 0 },
          handR: null,
        },
      ],
      [
        2.55,
        { body: { x: 0, y: -30, z: 4, pitch: 3 }, footL: { pitch: 62 }, footR: { pitch: 62 }, ...AIMED },
      ],
      [2.85, { footL: { pitch: 78 }, footR: { pitch: 78 } }],
      [2.95, { body: { x: 0, y: -55, z: 16, pitch: 3, turn: 17 }, footL: { kneel: 0 }, footR: { kneel: 0 } }],
      [3.05, { footL: { kneel: 1 }, footR: { kneel: 1 }, ...TO_LAP }],
      [3.4, { ...SUNK, ...ON_LAP }],
      [3.85, { ...SUNK, ...ON_LAP }],
      [3.95, LIFTED],
      // Her left hand is down before her right knee comes up: on the other knee alone she would fall.
      [4.05, { handL: PAST_THIGH }],
      [4.2, { ...BOTH_KNEES, handR: { ...ON_THIGH, at: [-0.08, 0.38, 0.33] }, fingersR: SHAPES.onThigh }],
      [4.4, LOWERING],
      [4.65, ASIDE],
      [4.9, { handR: IN_FRONT, fingersR: null }],
      [5.1, TIPPING],
      [5.3, LOWERING],
      [5.45, { handL: TURNS_OVER, fingersL: null }],
      [5.7, ASLEEP],
      // She stirs once, and curls up closer.
      [17.5, ASLEEP],
      [19, { head: { pitch: 29, tilt: -33 }, spine: { pitch: 63 } }],
      [28, ASLEEP],
      // Her hand has turned over and bears her before she comes up.
      [28.8, { handL: TURNS_OVER, fingersL: null }],
      [29, { ...ASLEEP, ...LEANING, head: { pitch: 21, tilt: -27, follow: 0.7 } }],
      [29.6, TIPPING],
      [29.65, { handR: IN_FRONT, fingersR: null }],
      [30.1, { ...ASIDE, ...LEANING }],
      [30.5, { handR: { ...ON_THIGH, at: [-0.06, 0.42, 0.33] }, spine: { pitch: 13, tilt: -6 } }],
      // Up from it only once her other knee is down.
      [30.55, { ...BOTH_KNEES, ...LEANING }],
      [30.75, LIFTED],
      [30.85, { handL: PAST_THIGH, fingersL: SHAPES.onThigh }],
      [
        30.9,
        {
          ...SUNK,
          handR: ON_THIGH,
          fingersR: SHAPES.onThigh,
          head: { pitch: 18, tilt: 0, follow: 0 },
        },
      ],
      [31.1, { handL: mirrored(ON_THIGH), fingersL: SHAPES.onThigh }],
      // One long stretch.
      [31.6, { handL: raised(1), handR: raised(-1), fingersL: null, fingersR: null }],
      [31.9, { handL: PAST_HEAD }],
      [
        32.2,
        {
          ...SUNK,
          ...REACHING,
          spine: { pitch: -4, tilt: 5 },
          chest: { pitch: -6, tilt: 3 },
          head: { pitch: -12, tilt: 8 },
        },
      ],
      [
        33.1,
        {
          ...SUNK,
          ...REACHING,
          spine: { pitch: -7, tilt: 9 },
          chest: { pitch: -8, tilt: 6 },
          head: { pitch: -14, tilt: 10 },
        },
      ],
      [33.55, { handL: ELBOWS_AHEAD, handR: mirrored(ELBOWS_AHEAD) }],
      [
        33.7,
        { ...SUNK, spine: { pitch: 6, tilt: 0 }, chest: { pitch: 0, tilt: 0 }, head: { pitch: 6, tilt: 0 } },
      ],
      [33.75, { footR: TUCKED }],
      [33.8, { handL: raised(1), handR: raised(-1) }],
      // Off her heels onto her left knee, her right foot beside it; up with a hand on the right knee, and that foot back.
      [
        34,
        {
          body: { x: 2, y: -56, z: 18, pitch: 6, turn: 16, tilt: -6 },
          footR: { x: 0, y: 9, z: 8, pitch: 50, out: 12, kneel: 0 },
          kneeR: { aim: 0 },
        },
      ],
      [34.15, { footR: { y: 8, z: 26, pitch: 15 } }],
      [
        34.35,
        {
          body: { x: 1, y: -57, z: 22, pitch: 10, turn: 10, tilt: 0 },
          footR: { y: 0, z: 36, pitch: 0, out: 16 },
          handL: null,
        },
      ],
      [34.4, { handR: ON_KNEE, fingersR: SHAPES.onThigh }],
      [
        34.7,
        {
          body: { y: -55, z: 26, pitch: 18, turn: 8 },
          spine: { pitch: 10 },
          head: { pitch: 8 },
          footL: TUCKED,
          handR: ON_KNEE,
          fingersR: SHAPES.onThigh,
        },
      ],
      [34.8, { footL: { kneel: 0 }, kneeL: { aim: 1 } }],
      [35, KNEES],
      [35.1, { handR: ON_RISING_KNEE }],
      [
        35.25,
        {
          body: { x: 0, y: -12, z: 18, pitch: 10, turn: 3 },
          spine: { pitch: 5 },
          footL: { pitch: 20 },
          kneeL: { aim: 0 },
        },
      ],
      [35.45, { body: { x: 2, y: -3, z: 8 }, footL: { pitch: 0 }, footR: { y: 0, z: 36 } }],
      // The arm keeps out of the way of the thigh that passes it.
      [35.7, { footR: { y: 5, z: 20, pitch: 6 }, armR: { tilt: -5 }, handR: null, fingersR: null }],
      [35.95, { footR: { y: 0, z: 0, pitch: 0, out: 0 } }],
      [
        36.2,
        {
          body: { x: 0, y: 0, z: 0, pitch: 0, turn: 0 },
          spine: { pitch: 0 },
          head: { pitch: 0 },
          armR: { tilt: 0 },
        },
      ],
    ],
    layers: [alive({ seconds: 36.6, breaths: 9, depth: 1.5, asleep: [5.7, 29] })],
  },
}
