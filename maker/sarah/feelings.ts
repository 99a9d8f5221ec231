import type { ExpressionChoice } from '../../src/options/character-library'
import type { FaceMove } from '../person/face-shapes'
import { cheek, lips } from '../person/face-strokes'

/** What she feels, each feature sculpted as a whole and for the strength at which it is worn. */
export const FEELINGS = {
  'Mth.Sml.Cls.1': {
    wornAt: 0.6,
    // Pressed together: a broad smile brings a little of the sculpted one along, which shows her teeth.
    lips: lips([4.8, 5.4, -3.4], [0, -0.6, -0.4], [0, 0.4, -0.3], 1.7),
    pushes: cheek(1.2),
  },
  'Mth.Sml.Cls.2': {
    wornAt: 0.45,
    brow: [
      [-0.4, 3.4, 0],
      [0, 1.4, 0],
      [0, -1.2, 0],
    ],
    lips: lips([4, 4.2, -2.8], [0, -0.2, -0.2], [0, 0, -0.2], 1.7),
    // Broad and low: strongly worn, a steeper cheek stands out under the far eye as a shelf.
    pushes: [
      { at: [38, -30], reach: [20, 18], move: [0.4, 1.8, 1.8] },
      { at: [21, -37], reach: [5, 8], move: [0.3, 0.5, -1.3] },
      { at: [30, -46], reach: [7, 10], move: [0.6, 0.6, -1.2] },
    ],
  },
  'Mth.Sml.Grn-1': {
    wornAt: 0.6,
    jaw: 1.5,
    teeth: 6,
    tongue: [0, -12, 0],
    lips: lips([3.8, 3.4, -3], [0, 2.6, -1], [0, -2, -0.8], 2.2, 0.8),
    pushes: cheek(0.8),
  },
  'Mth.Sml.Op3': {
    wornAt: 0.32,
    jaw: 7,
    teeth: -1.4,
    // It is only ever worn over a grin, in which her tongue has come down.
    tongue: [0, 5, 5],
    lips: lips([0.2, 1, -0.4], [0, 0.4, -0.4], [0, -1, -0.4], 2, 1),
    pushes: cheek(0.2),
  },
  'Mth.Puc-1': {
    wornAt: 0.7,
    lips: lips([-7.5, -4, 4.5], [0, 0, 6], [0, 1.2, 8.6], 1.6, 1.6),
    pushes: [{ at: [8, -78], reach: [12, 8], move: [0, 3, 2] }],
  },
  'Mth.BitLi-1': {
    wornAt: 0.5,
    with: { mouthSmileLeft: 0.2 },
    teeth: 5.4,
    // At one side alone, drawn in under her teeth: any wider, it is a nervous grin.
    lipsAt: [0.3, 0.44],
    roll: [0, 0.75],
    lips: lips([0, 0, 0], [0, 4, 0.8], [0, 0.6, -3.8], 1.6, 0.3),
  },
  'Mth.Sml.Tng.1': {
    wornAt: 0.6,
    jaw: 12,
    teeth: 5.5,
    tongue: [0, -12, 64],
    roll: [0, 0.6],
    // Her lower lip makes way: shapes go straight, and her tongue would come out through it. Slimmer towards its corners,
    // her mouth is a wedge.
    lips: lips([-0.6, 0.8, -1], [0, -0.6, 0], [0, -7, -3], 1.6, 0.9),
  },
  'Mth.Op-2': {
    wornAt: 0.3,
    jaw: 8.2,
    teeth: 4.2,
    // An oval over all but their edges: with more of her teeth she would clench them, with none her mouth is hollow from the side.
    tongue: [0, -7, 4],
    lips: lips([-4.6, -2.4, -1.4], [0, 0.7, 1.8], [0, -0.2, 1.6], 1.1),
  },

  'Brow.sad.up': {
    wornAt: 0.8,
    brow: [
      [-2, 10, 1],
      [0, 3, 0.4],
      [1, -5, 0],
    ],
  },
  'Brow.surprised': {
    wornAt: 0.75,
    brow: [
      [0, 7, 0],
      [0, 9.5, 0],
      [0, 6.5, 0],
    ],
  },
  'Brow.up': {
    wornAt: 0.35,
    brow: [
      [0, 2.4, 0],
      [0, 7, 0],
      [0, 5.4, 0],
    ],
  },
  'Brow.low': {
    wornAt: 0.7,
    brow: [
      [-3.6, -9, 1.2],
      [-0.4, -8, 0.6],
      [0, -5.5, 0],
    ],
  },
  'Brow.frown': {
    wornAt: 0.55,
    // Both drawn together and hardly down: that is cross. Her mouth goes to one side, with no corner up: that is smug.
    with: { browOuterUpLeft: 0.2, mouthStretchRight: 0.5, mouthStretchLeft: -0.6 },
    brow: [
      [-4.2, 0.4, 2.2],
      [-1, 0, 0],
      [0, 0.5, 0],
    ],
  },
  'Brow.angry': {
    wornAt: 0.65,
    brow: [
      [-4, -9.6, 2.8],
      [-0.6, -4.5, 1.4],
      [0.6, 4, 0],
    ],
  },

  'Eye.happy': {
    wornAt: 0.35,
    lids: { upper: 8.8, lower: 3.2 },
    pushes: [{ at: [38, -18], reach: [15, 8], move: [0, 2.4, 1.6] }],
  },
  'Eye.shock': { wornAt: 0.7, lids: { upper: 14.8, lower: 11.4 } },
  'Eye.low.lid': { wornAt: 0.4, lids: { upper: 3.9, lower: 9 } },
  'Eye.angry': {
    wornAt: 0.5,
    lids: { upper: 10, lower: 5.8, slant: 4 },
    // Narrow lids under a calm brow are drowsy.
    brow: [
      [-3, -6.8, 2],
      [-0.5, -4, 1],
      [0, 2.5, 0],
    ],
    pushes: [{ at: [38, -16], reach: [14, 7], move: [0, 1.6, 1] }],
  },
} as const satisfies Readonly<Record<string, FaceMove>>

type Feeling = keyof typeof FEELINGS

const LABELS: Readonly<Record<Feeling, string>> = {
  'Mth.Sml.Cls.1': 'Warm smile',
  'Mth.Sml.Cls.2': 'Tender smile',
  'Mth.Sml.Grn-1': 'Beaming smile',
  'Mth.Sml.Op3': 'Laughing mouth',
  'Mth.Puc-1': 'Pout',
  'Mth.BitLi-1': 'Bitten lip',
  'Mth.Sml.Tng.1': 'Tongue out',
  'Mth.Op-2': 'Gaping mouth',
  'Brow.sad.up': 'Worried brows',
  'Brow.surprised': 'Astonished brows',
  'Brow.up': 'Raised brows',
  'Brow.low': 'Stern brows',
  'Brow.frown': 'Puzzled frown',
  'Brow.angry': 'Angry brows',
  'Eye.happy': 'Happy eyes',
  'Eye.shock': 'Shocked eyes',
  'Eye.low.lid': 'Sleepy eyes',
  'Eye.angry': 'Fierce eyes',
}

/** How strongly a look wears its expression unless its slider says otherwise. */
const USUAL_STRENGTH = 0.7

const SMILING = { mouthSmileLeft: 0.45, mouthSmileRight: 0.45 }

/**
 * What goes with a feature when a look wears it: a mouth that laughs under eyes that don't is a mask. Her body has its
 * part too: she draws in a breath, tilts her head, or leans on the other leg and wonders.
 */
const BESIDE: Partial<Record<Feeling, Readonly<Record<string, number>>>> = {
  'Mth.Sml.Cls.1': { 'Eye.happy': 0.2 },
  'Mth.Sml.Cls.2': { 'Brow.sad.up': 0.3, headTilt: 0.7 },
  'Mth.Sml.Grn-1': { ...SMILING, 'Eye.happy': 0.3, 'Brow.up': 0.25 },
  'Mth.Sml.Op3': { ...SMILING, 'Mth.Sml.Grn-1': 0.6, 'Eye.happy': 0.5 },
  'Mth.Puc-1': { 'Brow.sad.up': 0.6, headTurn: 0.8 },
  'Mth.BitLi-1': { 'Eye.low.lid': 0.25, browOuterUpLeft: 0.45, headTilt: 0.5 },
  'Mth.Sml.Tng.1': { 'Eye.happy': 0.4, 'Brow.up': 0.4 },
  'Mth.Op-2': { 'Brow.surprised': 0.5, eyeWideLeft: 0.3, eyeWideRight: 0.3 },
  'Brow.surprised': { eyeWideLeft: 0.4, eyeWideRight: 0.4, bodyBreath: 0.7, fingersLeft: 1, fingersRight: 1 },
  'Brow.frown': { naturalShift: 0.4 },
}

/**
 * Each feature as an expression that a look may choose. The page drives those of her own shapes that one of her
 * expressions names, so a feeling without an entry here would never show.
 */
export const EXPRESSIONS: readonly ExpressionChoice[] = (Object.keys(FEELINGS) as Feeling[]).map((shape) => ({
  id: LABELS[shape].toLowerCase().replace(' ', '-'),
  label: LABELS[shape],
  weights: { [shape]: Math.min(1, FEELINGS[shape].wornAt / USUAL_STRENGTH), ...BESIDE[shape] },
  ...(shape.startsWith('Mth') ? { region: 'mouth' } : shape.startsWith('Eye') ? { region: 'eyes' } : {}),
}))
