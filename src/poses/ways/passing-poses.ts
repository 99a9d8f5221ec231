import { SIDES, type Side, type Sides } from '../../skeleton/sides'
import { type JointAngles, lerpAngles, zeroAngles } from '../body/joint-angles'
import { relaxedAngles } from '../body/pose-rom'

/** One leg, degrees. */
type Leg = readonly [hip: number, knee: number, ankle: number, out?: number, rotation?: number]

/** One arm, degrees. Its plane is 0 forwards, 180 backwards. */
type Arm = readonly [raise: number, plane: number, elbow: number]

/** How she holds herself over her hips, degrees. */
export interface PassingTrunk {
  readonly lean: number
  readonly bend: number
  /** All to her left. */
  readonly tilt?: number
  readonly aside?: number
  readonly twist?: number
  readonly arms: Sides<Arm>
  /** The hands that she leans on. */
  readonly hands?: readonly Side[]
}

/** A pose that she only passes through. */
export interface PassingPose extends PassingTrunk {
  readonly l: Leg
  readonly r: Leg
}

const both = (leg: Leg) => ({ l: leg, r: leg })
const alike = (...arm: Arm) => ({ arms: { l: arm, r: arm } })

const DRAWN_UP = { lean: -39, bend: 41, tilt: 5, aside: 3, twist: 8 }

export const PASSING = Object.freeze({
  /** On the floor, her feet drawn up to her a shoe's width apart, and a hand on either side of her. */
  drawnUp: {
    ...DRAWN_UP,
    l: [114, 139, -17, 10, -4],
    r: [113, 139, -17, 10, -6],
    arms: { l: [43, 129, 77], r: [15, 145, 15] },
    hands: SIDES,
  },
  /** The same with her knees together, over the hand that she came down on. */
  kneesTogether: {
    ...DRAWN_UP,
    l: [114, 139, -17, 10, 11],
    r: [113, 139, -17, 10, 9],
    arms: { l: [43, 129, 77], r: [35, 115, 20] },
    hands: ['l'],
  },
  /** Her seat a hand's breadth over the floor, between her feet and that hand. */
  lowered: {
    lean: -24,
    bend: 31,
    tilt: 7,
    aside: 18,
    twist: 25,
    l: [110, 144, 14, 7, 4],
    r: [105, 143, 14, 12, 4],
    arms: { l: [50, 118, 59], r: [3, 130, 25] },
    hands: ['l'],
  },
  /** In a squat, her weight over her feet and that hand on the floor already. The other one hangs beside her: between her knees it went through her skirt, and over them it crossed her face. */
  onOneHand: {
    lean: -7,
    bend: 44,
    tilt: 9,
    aside: 29,
    twist: 36,
    l: [116, 148, 27, 5, 3],
    r: [108, 146, 28, 9, 1],
    arms: { l: [51, 92, 39], r: [18, 60, 35] },
    hands: ['l'],
  },
  squat: {
    lean: 24,
    bend: 45,
    twist: 10,
    ...both([118, 132, 30]),
    arms: { l: [55, 25, 30], r: [50, 45, 35] },
  },
  /** Half-way up, or just off a chair: her head over her toes. */
  leaning: { lean: 42, bend: 25, ...both([112, 100, 30]), ...alike(95, 10, 30) },
  /** About to jump. */
  crouch: { lean: 22, bend: 14, ...both([62, 74, 30]), ...alike(30, 90, 15) },
  /** Up on both knees, her weight over one: the other would scrape over the floor. */
  kneeling: {
    lean: 8,
    bend: 10,
    tilt: -9,
    l: [2, 100, -45],
    r: [2, 88, -45, 5],
    ...alike(14, 20, 20),
  },
  /** On one knee, the other one drawn up: its foot goes under her, not through the floor. */
  drawnUnder: {
    lean: 10,
    bend: 10,
    tilt: -8,
    l: [54, 146, 22],
    r: [2, 98, -45, 4],
    ...alike(16, 30, 22),
  },
  /** On one knee, while the other leg comes through before her. */
  through: {
    lean: 8,
    bend: 10,
    tilt: -4,
    l: [108, 140, 25],
    r: [2, 94, -45, 2],
    ...alike(18, 40, 25),
  },
  /** The toes of the foot behind her are under her already: on pointed ones she would get up like a dancer. */
  oneKnee: { lean: 14, bend: 16, l: [107, 104, 9], r: [10, 92, -15], ...alike(25, 20, 35) },
  /** Over the foot before her, the other one behind on its toes: from here she sets that knee down. */
  stride: { lean: 36, bend: 12, l: [87, 79, 28], r: [38, 66, 2], ...alike(20, 20, 30) },
  /** The same as far as she kneels at most. */
  longStride: { lean: 40, bend: 12, l: [112, 101, 29], r: [2, 36, -5], ...alike(20, 20, 30) },
  /** On the floor beside her heels, over one hand: her knees stay where she knelt on them. */
  besideHeels: {
    lean: 2,
    bend: 8,
    tilt: 36,
    aside: -22,
    l: [86, 148, -53, 0, 36],
    r: [60, 134, -45, 5, -23],
    arms: { l: [43, 113, 2], r: [34, 24, 12] },
    hands: ['l'],
  },
  /** Back over the foot behind her, which turns in under her; the one before her stays. */
  onHeel: {
    lean: 6,
    bend: -8,
    tilt: -10,
    aside: -19,
    twist: -7,
    l: [109, 61, -38, -14, -24],
    r: [49, 138, -15, 12, 15],
    arms: { l: [25, 20, 50], r: [64, -22, 52] },
  },
  /** Over that heel and a hand behind her, which bears her from here until she sits. */
  overHand: {
    lean: -7,
    bend: 14,
    tilt: -15,
    aside: -26,
    twist: -15,
    l: [103, 69, -30, -14, -5],
    r: [63, 150, -17, 43, 45],
    arms: { l: [28, 20, 40], r: [43, 117, 28] },
    hands: ['r'],
  },
  /** On her seat behind the foot of the leg that she knelt on, which lies under the other one. */
  behindFoot: {
    lean: -23,
    bend: 27,
    tilt: -26,
    aside: -9,
    twist: -4,
    l: [96, 77, -22, -14, 6],
    r: [75, 150, -39, 44, 36],
    arms: { l: [35, 25, 40], r: [30, 127, 0] },
    hands: ['r'],
  },
  /** From there, with both knees up together over that hand: one after the other, they opened her skirt. */
  kneesIn: {
    lean: -32,
    bend: 30,
    tilt: -8,
    aside: -2,
    l: [107, 139, -17, 10, 11],
    r: [107, 139, -17, 10, 9],
    arms: { l: [45, 45, 40], r: [38, 130, 14] },
    hands: ['r'],
  },
}) satisfies Readonly<Record<string, PassingPose>>

/** Between sitting and lying on her back she lets herself down on her hands, whatever her legs do. */
export const ON_HANDS: PassingTrunk = Object.freeze({
  lean: -45,
  bend: 20,
  ...alike(54, 141, 43),
  hands: SIDES,
})

const USUAL = { out: 8, rotation: 4 }

/** Her joints in a pose that she passes, turned with her body. */
export function passing(pose: PassingPose, turn: number): JointAngles {
  const angles = overLegs(pose, relaxedAngles(zeroAngles), turn)
  for (const side of SIDES) {
    const [flex, knee, ankle, abd = USUAL.out, rot = USUAL.rotation] = pose[side]
    const own = angles[side]
    own.hip = { flex, abd, rot }
    own.knee.flex = knee
    own.ankle.dorsi = ankle
  }
  return angles
}

/** The same over the legs of another pose, which stay where they are when her hips lean further. */
export function overLegs(
  { lean, bend, tilt = 0, aside = 0, twist = 0, arms }: PassingTrunk,
  legs: JointAngles,
  turn: number,
): JointAngles {
  const angles = relaxedAngles(zeroAngles)
  angles.root = legs.root
  angles.body = { turn, lean, tilt }
  angles.spine = { flex: bend, twist, lat: aside }
  angles.neck = { flex: -bend / 2, twist: 0, lat: -(tilt + aside) / 2 }
  for (const side of SIDES) {
    const [raise, plane, elbow] = arms[side]
    const { hip, knee, ankle } = legs[side]
    Object.assign(angles[side], {
      hip: { ...hip, flex: hip.flex + lean - legs.body.lean },
      knee,
      ankle,
      shoulder: { raise, plane, rot: 0 },
      elbow: { flex: elbow },
    })
  }
  return angles
}

/** How far her hips bend when she has just stood up: quite straight, a knee wouldn't know which way to bend (degrees). */
const SOFT = 10

/** How far her arms are on their way to the next pose when she has just stood up: she still steps. In a jump they fly. */
export const ARMS = Object.freeze({ stands: 0.25, jumps: 0.4 })

/** On both feet, her arms a share of the way to where another pose has them. */
export function onBothFeet(turn: number, next: JointAngles, share: number): JointAngles {
  const angles = relaxedAngles(zeroAngles)
  const begun = lerpAngles(angles, next, share)
  angles.body.turn = turn
  angles.neck = begun.neck
  for (const side of SIDES) {
    const own = angles[side]
    const { clavicle, shoulder, elbow, wrist } = begun[side]
    Object.assign(own, { clavicle, shoulder, elbow, wrist })
    own.hip.flex = own.ankle.dorsi = SOFT
    own.knee.flex = 2 * SOFT
  }
  return angles
}
