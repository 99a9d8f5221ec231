import { curve, mod } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import type { Act, HandTo } from '../../person/acting/act'
import { alive } from './life'

const ON_HIP: HandTo = {
  at: [-0.25, 1.02, -0.03],
  bend: [-1, 0.1, -0.75],
  facing: [
    [0.36, -0.5, 0.78],
    [0.9, -0.1, -0.42],
  ],
}

export const LOOK_AROUND: ClipOf<Act> = {
  id: 'short-breathe-and-look-around',
  label: 'Breathe and look around',
  category: 'Idle',
  aliases: ['look around', 'take a breath', 'breathe', '四处看', '深呼吸'],
  motion: {
    seconds: 8,
    beats: [
      // In, as deep as it goes, and out with everything that hung on it.
      [
        1.5,
        {
          chest: { pitch: -7 },
          shoulderL: { up: 5, ahead: -4 },
          shoulderR: { up: 5, ahead: -4 },
          head: { pitch: -6 },
          body: { y: 0.2 },
          armL: { tilt: -3.5 },
          armR: { tilt: 3.5 },
        },
      ],
      [
        1.8,
        {
          chest: { pitch: -7.5 },
          shoulderL: { up: 5.4, ahead: -4 },
          shoulderR: { up: 5.4, ahead: -4 },
          head: { pitch: -7 },
          armL: { tilt: -3.8 },
          armR: { tilt: 3.8 },
        },
      ],
      [
        2.8,
        {
          chest: { pitch: 2.5 },
          spine: { pitch: 2 },
          shoulderL: { up: -1, ahead: 1 },
          shoulderR: { up: -1, ahead: 1 },
          head: { pitch: 4 },
          body: { y: -0.8, x: 0 },
          armL: { tilt: 0 },
          armR: { tilt: 0 },
        },
      ],
      [
        3.5,
        {
          body: { x: -5.5, y: -1, tilt: -4, turn: 4 },
          spine: { tilt: 5, pitch: 0 },
          chest: { pitch: 0 },
          head: { turn: 24, pitch: 1 },
          footL: { pitch: 7 },
          shoulderL: { up: 0, ahead: 0 },
          shoulderR: { up: 0, ahead: 0 },
        },
      ],
      [2.9, { handR: null }],
      [3.75, { handR: ON_HIP }],
      [5.9, { handR: ON_HIP }],
      [7, { handR: null }],
      [4.0, { head: { turn: 40, pitch: -2, tilt: -3 }, spine: { turn: 12, tilt: 5 } }],
      [
        4.7,
        {
          head: { turn: 42, pitch: -3, tilt: -3 },
          spine: { turn: 13, tilt: 5 },
          body: { x: -5.5, tilt: -4, turn: 4 },
          footL: { pitch: 7 },
        },
      ],
      [
        5.5,
        {
          head: { turn: -30, pitch: -8, tilt: 4 },
          body: { x: -1, y: -0.6, tilt: 0, turn: -2 },
          footL: { pitch: 0 },
        },
      ],
      [5.8, { spine: { turn: -11, tilt: -1 }, head: { turn: -36, pitch: -9, tilt: 4 } }],
      [6.4, { spine: { turn: -11, tilt: -1 }, head: { turn: -35, pitch: -8, tilt: 4 } }],
      [
        7.2,
        { head: { turn: 1, pitch: 1, tilt: 3 }, spine: { turn: 0, tilt: 0 }, body: { x: 0, y: 0, turn: 0 } },
      ],
    ],
    layers: [alive({ seconds: 8, breaths: 2, depth: 0.7 })],
  },
}

/** One lap is two steps; the left heel lands at its start. */
const WALK = {
  lap: 1.1, // seconds
  speed: 1.02, // metres per second
  /** The share of a lap that a foot bears weight. */
  stance: 0.6,
  /** How far ahead of its place a heel lands, cm. */
  lands: 30,
}

/** A foot's path by its own lap: it lands on the heel, rolls over the ball and swings through. */
const STEP = (() => {
  const { lap, speed, stance, lands } = WALK
  const pace = -speed * 100 * lap
  const left = lands + pace * stance
  const over = (keys: Parameters<typeof curve>[0]) => curve(keys, 1)
  return {
    z: over([
      [0, lands, pace, pace],
      [stance, left, pace, pace],
      [0.92, lands + 3, 0],
    ]),
    y: over([
      [0, 0],
      [stance, 0],
      [0.7, 4.5],
      [0.86, 2.2],
      [0.97, 0.6],
    ]),
    pitch: over([
      [0, -17],
      [0.08, 0],
      [0.33, 0],
      [stance, 43],
      [0.66, 48],
      [0.82, 4],
      [0.93, -18],
    ]),
  }
})()

const stepping: Layer = (time) => {
  const foot = (late: number, inwards: number) => {
    const at = mod(time / WALK.lap - late, 1)
    return { x: inwards, z: STEP.z(at), y: STEP.y(at), pitch: STEP.pitch(at) }
  }
  const turn = (late = 0, times = 1) => Math.cos(2 * Math.PI * (times * (time / WALK.lap) - late))
  return {
    footL: foot(0, -2.4),
    footR: foot(0.5, 2.4),
    // Over the foot that bears her; the other hip drops a little and goes ahead with its leg.
    body: {
      x: 2 * turn(0.28),
      y: -1.6 - 1.1 * turn(0.06, 2),
      tilt: 4.5 * turn(0.2),
      turn: -6 * turn(0.02),
      pitch: 2,
    },
    spine: { tilt: -5.5 * turn(0.22), turn: 13 * turn(0.05), pitch: 0.8 * turn(0.1, 2) },
    head: { tilt: 0.8 * turn(0.25), turn: -1 * turn(0.1), pitch: 0.7 * turn(0.15, 2), follow: -0.2 },
    armL: { pitch: 14 * turn(0.03) + 2, tilt: -2 },
    armR: { pitch: -14 * turn(0.03) + 2, tilt: 2 },
    wristL: { bend: -5 * turn(0.1) },
    wristR: { bend: 5 * turn(0.1) },
  }
}
const elbows: Layer = (time) => {
  const turn = Math.cos((2 * Math.PI * time) / WALK.lap)
  return { armL: { elbow: 7 - 8 * turn }, armR: { elbow: 7 + 8 * turn } }
}

/** Out of her stance, which rests on one leg: a walk is even. */
const level: Layer = () => ({
  footL: { x: -2.8, z: 1.6, turn: -2 },
  footR: { x: 5.8, z: -3.8, turn: 12 },
  body: { x: -3.1, tilt: -3.4, turn: 4 },
  spine: { tilt: 5.6, turn: -3 },
  head: { tilt: -2 },
  armL: { elbow: 3 },
  armR: { elbow: -3 },
})

export const WALKING: ClipOf<Act> = {
  id: 'walking-woman',
  label: 'Walk',
  category: 'Locomotion',
  aliases: ['walk', 'stroll', 'go for a walk', '走路', '散步'],
  face: { smile: 0.4 },
  motion: {
    seconds: 2 * WALK.lap,
    loop: true,
    speed: WALK.speed,
    layers: [level, stepping, elbows, alive({ seconds: 2 * WALK.lap, breaths: 1, depth: 0.6, loop: true })],
  },
}
