import { type Matrix4, Quaternion, Vector3 } from 'three'
import { wrapAngle } from '../../skeleton/angles'
import type { Side } from '../../skeleton/sides'
import type { Leg } from './foot-reading'
import type { FootState } from './foot-state'
import type { Footing } from './footing'
import { BENT, type LegLengths, solveLeg } from './leg-solver'
import { lengthsOf } from './measures'

const target = new Vector3()

/** Solves the legs of these sides to where their feet are drawn. */
export function poseLegs(footing: Footing, sides: readonly Side[]): void {
  const { draft, feet } = footing
  const { world } = draft
  for (const side of sides) {
    const foot = feet[side]
    draft.touch(foot.leg)
    const { x, y, z, yaw } = foot.drawn!
    const pole = kneePole(world, foot)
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
function kneePole(world: readonly Matrix4[], { leg, drawn }: FootState): Vector3 {
  const side = bendOf(world, leg)
  const { x, y, z } = drawn!
  after.setFromMatrixPosition(world[leg.thigh[0]])
  before.setFromMatrixPosition(world[leg.foot[0]]).sub(after).normalize()
  after.subVectors(target.set(x, y, z), after).normalize()
  return side.applyQuaternion(arc.setFromUnitVectors(before, after))
}

/** Where a leg's knee points. A straight one doesn't tell: then it is where the thigh bends it to. */
export function bendOf(world: readonly Matrix4[], leg: Leg): Vector3 {
  before.setFromMatrixPosition(world[leg.thigh[0]])
  const side = new Vector3().setFromMatrixPosition(world[leg.shin[0]]).sub(before)
  after.setFromMatrixPosition(world[leg.foot[0]]).sub(before).normalize()
  side.addScaledVector(after, -side.dot(after))
  before.copy(leg.ahead).transformDirection(world[leg.thigh.at(-1)!])
  return side.addScaledVector(before, Math.max(0, BENT - side.length()))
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
