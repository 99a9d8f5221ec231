import { Box3, Vector3 } from 'three'
import type { Vec3 } from '../forms/vec3'
import type { Figure, Posture } from './puppet'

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

export function fleshOf(rig: Pick<Figure, 'rest' | 'find'>, flesh: readonly Flesh[]): HungFlesh[] {
  return flesh.map(({ joint, at, radius }) => {
    const index = rig.find(joint)
    return { joint, index, offset: new Vector3(...at).sub(rig.rest[index]), radius }
  })
}

/** The joints that trail behind, like those of ears and tail. */
function trailing(rig: Figure): ReadonlySet<string> {
  return new Set(Object.values(rig.puppet.chains).flatMap((chain) => chain.joints))
}

/** Her flesh without what trails behind, like ears and tail: it finds its own way over the floor. */
export function bulkOf(rig: Figure, flesh: readonly Flesh[]): HungFlesh[] {
  const trails = trailing(rig)
  return fleshOf(
    rig,
    flesh.filter(({ joint }) => !trails.has(joint)),
  )
}

/** The space that flesh sweeps: model space, metres. */
export function sweptSpace(flesh: readonly HungFlesh[], postures: readonly Posture[]): Box3 {
  const space = new Box3()
  const middle = new Vector3()
  for (const posture of postures) {
    for (const ball of flesh) {
      place(ball, posture, middle)
      space.expandByPoint(middle.clone().subScalar(ball.radius))
      space.expandByPoint(middle.addScalar(ball.radius))
    }
  }
  return space
}

/** The ball that is deepest in the floor, and how deep (metres; negative when all are above it). */
export function deepest(flesh: readonly HungFlesh[], posture: Posture): { depth: number; joint: string } {
  const middle = new Vector3()
  let worst = { depth: Number.NEGATIVE_INFINITY, joint: '' }
  for (const ball of flesh) {
    const depth = ball.radius * posture.swell[ball.index] - place(ball, posture, middle).y
    if (depth > worst.depth) worst = { depth, joint: ball.joint }
  }
  return worst
}

/** Where a ball's middle is in a posture. */
export function place({ index, offset }: HungFlesh, posture: Posture, into: Vector3): Vector3 {
  return into.copy(offset).applyQuaternion(posture.turn[index]).add(posture.at[index])
}
