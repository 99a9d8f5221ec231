import { mix, smoothstep } from '../../forms/curve'
import { noise } from '../../forms/noise'
import { type Crease, creased, LEG_BREAKS } from './creases'
import { bump, downArm, roundArm, roundLeg } from './measures'

/*
 * How her clothes fold: metres that the cloth stands out of its smooth form at a place on her. The cloth is shaped
 * and shaded by the same folds; finer ones are in `creases.ts`.
 */

/** It hangs in soft folds from the waist to the hem; metres. */
export function shirtFolds(x0: number, y: number, z: number): number {
  if (y > 1.15) return 0
  const turn = Math.atan2(x0, z + 0.012)
  // Places on a circle, so that what differs from fold to fold closes behind her.
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  const hanging = fold(turn * 6 + 0.9 + 1.5 * uneven(c * 1.2, y * 3, s * 1.2))
  const deep = 0.0036 * smoothstep(1.13, 0.97, y) * (0.5 + 0.5 * uneven(c * 1.6, y * 2, s * 1.6 + 9))
  return deep * hanging
}

/** Stiff cloth breaks behind the knee and over the shoe. */
export function trouserFolds(x: number, y: number, z: number): number {
  return y < 0.6 ? creased(LEG_BREAKS, roundLeg(x, z) * 0.064, y, 0.402) : 0
}

/** They open from the belt to the hem, none like the next. */
export function skirtFolds(x: number, y: number, z: number): number {
  const turn = Math.atan2(x, z + 0.018)
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  const deep = 0.0012 + 0.0105 * smoothstep(1.098, 0.72, y)
  const strength = 0.72 + 0.5 * uneven(c * 2, 7, s * 2)
  return (
    deep *
    fold(turn * 10 + 1.1 * uneven(c * 1.5, y * 1.6, s * 1.5) + 0.4) *
    strength *
    smoothstep(1.108, 1.08, y)
  )
}

/** It gathers above the belt and creases at the shoulder. */
export function bodiceFolds(x0: number, y: number, z: number): number {
  const x = Math.abs(x0)
  const turn = Math.atan2(x, z + 0.012)
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  const gathered = fold((y + 0.025 * Math.cos(turn * 2)) * 100 + 2 * uneven(c * 1.4, y * 10, s * 1.4))
  let height = 0.0014 * bump(y - 1.15, 0.03) * gathered * smoothstep(0.3, 0.9, turn)
  if (x > 0.15 && y > 1.112)
    height +=
      0.0013 *
      smoothstep(0.15, 0.18, x) *
      smoothstep(0.01, 0.06, downArm(x, y, z)) *
      fold(roundArm(x, y, z) * 5)
  return height
}

/** A heavy coat falls in few, wide folds. */
export function coatFolds(x0: number, y: number, z: number): number {
  const turn = Math.atan2(x0, z + 0.015)
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  const hanging = 0.005 * smoothstep(1.08, 0.72, y) * fold(turn * 5 + 0.8 + 0.8 * uneven(c, y * 2, s))
  const gathered = fold(y * 70 + 2 * uneven(c * 1.3, y * 4, s * 1.3))
  return (
    hanging * mix(1, 0.35, smoothstep(0.02, 0.09, z)) +
    0.0015 * bump(y - 1.09, 0.06) * gathered * smoothstep(0.5, 1.2, Math.abs(turn))
  )
}

/** From the armpit, inside the elbow and above the cuff, down to the wrist; round the arm 0 is its outer side. */
const COAT_SLEEVE_CREASES: readonly Crease[] = [
  [0.085, -0.075, 34, 0.045, 0.0022],
  [-0.08, -0.085, -32, 0.045, 0.0022],
  [0.075, -0.13, 22, 0.04, 0.0016],
  [0.075, -0.255, 20, 0.05, 0.0028],
  [0.085, -0.292, -4, 0.055, 0.0034],
  [0.075, -0.33, -24, 0.05, 0.0026],
  [-0.06, -0.27, -18, 0.045, 0.002],
  [-0.07, -0.318, 14, 0.045, 0.0022],
  [0.03, -0.44, 16, 0.05, 0.0018],
  [-0.08, -0.475, -14, 0.05, 0.002],
]

/** Wool creases most where the elbow bends. */
export function coatSleeveFolds(x: number, y: number, z: number): number {
  if (x < 0.18) return 0
  return creased(COAT_SLEEVE_CREASES, roundArm(x, y, z) * 0.046, -downArm(x, y, z), 0.289)
}

/** Folds as cloth throws them, sharper on top than between; -1.3..1.3 over one turn of 2π. */
function fold(turn: number): number {
  const wave = Math.sin(turn)
  return wave * (1.25 - 0.25 * wave * wave) + 0.28 * Math.cos(2 * turn)
}

/** Soft unevenness, -1..1. */
const uneven = (x: number, y: number, z: number): number => 2 * noise(x, y, z) - 1
