/*
 * Defines clips in which she answers someone: agreeing, listening, refusing with a wagging finger
 * and shrugging. Each one hands speech a pose where the hands wait, a list of timed strokes and
 * the figures for her breathing, and gets back a finished Act. The waiting pose passed first must
 * be the one that the strokes lead back to, and they get there before the clip's last second
 * fraction runs out, as at 5.3 of 6. The finger's swing is too quick to write as strokes, so it is
 * a function of time, added as an extra layer.
 */
import { ramp } from '../../motion/curve'
import type { ClipOf } from '../../motion/library'
import type { Layer } from '../../motion/pose'
import type { Act } from '../../person/acting/act'
import * as g from './gestures'
import { speech } from './speech'

/** "Yes, yes, yes": her head says it before a hand moves, and goes on saying it. */
export const AGREE: ClipOf<Act> = {
  id: 'agree-gesture',
  label: 'Agree',
  category: 'Talking',
  aliases: ['agree', 'agree with me', '同意', '赞成'],
  face: { smile: 0.7 },
  motion: speech(
    g.waiting,
    [
      [0.55, { nod: 22, spine: { pitch: 2 }, body: { z: 1 } }],
      [1.1, { nod: 18 }],
      [1.6, { nod: 13, head: { tilt: 4 } }],
      // "That's exactly it."
      [2.25, { right: g.offers(0.21, 1.15, 0.28), nod: 16, spine: { pitch: 4 }, head: { tilt: 5 } }],
      [
        2.95,
        {
          left: g.offers(0.23, 1.1, 0.26),
          right: g.gives(0.26, 1.15, 0.29),
          nod: 16,
          body: { x: 2, tilt: 2 },
          spine: { tilt: -3 },
          head: { tilt: -5 },
        },
      ],
      [3.6, { right: g.ready(0.12, 1.12, 0.25), nod: 12 }],
      // "Me too."
      [
        4.3,
        {
          left: g.waiting.left,
          right: g.heart,
          nod: 14,
          body: { x: -1, tilt: -1 },
          spine: { tilt: 2, pitch: 3 },
          head: { tilt: 7 },
        },
      ],
      [
        5.3,
        {
          right: g.waiting.right,
          nod: 9,
          spine: { pitch: 0, tilt: 0 },
          body: { x: 0, z: 0, tilt: 0 },
          head: { tilt: 0 },
        },
      ],
    ],
    { seconds: 6, breaths: 2, depth: 0.8 },
  ),
}

/** She lends an ear, with folded hands, and takes in what she hears: "mhm … yes, I see". */
export const LISTENING: ClipOf<Act> = {
  id: 'listening-gesture',
  label: 'Listen',
  category: 'Gestures',
  aliases: ['listen', 'tilt head', '听我说', '歪头', '歪歪头'],
  face: { smile: 0.25 },
  motion: speech(
    g.waiting,
    [
      [
        0.75,
        {
          head: { tilt: 11, turn: 17, pitch: 3 },
          spine: { pitch: 6, tilt: 2, turn: 5 },
          body: { z: 1.5, x: 1.5, tilt: 2 },
        },
      ],
      [1.5, { ...g.pressed, nod: 8 }],
      [2.2, { ...g.waiting, nod: 7 }],
      [2.9, { ...g.pressed, head: { tilt: 12, turn: 14, pitch: 4 } }],
      // Back to who speaks, and over to the other side.
      [
        3.7,
        {
          ...g.waiting,
          head: { tilt: -9, turn: -3, pitch: 1 },
          spine: { pitch: 5, tilt: -2, turn: 0 },
          body: { x: -1.5, tilt: -2 },
        },
      ],
      [4.45, { ...g.pressed, nod: 10 }],
      [5.1, { ...g.waiting, nod: 8 }],
      [5.75, { ...g.pressed, head: { tilt: -8, turn: -2, pitch: 2 } }],
      [
        6.6,
        {
          ...g.waiting,
          spine: { pitch: 0, tilt: 0 },
          body: { x: 0, z: 0, tilt: 0 },
          head: { tilt: 0, turn: 0, pitch: 0 },
        },
      ],
    ],
    { seconds: 7.5, breaths: 2 },
  ),
}

/** The finger, raised beside her where it stands out, swings from side to side, and her head with it. */
const wagging =
  (spans: readonly (readonly [from: number, to: number])[]): Layer =>
  (time) => {
    // How strongly she wags, from 0 outside the spans to 1 inside, with a quarter of a second to
    // fade in and out. For the span 0.7 to 2.8 it is full from 0.95 to 2.55. The spans are summed
    // without a cap, so they mustn't overlap, or the swing would grow beyond its width; one
    // shorter than half a second wouldn't reach full strength.
    const on = spans.reduce((sum, [a, b]) => sum + ramp(time, a, a + 0.25) * (1 - ramp(time, b - 0.25, b)), 0)
    // One swing takes 0.48 seconds, and late is in seconds, so -0.04 makes the arm lead the wrist
    // by a twelfth of a cycle. The phase counts from the start of the clip, not of the span: at
    // 0.7 the sine is already about 0.26, and without the fade the wrist would jump by 6.5. The
    // head has its own sine because it turns at half this pace.
    const swing = (late: number) => on * Math.sin((2 * Math.PI * (time - late)) / 0.48)
    return {
      wristR: { side: 25 * swing(0) },
      armR: { twist: 5 * swing(-0.04) },
      head: { turn: 7 * on * Math.sin((2 * Math.PI * time) / 0.96) },
    }
  }

/**
 * The spans given to wagging are tied to the strokes by their times alone: the first begins just
 * after the hand is raised at 0.6 and ends at 2.8, before the jab at 3.15, and the second begins
 * with the raise at 5.8 and is over before the hand goes back at 7.4. Move a stroke and its span
 * has to move too, or the wrist would swing during a jab.
 */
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

/**
 * With 17, shrugs lifts the left shoulder by 17 and the right by 18.7, so that the two don't match
 * exactly. They come down through shrugs(0) at 2.15; the last stroke doesn't name the shoulders,
 * so that call can't be dropped. With a single breath, alive rounds sway and finger play to one
 * cycle each, and all three last the full 3.5 seconds.
 */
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
        0.65,
        {
          left: g.empty(0.5, 1.1, 0.2),
          right: g.empty(0.52, 1.12, 0.2),
          ...shrugs(17),
          head: { tilt: 12, pitch: -2 },
          spine: { pitch: -3 },
          body: { x: -3, tilt: -2 },
        },
      ],
      // "Who knows!"
      [
        1.35,
        {
          left: g.empty(0.68, 1.03, 0.16),
          right: g.empty(0.7, 1.05, 0.16),
          ...shrugs(16),
          head: { tilt: 14, pitch: -3 },
        },
      ],
      [
        2.15,
        {
          left: g.weighs(0.17, 1.06, 0.24),
          right: g.weighs(0.18, 1.07, 0.25),
          hit: 0.5,
          ...shrugs(0),
          head: { tilt: 4, pitch: 2 },
          spine: { pitch: 2 },
        },
      ],
      [2.9, { ...g.waiting, spine: { pitch: 0 }, body: { x: 0, tilt: 0 }, head: { tilt: 0, pitch: 0 } }],
    ],
    { seconds: 3.5, breaths: 1 },
  ),
}
