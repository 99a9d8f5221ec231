import { Vector3 } from 'three'
import type { PoseSkeleton } from '../options/pose-skeleton'
import { SIDES, type Side } from '../renderer/rig/sides'
import { DEG } from './joint-angles'
import { legOf, reach } from './reach'
import { about, type EditablePose, sign, TurnedPose } from './turned-pose'

/** A way to stand or sit. Lengths are in legs and angles in degrees; what is missing is 0. */
interface StanceRecipe {
  readonly label: string
  /** How far apart her feet are. */
  readonly width?: number
  /** How far her hips go down, to her left and back. */
  readonly drop?: number
  readonly shift?: number
  readonly back?: number
  /** How her upper body leans: forwards, and to her right. */
  readonly pitch?: number
  readonly roll?: number
  /** The foot that crosses in front of the other, how far, and how it is pitched. */
  readonly cross?: Side
  readonly crossDepth?: number
  readonly footPitch?: number
  /** How far out the other knee goes then. */
  readonly supportPole?: number
  /** The foot ahead in a lunge. */
  readonly front?: Side
  readonly seat?: true
  /** She leans back against something. */
  readonly wall?: true
}

const WIDTH = 0.27
const CROSSED = { supportPole: 0.35, footPitch: 22 }

/** Stances that any person's body can be put in, by id. */
export const BODY_STANCES: ReadonlyMap<string, StanceRecipe> = new Map<string, StanceRecipe>([
  ['attentive', { label: 'Attentive standing, a slight forward lean', drop: 0.008, pitch: 3 }],
  ['easy', { label: 'Easy standing, a subtle weight shift', drop: 0.012, shift: 0.03 }],
  ['natural', { label: 'Natural standing, relaxed knees' }],
  ['wide', { label: 'Wide standing stance, feet apart', width: 0.58, drop: 0.035 }],
  ['weight_left', { label: 'Relaxed standing, weight on left leg', width: 0.33, shift: 0.075, drop: 0.025 }],
  [
    'weight_right',
    { label: 'Relaxed standing, weight on right leg', width: 0.33, shift: -0.075, drop: 0.025 },
  ],
  ['cross_left', crossed('Standing, left ankle crossed in front of right', 'l', 0.028, 0.29)],
  ['cross_right', crossed('Standing, right ankle crossed in front of left', 'r', 0.028, 0.29)],
  [
    'wall',
    { label: 'Relaxed back against a virtual wall, feet forward', wall: true, width: 0.31, drop: 0.035 },
  ],
  [
    'wall_cross_left',
    {
      ...crossed('Lean back against a virtual wall, left ankle crossed in front', 'l', 0.045, 0.24),
      wall: true,
    },
  ],
  [
    'wall_cross_right',
    {
      ...crossed('Lean back against a virtual wall, right ankle crossed in front', 'r', 0.045, 0.24),
      wall: true,
    },
  ],
  [
    'forward',
    { label: 'Standing with a gentle forward lean from the hips', width: 0.32, drop: 0.025, pitch: 10 },
  ],
  [
    'squat',
    { label: 'Shallow squat, knees bent and feet wide', width: 0.58, drop: 0.18, pitch: 8, back: 0.13 },
  ],
  [
    'lunge_left',
    { label: 'Short forward lunge, left foot forward and knees bent', width: 0.33, drop: 0.12, front: 'l' },
  ],
  [
    'lunge_right',
    { label: 'Short forward lunge, right foot forward and knees bent', width: 0.33, drop: 0.12, front: 'r' },
  ],
  [
    'seated',
    {
      label: 'Sit upright on a virtual seat, feet planted, knees apart',
      seat: true,
      width: 0.35,
      drop: 0.45,
    },
  ],
])

function crossed(label: string, cross: Side, drop: number, crossDepth: number): StanceRecipe {
  const k = sign(cross)
  return { label, cross, roll: -8 * k, drop, shift: -0.1 * k, crossDepth, ...CROSSED }
}

/** A wall leans her back by so many degrees, and takes her hips back and her feet forwards (legs). */
const WALL = Object.freeze({ pitch: -8, back: 0.045, feet: 0.13, crossedFeet: 0.1 })

/** Puts her in a stance, from the pose of her natural one. Throws for an unknown id. */
export function takeStance(skeleton: PoseSkeleton, natural: EditablePose, id: string): EditablePose {
  const recipe = BODY_STANCES.get(id)
  if (!recipe) throw new Error('This body position is unavailable.')
  const { left, up, forward } = skeleton
  const leg = legLength(skeleton)
  const { drop = 0, shift = 0, back = 0, pitch = 0, roll = 0, wall } = recipe
  const root = new Vector3(...natural.root)
    .addScaledVector(left, shift * leg)
    .addScaledVector(up, -drop * leg)
    .addScaledVector(forward, -(back + (wall ? WALL.back : 0)) * leg)
  const lean = about(left, (wall ? WALL.pitch : pitch) * DEG).multiply(about(forward, roll * DEG))
  const feet = new TurnedPose(skeleton, natural)
  const body = new TurnedPose(skeleton, { ...natural, root: root.toArray() })
  body.rotate(['pelvis'], lean)
  const turned = new TurnedPose(skeleton, body.done())
  for (const side of SIDES) {
    const limb = legOf(side)
    const { ahead, across, pole } = footOf(recipe, side)
    const ankle = feet.joint(limb.end)
    const turn = about(left, recipe.cross === side ? (recipe.footPitch ?? 0) * DEG : 0)
    const toes = feet.direction(limb.end, turned.segment(limb.end).toes!)
    // A pitched foot rests on its toes.
    const rise = toes.dot(up) - toes.clone().applyQuaternion(turn).dot(up)
    const goal = ankle
      .clone()
      .addScaledVector(left, across * leg - ankle.dot(left))
      .addScaledVector(forward, ahead * leg)
      .addScaledVector(up, rise)
    const out = left.clone().multiplyScalar(sign(side) * pole)
    reach(turned, side, limb, goal, out.addScaledVector(up, -0.5).add(forward))
    turned.set(limb.end, turn.multiply(feet.turn(limb.end)))
  }
  return { ...turned.done(), ...(recipe.cross && { feet: { [recipe.cross]: 'toes' } }) }
}

/** Where a foot goes across her and ahead, and how far out its knee (legs). */
function footOf(recipe: StanceRecipe, side: Side): { across: number; ahead: number; pole: number } {
  const { width = WIDTH, cross, crossDepth = 0.24, supportPole = 0.16, front, seat, wall } = recipe
  const k = sign(side)
  if (cross) {
    const forward = wall ? WALL.crossedFeet : 0
    return cross === side
      ? { across: -0.165 * k, ahead: forward + crossDepth, pole: 0.3 }
      : { across: 0.12 * k, ahead: forward, pole: supportPole }
  }
  const lunge = front ? (front === side ? 0.25 : -0.17) : 0
  return {
    across: (k * width) / 2,
    ahead: lunge + (seat ? 0.43 : 0) + (wall ? WALL.feet : 0),
    pole: 0.16,
  }
}

function legLength(skeleton: PoseSkeleton): number {
  const [hip, knee, ankle] = ['thigh.l', 'shin.l', 'foot.l'].map((name) => skeleton.byName.get(name)!.pivot)
  return hip.distanceTo(knee) + knee.distanceTo(ankle)
}
