import { Vector3 } from 'three'
import { clamp } from '../../forms/curve'
import { mod } from '../../motion/curve'
import type { Layer } from '../../motion/pose'
import type { Posture } from '../../motion/puppet'
import { rad } from '../../motion/readings'
import type { Actor } from './actor'
import { curveOf } from './per-frame'
import { SIDES, type Side } from './sides'

/**
 * A phone held upright, the narrowest picture that she is shown in: where its middle is in her natural stance, how far
 * one sees to either side of it where she stands, and from how far; metres. It follows her a little way to the side
 * that she reaches out to.
 */
const PHONE = { middle: 0.03, half: 0.45, follows: 0.07, distance: 5 } as const
/** The outermost points of an arm, and how thick it is there, metres. */
const ARM: readonly (readonly [joint: string, radius: number])[] = [
  ['c_forearm_stretch', 0.04],
  ['hand', 0.03],
  ['index3', 0.028],
  ['middle3', 0.028],
  ['pinky3', 0.024],
]
/** How far her shoulders are above her hips while she is upright, metres. */
const UPRIGHT = 0.3
/** How far an arm is turned ahead at most, degrees. */
const MOST = 50
/** A degree is worth so much of the arm in the picture, metres. */
const WORTH = 0.0015
/** It is on its way so long before and after, seconds. */
const EASES = 0.15

/** Brings arms that would leave the picture at its sides ahead of her: she opens them to the viewer. */
export function armsInPicture(actor: Actor, postures: readonly Posture[], fps: number, loop: boolean): Layer {
  const [left, right] = SIDES.map((side) => {
    const wanted = postures.map((posture) => needed(actor, posture, side))
    return curveOf(eased(wanted, Math.round(EASES * fps), loop), fps, loop)
  })
  return (time) => ({ armL: { turn: -left!(time) }, armR: { turn: right!(time) } })
}

/** The least turn about the shoulder that brings the arm into the picture, degrees. */
function needed(actor: Actor, { at }: Posture, side: Side): number {
  const shoulder = at[actor.find(`c_arm_twist.${side}`)]!
  // Bowed, or head over heels, she would turn it into herself.
  if (shoulder.y - at[actor.find('root.x')]!.y < UPRIGHT) return 0
  /** How far out to that side a point is seen. */
  const seen = ({ x, z }: Vector3, radius: number, out: number) =>
    ((out * x + radius) * PHONE.distance) / (PHONE.distance - z)
  const [left, right] = SIDES.map((of, i) =>
    Math.max(...ARM.map(([joint, radius]) => seen(at[actor.find(`${joint}.${of}`)]!, radius, 1 - 2 * i))),
  )
  const follows = clamp((left! - right!) / 2 - PHONE.middle, -PHONE.follows, PHONE.follows)
  const sign = side === 'l' ? 1 : -1
  const edge = PHONE.half + sign * (PHONE.middle + follows)

  const place = new Vector3()
  const beyond = ([joint, radius]: (typeof ARM)[number], degrees: number) => {
    place.copy(at[actor.find(`${joint}.${side}`)]!).sub(shoulder)
    return seen(place.applyAxisAngle(UP, -sign * rad(degrees)).add(shoulder), radius, sign) - edge
  }
  // An elbow behind her would first go farther out, and take a hand off her hip.
  const [elbow, ...hand] = ARM
  const isBehind = at[actor.find(`${elbow![0]}.${side}`)]!.z < shoulder.z
  if (isBehind && hand.every((point) => beyond(point, 0) <= 0)) return 0
  const cost = (degrees: number) =>
    Math.max(0, ...ARM.map((point) => beyond(point, degrees))) + WORTH * degrees
  let best = 0
  for (let degrees = 1; degrees <= MOST; degrees++) if (cost(degrees) < cost(best)) best = degrees
  return best
}

const UP = new Vector3(0, 1, 0)

/** Never less than what is wanted at the time, and soft on both sides of it. */
function eased(wanted: readonly number[], wide: number, loop: boolean): number[] {
  const last = wanted.length - 1
  const near = (values: readonly number[], i: number) =>
    Array.from({ length: 2 * wide + 1 }, (_, k) => {
      const j = i + k - wide
      return values[loop ? mod(j, last) : clamp(j, 0, last)]!
    })
  const most = wanted.map((_, i) => Math.max(...near(wanted, i)))
  return most.map((_, i) => {
    let [sum, weights] = [0, 0]
    near(most, i).forEach((value, k) => {
      const weight = Math.cos((Math.PI / 2) * ((k - wide) / (wide + 1))) ** 2
      sum += weight * value
      weights += weight
    })
    return sum / weights
  })
}
