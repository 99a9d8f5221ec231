import { Matrix4, Vector3 } from 'three'
import { type Frames, parts } from '../../skeleton/frames'
import { SIDES, type Sides } from '../../skeleton/sides'
import type { Footing } from './footing'
import { forwardOf, moveAbout, solveLeg, worldOf } from './leg-solver'

/** How a body stands, kneels or sits. Metres and radians in the armature's space. */
export interface Placing {
  /** The middle between her hip joints. */
  readonly hips: Vector3
  readonly forward: Vector3
  /** How far she leans to her right. */
  readonly aside: number
  readonly ahead: number
  readonly legs: Sides<{
    readonly ankle: Vector3
    /** Where its knee is; ahead of her when absent. */
    readonly knee: Vector3 | null
    /** The pose whose foot it has. */
    readonly like: readonly Matrix4[]
  }>
}

/** Makes a pose out of another one's body, put elsewhere onto legs that reach their places. */
export function putOnLegs(
  { legs, rig }: Footing,
  body: Frames,
  { hips, forward, aside, ahead, legs: places }: Placing,
): Frames {
  const world = worldOf(rig, body)
  const now = forwardOf(world, legs)
  const move = new Matrix4().makeRotationY(Math.atan2(forward.x, forward.z) - Math.atan2(now.x, now.z))
  move.premultiply(turn.makeRotationAxis(leftOf(forward), ahead))
  move.premultiply(turn.makeRotationAxis(forward, aside))
  const { l, r } = legs
  moveAbout(positionOf(world[l.thigh[0]]).lerp(positionOf(world[r.thigh[0]]), 0.5), hips, move)
  for (const matrix of world) matrix.premultiply(move)
  for (const side of SIDES) {
    const leg = legs[side]
    const { ankle, knee, like } = places[side]
    const pole = knee ? knee.clone().sub(positionOf(world[leg.thigh[0]])) : forward
    const by = solveLeg(world, leg, ankle, pole).sub(positionOf(like[leg.foot[0]]))
    for (const i of leg.foot) world[i].makeTranslation(by).multiply(like[i])
  }
  return world.map((matrix, i) =>
    parts(rig.par[i] < 0 ? matrix : new Matrix4().copy(world[rig.par[i]]).invert().multiply(matrix)),
  )
}

const turn = new Matrix4()

export const positionOf = (matrix: Matrix4): Vector3 => new Vector3().setFromMatrixPosition(matrix)

/** To her left, level. */
export const leftOf = ({ x, z }: Vector3): Vector3 => new Vector3(z, 0, -x)
