import { Vector3 } from 'three'
import type { Layer } from '../../motion/pose'
import type { Posture } from '../../motion/puppet'
import type { Actor } from './actor'
import { SIDES, type Side } from './readings'

/**
 * A phone held upright, the narrowest picture that she is shown in: how far to her right and left one sees where she
 * stands, and from how far; metres. In her natural stance she is a little beside the middle of the stage.
 */
const PHONE = { right: -0.42, left: 0.48, distance: 5 } as const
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
/** It is on its way so long before and after, seconds. */
const EASES = 0.15

/** Brings arms that would leave the picture at its sides ahead of her: she opens them to the viewer. */
export function armsInPicture(actor: Actor, postures: readonly Posture[], fps: number, loop: boolean): Layer {
  const wide = Math.round(EASES * fps)
  const [left, right] = SIDES.map((side) =>
    eased(
      postures.map((posture) => needed(actor, posture, side)),
      wide,
      loop,
    ),
  )
  const at = (values: readonly number[], time: number) => {
    const place = Math.min(
      values.length - 1,
      Math.max(0, loop ? mod(time * fps, values.length - 1) : time * fps),
    )
    const i = Math.min(values.length - 2, Math.floor(place))
    return values[i]! + (values[i + 1]! - values[i]!) * (place - i)
  }
  return (time) => ({ armL: { turn: -at(left!, time) }, armR: { turn: at(right!, time) } })
}

/** The least turn about the shoulder that brings the arm into the picture, degrees. */
function needed(actor: Actor, { at }: Posture, side: Side): number {
  const shoulder = at[actor.find(`c_arm_twist.${side}`)]!
  // Bowed, or head over heels, she would turn it into herself.
  if (shoulder.y - at[actor.find('root.x')]!.y < UPRIGHT) return 0
  const sign = side === 'l' ? 1 : -1
  const edge = side === 'l' ? PHONE.left : -PHONE.right
  const points = ARM.map(([joint, radius]) => ({
    from: at[actor.find(`${joint}.${side}`)]!.clone().sub(shoulder),
    radius,
  }))
  const place = new Vector3()
  const beyond = ({ from, radius }: (typeof points)[number], degrees: number) => {
    const { x, z } = place
      .copy(from)
      .applyAxisAngle(UP, (-sign * degrees * Math.PI) / 180)
      .add(shoulder)
    return ((sign * x + radius) * PHONE.distance) / (PHONE.distance - z) - edge
  }
  // An elbow behind her would first go farther out, and take a hand off her hip.
  const [elbow, ...hand] = points
  if (elbow!.from.z < 0 && hand.every((point) => beyond(point, 0) <= 0)) return 0
  const farthest = (degrees: number) => Math.max(...points.map((point) => beyond(point, degrees)))
  let best = 0
  for (let degrees = 0; degrees <= MOST && farthest(best) > 0; degrees++)
    if (farthest(degrees) < farthest(best)) best = degrees
  return best
}

const UP = new Vector3(0, 1, 0)

/** Never less than what is wanted at the time, and soft on both sides of it. */
function eased(wanted: readonly number[], wide: number, loop: boolean): number[] {
  const last = wanted.length - 1
  const near = (values: readonly number[], i: number) =>
    Array.from({ length: 2 * wide + 1 }, (_, k) => {
      const j = i + k - wide
      return values[loop ? mod(j, last) : Math.min(last, Math.max(0, j))]!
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

const mod = (value: number, by: number): number => ((value % by) + by) % by
