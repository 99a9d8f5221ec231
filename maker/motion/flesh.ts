import { Vector3 } from 'three'
import type { Vec3 } from '../rig/skeleton'
import type { Posture, PuppetRig } from './puppet'

/** A ball of flesh: which joint carries it, where its middle is at rest (model space) and how thick it is, metres. */
export interface Flesh {
  readonly joint: string
  readonly at: Vec3
  readonly radius: number
}

/** A ball as it hangs on its joint. */
export interface HungFlesh {
  readonly joint: string
  readonly index: number
  readonly offset: Vector3
  readonly radius: number
}

export function fleshOf(rig: PuppetRig, flesh: readonly Flesh[]): HungFlesh[] {
  return flesh.map(({ joint, at, radius }) => {
    const index = rig.find(joint)
    return { joint, index, offset: new Vector3(...at).sub(rig.rest[index]!), radius }
  })
}

/** The ball that is deepest in the floor, and how deep (metres; negative when all are above it). */
export function deepest(flesh: readonly HungFlesh[], posture: Posture): { depth: number; joint: string } {
  const point = new Vector3()
  let worst = { depth: Number.NEGATIVE_INFINITY, joint: '' }
  for (const { joint, index, offset, radius } of flesh) {
    point.copy(offset).applyQuaternion(posture.turn[index]!).add(posture.at[index]!)
    if (radius - point.y > worst.depth) worst = { depth: radius - point.y, joint }
  }
  return worst
}
