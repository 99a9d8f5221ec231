import { mix, smoothstep } from '../../forms/curve'
import { fold, uneven } from '../../person/garment'
import { bell, downArm, roundArm } from './measures'

/*
 * How her clothes fold: metres that the cloth stands out of its smooth form at a place on her. The cloth is shaped
 * and shaded by the same folds.
 */

/** The height of the knot in the shirt's front, metres. */
export const KNOT = 0.992

/** They hang from the bust, gather at the waist, run to the knot, pull from the armpit and crease the sleeve; metres. */
export function shirtFolds(x0: number, y: number, z: number): number {
  const x = Math.abs(x0)
  const turn = Math.atan2(x0, z + 0.012)
  // Places on a circle, so that what differs from fold to fold closes behind her.
  const [c, s] = [Math.cos(turn), Math.sin(turn)]
  const hanging = fold(turn * 7 + 0.5 + 1.3 * uneven(c * 1.2, y * 6, s * 1.2))
  const [kx, ky] = [x0, y - KNOT]
  const toKnot = Math.hypot(kx, ky)
  const nearKnot = smoothstep(0, 0.05, z) * bell(toKnot, 0.075)
  let height =
    0.0026 *
    smoothstep(1.25, 1.08, y) *
    hanging *
    (0.45 + 0.55 * uneven(c * 1.6, y * 5, s * 1.6 + 9)) *
    (1 - nearKnot)
  const pulled = fold(Math.atan2(ky, kx) * 6 + 0.6 + 0.9 * uneven(x0 * 14, y * 14, 3))
  height += 0.0032 * nearKnot * smoothstep(0.008, 0.04, toKnot) * pulled
  const round = Math.abs(turn)
  const gathered = fold(
    (y + 0.042 * Math.cos(round * 1.5 + 0.6)) * 85 + 2.4 * uneven(c * 1.4, s * 1.4, y * 4),
  )
  height +=
    0.0021 * bell(y - 1.075, 0.052) * gathered * smoothstep(0.35, 1.1, round) * smoothstep(2.9, 2.2, round)
  const [ax, ay] = [x - 0.14, y - 1.322]
  const from = Math.atan2(ay, -ax)
  const fromArmpit = Math.exp(-(((Math.hypot(ax, ay) - 0.066) / 0.036) ** 2)) * smoothstep(0.028, -0.005, ax)
  height += 0.0014 * Math.sin(from * 6 + 1.2) * fromArmpit * smoothstep(0.75, 0.15, Math.abs(from + 0.38))
  if (x > 0.15) {
    const down = downArm(x, y, z)
    const crease = fold(down * 75 + 1.4 * Math.sin(roundArm(x, y, z) + 1) + 1)
    height += 0.0015 * smoothstep(0.02, 0.07, down) * smoothstep(0.175, 0.12, down) * crease
  }
  return height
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
  let height = 0.0014 * bell(y - 1.15, 0.03) * gathered * smoothstep(0.3, 0.9, turn)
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
    0.0015 * bell(y - 1.09, 0.06) * gathered * smoothstep(0.5, 1.2, Math.abs(turn))
  )
}

/** Wool creases most where the elbow bends. */
export function coatSleeveFolds(x: number, y: number, z: number): number {
  if (x < 0.18) return 0
  const down = downArm(x, y, z)
  const round = roundArm(x, y, z)
  const crease = fold(down * 55 + 1.3 * Math.sin(round + 0.7) + 1.2 * uneven(down * 12, round * 0.6, 2))
  return (
    0.0016 *
    crease *
    smoothstep(0.03, 0.11, down) *
    (0.55 + 0.6 * bell(down - 0.29, 0.08)) *
    smoothstep(0.54, 0.48, down)
  )
}
