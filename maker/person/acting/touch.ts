import { Vector3 } from 'three'
import type { Baked } from '../../motion/bake'
import { ramp } from '../../motion/curve'
import type { Posture } from '../../motion/puppet'
import type { BodyField } from '../body-field'
import type { Actor } from './actor'
import { SIDES } from './sides'

/** Points of an arm that must stay outside her, and how thick it is there, metres. */
const ARM: readonly (readonly [joint: string, radius: number])[] = [
  ['c_forearm_twist', 0.03],
  ['hand', 0.022],
  ['middle1', 0.013],
  ['middle3', 0.007],
  ['index3', 0.007],
  ['pinky3', 0.006],
  ['thumb3', 0.008],
]
const TRUNK = ['root.x', 'spine_01.x', 'spine_02.x', 'spine_03.x', 'spine_04.x', 'spine_05.x', 'neck.x']
/** Her skull with its hair: middle from the head's joint, and radii. */
const HEAD = { middle: new Vector3(0, 0.115, -0.012), radii: new Vector3(0.083, 0.125, 0.108) }
/** A hand may press into cloth and flesh this far, metres. */
const GIVE = 0.008

/** Where hands and forearms go through her trunk, thighs or head: the worst moment of each clip and side. */
export function touchFaults(id: string, actor: Actor, { frames, fps }: Baked, body: BodyField): string[] {
  const found: string[] = []
  for (const side of SIDES) {
    let worst = { depth: GIVE, what: '', frame: 0 }
    frames.forEach((posture, frame) => {
      for (const [joint, radius] of ARM) {
        const name = `${joint}.${side}`
        const [into, distance] = nearest(actor, posture, posture.at[actor.find(name)]!, body)
        if (radius - distance > worst.depth)
          worst = { depth: radius - distance, what: `${name} in her ${into}`, frame }
      }
    })
    if (worst.what) {
      const { depth, what, frame } = worst
      found.push(`${id}: ${what}, ${(depth * 100).toFixed(1)} cm deep at ${(frame / fps).toFixed(2)} s`)
    }
  }
  return found
}

function nearest(actor: Actor, posture: Posture, point: Vector3, body: BodyField): [string, number] {
  /** The point as it would lie by that joint at rest. */
  const at = (joint: string) => {
    const i = actor.find(joint)
    const away = point.clone().sub(posture.at[i]!).applyQuaternion(posture.turn[i]!.clone().invert())
    return away.add(actor.rest[i]!)
  }
  let best: [string, number] = ['trunk', trunkDistance(actor, at, body)]
  for (const side of SIDES) {
    const { x, y, z } = at(`c_thigh_stretch.${side}`)
    const ownSide = side === 'l' ? x > 0 : x < 0
    if (!ownSide || y < 0.5 || y > 0.95) continue
    const distance = body.leg(x, y, z)
    if (distance < best[1]) best = ['thigh', distance]
  }
  const head = at('head.x').sub(actor.rest[actor.find('head.x')]!).sub(HEAD.middle).divide(HEAD.radii)
  const skull = (head.length() - 1) * HEAD.radii.x
  return skull < best[1] ? ['head', skull] : best
}

/** By the vertebra next to the point; between two, a little of both. */
function trunkDistance(actor: Actor, at: (joint: string) => Vector3, body: BodyField): number {
  let sum = 0
  let weights = 0
  TRUNK.slice(0, -1).forEach((joint, i) => {
    const { x, y, z } = at(joint)
    const from = i ? actor.rest[actor.find(joint)]!.y : 0.8
    const to = actor.rest[actor.find(TRUNK[i + 1]!)]!.y
    const weight = ramp(y, from - 0.04, from + 0.02) * (1 - ramp(y, to - 0.02, to + 0.04))
    if (!weight) return
    sum += weight * body.trunk(x, y, z)
    weights += weight
  })
  return weights ? sum / weights : 1
}
