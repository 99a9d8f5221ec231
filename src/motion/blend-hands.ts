import { MathUtils, Quaternion } from 'three'
import { wrapDegrees } from '../hands/turns'
import { newReading, supination } from '../hands/wrists/forearm-turn'
import type { Frames } from '../skeleton/frames'
import { type ArmTriple, readForearm } from './arm-triples'
import { turnBone } from './namesakes'

/** Corrections smaller than this aren't made, degrees. */
const SLIGHT = 0.01

const [before, after, mixed] = [newReading(), newReading(), newReading()]
const turn = new Quaternion()

/**
 * `blended`, `t` of the way from `a` to `b`, with each hand turned on its forearm as a person turns it: through
 * neutral. Mixed as rotations, a palm down and a palm up have two shortest ways and flip between them.
 */
export function blendHands(
  arms: readonly ArmTriple[],
  a: Frames,
  b: Frames,
  blended: Frames,
  t: number,
): Frames {
  if (t <= 0 || t >= 1) return blended
  const turned = [...blended]
  for (const arm of arms) {
    const from = readForearm(arm, a, before)
    const to = readForearm(arm, b, after)
    const now = readForearm(arm, blended, mixed)
    const known = Math.min(from.weight, to.weight, now.weight)
    const change = wrapDegrees(from.deg + (to.deg - from.deg) * t - now.deg) * known
    if (Math.abs(change) < SLIGHT) continue
    turn.setFromAxisAngle(now.axis, supination(arm.model.side) * change * MathUtils.DEG2RAD)
    turnBone(turned, arm.hand, turn.multiply(blended[arm.hand].q), arm.namesakes)
  }
  return turned
}
