/*
 * Builds three clips of joy: a double jump, a fist pump and a hand heart. Each is data: beats that
 * set parts of a pose at a time in seconds, over a layer of alive that must be given the same
 * length as its clip. For the jump, leap works out take-off, flight and landing from gravity, and
 * its beats are spread among those written by hand, so that list does not run in order of time.
 * bothTo turns one target, written for either side, into a pose of both hands.
 */
import type { ClipOf } from '../../motion/library'
import type { PoseValue } from '../../motion/pose'
import type { Act, Beat, HandTo } from '../../person/acting/act'
import { heartHalf, SHAPES } from '../hands'
import { alive } from './life'

/**
 * In centimetres, as are the heights and speeds that leap makes of it; the hand targets below are
 * in metres.
 */
const GRAVITY = 981 // cm/s²

/**
 * The unit in which leap counts. The jump itself plays at twice this rate, so a whole count still
 * falls on a keyframe; a rate that is no multiple of this one would lose that.
 */
const FPS = 30

/**
 * She leaves the floor and is so long in the air, both counted in keyframes: where her feet meet the floor between two,
 * they would go through it. Both come along, heels up behind her.
 */
function leap(leaves: number, flies: number, heels: number): readonly (readonly [number, Beat])[] {
  // leap(20, 10, 24) leaves the floor at 0.667 s and flies for 0.333 s, so she lands at 1 s. The
  // beats around it are in plain seconds and do not move along if these counts change.
  const [at, air] = [leaves / FPS, flies / FPS]
  // Gravity takes half the flight to use up her speed: 981 * 0.333 / 2 = 163.5 cm/s, and she comes
  // down as fast as she went up.
  const pace = (GRAVITY * air) / 2
  // On average she rises at half that speed for half the flight: 163.5 * 0.333 / 4 = 13.6 cm. The
  // second leap, 7 counts long, gives only 6.7 cm.
  const height = (pace * air) / 4
  // A height may be a triple: the value, then the speed at which the curve arrives and the one at
  // which it leaves. That lets a foot at rest start at full pace without a soft curve before it.
  const foot = (y: PoseValue, z: number, pitch: number): Beat => {
    const channels = { y, z, pitch }
    return { footL: channels, footR: channels }
  }
  // Her body has no beat at the top: the speeds at both ends shape its arc. It already moves at
  // full pace as her feet leave, and after they land it still sinks at 0.8 of it, so her knees
  // take the shock. Her feet go higher than the arc by heels: 13.6 + 24 = 37.6 cm in the first
  // leap.
  return [
    [at, { ...foot([0, 0, pace], 0, 42), body: { y: [5, pace, pace] } }],
    [at + air * 0.52, foot(height + heels, -0.8 * heels, 55)],
    // They come down where they stay.
    [at + air - 0.05, { footL: { z: 0 }, footR: { z: 0 } }],
    [at + air, { ...foot([0, -pace, 0], 0, 20), body: { y: [3, -pace, -pace * 0.8] } }],
    [at + air + 0.09, foot(0, 0, 0)],
  ]
}

/**
 * Side is 1 for her left hand and -1 for her right. It flips only what points sideways, the first
 * number of each triple, so both arms mirror each other.
 */
const behind = (side: 1 | -1): HandTo => ({
  at: [side * 0.26, 0.88, -0.08],
  bend: [side * 0.6, 0.2, -1],
  facing: [
    [side * 0.1, -0.9, 0.3],
    [-side * 1, 0, 0],
  ],
})

const upHigh = (side: 1 | -1): HandTo => ({
  at: [side * 0.31, 1.45, 0.14],
  bend: [side * 1, -0.8, 0],
  facing: [
    [side * 0.35, 1, 0.05],
    [-side * 0.25, 0.1, 1],
  ],
})

const atShoulder = (side: 1 | -1): HandTo => ({
  at: [side * 0.25, 1.42, 0.2],
  bend: [side * 0.8, -1, -0.2],
  facing: [
    [-side * 0.1, 1, 0.2],
    [-side * 0.8, 0, 0.6],
  ],
})

/**
 * The sides are fixed here: handL has to get 1 and handR -1, or her arms would cross.
 */
const bothTo = (to: (side: 1 | -1) => HandTo): Beat => ({ handL: to(1), handR: to(-1) })
const OPEN: Beat = { fingersL: { ...SHAPES.flat, parted: 7 }, fingersR: { ...SHAPES.flat, parted: 7 } }
const FISTS: Beat = { fingersL: SHAPES.fist, fingersR: SHAPES.fist }

/**
 * She crouches by 19 cm, leaps at 0.667 s, sinks by 12 cm and makes a smaller leap from 1.567 s to
 * 1.8 s. The crouch at 1.32 s has to stay between the landing of the first and the start of the
 * second. Her arms reach up at 0.9 s, just after the top of the first flight at about 0.84 s.
 */
export const HAPPY_JUMP: ClipOf<Act> = {
  id: 'happy-jump-female',
  label: 'Happy jump',
  category: 'Emotions',
  aliases: ['jump', 'hop', 'jump for joy', '跳起来', '蹦一蹦', '跳一下'],
  face: { smile: 1, channels: { jawOpen: 0.25, mouthSmileLeft: 0.4, mouthSmileRight: 0.4 } },
  motion: {
    seconds: 3,
    // Between fewer keyframes her toes go through the floor as she lands.
    fps: 2 * FPS,
    beats: [
      [
        0.42,
        { ...bothTo(behind), body: { y: -19, z: -5, pitch: 24 }, spine: { pitch: 14 }, head: { pitch: 2 } },
      ],
      ...leap(20, 10, 24),
      [0.7, { body: { pitch: 0, z: 0 }, spine: { pitch: -6 } }],
      [
        0.9,
        {
          ...bothTo(upHigh),
          ...OPEN,
          body: { pitch: -3 },
          spine: { pitch: -10 },
          head: { pitch: -13, tilt: 4 },
        },
      ],
      [1.32, { body: { y: -12, pitch: 10, z: -3 }, spine: { pitch: 6 }, head: { pitch: -4, tilt: 0 } }],
      [1.36, { ...bothTo(atShoulder), ...FISTS }],
      ...leap(47, 7, 9),
      [1.62, { body: { pitch: 0, z: 0 }, spine: { pitch: -2 } }],
      [1.72, { ...bothTo(atShoulder), head: { pitch: -5, tilt: -7 } }],
      [2.04, { body: { y: -6, pitch: 5, z: -1 }, spine: { pitch: 4 } }],
      [2.16, { ...bothTo(atShoulder), head: { pitch: 2, tilt: -8 } }],
      [2.45, { body: { y: 0.2, pitch: 0, z: 0 }, spine: { pitch: -2 } }],
      [2.8, { handL: null, handR: null, fingersL: null, fingersR: null }],
    ],
    layers: [alive({ seconds: 3, breaths: 1 })],
  },
}

const DRAWN: HandTo = {
  at: [-0.2, 1.1, 0.2],
  bend: [-0.7, 0, -1],
  facing: [
    [0.2, 0.35, 0.9],
    [0.9, 0, -0.2],
  ],
}
const PUNCH: HandTo = {
  at: [-0.26, 1.61, 0.19],
  bend: [-1, 0, 0.3],
  facing: [
    [0, 1, 0.05],
    [1, 0, 0.3],
  ],
}
/**
 * Also the base of the second, smaller pump: there only its place is replaced, 11 cm higher and 5
 * cm further ahead, while elbow and palm keep their directions.
 */
const PULLED: HandTo = {
  at: [-0.235, 1.25, 0.19],
  bend: [-0.35, -1, -0.6],
  facing: [
    [0.12, 0.97, 0.2],
    [0.8, 0.05, -0.6],
  ],
}
const LEFT_FIST: HandTo = {
  at: [0.25, 1.1, 0.17],
  bend: [0.45, -0.3, -1],
  facing: [
    [-0.15, 0.3, 0.94],
    [-0.95, 0, -0.2],
  ],
}

/**
 * A target given twice holds her hand still between the two beats, as PUNCH does from 0.62 s to
 * 0.95 s. Her right heel is up for just that time and comes down with the pull at 1.2 s.
 */
export const FIST_PUMP: ClipOf<Act> = {
  id: 'victory-fist-pump',
  label: 'Fist pump',
  category: 'Emotions',
  aliases: ['fist pump', 'victory pump', 'victory', '胜利', '赢了', '挥拳'],
  face: { smile: 1, channels: { jawOpen: 0.3, mouthSmileLeft: 0.3, mouthSmileRight: 0.3 } },
  requiresFreeHands: true,
  motion: {
    seconds: 2.9,
    beats: [
      [
        0.36,
        {
          ...FISTS,
          handR: DRAWN,
          handL: LEFT_FIST,
          body: { y: -10, z: -3, pitch: 12, turn: -8 },
          spine: { pitch: 16, turn: -12 },
          head: { pitch: 14 },
        },
      ],
      [
        0.62,
        {
          handR: PUNCH,
          body: { y: 1, z: 1, pitch: -3, turn: 8, x: 1 },
          spine: { pitch: -9, turn: 12, tilt: -8 },
          head: { pitch: -16, turn: -6 },
          footR: { pitch: 14 },
        },
      ],
      [
        0.95,
        {
          handR: PUNCH,
          handL: LEFT_FIST,
          body: { y: 0.6, z: 1, pitch: -3, turn: 8, x: 1 },
          spine: { pitch: -10, turn: 12, tilt: -8 },
          head: { pitch: -17, turn: -6 },
          footR: { pitch: 14 },
        },
      ],
      [
        1.2,
        {
          handR: PULLED,
          body: { y: -8, z: -2, pitch: 9, turn: -7, x: 0 },
          spine: { pitch: 15, turn: -10, tilt: 6 },
          head: { pitch: 6, turn: 0 },
          footR: { pitch: 0 },
        },
      ],
      [
        1.42,
        {
          handR: { ...PULLED, at: [-0.24, 1.36, 0.24] },
          body: { y: -4 },
          spine: { pitch: 8, turn: -6, tilt: 3 },
        },
      ],
      [
        1.6,
        {
          handR: PULLED,
          body: { y: -8, z: -2, pitch: 9, turn: -7 },
          spine: { pitch: 15, turn: -10, tilt: 6 },
          head: { pitch: 5 },
        },
      ],
      [
        2.0,
        {
          handR: PULLED,
          handL: LEFT_FIST,
          fingersL: SHAPES.fist,
          fingersR: SHAPES.fist,
          body: { y: -2, z: 0, pitch: 1, turn: -4 },
          spine: { pitch: 2, turn: -5, tilt: 3 },
          head: { pitch: -6, tilt: 5 },
        },
      ],
      [2.7, { handR: null, handL: null, fingersR: null, fingersL: null }],
    ],
    layers: [alive({ seconds: 2.9, breaths: 1, depth: 1.4 })],
  },
}

/** Where her fingers take their shape, before they can catch in each other. */
const apart = (side: 1 | -1): HandTo => heartHalf(side, 0.1)
const CURVED: Beat = { fingersL: SHAPES.halfHeart, fingersR: SHAPES.halfHeart }

/**
 * Her hands take their shape apart at 0.7 s, meet at 1.05 s and stay together until 2.85 s while
 * she sways. They part again before the fingers let go after 3.15 s; were the shape dropped
 * sooner, they could catch on the way out too.
 */
export const HEART: ClipOf<Act> = {
  id: 'heart-gesture',
  label: 'Hand heart',
  category: 'Gestures',
  aliases: [
    'make a heart',
    'heart with your hands',
    'make a heart with your hands',
    'heart hands',
    'big heart',
    'love you',
    '比心',
    '比个心',
    '比个大心',
  ],
  face: {
    smile: 1,
    channels: { mouthSmileLeft: 0.35, mouthSmileRight: 0.35, cheekSquintLeft: 0.4, cheekSquintRight: 0.4 },
  },
  reactions: ['affection'],
  requiresFreeHands: true,
  motion: {
    seconds: 4,
    beats: [
      [0.25, { body: { y: -1 }, spine: { pitch: 4 }, head: { pitch: 5 } }],
      [0.7, { ...bothTo(apart), ...CURVED }],
      [
        1.05,
        { ...bothTo(heartHalf), ...CURVED, body: { y: 0, x: 0 }, spine: { pitch: 0 }, head: { pitch: 0 } },
      ],
      [1.55, { body: { x: 2, tilt: 2 }, spine: { tilt: 4 }, head: { tilt: 8 } }],
      [2.15, { body: { x: -2, tilt: -2 }, spine: { tilt: -4 }, head: { tilt: -8 } }],
      [2.75, { body: { x: 0, tilt: 0 }, spine: { tilt: 0 }, head: { tilt: 5 } }],
      [2.85, { ...bothTo(heartHalf), ...CURVED }],
      [3.15, { ...bothTo(apart), ...CURVED }],
      [3.8, { handL: null, handR: null, fingersL: null, fingersR: null }],
    ],
    layers: [alive({ seconds: 4, breaths: 1 })],
  },
}
