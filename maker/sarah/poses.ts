import type { AuthoredPose } from '../../src/options/character-library'
import { add, cross, dot, normalize, scale, type Vec3 } from '../forms/vec3'
import type { Bar } from '../person/grasp'
import { Poser, type Stance } from '../person/posing'
import type { Reach } from '../person/reach'
import { bothHands, FACING, fingers, flipped, type HandShape, handDown, heartHalf, SHAPES } from './hands'
import { HAND } from './landmarks'
import { POSED_JOINTS } from './posed-joints'
import { FORE_END, GRIP, RIFLE } from './wardrobe/things'

/*
 * Her poses, said as an animator would: pelvis and spine by turns, hands and feet by their places. Metres and
 * degrees in the model's space: x to her left, y up, z ahead.
 */

const AHEAD: Vec3 = [0, 0, 1]
const ACROSS: Vec3 = [1, 0, 0]
const UP: Vec3 = [0, 1, 0]

/** The height of an ankle over a flat sole. */
const ANKLE = 0.072

/** A foot flat on the floor; the toes point `out` degrees outwards. */
const stands = (side: 'l' | 'r', x: number, z: number, out = 4): Reach => {
  const sign = side === 'l' ? 1 : -1
  const turn = (sign * out * Math.PI) / 180
  return {
    at: [x, ANKLE, z],
    bend: [Math.sin(turn), 0, 1],
    facing: [
      [Math.sin(turn), 0, Math.cos(turn)],
      [0, -1, 0],
    ],
  }
}

/** Shoulders and hands of arms that hang. */
const LOOSE: Stance['turns'] = {
  'clavicle.l': [[AHEAD, -12]],
  'clavicle.r': [[AHEAD, 12]],
  'hand.l': [
    [HAND.along, 10],
    [AHEAD, 2],
  ],
  'hand.r': [
    [flipped(HAND.along), -14],
    [AHEAD, -3],
  ],
}

/**
 * Arms that hang by themselves: close, the elbows hardly bent, thumbs ahead and a little in. The hip she stands on is out
 * and holds that arm off; the other hangs straight down.
 */
const hangingArms = (standsOn: 'l' | 'r'): Stance['turns'] => ({
  ...LOOSE,
  'upperArm.l': [
    [AHEAD, standsOn === 'l' ? -17 : -25],
    [ACROSS, 5],
  ],
  'upperArm.r': [
    [AHEAD, standsOn === 'r' ? 17 : 25],
    [ACROSS, 2],
  ],
  'forearm.l': [
    [HAND.along, 14],
    [ACROSS, -11],
  ],
  'forearm.r': [
    [flipped(HAND.along), -20],
    [ACROSS, -14],
  ],
})

/** She stands on her left leg: that hip is out and up, the shoulder above it sinks, the other knee is soft. */
export const NATURAL: Stance = {
  root: [0.043, -0.0085, 0.014],
  turns: {
    pelvis: [
      [AHEAD, 4],
      [UP, -6],
    ],
    spine2: [
      [AHEAD, -3.4],
      [ACROSS, -2],
    ],
    spine4: [
      [AHEAD, -3.6],
      [UP, 5],
    ],
    neck: [
      [ACROSS, 1],
      [AHEAD, 1],
    ],
    head: [
      [AHEAD, 4.4],
      [ACROSS, -1],
      [UP, 1],
    ],
    ...hangingArms('l'),
  },
  reach: { 'foot.l': stands('l', 0.066, -0.016, 6), 'foot.r': stands('r', -0.088, 0.034, 16) },
  ends: bothHands(SHAPES.soft),
}

/** Her weight on her other leg, on the same feet: that hip is out and up, and the shoulder above it sinks. */
export const SHIFTED: Stance = {
  ...NATURAL,
  root: [-0.065, -0.0085, 0.014],
  turns: {
    pelvis: [
      [AHEAD, -7],
      [UP, 4],
    ],
    spine2: [
      [AHEAD, 2],
      [ACROSS, -2],
    ],
    spine4: [
      [AHEAD, 10],
      [UP, -3],
    ],
    neck: [
      [ACROSS, 1],
      [AHEAD, -2],
    ],
    head: [
      [AHEAD, -5],
      [ACROSS, -1],
      [UP, -1],
    ],
    ...hangingArms('r'),
  },
}

/** Arms that are about to do something: a little further open, elbows soft, hands straight down from them, thumbs turned in. */
const READY_ARMS: Stance['turns'] = {
  ...LOOSE,
  'upperArm.l': [[AHEAD, -16.5]],
  'upperArm.r': [[AHEAD, 22]],
  'forearm.l': [
    [HAND.along, 14],
    [ACROSS, -9],
    [AHEAD, -4],
  ],
  'forearm.r': [
    [flipped(HAND.along), -16],
    [ACROSS, -14],
    [AHEAD, 5],
  ],
}

/** She gathers herself to move: straighter than she stands at rest, on the same feet. Her clips begin and end in it. */
const READY: Stance = {
  root: [0.031, -0.01, 0],
  turns: {
    pelvis: [
      [AHEAD, 3.4],
      [UP, -4],
    ],
    spine2: [[AHEAD, -2.6]],
    spine4: [
      [AHEAD, -3],
      [UP, 3],
    ],
    neck: [
      [ACROSS, 1],
      [AHEAD, 1],
    ],
    head: [
      [AHEAD, 3.2],
      [ACROSS, -1],
      [UP, 1],
    ],
    ...READY_ARMS,
  },
  reach: { 'foot.l': stands('l', 0.066, -0.016, 6), 'foot.r': stands('r', -0.088, 0.038, 16) },
  ends: bothHands(SHAPES.relaxed),
}

/** Her weight on the right leg, the left foot a small step ahead, her hip out to that side. */
const ON_RIGHT_LEG: Stance = {
  root: [-0.042, -0.01, 0.014],
  turns: {
    pelvis: [
      [AHEAD, -4],
      [UP, 6],
    ],
    spine2: [
      [AHEAD, 3.2],
      [ACROSS, -2],
    ],
    spine4: [
      [AHEAD, 3.2],
      [UP, -5],
    ],
    neck: [[AHEAD, -1]],
    head: [
      [AHEAD, -3],
      [UP, 3],
    ],
    ...hangingArms('r'),
  },
  reach: { 'foot.r': stands('r', -0.072, -0.02, 8), 'foot.l': stands('l', 0.088, 0.065, 14) },
  ends: bothHands(SHAPES.soft),
}

/** The same on the other leg, feet further apart. */
const ON_LEFT_LEG: Stance = {
  root: [0.044, -0.011, 0.014],
  turns: {
    pelvis: [
      [AHEAD, 4],
      [UP, -6],
    ],
    spine2: [
      [AHEAD, -3.2],
      [ACROSS, -2],
    ],
    spine4: [
      [AHEAD, -3.2],
      [UP, 5],
    ],
    neck: [[AHEAD, 1]],
    head: [
      [AHEAD, 2.5],
      [UP, -2],
    ],
    ...hangingArms('l'),
  },
  reach: { 'foot.l': stands('l', 0.075, -0.015, 7), 'foot.r': stands('r', -0.11, 0.05, 18) },
  ends: bothHands(SHAPES.soft),
}

/** Round an elbow that rests in it. */
const CUPPED: HandShape = {
  index: [30, 24, 12],
  middle: [32, 26, 12],
  ring: [34, 26, 12],
  pinky: [34, 24, 12],
  thumb: [-8, 0, 4],
  away: [26, 14, 6],
}

const BEHIND_BACK: Reach = {
  at: [-0.085, 1.055, -0.13],
  bend: [-1, 0, -0.55],
  facing: [
    [0.93, -0.2, 0.05],
    [0, 0.1, -1],
  ],
}

/** A foot she sits on, its sole up, `apart` metres from the middle; farther `back` her knees come down. */
const heelUnder = (side: 'l' | 'r', apart: number, back: number): Reach => {
  const s = side === 'l' ? 1 : -1
  return {
    at: [s * apart, 0.038, -back],
    bend: [s * 0.1, 0.2, 1],
    facing: [
      [-s * 0.12, -0.3, -1],
      [0, 1, -0.3],
    ],
  }
}

/** A rifle at her right shoulder, its muzzle down to her left. */
const SHOULDERED = {
  butt: [-0.14, 1.325, 0.102],
  pointing: [0.66, -0.6, 0.46],
} as const satisfies Record<string, Vec3>

/** Both hands on a rifle: one round its grip, the other under the fore-end with the fingers up on the far side. */
function onRifle({ butt, pointing }: typeof SHOULDERED): Stance['reach'] {
  const ahead = normalize(pointing)
  const up = normalize(add(UP, ahead, -dot(UP, ahead)))
  const right = cross(ahead, up)
  const grip = add(add(butt, ahead, -RIFLE.butt[0]), up, -RIFLE.butt[1])
  const foreEnd = add(add(grip, ahead, RIFLE.foreEnd[0]), up, RIFLE.foreEnd[1])
  /** The wrist of a hand in which the bar lies there. */
  const wrist = (middle: Vec3, { at: [along, back, thumb] }: Bar, axes: readonly [Vec3, Vec3, Vec3]) =>
    add(add(add(middle, axes[0], -along / 1000), axes[1], -back / 1000), axes[2], -thumb / 1000)
  const fingers = normalize(add(right, ahead, FORE_END.slant))
  return {
    'hand.r': {
      at: wrist(grip, GRIP, [ahead, right, up]),
      bend: [-1, -0.3, -0.4],
      facing: [ahead, scale(right, -1)],
    },
    'hand.l': {
      at: wrist(foreEnd, FORE_END, [fingers, scale(up, -1), ahead]),
      bend: [0.6, -1, -0.3],
      facing: [fingers, up],
    },
  }
}

/**
 * Where a pose on her knees stands: all have them on one spot, so that she gets from one to the other without sliding. It
 * is 26 cm behind her middle: the foot that she gets up over is before her knee then.
 */
const onKnees = (ahead: number): Stance['stage'] => ({ at: [0, 0, -0.26 - ahead], turn: 0 })

type Named = readonly [id: string, label: string, stance: Stance]

const BODY: readonly Named[] = [
  ['natural', 'Natural', NATURAL],
  ['Ps007.stand', 'Standing 1', ON_RIGHT_LEG],
  [
    'Ps010.stand',
    'Standing 4',
    {
      ...ON_LEFT_LEG,
      reach: {
        ...ON_LEFT_LEG.reach,
        'hand.l': {
          at: [0.239, 1.018, -0.009],
          bend: [1, 0.1, -0.75],
          facing: [
            [-0.12, -0.46, 0.88],
            [-0.73, -0.55, -0.39],
          ],
        },
      },
      ends: { ...bothHands(SHAPES.soft), ...fingers('l', SHAPES.onHip) },
      stage: { at: [0.26, 0, 0], turn: 0 },
    },
  ],
  [
    'Ps011.stand',
    'Standing 5',
    {
      ...ON_RIGHT_LEG,
      // One hand lightly holds the other.
      reach: {
        ...ON_RIGHT_LEG.reach,
        'hand.l': {
          at: [0.075, 0.955, 0.185],
          bend: [1, -0.1, -0.5],
          facing: [
            [-0.84, -0.46, 0.1],
            [-0.1, 0, -1],
          ],
        },
        'hand.r': {
          at: [-0.085, 0.965, 0.165],
          bend: [-1, -0.1, -0.5],
          facing: [
            [0.84, -0.44, 0.16],
            [0, -0.1, -1],
          ],
        },
      },
      ends: bothHands(SHAPES.relaxed),
      stage: { at: [0, 0, 0], turn: 100 },
    },
  ],
  [
    'Ps012.stand',
    'Standing 6',
    {
      ...ON_LEFT_LEG,
      turns: {
        ...ON_LEFT_LEG.turns,
        head: [
          [ACROSS, 5],
          [AHEAD, -5],
          [UP, -6],
        ],
      },
      // Thinking: the left arm lies across her and carries the other's elbow.
      reach: {
        ...ON_LEFT_LEG.reach,
        'hand.l': {
          at: [-0.122, 1.062, 0.152],
          bend: [1, -0.5, 0],
          facing: [
            [-0.98, 0.1, -0.12],
            [0, 0.87, -0.5],
          ],
        },
        'hand.r': {
          at: [-0.07, 1.33, 0.175],
          bend: [-0.3, -1, 0.3],
          facing: [
            [0.42, 0.88, -0.2],
            [0.35, 0, -0.94],
          ],
        },
      },
      ends: {
        ...fingers('l', CUPPED),
        ...fingers('r', { ...SHAPES.relaxed, middle: [38, 50, 30], ring: [48, 60, 36], pinky: [52, 62, 36] }),
      },
      stage: { at: [0, 0.02, 0], turn: 0 },
    },
  ],
  ['Ps013.stand', 'Standing 7', { ...ON_LEFT_LEG, reach: { ...ON_LEFT_LEG.reach, 'hand.r': BEHIND_BACK } }],
  ['Ps015.stand', 'Standing 8', { ...ON_LEFT_LEG, reach: { ...ON_LEFT_LEG.reach, 'hand.r': BEHIND_BACK } }],
  [
    'Ps004.sit',
    'Sitting 1',
    {
      // On her heels, hands on the thighs.
      root: [0, -0.72, -0.09],
      turns: {
        pelvis: [[ACROSS, -3]],
        spine2: [[ACROSS, 3]],
        spine4: [
          [ACROSS, 3],
          [UP, 3],
        ],
        head: [
          [AHEAD, 3],
          [ACROSS, -2],
        ],
      },
      reach: {
        'foot.l': heelUnder('l', 0.062, 0.12),
        'foot.r': heelUnder('r', 0.062, 0.12),
        'hand.l': {
          at: [0.139, 0.222, 0.15],
          bend: [1, -0.1, -0.8],
          facing: [
            [-0.2, -0.34, 0.92],
            [-0.13, -0.92, -0.37],
          ],
        },
        'hand.r': {
          at: [-0.12, 0.221, 0.152],
          bend: [-1, -0.1, -0.8],
          facing: [
            [0.22, -0.33, 0.92],
            [-0.11, -0.94, -0.31],
          ],
        },
      },
      // A raised thumb: a coat that lies over the thigh is thick enough to hide a flat one.
      ends: bothHands({ ...SHAPES.onThigh, away: [-22, 6, 4] }),
      stage: onKnees(0.314),
    },
  ],
  [
    'Ps005.sit',
    'Sitting 2',
    {
      // Seen from her right: leaning back on her hands, legs stretched out side by side: under raised knees one would look into a skirt.
      root: [0, -0.83, -0.14],
      turns: {
        pelvis: [
          [ACROSS, -14],
          [UP, 34],
        ],
        spine2: [
          [ACROSS, -4],
          [UP, -16],
        ],
        spine4: [
          [ACROSS, 3],
          [UP, -20],
        ],
        neck: [[ACROSS, 5]],
        head: [
          [ACROSS, 7],
          [UP, -22],
          [AHEAD, 3],
        ],
      },
      reach: {
        'foot.l': {
          at: [0.63, 0.07, 0.48],
          bend: [0.1, 1, 0.1],
          facing: [
            [0.6, 0, 0.8],
            [0, -1, 0],
          ],
        },
        'foot.r': {
          at: [0.46, 0.075, 0.625],
          bend: [0.1, 1, 0],
          facing: [
            [0.46, 0.66, 0.6],
            [0.4, -0.7, 0.6],
          ],
        },
        'hand.r': handDown('r', [-0.275, -0.225], [-0.97, -0.24], [-0.3, 0, -1]),
        'hand.l': handDown('l', [0.08, -0.425], [0.32, -0.95], [0.6, 0, -1]),
      },
      ends: bothHands(SHAPES.resting),
      stage: { at: [-0.16, 0, -0.4], turn: 40 },
    },
  ],
  [
    'Ps006.sit',
    'Sitting 3',
    {
      // On her heels, leaning ahead on both hands.
      root: [0, -0.715, -0.11],
      turns: {
        pelvis: [[ACROSS, 30]],
        spine2: [[ACROSS, 17]],
        spine4: [[ACROSS, 17]],
        neck: [[ACROSS, -22]],
        head: [
          [ACROSS, -32],
          [AHEAD, -5],
        ],
      },
      reach: {
        'foot.l': heelUnder('l', 0.09, 0.145),
        'foot.r': heelUnder('r', 0.09, 0.145),
        'hand.l': handDown('l', [0.09, 0.41], [-0.1, 1], [1, 0, -0.4]),
        'hand.r': handDown('r', [-0.09, 0.4], [0.1, 1], [-1, 0, -0.4]),
      },
      ends: bothHands(SHAPES.resting),
      stage: onKnees(0.287),
    },
  ],
  [
    'Ps001.heart',
    'Heart',
    {
      ...ON_RIGHT_LEG,
      reach: { ...ON_RIGHT_LEG.reach, 'hand.l': heartHalf(1), 'hand.r': heartHalf(-1) },
      ends: bothHands(SHAPES.halfHeart),
    },
  ],
  [
    'Ps008.kneel',
    'Kneeling, facing you',
    {
      root: [0, -0.467, 0],
      turns: {
        pelvis: [[ACROSS, 2]],
        spine3: [[ACROSS, 3]],
        ...hangingArms('l'),
        // Her hips are level: as near as on one leg, it lay in the bow at her side.
        'upperArm.r': [
          [AHEAD, 19],
          [ACROSS, 2],
        ],
      },
      reach: {
        'foot.l': {
          at: [0.08, 0.047, -0.4],
          bend: [0.1, -0.4, 1],
          facing: [
            [0, -0.45, -0.9],
            [0, 0.9, -0.45],
          ],
        },
        'foot.r': {
          at: [-0.08, 0.047, -0.4],
          bend: [-0.1, -0.4, 1],
          facing: [
            [0, -0.45, -0.9],
            [0, 0.9, -0.45],
          ],
        },
      },
      ends: bothHands(SHAPES.relaxed),
      stage: onKnees(0.035),
    },
  ],
  [
    'Ps009.crawl',
    'Crawling',
    {
      root: [0, -0.5, -0.265],
      turns: { pelvis: [[ACROSS, 69]], spine2: [[ACROSS, 4]], neck: [[ACROSS, -25]], head: [[ACROSS, -29]] },
      reach: {
        'foot.l': {
          at: [0.085, 0.06, -0.54],
          bend: [0, -1, 0.4],
          facing: [
            [0, -0.25, -0.97],
            [0, 0.97, -0.25],
          ],
        },
        'foot.r': {
          at: [-0.085, 0.06, -0.536],
          bend: [0, -1, 0.4],
          facing: [
            [0, -0.25, -0.97],
            [0, 0.97, -0.25],
          ],
        },
        'hand.l': handDown('l', [0.18, 0.17], [0.05, 1], [0.4, 0, -1]),
        'hand.r': handDown('r', [-0.17, 0.11], [-0.05, 1], [-0.4, 0, -1]),
      },
      ends: bothHands(SHAPES.resting),
      stage: onKnees(-0.095),
    },
  ],
  [
    'Ps019.pistol',
    'Hands clasped',
    {
      root: [0, -0.035, 0],
      turns: { pelvis: [[UP, -12]], spine3: [[ACROSS, 5]], spine5: [[UP, 8]], head: [[ACROSS, 2]] },
      reach: {
        'foot.l': stands('l', 0.13, 0.11, 6),
        'foot.r': stands('r', -0.13, -0.08, 26),
        'hand.r': {
          at: [-0.03, 1.3, 0.475],
          bend: [-1, -0.9, 0],
          facing: [
            [0.12, 0, 1],
            [1, 0, -0.12],
          ],
        },
        'hand.l': {
          at: [0.045, 1.262, 0.462],
          bend: [1, -0.9, 0],
          facing: [
            [-0.34, 0.1, 0.93],
            [-0.9, 0.26, -0.34],
          ],
        },
      },
      ends: { ...fingers('r', SHAPES.grip), ...fingers('l', SHAPES.cradle) },
    },
  ],
  [
    'Ps020.rifle',
    'Holding a rifle',
    {
      ...ON_RIGHT_LEG,
      reach: { ...ON_RIGHT_LEG.reach, ...onRifle(SHOULDERED) },
      ends: { ...fingers('r', SHAPES.grip), ...fingers('l', SHAPES.cradle) },
    },
  ],
]

const HAND_SHAPES: readonly (readonly [id: string, label: string, shape: HandShape])[] = [
  ['pose1', 'Flat', SHAPES.flat],
  ['pose2', 'Fist', SHAPES.fist],
  ['pose3', 'Peace', SHAPES.peace],
  ['pose4', 'Point', SHAPES.point],
  ['pose5', 'Thumbs up', SHAPES.thumbsUp],
]

/** The stance that she moves from. */
export const ready = (): AuthoredPose['deltas'] => new Poser(POSED_JOINTS, FACING).deltas(READY)

/** All that she can stand, sit or hold her hands in. */
export function poses(): AuthoredPose[] {
  const poser = new Poser(POSED_JOINTS, FACING)
  const hands = (id: string, label: string, group: AuthoredPose['group'], ends: Stance['ends']) => ({
    id,
    label,
    group,
    deltas: poser.deltas({ ends }),
  })
  return [
    ...BODY.map(([id, label, stance]) => ({
      id,
      label,
      group: 'body' as const,
      deltas: poser.deltas(stance),
    })),
    ...HAND_SHAPES.flatMap(([id, label, shape]) => [
      hands(`Hnd.l.${id}`, label, 'leftHand', fingers('l', shape)),
      hands(`Hnd.r.${id}`, label, 'rightHand', fingers('r', shape)),
    ]),
    hands('Hndgrp.rifle', 'Rifle', 'hands', bothHands(SHAPES.cradle, SHAPES.grip)),
    hands('Hndgrp_pistol', 'Pistol', 'hands', bothHands(SHAPES.cradle, SHAPES.grip)),
  ]
}
