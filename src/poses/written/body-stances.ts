import { MathUtils } from 'three'
import { outwards, type Side } from '../../skeleton/sides'
import type { BodyNumbers, FootPlace } from '../body/body-numbers'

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
  const k = outwards(cross)
  return { label, cross, roll: -8 * k, drop, shift: -0.1 * k, crossDepth, ...CROSSED }
}

/** A wall leans her back by so many degrees, and takes her hips back and her feet forwards (legs). */
const WALL = Object.freeze({ pitch: -8, back: 0.045, feet: 0.13, crossedFeet: 0.1 })

/** A stance is deepened or eased by this share at most. */
const STRONGER = 0.35

/** The numbers of a stance, deepened or eased by `amount`. Throws for an unknown id. */
export function stanceNumbers(id: string, amount = 0): BodyNumbers {
  const recipe = BODY_STANCES.get(id)
  if (!recipe) throw new Error('This body position is unavailable.')
  const strength = 1 + MathUtils.clamp(amount, -STRONGER, STRONGER)
  const { drop = 0, shift = 0, back = 0, pitch = 0, roll = 0, seat, wall } = recipe
  return {
    pelvis: [shift, -drop * strength, -back - (wall ? WALL.back * strength : 0)],
    torso: [(wall ? WALL.pitch : pitch) * strength, 0, roll],
    support: wall ? 'wall' : seat ? 'seat' : 'none',
    leftFoot: footIn(recipe, 'l', strength),
    rightFoot: footIn(recipe, 'r', strength),
  }
}

function footIn(recipe: StanceRecipe, side: Side, strength: number): FootPlace {
  const { width = WIDTH, cross, crossDepth = 0.24, footPitch = 0, supportPole = 0.16 } = recipe
  const k = outwards(side)
  if (cross) {
    const ahead = recipe.wall ? WALL.crossedFeet * strength : 0
    return cross === side
      ? { position: [-0.165 * k, 0, ahead + crossDepth], pitch: footPitch, kneeOut: 0.3 }
      : { position: [0.12 * k, 0, ahead], pitch: 0, kneeOut: supportPole }
  }
  const { front, seat, wall } = recipe
  const lunge = front ? (front === side ? 0.25 : -0.17) : 0
  const ahead = lunge + (seat ? 0.43 : 0) + (wall ? WALL.feet * strength : 0)
  return { position: [(k * width) / 2, 0, ahead], pitch: 0, kneeOut: 0.16 }
}
