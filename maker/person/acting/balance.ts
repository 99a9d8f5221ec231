import { Line3, Vector3 } from 'three'
import { clamp } from '../../forms/curve'
import { mod } from '../../motion/curve'
import type { Layer } from '../../motion/pose'
import type { Posture } from '../../motion/puppet'
import type { Actor } from './actor'
import { curveOf } from './per-frame'
import { SIDES } from './sides'

/** What her parts weigh, as shares of a side where there are two, each at a joint near its middle. */
const MASSES: readonly (readonly [joint: string, share: number])[] = [
  ['root.x', 0.15],
  ['spine_02.x', 0.14],
  ['spine_04.x', 0.2],
  ['head.x', 0.08],
  ...SIDES.flatMap((side) => [
    [`c_arm_stretch.${side}`, 0.028] as const,
    [`c_forearm_twist.${side}`, 0.022] as const,
    [`c_thigh_twist_2.${side}`, 0.05] as const,
    [`c_thigh_stretch.${side}`, 0.05] as const,
    [`c_leg_twist_2.${side}`, 0.065] as const,
  ]),
]
/** How far beside the line from heel to ball a foot still bears her, metres. */
const BROAD = 0.03
/** Lower than this her pelvis is on its way to the floor, and knees and hands carry her too, metres. */
const UPRIGHT = 0.7
const GRAVITY = 9.81

/**
 * Keeps her weight over what she stands on. Key poses say where her body goes in time with the feet; a person has to
 * lean over the foot that stays before she lifts the other, and gets going only by what her feet can push. The
 * correction is the motion that brings the push under her feet and is otherwise as near as can be to the posed one.
 */
export function weightOver(actor: Actor, postures: readonly Posture[], fps: number, loop: boolean): Layer {
  const weights = postures.map((posture) => centreOf(actor, posture))
  const at = (i: number) => weights[loop ? mod(i, weights.length - 1) : clamp(i, 0, weights.length - 1)]!
  const missing = postures.map((posture, i) => {
    const here = at(i)
    const pull = at(i + 1)
      .clone()
      .add(at(i - 1))
      .addScaledVector(here, -2)
    const push = here.clone().addScaledVector(pull, (-here.y / GRAVITY) * fps ** 2)
    return missed(actor, posture, push.setY(0))
  })
  const stiff = (at(0).y / GRAVITY) * fps ** 2
  const [x, z] = (['x', 'z'] as const).map((axis) => {
    const wanted = missing.map((miss) => 100 * miss[axis])
    return curveOf(followed(wanted, stiff, loop), fps, loop)
  })
  return (time) => ({ body: { x: x!(time), z: z!(time) } })
}

function centreOf(actor: Actor, { at }: Posture): Vector3 {
  const centre = new Vector3()
  let total = 0
  for (const [joint, share] of MASSES) {
    centre.addScaledVector(at[actor.find(joint)]!, share)
    total += share
  }
  return centre.divideScalar(total)
}

/** How far the floor would have to push her beside her feet, as the way back under them. */
function missed(actor: Actor, { at, standing }: Posture, push: Vector3): Vector3 {
  const soles = SIDES.filter((side) => standing[`foot${side.toUpperCase()}`]).flatMap((side) => {
    const ankle = at[actor.find(`foot.${side}`)]!.clone().setY(0)
    const ball = at[actor.find(`toes_01.${side}`)]!.clone().setY(0)
    return [ankle.clone().lerp(ball, -0.25), ball]
  })
  const nearest = new Vector3()
  if (!soles.length || at[actor.find('root.x')]!.y < UPRIGHT) return nearest
  const under = new Vector3()
  let least = Infinity
  for (const from of soles)
    for (const to of soles) {
      if (from === to) continue
      new Line3(from, to).closestPointToPoint(push, true, nearest)
      const away = nearest.distanceTo(push)
      if (away < least) {
        least = away
        under.copy(nearest)
      }
    }
  return under.sub(push).multiplyScalar(Math.max(0, 1 - BROAD / least))
}

/** Solves d - stiff · d'' = wanted, at rest at both ends or the same lap after lap. */
function followed(wanted: readonly number[], stiff: number, loop: boolean): number[] {
  if (loop) {
    const lap = wanted.slice(0, -1)
    const laps = followed([...lap, ...lap, ...lap, lap[0]!], stiff, false)
    return laps.slice(lap.length, 2 * lap.length + 1)
  }
  const last = wanted.length - 1
  const ahead = [0]
  const result = [0]
  for (let i = 1; i < last; i++) {
    const pivot = 1 + stiff * (2 - ahead[i - 1]!)
    ahead[i] = stiff / pivot
    result[i] = (wanted[i]! + stiff * result[i - 1]!) / pivot
  }
  result[last] = 0
  for (let i = last - 1; i > 0; i--) result[i]! += ahead[i]! * result[i + 1]!
  return result
}
