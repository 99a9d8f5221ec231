import type { ClipOf } from '../../motion/library'
import type { Act, Beat, HandTo } from '../../person/acting/act'
import { BESIDE, DRAWN_UP, down, ON_HEELS, onThigh, PROPPED, up } from './floor'
import { alive } from './life'

/** On her right side, knees drawn up, both hands under her cheek, her face to the viewer. */
const ASLEEP: Beat = {
  body: { x: 5.5, y: -77.5, z: -72, pitch: 0, turn: 45, tilt: 82 },
  spine: { pitch: 9, tilt: -2, turn: 0 },
  head: { pitch: -27, tilt: 8, turn: 0, follow: 0.7 },
  footL: { ...DRAWN_UP, x: -5, y: 74, low: 0.78 },
  footR: { ...DRAWN_UP, x: 7, y: 71, z: 15, low: 0.66 },
  handL: {
    on: 'stage',
    at: [-0.085, 0.05, -0.09],
    bend: [1, 0.3, 0.3],
    facing: [
      [-0.9, -0.05, 0.1],
      [0, -1, 0],
    ],
  },
  handR: {
    on: 'stage',
    at: [-0.23, 0.05, -0.17],
    bend: [0.6, 0, 0.8],
    facing: [
      [-0.5, 0.16, -0.85],
      [0, 1, 0.15],
    ],
  },
}

/** The hand under her cheek turns over its edge on its way to the floor, or it would go through it. */
const TURNS_OVER: HandTo = {
  on: 'stage',
  at: [-0.275, 0.075, -0.19],
  bend: [0.45, 0.35, 0.2],
  facing: [
    [-0.97, 0.12, 0],
    [0, 0.1, 1],
  ],
}

/** On its way from her lap to the floor before her. */
const IN_FRONT: HandTo = {
  on: 'stage',
  at: [0.06, 0.42, -0.12],
  bend: [1, 0.2, 0.2],
  facing: [
    [-0.7, -0.4, 0.6],
    [0, -1, -0.2],
  ],
}

/** Down on her elbow, halfway. */
const SINKING: Beat = {
  footL: { ...DRAWN_UP, x: 16, y: 60, pitch: 105, low: 0.4 },
  footR: { ...DRAWN_UP, x: 22, y: 58, pitch: 105, low: 0.4 },
  handR: { ...PROPPED, at: [-0.34, 0.055, -0.22], bend: [0.3, 0.7, -0.5] },
}

const LEANING: Beat = {
  body: { x: 9, y: -78, z: -54, pitch: 4, turn: 6, tilt: 26 },
  spine: { pitch: 8, tilt: -8, turn: 0 },
  head: { pitch: 26, tilt: -6, follow: 0.2 },
  footL: BESIDE.footL,
  footR: BESIDE.footR,
}

const raised = (side: 1 | -1): HandTo => ({ at: [side * 0.24, 1.3, 0.26], bend: [side * 0.8, -0.6, -0.6] })

/** A good stretch, elbows out and back hollow. */
const stretched = (side: 1 | -1): HandTo => ({
  at: [side * 0.23, 1.64, -0.02],
  bend: [side * 1, 0.75, -0.1],
  facing: [
    [-side * 0.55, 0.1, -0.8],
    [-side * 0.6, -0.4, 0.4],
  ],
})

/**
 * She looks at the floor where she is going, all the way down: her lids are shut by then, and so they are no more than
 * lowered.
 */
const DOWNCAST = 42 // degrees

const downcast = (beats: ReturnType<typeof down>): ReturnType<typeof down> =>
  beats.map(([time, beat]) => [
    time,
    beat.head ? { ...beat, head: { ...beat.head, pitch: DOWNCAST, turn: 0 } } : beat,
  ])

/** Getting up with both arms in the air. */
const onlyLegs = (beats: ReturnType<typeof up>): ReturnType<typeof up> =>
  beats.map(([time, { handL: _left, handR: _right, ...rest }]) => [time, rest])

export const NAP: ClipOf<Act> = {
  id: 'nap',
  label: 'Nap',
  category: 'Poses',
  aliases: ['sleep', 'take a nap', 'go to sleep', 'doze', '睡觉', '睡一会', '睡一会儿', '打盹', '午睡'],
  // The face is the same all through a clip: she nods off first, and stretches before she looks up again.
  face: { channels: { eyeBlinkLeft: 0.9, eyeBlinkRight: 0.9 } },
  motion: {
    seconds: 38,
    fps: 20,
    beats: [
      [0.5, { spine: { pitch: 7 }, head: { pitch: DOWNCAST, tilt: 4 }, body: { y: -2 } }],
      ...downcast(down(0.4)),
      [3.5, { ...ON_HEELS, handR: PROPPED, head: { pitch: DOWNCAST, tilt: -3, turn: 0, follow: 0 } }],
      [3.6, { handL: onThigh(1) }],
      [4.3, { ...LEANING, handR: PROPPED, handL: IN_FRONT }],
      [4.85, SINKING],
      [5.2, { handR: TURNS_OVER }],
      [5.6, ASLEEP],
      // She stirs once, and curls up closer.
      [17.5, ASLEEP],
      [
        18.3,
        {
          head: { pitch: -31, tilt: 5 },
          spine: { pitch: 8 },
        },
      ],
      [19.6, { ...ASLEEP, head: { pitch: -24, tilt: 10 }, spine: { pitch: 12 } }],
      [29, ASLEEP],
      [29.4, { handR: TURNS_OVER }],
      // The hand comes down once the elbow is behind it.
      [
        29.8,
        { ...SINKING, handR: { ...SINKING.handR!, at: [-0.34, 0.15, -0.22], bend: [-0.66, 0.56, 0.5] } },
      ],
      [30.4, { ...LEANING, handR: PROPPED }],
      [31.2, { ...ON_HEELS, handR: PROPPED, head: { pitch: 30, tilt: 0, follow: 0 } }],
      // One long stretch, from her heels up to her toes.
      [31.5, { handL: onThigh(1, 0.05) }],
      [32.3, { handL: raised(1), handR: raised(-1) }],
      [33, { handL: stretched(1), handR: stretched(-1) }],
      [
        33.3,
        { ...ON_HEELS, spine: { pitch: -7, tilt: 3 }, chest: { pitch: -5 }, head: { pitch: -14, tilt: 5 } },
      ],
      ...onlyLegs(up(33.5)),
      [36.2, { spine: { pitch: -9, tilt: -3 }, chest: { pitch: -6 }, head: { pitch: -15, tilt: -4 } }],
      [36.5, { handL: stretched(1), handR: stretched(-1) }],
      [36.9, { handL: raised(1), handR: raised(-1) }],
      [37, { spine: { pitch: 0, tilt: 0 }, chest: { pitch: 0 }, head: { pitch: 0, tilt: 0 } }],
      [37.5, { handL: null, handR: null }],
    ],
    layers: [alive({ seconds: 38, breaths: 9, depth: 1.5 })],
  },
}
