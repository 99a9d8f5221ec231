import { type Matrix4, Quaternion, Vector3 } from 'three'
import { wrapAngle } from '../../options/angles'
import type { Side } from '../../renderer/rig/sides'
import type { FootState } from './foot-state'
import type { Footing } from './footing'
import { forwardOf, kneeSide, type LegLengths, solveLeg } from './leg-solver'
import { lengthsOf } from './measures'

const target = new Vector3()

/** Solves the legs of these sides to where their feet are drawn. */
export function poseLegs(footing: Footing, sides: readonly Side[]): void {
  const { draft, feet, legs } = footing
  const { world } = draft
  const forward = forwardOf(world, legs)
  for (const side of sides) {
    const foot = feet[side]
    draft.touch(foot.leg)
    const { x, y, z, yaw } = foot.drawn!
    const pole = kneePole(world, foot, forward)
    const turn = wrapAngle(yaw - foot.src.yaw)
    solveLeg(world, foot.leg, target.set(x, y, z), pole, turn, legLengths(footing, foot, world))
  }
}

const arc = new Quaternion()
const before = new Vector3()
const after = new Vector3()

/**
 * Where a drawn leg's knee points: as in the source, turned with the line from hip to ankle. Unturned, the
 * knee would flip over where a raised foot comes before it.
 */
function kneePole(world: readonly Matrix4[], { leg, drawn }: FootState, forward: Vector3): Vector3 {
  const side = kneeSide(world, leg)
  if (!side) return forward
  const { x, y, z } = drawn!
  after.setFromMatrixPosition(world[leg.thigh[0]])
  before.setFromMatrixPosition(world[leg.foot[0]]).sub(after).normalize()
  after.subVectors(target.set(x, y, z), after).normalize()
  return side.applyQuaternion(arc.setFromUnitVectors(before, after))
}

/** Natural's legs, or the source's own once it has got this foot back. */
function legLengths(
  { natural, release }: Footing,
  { side, leg, hold }: FootState,
  world: readonly Matrix4[],
): LegLengths {
  const [thigh, shin] = natural.legs[side]
  if (!release || hold.mode !== 'carried') return natural.legs[side]
  const own = lengthsOf(world, leg)
  return [thigh + (own[0] - thigh) * hold.settled, shin + (own[1] - shin) * hold.settled]
}
