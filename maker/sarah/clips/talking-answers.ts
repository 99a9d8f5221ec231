import { ramp } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import type { Act } from '../../person/acting/act'
import * as g from './gestures'
import { speech } from './speech'

export const AGREE: ClipOf<Act> = {
  id: 'agree-gesture',
  label: 'Agree',
  category: 'Talking',
  aliases: ['agree', 'agree with me', '同意', '赞成'],
  face: { smile: 0.7 },
  motion: speech(
    g.waiting,
    [
      // "Yes … yes!" The head begins, the hands join in.
      [0.5, { head: { pitch: -6 }, spine: { pitch: -2 } }],
      [
        0.8,
        { right: g.ready(0.13, 1.12, 0.24), hit: 2, head: { pitch: 0 }, spine: { pitch: 4 }, body: { z: 1 } },
      ],
      [1.35, { right: g.offers(0.21, 1.15, 0.28), hit: 1.9, head: { tilt: 5 } }],
      // "That's exactly it."
      [2, { right: g.picks(0.16, 1.25, 0.27), hit: 0.4, spine: { pitch: 0 }, head: { pitch: -3, tilt: 2 } }],
      [2.55, { right: g.picks(0.17, 1.14, 0.32), hit: 1.8, spine: { pitch: 6 }, head: { pitch: 0 } }],
      [
        3.25,
        {
          left: g.offers(0.25, 1.12, 0.26),
          right: g.gives(0.28, 1.15, 0.28),
          hit: 1.2,
          body: { x: 3, tilt: 3 },
          spine: { pitch: 1, tilt: -4 },
          head: { tilt: -6 },
        },
      ],
      [
        4.05,
        { left: g.ready(0.12, 1.08, 0.23), right: g.ready(0.12, 1.11, 0.25), hit: 1.5, head: { tilt: 0 } },
      ],
      [
        4.75,
        {
          left: g.gives(0.28, 1.12, 0.27),
          hit: 1.3,
          spine: { turn: 6, pitch: 3 },
          head: { turn: 5, tilt: -4 },
        },
      ],
      // "Me too."
      [
        5.5,
        {
          right: g.heart,
          left: g.ready(0.16, 1.08, 0.22),
          hit: 0.8,
          body: { x: -2, tilt: -2 },
          spine: { turn: 0, tilt: 2, pitch: 2 },
          head: { turn: 0, tilt: 8 },
        },
      ],
      [6.3, { right: g.gives(0.25, 1.14, 0.3), hit: 1.7, spine: { pitch: 4 }, head: { tilt: 4 } }],
      [7.3, { left: g.waiting.left, hit: 0.8, head: { tilt: 2 } }],
      [
        7.8,
        {
          right: g.waiting.right,
          spine: { pitch: 0, tilt: 0 },
          body: { x: 0, z: 0, tilt: 0 },
          head: { tilt: 0 },
        },
      ],
    ],
    { seconds: 8.5, breaths: 3, depth: 0.8 },
  ),
}

/** "Mhm … yes, I see": she leans towards somebody, and answers softly. */
export const LISTENING: ClipOf<Act> = {
  id: 'listening-gesture',
  label: 'Listen',
  category: 'Gestures',
  aliases: ['listen', 'tilt head', '听我说', '歪头', '歪歪头'],
  face: { smile: 0.25 },
  motion: speech(
    g.waiting,
    [
      [0.6, { head: { pitch: -1, tilt: 8, turn: -3 }, spine: { pitch: 4, tilt: 2 }, body: { z: 1 } }],
      [1, { left: g.ready(0.06, 1.07, 0.23), right: g.ready(0.08, 1.09, 0.245), hit: 1.2 }],
      [1.75, { hit: 0.9, right: g.weighs(0.13, 1.1, 0.26), head: { tilt: 9 } }],
      [
        2.6,
        {
          right: g.ready(0.08, 1.08, 0.245),
          head: { pitch: 2, tilt: 4, turn: 6 },
          body: { x: 1.2, tilt: 2.4 },
          spine: { tilt: -2 },
        },
      ],
      // "That must have been hard."
      [3.4, { right: g.heart, hit: 0.8, head: { pitch: 3, tilt: -6, turn: 2 }, spine: { pitch: 6 } }],
      [4.25, { right: g.offers(0.18, 1.13, 0.29), hit: 0.7, head: { pitch: 0, tilt: -8 } }],
      [
        5.05,
        {
          right: g.ready(0.1, 1.08, 0.25),
          left: g.weighs(0.12, 1.09, 0.25),
          hit: 0.5,
          head: { tilt: -3, turn: 0 },
        },
      ],
      [
        5.9,
        {
          left: g.offers(0.2, 1.1, 0.28),
          hit: 0.7,
          spine: { turn: 5, pitch: 4 },
          body: { x: -1, tilt: -1.6 },
          head: { tilt: 4, turn: 3 },
        },
      ],
      [
        6.75,
        {
          left: g.ready(0.07, 1.07, 0.23),
          right: g.ready(0.08, 1.08, 0.24),
          hit: 1,
          spine: { turn: 0, tilt: 2 },
          head: { tilt: 8, turn: -2 },
        },
      ],
      [7.5, { hit: 1.1 }],
      [
        8.2,
        {
          left: g.waiting.left,
          right: g.waiting.right,
          spine: { pitch: 0, tilt: 0 },
          body: { x: 0, z: 0, tilt: 0 },
          head: { tilt: 0, turn: 0 },
        },
      ],
    ],
    { seconds: 9.5, breaths: 3 },
  ),
}

/** The finger, raised beside her where it stands out, swings from side to side, and her head with it. */
const wagging =
  (spans: readonly (readonly [from: number, to: number])[]): Layer =>
  (time) => {
    const on = spans.reduce((sum, [a, b]) => sum + ramp(time, a, a + 0.25) * (1 - ramp(time, b - 0.25, b)), 0)
    const swing = (late: number) => on * Math.sin((2 * Math.PI * (time - late)) / 0.48)
    return {
      wristR: { side: 25 * swing(0) },
      armR: { twist: 5 * swing(-0.04) },
      head: { turn: 7 * on * Math.sin((2 * Math.PI * time) / 0.96) },
    }
  }

export const FINGER_WAG: ClipOf<Act> = {
  id: 'finger-wag-no',
  label: 'Finger wag: no',
  category: 'Talking',
  aliases: ['no no no', 'wag your finger', 'say no', '不行', '不可以', '摇手指'],
  face: { smile: 0.1, channels: { browDownLeft: 0.25, browOuterUpRight: 0.3, mouthPressLeft: 0.2 } },
  motion: speech(
    g.oneWaits,
    [
      [
        0.6,
        {
          right: g.raises(0.33, 1.38, 0.2),
          body: { x: 4, tilt: 4 },
          spine: { tilt: -5, pitch: 3 },
          head: { tilt: 4, pitch: 3 },
        },
      ],
      // The hand stays up: fingers loosen whenever it travels.
      [1.25, { hit: 0.7 }],
      [1.85, { hit: 0.6 }],
      [2.45, { hit: 0.7 }],
      // "I told you."
      [
        3.15,
        {
          right: g.jabs(0.18, 1.2, 0.37),
          left: g.hip,
          hit: 1.2,
          spine: { pitch: 6, turn: 6 },
          head: { tilt: -3, pitch: 0 },
        },
      ],
      [
        3.8,
        {
          right: g.raises(0.33, 1.36, 0.21),
          hit: 0.4,
          spine: { pitch: 1, turn: 0 },
          head: { pitch: -3, tilt: 5 },
        },
      ],
      [4.45, { right: g.parts(0.12, 1.18, 0.3), hit: 0.9, spine: { turn: 7 }, head: { tilt: 0, turn: 8 } }],
      [
        5.05,
        { right: g.calms(0.4, 1.15, 0.24), hit: 1.2, spine: { turn: -6 }, head: { turn: -9, pitch: 0 } },
      ],
      // "So: no."
      [
        5.8,
        {
          right: g.raises(0.32, 1.37, 0.21),
          hit: 0.4,
          spine: { turn: 0, pitch: 3 },
          head: { turn: 0, tilt: 5, pitch: 2 },
        },
      ],
      [6.45, { hit: 0.7, left: g.hip }],
      [
        7.4,
        {
          right: g.oneWaits.right,
          left: g.oneWaits.left,
          head: { tilt: 0, pitch: 0 },
          spine: { pitch: 0, tilt: 0 },
          body: { x: 0, tilt: 0 },
        },
      ],
    ],
    { seconds: 8.25, breaths: 3, depth: 0.8 },
    {
      layers: [
        wagging([
          [0.7, 2.8],
          [5.8, 7],
        ]),
      ],
    },
  ),
}

/** Shoulders up to the ears, and let go again. */
const shrugs = (up: number) => ({
  shoulderL: { up, ahead: up / 4 },
  shoulderR: { up: up * 1.1, ahead: up / 4 },
})

export const SHRUG: ClipOf<Act> = {
  id: 'shrug',
  label: 'Shrug',
  category: 'Gestures',
  aliases: ['shrug', 'shrug your shoulders', '耸肩', '耸耸肩'],
  face: {
    smile: 0.15,
    channels: {
      browInnerUp: 0.4,
      mouthPressLeft: 0.3,
      mouthPressRight: 0.3,
      mouthFrownLeft: 0.2,
      mouthFrownRight: 0.2,
    },
  },
  motion: speech(
    g.waiting,
    [
      [
        0.75,
        {
          left: g.offers(0.25, 1.1, 0.25),
          right: g.offers(0.27, 1.13, 0.25),
          ...shrugs(15),
          head: { tilt: 11, pitch: -2 },
          spine: { pitch: -3 },
          body: { x: -3, tilt: -2 },
        },
      ],
      [
        1.45,
        {
          left: g.shows(0.31, 1.07, 0.2),
          right: g.shows(0.33, 1.1, 0.2),
          ...shrugs(14),
          head: { tilt: 13 },
        },
      ],
      [
        2.1,
        {
          left: g.weighs(0.17, 1.08, 0.24),
          right: g.weighs(0.18, 1.1, 0.25),
          hit: 0.4,
          ...shrugs(0),
          head: { tilt: 3, pitch: 2 },
          spine: { pitch: 3 },
        },
      ],
      // "Maybe this, maybe that."
      [
        2.8,
        {
          left: g.weighs(0.25, 1.2, 0.26),
          right: g.weighs(0.21, 1.07, 0.25),
          body: { x: 3, tilt: 3 },
          spine: { tilt: 3 },
          head: { tilt: 8, turn: 8, pitch: 0 },
        },
      ],
      [
        3.5,
        {
          left: g.weighs(0.23, 1.08, 0.26),
          right: g.weighs(0.25, 1.21, 0.26),
          body: { x: -3, tilt: -3 },
          spine: { tilt: -3 },
          head: { tilt: -8, turn: -8 },
        },
      ],
      [
        4.2,
        {
          left: g.weighs(0.24, 1.18, 0.26),
          right: g.weighs(0.21, 1.08, 0.25),
          body: { x: 1 },
          head: { tilt: 5, turn: 4 },
        },
      ],
      // "Who knows!"
      [
        4.95,
        {
          left: g.shows(0.29, 1.06, 0.21),
          right: g.shows(0.32, 1.05, 0.2),
          ...shrugs(17),
          spine: { tilt: 0, pitch: -4 },
          body: { x: 2, tilt: 1 },
          head: { tilt: -12, turn: 0, pitch: -4 },
        },
      ],
      [
        5.75,
        {
          left: g.gives(0.31, 1.1, 0.22),
          right: g.gives(0.29, 1.08, 0.23),
          ...shrugs(14),
          head: { tilt: -13, pitch: -2 },
        },
      ],
      [
        6.5,
        {
          left: g.waiting.left,
          right: g.offers(0.23, 1.1, 0.24),
          ...shrugs(0),
          hit: 0.5,
          spine: { pitch: 2 },
          head: { tilt: -4, pitch: 2 },
        },
      ],
      [
        7.4,
        { right: g.waiting.right, spine: { pitch: 0 }, body: { x: 0, tilt: 0 }, head: { tilt: 0, pitch: 0 } },
      ],
    ],
    { seconds: 8, breaths: 2 },
  ),
}
