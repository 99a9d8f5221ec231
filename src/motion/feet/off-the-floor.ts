import { MathUtils, type Matrix4, Vector3 } from 'three'
import type { Frames } from '../../options/frames'
import { SIDES } from '../../renderer/rig/sides'
import type { LimbBones } from '../torso-rig'
import type { Footing } from './footing'
import { kneeSide, solveLeg } from './leg-solver'
import { framesFrom, lift, raiseWorld } from './legs'

/** How low a joint's middle may be over the floor, metres. */
const LOWEST = Object.freeze({
  /** Scaled. */
  knee: 0.042,
  /** One that bears her sinks in a little. */
  elbow: -0.01,
  /** For hands and feet: half as high as a finger is thick. */
  end: 0.005,
})

/** She gets over it no faster, m/s, scaled. */
const RISE = 1

/** Where a straight limb bends. */
const AHEAD = Object.freeze(new Vector3(0, 0, 1))

const end = new Vector3()

/**
 * Keeps her out of the floor, whatever moves her: she rises over a knee or an elbow, and an arm or a leg bends
 * until its hand or foot lies on it. The frames themselves where nothing is in it. `world` holds their matrices and
 * is changed with them. `dt` in seconds.
 */
export function offTheFloor(footing: Footing, source: Frames, world: readonly Matrix4[], dt: number): Frames {
  const { rig, legs, unit } = footing
  const height = ({ shin }: LimbBones) => world[shin[0]].elements[13]
  const { rise } = footing
  rise.want = Math.max(
    0,
    ...SIDES.map((side) => LOWEST.knee * unit - height(legs[side])),
    ...rig.reaches.map((arm) => LOWEST.elbow - height(arm)),
  )
  const most = dt > 0 ? RISE * unit * dt : Number.POSITIVE_INFINITY
  rise.x = MathUtils.clamp(rise.want, rise.x - most, rise.x + most)
  const frames = rise.x > 0 ? lift(footing, source, rise.x) : source
  if (rise.x > 0) raiseWorld(world, rise.x)

  const before = new Map<number, Matrix4>()
  for (const limb of [legs.l, legs.r, ...rig.reaches]) {
    const { thigh, shin, foot } = limb
    let lowest = Number.POSITIVE_INFINITY
    for (const i of foot) lowest = Math.min(lowest, world[i].elements[13])
    if (lowest >= LOWEST.end) continue
    for (const i of [...thigh, ...shin, ...foot]) before.set(i, world[i].clone())
    end.setFromMatrixPosition(world[foot[0]])
    end.y += LOWEST.end - lowest
    solveLeg(world, limb, end, kneeSide(world, limb) ?? AHEAD)
  }
  return before.size ? framesFrom(rig, frames, world, before) : frames
}
