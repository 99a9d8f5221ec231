import type { ClipOf } from '../../motion/library'
import type { Act, Beat, Beats, HandTo } from '../../person/acting/act'
import { SHAPES } from '../hands'
import { alive } from './life'

const GUARD = (side: 1 | -1): HandTo => ({
  at: [side * 0.16, 1.3, 0.24],
  bend: [side * 0.5, -1, -0.3],
  facing: [
    [-side * 0.25, 0.9, 0.35],
    [-side * 0.9, 0, -0.3],
  ],
})
/** The arm on the side of the kick swings back against it. */
const AGAINST: HandTo = {
  at: [-0.36, 1.04, -0.08],
  bend: [-0.6, 0, -1],
  facing: [
    [-0.35, -0.85, 0.35],
    [0.9, -0.3, 0.1],
  ],
}
const FISTS: Beat = { fingersL: SHAPES.fist, fingersR: SHAPES.fist }

/** Knee up, out, back and down; the other leg carries her all the while. */
export const KICK: ClipOf<Act> = {
  id: 'simple-kick',
  label: 'Kick',
  category: 'Sports',
  aliases: ['front kick', 'give a kick', '踢一脚'],
  motion: {
    seconds: 2.4,
    beats: [
      [
        0.4,
        { handL: GUARD(1), handR: GUARD(-1), ...FISTS, body: { x: 4, y: -4, turn: -6 }, head: { pitch: 3 } },
      ],
      [0.5, { footR: { carry: 0, y: 0, z: 0, pitch: 22 } }],
      [0.6, { footR: { carry: 0.2, y: 12, z: 1 } }],
      [
        0.78,
        { body: { x: 6.5, y: -2, z: -2, pitch: -6, turn: 4 }, footR: { carry: 1, y: 46, z: 20, pitch: 10 } },
      ],
      [
        0.94,
        {
          handR: AGAINST,
          // Her hips go into it, her chest away from it.
          body: { x: 6.5, z: -17, pitch: -24, turn: 14 },
          spine: { pitch: 6, turn: -10 },
          head: { pitch: 5 },
          // No farther ahead: seen from her side, it would leave a phone's picture. No higher: her skirt would tear.
          footR: { y: 80, z: 64, pitch: -42 },
        },
      ],
      [
        1.16,
        {
          body: { x: 6.5, z: -2, pitch: -6, turn: 4 },
          spine: { pitch: 4, turn: 0 },
          footR: { y: 44, z: 18, pitch: 8 },
        },
      ],
      [
        1.56,
        {
          body: { x: 3, y: -4, z: 0, pitch: 2, turn: -4 },
          spine: { pitch: 2 },
          footR: { carry: 0, y: 0, z: 0, pitch: 0 },
        },
      ],
      [1.47, { footR: { y: 5, z: 0.5, carry: 0 } }],
      [1.75, { handL: GUARD(1), handR: GUARD(-1), ...FISTS, body: { x: 0, y: -3 } }],
      [2.2, { handL: null, handR: null, fingersL: null, fingersR: null, body: { y: 0 }, head: { pitch: 0 } }],
    ],
    layers: [alive({ seconds: 2.4, breaths: 1 })],
  },
}

/** Her ankles in her natural stance, centimetres to her left and ahead of her middle. */
const ANKLES = { footL: [7, -1.6], footR: [-10, 3.8] } as const

/** A foot where it stands once she has turned so far to her left, degrees. */
function stands(part: 'footL' | 'footR', turn: number): Beat {
  const [x, z] = ANKLES[part]
  const [sin, cos] = [Math.sin((turn * Math.PI) / 180), Math.cos((turn * Math.PI) / 180)]
  return { [part]: { x: x * cos + z * sin - x, z: z * cos - x * sin - z, y: 0, turn } }
}

/** A step of 0.42 s that ends at a time. */
const step = (part: 'footL' | 'footR', at: number, from: number, to: number): Beats => [
  [at - 0.42, stands(part, from)],
  [at - 0.2, { [part]: { y: 4.5 } }],
  [at, stands(part, to)],
]

/** She stands tall while she turns: as high as in her stance, the leg that bears her stays bent, and she creeps. */
const TALL = { body: { y: 1, pitch: -1.5, tilt: -4 }, spine: { tilt: 4 }, armR: { tilt: -2.5 } }

const AWAY: Beat = {
  body: { turn: 120, ...TALL.body },
  spine: { turn: -24, ...TALL.spine },
  head: { turn: -2, tilt: 7, pitch: -1 },
}

/** How long she takes to turn away, and until she has turned back, seconds. */
const ASIDE = { turns: 1.95, lasts: 5 }

/** Her feet on her way round, and the same way back at the end. */
const STEPS_ASIDE: Beats = [
  ...step('footL', 0.6, 0, 60),
  ...step('footR', 1.05, 0, 96),
  ...step('footL', 1.5, 60, 120),
  ...step('footR', 1.9, 96, 120),
]

/** She turns away, looks back over her shoulder for a second, and turns back under her eyes. */
export const LOOK_BACK: ClipOf<Act> = {
  id: 'look-over-shoulder',
  label: 'Look over the shoulder',
  category: 'Poses',
  aliases: ['look over your shoulder', 'look back', '回头看'],
  face: { smile: 0.6 },
  motion: {
    seconds: ASIDE.lasts,
    beats: [
      ...STEPS_ASIDE,
      ...STEPS_ASIDE.map(([at, beat]) => [ASIDE.lasts - at, beat] as const),
      [0.15, { body: { turn: 0, x: -2, y: 0 }, head: { turn: 0 } }],
      [
        0.6,
        {
          body: { turn: 38, x: 1, ...TALL.body },
          spine: { turn: 6, ...TALL.spine },
          head: { turn: 62, pitch: 2 },
        },
      ],
      [1.05, { body: { turn: 82, x: 0 }, head: { turn: 92 } }],
      [1.5, { body: { turn: 112 }, spine: { turn: 0 }, head: { turn: 84 } }],
      [
        ASIDE.turns,
        {
          body: { turn: 120, ...TALL.body },
          spine: { turn: -16, ...TALL.spine },
          head: { turn: 36, tilt: 4, pitch: 0 },
        },
      ],
      [2.5, AWAY],
      [ASIDE.lasts - ASIDE.turns, AWAY],
      [3.5, { body: { turn: 112 }, spine: { turn: -22 } }],
      [3.95, { body: { turn: 82, x: 0 }, spine: { turn: -16 }, armR: { tilt: -4 } }],
      [
        4.4,
        {
          body: { turn: 38, x: 1, ...TALL.body },
          spine: { turn: -6, ...TALL.spine },
          head: { tilt: 3 },
          armR: { tilt: -4 },
        },
      ],
      [
        4.85,
        {
          body: { turn: 0, x: -2, y: 0 },
          spine: { turn: 0 },
          head: { turn: 0, tilt: 0, pitch: 0 },
          armR: { tilt: 0 },
        },
      ],
    ],
    layers: [alive({ seconds: ASIDE.lasts, breaths: 1 })],
  },
}

/** Her feet take turns: the left one always leads, and the right one comes after it. */
const ROUND: readonly (readonly [part: 'footL' | 'footR', at: number, from: number, to: number])[] = [
  ['footL', 0.54, 0, 62],
  ['footR', 0.94, 0, 104],
  ['footL', 1.34, 62, 166],
  ['footR', 1.74, 104, 180],
  ['footL', 2.08, 166, 180],
  ['footL', 3.04, 180, 242],
  ['footR', 3.44, 180, 284],
  ['footL', 3.84, 242, 346],
  ['footR', 4.24, 284, 360],
  ['footL', 4.58, 346, 360],
]

/** Her head goes all the way with her, and so far ahead. */
const faces = (turn: number, ahead = 0): Beat => ({ body: { turn }, head: { turn: ahead, follow: 0.7 } })

/** She shows herself from all sides, and her back for a moment. */
export const TURN_ROUND: ClipOf<Act> = {
  id: 'turn-around',
  label: 'Turn around',
  category: 'Poses',
  aliases: [
    'spin',
    'spin around',
    'twirl',
    'turn around',
    'show me your back',
    '转圈',
    '转个圈',
    '转身',
    '转过身去',
  ],
  face: { smile: 0.7 },
  motion: {
    seconds: 5,
    beats: [
      ...ROUND.flatMap(([part, at, from, to]) => step(part, at, from, to)),
      [0.12, faces(0)],
      [0.1, { body: { y: 0, pitch: 0, tilt: 0 }, spine: { tilt: 0 } }],
      [0.5, TALL],
      [4.5, TALL],
      [0.54, faces(34, 26)],
      [0.94, faces(80, 32)],
      [1.34, faces(132, 24)],
      [1.8, faces(172, 6)],
      [2.1, faces(180)],
      [2.6, faces(180, 8)],
      [3.04, faces(214, 32)],
      [3.44, faces(260, 48)],
      [3.84, faces(312, 40)],
      [4.3, faces(352, 8)],
      [4.6, faces(360)],
      // Said at the very end, or she would wind back by then.
      [5, { ...faces(360), ...stands('footL', 360), ...stands('footR', 360) }],
    ],
    layers: [alive({ seconds: 5, breaths: 1 })],
  },
}
