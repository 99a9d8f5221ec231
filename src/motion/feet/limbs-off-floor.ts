import { type Matrix4, Vector3 } from 'three'
import type { Frames } from '../../options/frames'
import type { LimbBones, TorsoRig } from '../torso-rig'
import { kneeSide, solveLeg } from './leg-solver'
import { framesFrom } from './legs'

/** No joint of a hand or a foot is lower: half as high as a finger is thick. Metres. */
const LOWEST = 0.005

/** Where a straight limb bends. */
const AHEAD = Object.freeze(new Vector3(0, 0, 1))

const end = new Vector3()

/**
 * Bends the limbs whose hand or foot is in the floor until it lies on it. The frames themselves where none is.
 * `world` holds their matrices and is changed with them.
 */
export function limbsOffFloor(
  rig: TorsoRig,
  limbs: readonly LimbBones[],
  frames: Frames,
  world: readonly Matrix4[],
): Frames {
  const before = new Map<number, Matrix4>()
  for (const limb of limbs) {
    const { thigh, shin, foot } = limb
    const depth = LOWEST - Math.min(...foot.map((i) => world[i].elements[13]))
    if (depth <= 0) continue
    for (const i of [...thigh, ...shin, ...foot]) before.set(i, world[i].clone())
    end.setFromMatrixPosition(world[foot[0]])
    end.y += depth
    solveLeg(world, limb, end, kneeSide(world, limb) ?? AHEAD)
  }
  return before.size ? framesFrom(rig, frames, world, before) : frames
}
