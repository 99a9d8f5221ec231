import { SIDES } from '../renderer/rig/sides'
import { type JointAngles, lerpAngles, zeroAngles } from './joint-angles'
import { relaxedAngles } from './pose-rom'

/** One leg, degrees. */
type Leg = readonly [hip: number, knee: number, ankle: number, out?: number, rotation?: number]

/** A pose that she only passes through, degrees. */
export interface PassingPose {
  readonly lean: number
  readonly bend: number
  /** To her left. */
  readonly tilt?: number
  readonly l: Leg
  readonly r: Leg
  readonly raise: number
  /** 0 forwards, 180 backwards. */
  readonly plane: number
  readonly elbow: number
}

const both = (leg: Leg) => ({ l: leg, r: leg })

export const PASSING = Object.freeze({
  /** On the floor, her feet drawn up to her and her hands behind her. */
  drawnUp: { lean: -28, bend: 26, ...both([116, 120, -24]), raise: 34, plane: 168, elbow: 14 },
  /** Her hands have given her a push: her weight comes over her feet. */
  push: { lean: -12, bend: 50, ...both([119, 130, 0]), raise: 10, plane: 160, elbow: 10 },
  squat: { lean: 20, bend: 45, ...both([118, 138, 30]), raise: 112, plane: 10, elbow: 25 },
  /** Half-way up, or just off a chair: her head over her toes. */
  leaning: { lean: 42, bend: 25, ...both([112, 100, 30]), raise: 95, plane: 10, elbow: 30 },
  /** About to jump. */
  crouch: { lean: 22, bend: 14, ...both([62, 74, 30]), raise: 30, plane: 90, elbow: 15 },
  /** Up on both knees, her weight over one: the other would scrape over the floor. */
  kneeling: {
    lean: 8,
    bend: 10,
    tilt: -9,
    l: [2, 100, -45],
    r: [2, 100, -45, 17],
    raise: 14,
    plane: 20,
    elbow: 20,
  },
  /** On one knee, the other one drawn up: its foot goes under her, not through the floor. */
  drawnUnder: {
    lean: 10,
    bend: 10,
    tilt: -8,
    l: [54, 146, 22],
    r: [2, 94, -45, 16],
    raise: 16,
    plane: 30,
    elbow: 22,
  },
  /** On one knee, while the other leg comes through before her. */
  through: {
    lean: 8,
    bend: 10,
    tilt: -4,
    l: [108, 140, 25],
    r: [2, 88, -45, 12],
    raise: 18,
    plane: 40,
    elbow: 25,
  },
  oneKnee: { lean: 14, bend: 16, l: [102, 99, 9], r: [10, 97, 20], raise: 25, plane: 20, elbow: 35 },
  /** Beside her heels on the floor, both knees to her left. */
  besideHeels: {
    lean: -8,
    bend: 16,
    l: [78, 128, -35, 42, 42],
    r: [72, 135, -35, -8, -42],
    raise: 30,
    plane: 120,
    elbow: 12,
  },
}) satisfies Readonly<Record<string, PassingPose>>

const USUAL = { out: 8, rotation: 4 }

/** Her joints in a pose that she passes, turned with her body. */
export function passing(
  { lean, bend, tilt = 0, raise, plane, elbow, ...legs }: PassingPose,
  turn: number,
): JointAngles {
  const angles = relaxedAngles(zeroAngles)
  angles.body = { turn, lean, tilt }
  angles.spine.flex = bend
  angles.neck.flex = -bend / 2
  for (const side of SIDES) {
    const [flex, knee, ankle, abd = USUAL.out, rot = USUAL.rotation] = legs[side]
    const own = angles[side]
    own.hip = { flex, abd, rot }
    own.knee.flex = knee
    own.ankle.dorsi = ankle
    own.shoulder = { raise, plane, rot: 0 }
    own.elbow.flex = elbow
  }
  return angles
}

/** How far her hips bend when she has just stood up: quite straight, a knee wouldn't know which way to bend (degrees). */
const SOFT = 10

/** On both feet, her arms half-way to where another pose has them. */
export function upright(turn: number, next: JointAngles): JointAngles {
  const angles = relaxedAngles(zeroAngles)
  const half = lerpAngles(angles, next, 0.5)
  angles.body.turn = turn
  angles.neck = half.neck
  for (const side of SIDES) {
    const own = angles[side]
    const { clavicle, shoulder, elbow, wrist } = half[side]
    Object.assign(own, { clavicle, shoulder, elbow, wrist })
    own.hip.flex = own.ankle.dorsi = SOFT
    own.knee.flex = 2 * SOFT
  }
  return angles
}
