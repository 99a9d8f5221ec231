import type { FaceMove } from '../person/face-shapes'
import { cheek, lips } from '../person/face-strokes'
import { FEELINGS } from './feelings'

/** Everything her face can do. */
export const FACE: Readonly<Record<string, FaceMove>> = {
  eyeBlinkLeft: { lids: { closed: 1 } },
  // The brows go up with the lids: with her inner brows alone raised, a surprise would look worried.
  eyeWideLeft: {
    wornAt: 0.6,
    lids: { upper: 14.4, lower: 10.8 },
    brow: [
      [0, 1, 0],
      [0, 6, 0],
      [0, 9, 0],
    ],
  },
  // A happy look only hints at it: its lower lid must rise enough to be seen from there on.
  eyeSquintLeft: {
    wornAt: 0.6,
    lids: { upper: 9, lower: 2 },
    pushes: [{ at: [38, -16], reach: [15, 8], move: [0, 5, 3.4] }],
  },
  eyeLookUpLeft: { lids: { upper: 11.6, lower: 8.9 } },
  eyeLookDownLeft: { lids: { upper: 7.6, lower: 9.8 } },
  eyeLookInLeft: { pushes: [{ at: [22, -3], reach: [9, 9], move: [0, 0, 0.5] }] },
  eyeLookOutLeft: { pushes: [{ at: [48, -3], reach: [9, 9], move: [0, 0, 0.5] }] },
  browDownLeft: {
    wornAt: 0.55,
    brow: [
      [-4, -10.5, 2.8],
      [-0.8, -5, 1.4],
      [0.4, 2.5, 0],
    ],
  },
  browInnerUp: {
    wornAt: 0.65,
    brow: [
      [-1, 10.5, 0.6],
      [0, 3, 0.2],
      [0, -3, 0],
    ],
  },
  browOuterUpLeft: {
    brow: [
      [0, 5, 0],
      [0, 11.5, 0],
      [0.6, 10.5, 0],
    ],
  },
  cheekSquintLeft: {
    wornAt: 0.55,
    lids: { lower: 6 },
    pushes: [{ at: [41, -22], reach: [15, 11], move: [0.4, 3.4, 1.8] }],
  },
  noseSneerLeft: {
    // The lower lip comes along: parted, they would show a jagged slit of teeth into the corners.
    lips: lips([0.4, 1.6, 0], [0, 3.6, 0.8], [0, 3.7, 0.5]),
    lids: { lower: 7 },
    pushes: [
      { at: [9, -31], reach: [7, 9], move: [1, 4.2, 0.8] },
      { at: [15, -45], reach: [11, 7], move: [0.5, 2.4, 1.2] },
      { at: [17, -36], reach: [4, 6], move: [0, 0.6, -1.8] },
      { at: [30, -14], reach: [12, 8], move: [0, 2.4, 1.6] },
      { at: [8, 12], reach: [9, 9], move: [-1, -4, 1.4] },
    ],
  },
  mouthSmileLeft: {
    wornAt: 0.56,
    lids: { lower: 8.2 },
    lips: lips([5.8, 6.2, -4.4], [0, -0.3, -0.5], [0, 0, -0.4], 1.8),
    pushes: cheek(1.1),
  },
  mouthFrownLeft: {
    lips: lips([1.4, -11, -2], [0, 1.8, 0.3], [0, 2.8, 1.4], 1.9),
    pushes: [
      { at: [10, -84], reach: [13, 8], move: [0, 2.8, 2] },
      { at: [27, -60], reach: [5, 8], move: [0, 0, -1.8] },
    ],
  },
  mouthPressLeft: {
    roll: [0.9, 0.9],
    lips: lips([8, -3.6, -5], [0, 0, -0.8], [0, 0.8, -0.8], 2),
    pushes: [{ at: [28, -50], reach: [4, 6], move: [0, 0, -2.2] }],
  },
  mouthStretchLeft: { lips: lips([5.4, -1.2, -3.4], [0, 0, -0.8], [0, -0.5, -0.8]) },
  jawOpen: {
    jaw: 21,
    teeth: 8,
    tongue: [0, -16, 4],
    lips: lips([-11, -4, -1], [0, 3.4, 1.6], [0, -3.4, 1], 1.1),
  },
  mouthClose: { lips: lips([0, 0, 0], [0, -0.5, -0.5], [0, 0.6, -0.5]) },
  mouthFunnel: { jaw: 3, tongue: [0, -12, 0], lips: lips([-7.4, -1, 4], [0, 2, 6], [0, -2.4, 6]) },
  // Her looks and clips only ever hint at it, pondering: so one brow goes up with it.
  mouthPucker: {
    wornAt: 0.42,
    with: { browOuterUpLeft: 0.87, browDownRight: 0.5 },
    lips: lips([-6.5, -0.5, 3], [0, 0.1, 4.7], [0, -0.1, 4.4]),
  },
  mouthRollLower: { roll: [0, 0.9], lips: lips([0, 0, 0], [0, 0.5, 0.2], [0, 0.7, -0.8]) },
  tongueOut: { jaw: 10, tongue: [0, -5, 36], lips: lips([-1, -0.8, 0], [0, 0.8, 0.4], [0, -0.6, 0.8]) },

  ...FEELINGS,

  viseme_PP: { roll: [0.4, 0.4], lips: lips([-0.4, 0.2, -0.4], [0, -0.5, 0.2], [0, 1, 0.1]) },
  viseme_FF: {
    jaw: 1.2,
    teeth: 5.6,
    tongue: [0, -12, 0],
    lips: lips([0.6, 0, -0.6], [0, 1.7, 0.8], [0, 1.9, -1.2]),
  },
  viseme_TH: {
    jaw: 5,
    teeth: 4.6,
    tongue: [0, -3, 17],
    lips: lips([0.8, -0.6, -0.6], [0, 0.9, 0.2], [0, -0.2, 0.2]),
  },
  viseme_DD: {
    jaw: 5,
    teeth: 6,
    tongue: [0, -3, 4],
    lips: lips([1, -0.6, -0.8], [0, 0.9, 0], [0, -0.4, 0]),
  },
  viseme_kk: { jaw: 7, teeth: 6, tongue: [0, -9, -4], lips: lips([0, -0.8, 0], [0, 0.9, 0], [0, -0.3, 0]) },
  viseme_CH: {
    jaw: 3.5,
    teeth: 6,
    tongue: [0, -12, 0],
    lips: lips([-4.6, -0.6, 3], [0, 2.1, 4.2], [0, -1.9, 4.4]),
  },
  viseme_SS: {
    jaw: 2.4,
    teeth: 6.4,
    tongue: [0, -12, 0],
    lips: lips([3, 0, -2], [0, 1.2, -0.4], [0, -0.8, -0.4]),
  },
  viseme_nn: {
    jaw: 4,
    teeth: 5.6,
    tongue: [0, -3, 3],
    lips: lips([0.6, -0.4, -0.5], [0, 0.8, 0], [0, -0.3, 0]),
  },
  viseme_RR: {
    jaw: 4.5,
    teeth: 5.4,
    tongue: [0, -9, -2],
    lips: lips([-4.2, -0.8, 2.4], [0, 1.3, 3.4], [0, -1, 3.4]),
  },
  viseme_aa: {
    jaw: 14,
    teeth: 7.6,
    tongue: [0, -6, 9],
    lips: lips([-2.4, -2.6, -4.5], [0, 1.8, 0.3], [0, -0.4, -0.5], 1.1),
  },
  viseme_E: {
    jaw: 7.5,
    teeth: 7.2,
    tongue: [0, -4, 4],
    lips: lips([3.2, 0.2, -3.4], [0, 1.5, -0.4], [0, -0.7, -0.4]),
  },
  viseme_I: {
    jaw: 4.5,
    teeth: 6.4,
    tongue: [0, -12, 0],
    lips: lips([4.4, 1, -3], [0, 1.4, -0.5], [0, -0.8, -0.5]),
  },
  viseme_O: {
    jaw: 9,
    teeth: 6.6,
    tongue: [0, -5, 2],
    lips: lips([-7, -2.6, 3.4], [0, 0.2, 5], [0, -0.8, 4.6]),
  },
  viseme_U: {
    jaw: 3.4,
    teeth: 5.6,
    tongue: [0, -8, 4],
    lips: lips([-8.6, -1.4, 4.8], [0, -1.2, 7], [0, -0.8, 6.6], 1.6, 1.2),
  },
}
