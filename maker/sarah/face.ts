import type { Vec3 } from '../forms/vec3'
import type { FaceMove } from '../person/face-shapes'

/** A lip as an arch: 1 in the middle, 0 at the corner. */
const bow = (share: number) => Math.sqrt(Math.max(0, 1 - share * share))

/**
 * Lips by the way of the corner and of the middle of each lip; the arch between them is filled in.
 * Millimetres: out, up, forward.
 */
function lips(corner: Vec3, upper: Vec3, lower: Vec3, late = 1.6) {
  return (share: number, isUpper: boolean): Vec3 => {
    const middle = isUpper ? upper : lower
    const [c, m] = [share ** late, bow(share)]
    return [corner[0] * share ** 1.1, corner[1] * c + middle[1] * m, corner[2] * c + middle[2] * m]
  }
}

const RAISED_CHEEK = { at: [42, -26], reach: [15, 12], move: [1, 3.8, 3.4] } as const
/** The fold from the nose to the corner of the mouth, which makes a smile more than a bent line. */
const SMILE_FOLD = [
  { at: [21, -41], reach: [4, 6.5], move: [0.4, 0.4, -2.6] },
  { at: [28, -50], reach: [4.5, 7], move: [0.6, 0.4, -2.6] },
] as const

/** Everything her face can do, at full weight. */
export const FACE: Readonly<Record<string, FaceMove>> = {
  eyeBlinkLeft: { lids: { closed: 1 } },
  eyeWideLeft: { lids: { upper: 13.6, lower: 10.4 } },
  eyeSquintLeft: {
    lids: { upper: 8, lower: 2.6 },
    pushes: [{ at: [38, -15], reach: [14, 7], move: [0, 2.8, 1.6] }],
  },
  eyeLookUpLeft: { lids: { upper: 11.6, lower: 8.9 } },
  eyeLookDownLeft: { lids: { upper: 7.6, lower: 9.8 } },
  eyeLookInLeft: { pushes: [{ at: [22, -3], reach: [9, 9], move: [0, 0, 0.5] }] },
  eyeLookOutLeft: { pushes: [{ at: [48, -3], reach: [9, 9], move: [0, 0, 0.5] }] },
  browDownLeft: {
    pushes: [
      { at: [16, 20], reach: [14, 12], move: [-4.2, -10, 2.6] },
      { at: [42, 24], reach: [15, 10], move: [-0.8, -3.6, 0.8] },
    ],
  },
  browInnerUp: { pushes: [{ at: [13, 22], reach: [15, 14], move: [-1, 8.4, 0.6] }] },
  browOuterUpLeft: { pushes: [{ at: [43, 24], reach: [17, 13], move: [0.4, 9, 0.2] }] },
  cheekSquintLeft: { lids: { lower: 7.6 }, pushes: [{ ...RAISED_CHEEK, move: [0.4, 3.2, 2.2] }] },
  noseSneerLeft: {
    lips: lips([0.2, 1.2, 0], [0, 2.6, 0.6], [0, 0, 0]),
    pushes: [
      { at: [9, -31], reach: [7, 9], move: [0.8, 3.4, 0.6] },
      { at: [15, -45], reach: [11, 7], move: [0.5, 2, 1] },
      { at: [30, -14], reach: [12, 8], move: [0, 2, 1.2] },
      { at: [8, 12], reach: [9, 9], move: [-1, -3.4, 1.2] },
    ],
  },
  mouthSmileLeft: {
    lids: { lower: 8.6 },
    roll: [0.2, 0.16],
    lips: lips([6.4, 5.2, -5], [0, 0, -1], [0, 0, -1], 2.1),
    pushes: [RAISED_CHEEK, ...SMILE_FOLD],
  },
  mouthFrownLeft: {
    lips: lips([0.2, -7.4, -1.2], [0, 0.8, 0], [0, 1.4, 0.6], 1.9),
    pushes: [{ at: [10, -84], reach: [13, 8], move: [0, 2.2, 1.4] }],
  },
  mouthPressLeft: { roll: [0.75, 0.8], lips: lips([2, -0.8, -1.6], [0, 0, -0.6], [0, 0, -0.6]) },
  mouthStretchLeft: { lips: lips([5.4, -1.2, -3.4], [0, 0, -0.8], [0, -0.5, -0.8]) },
  jawOpen: { jaw: 19, lips: lips([-3, -2.6, 0.4], [0, 0.8, 0.2], [0, -0.4, -0.4], 2) },
  mouthClose: { lips: lips([0, 0, 0], [0, -0.5, -0.5], [0, 0.6, -0.5]) },
  mouthFunnel: { jaw: 3, lips: lips([-7.4, -1, 4], [0, 2, 6], [0, -2.4, 6]) },
  mouthPucker: { lips: lips([-9, -0.5, 4.4], [0, 0.1, 6.6], [0, -0.1, 6.4]) },
  mouthRollLower: { roll: [0, 0.9], lips: lips([0, 0, 0], [0, 1.9, 0.2], [0, 0.6, -1]) },
  tongueOut: { jaw: 10, tongue: [0, 9, 42], lips: lips([-1, -0.8, 0], [0, 0.8, 0.4], [0, -0.6, 0.8]) },

  viseme_PP: { roll: [0.4, 0.4], lips: lips([-0.4, 0.2, -0.4], [0, 0, 0], [0, 0, 0]) },
  viseme_FF: { jaw: 1.2, lips: lips([0.6, 0, -0.6], [0, 1.7, 0.8], [0, 1.9, -1.2]) },
  viseme_TH: { jaw: 5, tongue: [0, 4.5, 12], lips: lips([0.8, -0.6, -0.6], [0, 0.9, 0.2], [0, -0.2, 0.2]) },
  viseme_DD: { jaw: 5, tongue: [0, 5, 5], lips: lips([1, -0.6, -0.8], [0, 0.9, 0], [0, -0.4, 0]) },
  viseme_kk: { jaw: 7, tongue: [0, 2, -3], lips: lips([0, -0.8, 0], [0, 0.9, 0], [0, -0.3, 0]) },
  viseme_CH: { jaw: 3.5, lips: lips([-4.6, -0.6, 3], [0, 2.1, 4.2], [0, -1.9, 4.4]) },
  viseme_SS: { jaw: 2.4, lips: lips([3, 0, -2], [0, 1.2, -0.4], [0, -0.8, -0.4]) },
  viseme_nn: { jaw: 4, tongue: [0, 5.5, 4], lips: lips([0.6, -0.4, -0.5], [0, 0.8, 0], [0, -0.3, 0]) },
  viseme_RR: { jaw: 4.5, tongue: [0, 3, -2], lips: lips([-4.2, -0.8, 2.4], [0, 1.3, 3.4], [0, -1, 3.4]) },
  viseme_aa: { jaw: 14, lips: lips([-2.4, -2.6, 0], [0, 1.8, 0.3], [0, -0.4, -0.5], 2) },
  viseme_E: { jaw: 7.5, lips: lips([3.2, 0.2, -2.4], [0, 1.5, -0.4], [0, -0.7, -0.4]) },
  viseme_I: { jaw: 4.5, lips: lips([4.4, 1, -3], [0, 1.4, -0.5], [0, -0.8, -0.5]) },
  viseme_O: { jaw: 9, lips: lips([-7, -2.6, 3.4], [0, 0.2, 5], [0, -0.8, 4.6]) },
  viseme_U: { jaw: 3.4, lips: lips([-9.4, -1.6, 4.8], [0, -2.2, 7], [0, -0.4, 6.6]) },
}
