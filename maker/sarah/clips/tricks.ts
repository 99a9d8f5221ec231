/*
 * Four clips that need more than talking hands: a looping dance, a cheer, a puzzled scratch and a
 * backflip. Each combines beats, which are poses to reach at given seconds, with layers, which are
 * functions of time that add breathing, swaying or scratching. The two have to agree on the clock,
 * so the dance, the scratch and the flip take their times from shared constants or repeat them in
 * their beats. Hand targets are written for the left hand, and mirrored turns them into the right
 * hand's.
 */
import { ramp } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import { type Act, type Beat, type Beats, type HandTo, mirrored } from '../../person/acting/act'
import { SHAPES } from '../hands'
import * as g from './gestures'
import { alive } from './life'

/**
 * The right target is also given as if for the left hand, so both(VICTORY) alone makes a
 * symmetrical pose.
 */
const both = (left: HandTo, right: HandTo = left): Beat => ({ handL: left, handR: mirrored(right) })
const FISTS: Beat = { fingersL: SHAPES.fist, fingersR: SHAPES.fist }
const EASED: Beat = { handL: null, handR: null, fingersL: null, fingersR: null }

/**
 * The count has to stay even, because the hips need two beats to get back where they were: 8 beats
 * make 4 full swings in 4.48 seconds. At 25 frames a second a beat is 14 frames and the loop 112,
 * so the seam falls on a whole frame.
 */
const SWAY = { beat: 0.56, beats: 8 } // seconds

/** From one hip to the other in two beats; the knees give on every beat, and the free heel comes up. */
const swaying: Layer = (time) => {
  // Swings from 1 at half a beat to -1 at one and a half. A larger late makes a part trail: the
  // head, at 0.28, follows the hips by about 0.16 seconds, so the sway travels up through her.
  const half = (late: number) => Math.sin(Math.PI * (time / SWAY.beat - late))
  // Peaks once a beat, late beats in. With 0.5 that is when the hips are farthest out: body.y is
  // then -3.6 - 1.6 = -5.2, and -2 as they cross the middle.
  const bounce = (late: number) => Math.cos(2 * Math.PI * (time / SWAY.beat - late))
  // Cut off at 0 before the power, since a negative number to the 1.5 is NaN. Each heel thus rests
  // for half of the swing, then rises softly to 15: half way, at 0.5, it is only at 5.3.
  const heel = (side: 1 | -1) => 15 * Math.max(0, side * half(0.05)) ** 1.5
  return {
    body: { x: 7 * half(0), y: -3.6 - 1.6 * bounce(0.5), tilt: 6.5 * half(-0.05), turn: 6 * half(0.1) },
    spine: { tilt: -9 * half(0.08), turn: -9 * half(0.15), pitch: 1.5 },
    chest: { pitch: 2 * bounce(0.6) },
    head: { tilt: 8 * half(0.28), pitch: -2 + 3 * bounce(0.7), turn: 5 * half(0.2) },
    shoulderL: { up: 3 + 4 * half(0.1) },
    shoulderR: { up: 3 - 4 * half(0.1) },
    footL: { pitch: heel(-1) },
    footR: { pitch: heel(1) },
  }
}

const HIGH: HandTo = {
  at: [0.3, 1.47, 0.2],
  bend: [0.45, -1, -0.1],
  facing: [
    [-0.15, 1, 0.25],
    [-0.5, 0, 0.85],
  ],
}
const LOW: HandTo = {
  at: [0.29, 1.15, 0.29],
  bend: [0.5, -0.8, -0.7],
  facing: [
    [-0.1, 0.45, 0.9],
    [-0.75, -0.4, 0.35],
  ],
}

/**
 * Keeps the facing of HIGH, and changes the place and the elbow.
 */
const above = (x: number, y: number): HandTo => ({ ...HIGH, at: [x, y, 0.16], bend: [0.2, -1, 0.2] })
const OPEN = { ...SHAPES.flat, parted: 5 }

/** One hand up with each hip; then both wave overhead, from side to side. */
const swayingHands = (): Beats =>
  Array.from({ length: SWAY.beats }, (_, i) => {
    // The hips swing the left one's way in the first beat, so the left hand leads on the even
    // ones.
    const left = i % 2 === 0
    const late = i >= SWAY.beats / 2
    // The leading hand takes the first target and the other one the second. From the fifth beat
    // both are overhead: the leader reaches out to 0.34 and the other comes higher and nearer the
    // middle, at 0.17, so the arms lean to one side together.
    const [out, over] = late ? [above(0.34, 1.51), above(0.17, 1.65)] : [HIGH, LOW]
    const fingers = (up: boolean) => (up || late ? OPEN : SHAPES.relaxed)
    // On the half beat, where the hips are at their farthest: 0.28, 0.84 and so on to 4.2. From
    // there to the next 0.28 is one more beat of 0.56, so the hands keep time across the seam.
    return [
      (i + 0.5) * SWAY.beat,
      {
        ...both(left ? out : over, left ? over : out),
        fingersL: fingers(left),
        fingersR: fingers(!left),
      },
    ]
  })

export const JOYFUL_SWAY: ClipOf<Act> = {
  id: 'joyful-sway',
  label: 'Happy dance',
  category: 'Dance',
  aliases: ['sway', 'happy dance', 'groove', '开心地跳', '摇摆', '扭一扭'],
  face: { smile: 1, channels: { mouthSmileLeft: 0.3, mouthSmileRight: 0.35, jawOpen: 0.08 } },
  motion: {
    seconds: SWAY.beat * SWAY.beats,
    fps: 25,
    loop: true,
    beats: swayingHands(),
    layers: [swaying, alive({ seconds: SWAY.beat * SWAY.beats, breaths: 2, depth: 0.5, loop: true })],
  },
}

const VICTORY: HandTo = {
  at: [0.265, 1.66, 0.11],
  // Elbows low enough for a narrow picture.
  bend: [0.6, -0.9, 0.5],
  facing: [
    [0.35, 1, 0.05],
    [-0.4, 0.1, 1],
  ],
}
/**
 * 0.13 lower and 0.06 further forward, with the same elbow and facing: going back and forth
 * between the two pumps the fists.
 */
const PUMPED: HandTo = { ...VICTORY, at: [0.265, 1.53, 0.17] }

/**
 * She dips to -11 first and shoots up to 4.5 in 0.38 seconds; the jump in her mood comes from that
 * contrast. The pumps then pair a low beat with a high one, to one side at 1.15 and 1.45 and to
 * the other at 1.8 and 2.1, and the heel on the unloaded side lifts. Only the place is taken from
 * g.grasps, with .to, because FISTS sets the fingers.
 */
export const VICTORY_CHEER: ClipOf<Act> = {
  id: 'victory-cheer',
  label: 'Victory cheer',
  category: 'Emotions',
  aliases: ['cheer', 'hooray', 'we won', 'celebrate', '欢呼', '赢了', '好耶', '庆祝'],
  face: { smile: 1, channels: { jawOpen: 0.35, mouthSmileLeft: 0.35, mouthSmileRight: 0.3 } },
  requiresFreeHands: true,
  motion: {
    seconds: 4,
    beats: [
      // It takes her a moment to believe it.
      [
        0.4,
        {
          ...both(g.grasps(0.15, 1.24, 0.22).to, g.grasps(0.14, 1.27, 0.23).to),
          ...FISTS,
          body: { y: -11, pitch: 10, z: -3 },
          spine: { pitch: 14 },
          head: { pitch: 8 },
        },
      ],
      [
        0.78,
        {
          ...both(VICTORY),
          body: { y: 4.5, pitch: -3, z: 0 },
          spine: { pitch: -12 },
          head: { pitch: -16, tilt: 4 },
          footL: { pitch: 26 },
          footR: { pitch: 28 },
        },
      ],
      [
        1.15,
        {
          ...both(PUMPED),
          body: { y: -4, x: -4, tilt: -4 },
          spine: { pitch: -5, tilt: 6 },
          head: { pitch: -8, tilt: -6 },
          footL: { pitch: 12 },
          footR: { pitch: 0 },
        },
      ],
      [
        1.45,
        {
          ...both({ ...VICTORY, at: [0.25, 1.68, 0.1] }, VICTORY),
          body: { y: -1, x: -4.5 },
          spine: { pitch: -12, tilt: 8 },
          head: { pitch: -15, tilt: -9 },
        },
      ],
      [
        1.8,
        {
          ...both(PUMPED),
          body: { y: -4, x: 4, tilt: 4 },
          spine: { pitch: -4, tilt: -6 },
          head: { pitch: -8, tilt: 6 },
          footL: { pitch: 0 },
          footR: { pitch: 14 },
        },
      ],
      [
        2.1,
        {
          ...both(VICTORY, { ...VICTORY, at: [0.25, 1.68, 0.1] }),
          body: { y: -1, x: 4.5 },
          spine: { pitch: -12, tilt: -8 },
          head: { pitch: -15, tilt: 9 },
        },
      ],
      // And down with it, laughing.
      [
        2.65,
        {
          ...both(g.grasps(0.16, 1.2, 0.25).to, g.grasps(0.15, 1.25, 0.26).to),
          ...FISTS,
          body: { y: -7, x: 1, pitch: 8, tilt: 0 },
          spine: { pitch: 14, tilt: 0 },
          head: { pitch: 4, tilt: -5 },
          footR: { pitch: 0 },
        },
      ],
      [
        3.05,
        {
          ...both(g.grasps(0.17, 1.16, 0.25).to, g.grasps(0.16, 1.21, 0.26).to),
          body: { y: -2, pitch: 1 },
          spine: { pitch: 2 },
          head: { pitch: -5, tilt: -7 },
        },
      ],
      [3.8, EASED],
    ],
    layers: [alive({ seconds: 4, breaths: 2, depth: 1.5 })],
  },
}

/** Up on the side of her head, the elbow high beside it: at her temple it would be a salute. */
const SCRATCHES: HandTo = {
  at: [0.245, 1.641, -0.02],
  bend: [1, 0.1, 0.1],
  facing: [
    [-0.8, 0.6, -0.05],
    [-0.6, -0.8, 0],
  ],
}
/** Curled over her hair, so that the tips scratch. */
const CLAW = {
  ...g.LOOSE,
  index: [18, 32, 22],
  middle: [20, 32, 22],
  ring: [22, 34, 24],
  pinky: [24, 36, 24],
}
/** When she scratches, seconds: what is this? She looks at it from the other side, and scratches on. */
const SCRATCHING = [
  [0.95, 1.85],
  [2.1, 2.85],
] as const
/**
 * One scratch there and back, in seconds: nearly four fit into the first spell.
 */
const STROKE = 0.24

/**
 * The beats repeat the times in SCRATCHING: the hand arrives at 0.95 as the first spell starts,
 * and SCRATCHES is given again at 2.85, where the second ends, so that it stays at her head until
 * then. Change both together, or she scratches the air. The beats at 0.52 and 3.15 lead the hand
 * out in front and to the side on its way up and down.
 */
export const CONFUSED: ClipOf<Act> = {
  id: 'confused-scratch',
  label: 'Scratch head',
  category: 'Gestures',
  aliases: ['scratch head', 'scratch your head', 'confused', 'puzzled', '挠头', '挠挠头', '困惑'],
  face: {
    surprise: 0.15,
    channels: { mouthPucker: 0.2, mouthFrownLeft: 0.25, browDownRight: 0.3, browOuterUpLeft: 0.5 },
  },
  requiresFreeHands: true,
  motion: {
    seconds: 4.4,
    beats: [
      [0.35, { head: { tilt: -5, turn: 4, pitch: 3 }, body: { x: 2 } }],
      [0.52, { handR: mirrored({ at: [0.36, 1.36, 0.2], bend: [0.9, -0.8, 0] }) }],
      [
        0.95,
        {
          handR: mirrored(SCRATCHES),
          fingersR: CLAW,
          head: { tilt: 10, turn: 5, pitch: 5 },
          body: { x: 4.5, tilt: 4, turn: 3 },
          spine: { tilt: -6, pitch: 1 },
          shoulderL: { up: 3 },
        },
      ],
      [1.85, { head: { tilt: 11, turn: 7, pitch: 4 } }],
      [2.2, { head: { tilt: 6, turn: -7, pitch: 3 } }],
      [
        2.85,
        {
          handR: mirrored(SCRATCHES),
          fingersR: CLAW,
          head: { tilt: 8, turn: -7, pitch: 4 },
          body: { x: 4.5, tilt: 4, turn: 3 },
          spine: { tilt: -6, pitch: 1 },
          shoulderL: { up: 3 },
        },
      ],
      // No idea.
      [3.15, { handR: mirrored({ at: [0.4, 1.34, 0.22], bend: [0.8, -1, -0.1] }) }],
      [
        3.45,
        {
          handR: mirrored(g.gives(0.31, 1.14, 0.23).to),
          fingersR: { ...SHAPES.flat, parted: 6 },
          head: { tilt: -9, turn: 0, pitch: 1 },
          shoulderL: { up: 9 },
          shoulderR: { up: 11 },
          body: { x: 0, tilt: 0, turn: 0 },
          spine: { tilt: 0, pitch: -2 },
        },
      ],
      [4.2, { handR: null, fingersR: null, shoulderL: { up: 0 }, shoulderR: { up: 0 }, head: { tilt: 0 } }],
    ],
    layers: [
      alive({ seconds: 4.4, breaths: 1 }),
      (time) => {
        // How much she scratches: it fades in and out over 0.15 seconds inside each spell. The
        // spells don't overlap, so the sum stays within 0 and 1, and at 1.95, between them, it is
        // 0.
        const on = SCRATCHING.reduce(
          (sum, [from, to]) => sum + ramp(time, from, from + 0.15) * (1 - ramp(time, to - 0.15, to)),
          0,
        )
        const stroke = on * Math.sin((2 * Math.PI * time) / STROKE)
        // Off centre, from 3.3 to -18.7 at full strength. The 0.7 is multiplied by on as well, so
        // the fingers go back to the plain CLAW between spells.
        const curl = 11 * (stroke - 0.7 * on)
        return {
          fingersR: { index0: curl, middle0: curl, ring0: curl, index1: curl, middle1: curl, ring1: curl },
          wristR: { bend: 5 * stroke },
          armR: { tilt: 1.5 * stroke },
        }
      },
    ],
  },
}

/**
 * Time in the air, seconds, and how fast that needs her to leave the floor, cm/s. She lands on a keyframe: between two
 * her feet would go through the floor.
 */
const FLIP = { leaves: 26 / 30, air: 19 / 30, pace: (981 * 19) / 30 / 2 }
/**
 * 26/30 + 19/30 = 1.5 seconds. The beats of the flip hang on these two times by fixed offsets: the
 * tuck ends 0.42 after she leaves and the next beat is 0.14 before she lands, so an air time under
 * 0.56 would put them out of order.
 */
const LANDS = FLIP.leaves + FLIP.air

const feet = (channels: Beat['footL']): Beat => ({ footL: channels, footR: channels })

const SWUNG_BACK: HandTo = { at: [0.27, 0.98, -0.3], bend: [0.5, 0.2, -1] }
/**
 * A waypoint in front of her, between the swing back and the reach up.
 */
const SWINGS_BY: HandTo = { at: [0.3, 1.0, 0.3], bend: [0.8, -0.2, -0.8] }
const REACHES_UP: HandTo = {
  at: [0.19, 1.86, 0.06],
  bend: [1, 0, 0.2],
  facing: [
    [0, 1, 0],
    [-0.3, 0, 1],
  ],
}
/** At her shins while she is tucked in. */
const TUCKED: HandTo = { at: [0.265, 1.0, 0.39], bend: [1, 0, -0.4] }

/**
 * Where body has a list, the first number is the value and the rest are speeds: she leaves the
 * floor at FLIP.pace, about 311 cm/s, and comes down with the same, which is what a free fall of
 * 19/30 seconds asks for. Pitch runs on backwards, from -12 through -345 to -360, and has to end
 * there: a 0 would unwind the whole turn. The feet have carry 0 on the floor and 1 in the tuck,
 * and go back to 0 exactly at LANDS. A crouch of -24 comes before the jump and again 0.2 seconds
 * after landing.
 */
export const BACKFLIP: ClipOf<Act> = {
  id: 'backflip',
  label: 'Backflip',
  category: 'Tricks',
  aliases: ['back flip', 'somersault', 'do a flip', '后空翻', '翻跟头'],
  face: { smile: 0.5 },
  requiresFreeHands: true,
  motion: {
    seconds: 3,
    beats: [
      [
        0.44,
        {
          ...both(SWUNG_BACK),
          body: { y: -24, z: -7, pitch: 26 },
          spine: { pitch: 12 },
          head: { pitch: -6 },
        },
      ],
      [0.64, both(SWINGS_BY)],
      // The arms pull her up, the knees follow, and only then the hips go over.
      [
        FLIP.leaves,
        {
          ...feet({ carry: 0, y: 0, z: 0, pitch: 42, free: 0, low: 0 }),
          body: { y: [5, FLIP.pace, FLIP.pace], z: 0, pitch: [-12, -190] },
          spine: { pitch: -12 },
          head: { pitch: -10, follow: 0 },
        },
      ],
      [FLIP.leaves + 0.07, both(REACHES_UP)],
      [FLIP.leaves + 0.16, { body: { pitch: -48 } }],
      [FLIP.leaves + 0.16, { head: { follow: 0.7, pitch: 0 } }],
      [FLIP.leaves + 0.26, feet({ carry: 1, free: 1, low: 0.6 })],
      [
        FLIP.leaves + 0.32,
        { ...both(TUCKED), ...feet({ carry: 1, y: 54, z: 22, pitch: 30 }), spine: { pitch: 28 } },
      ],
      [
        FLIP.leaves + 0.42,
        { ...both(TUCKED), ...feet({ carry: 1, y: 53, z: 22, pitch: 30 }), spine: { pitch: 26 } },
      ],
      [LANDS - 0.14, { head: { follow: 0.7 } }],
      [LANDS - 0.12, feet({ carry: 1, y: 40, z: 44, pitch: 14, free: 1, low: 0.6 })],
      [
        LANDS,
        {
          ...both({ at: [0.36, 1.3, 0.3], bend: [0.7, -0.8, -0.3] }),
          ...feet({ carry: 0, y: 0, z: 0, pitch: 8, free: 0, low: 0 }),
          body: { y: [-5, -FLIP.pace, -160], pitch: [-345, -120] },
          spine: { pitch: 14 },
          head: { follow: 0 },
        },
      ],
      [LANDS + 0.1, feet({ carry: 0, y: 0, pitch: 0 })],
      [
        LANDS + 0.2,
        {
          ...both({ at: [0.38, 1.1, 0.3], bend: [0.6, -0.6, -0.6] }),
          body: { y: -24, z: -5, pitch: -334 },
          spine: { pitch: 12 },
          head: { pitch: -4 },
        },
      ],
      // There!
      [
        LANDS + 0.62,
        {
          ...both({
            at: [0.38, 1.5, 0.14],
            bend: [1, -0.7, 0],
            facing: [
              [0.6, 0.9, 0.1],
              [-0.2, 0.3, 1],
            ],
          }),
          fingersL: { ...SHAPES.flat, parted: 6 },
          fingersR: { ...SHAPES.flat, parted: 6 },
          body: { y: 0.5, z: 0, pitch: -361 },
          spine: { pitch: -7 },
          head: { pitch: -6, tilt: 6 },
        },
      ],
      [
        LANDS + 0.9,
        {
          ...both({
            at: [0.37, 1.48, 0.16],
            bend: [1, -0.7, 0],
            facing: [
              [0.6, 0.9, 0.1],
              [-0.2, 0.3, 1],
            ],
          }),
          body: { pitch: -360 },
          spine: { pitch: -6 },
        },
      ],
      [2.85, EASED],
      [3, { body: { pitch: -360 } }],
    ],
    layers: [alive({ seconds: 3, breaths: 1, depth: 1.4 })],
  },
}
