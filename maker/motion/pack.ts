import { Matrix4, Quaternion, Vector3 } from 'three'
import type { ClipPack, Corner } from '../../src/motion/clip'
import { apart, type Baked, type Motion } from './bake'
import { bulkOf, type Flesh, sweptSpace } from './flesh'
import type { Figure, Posture } from './puppet'

/** Hundredths of a millimetre; turns to a 200th of a degree, finer than a pixel at any size she is shown. */
const PLACE = 1e5
const TURN = 1e4

/** A motion that ends no farther from where it began (metres and degrees) can be repeated as it is. */
const ROUND = { metres: 0.005, degrees: 1 }

/** What a clip file says of its motion besides the keyframes. */
export interface Played extends Pick<Motion, 'loop' | 'speed'> {
  readonly wristReference?: string
}

/**
 * Puts a baked motion on the bones.
 * @param bones the bones under pose control, by name
 */
export function clipFile(
  id: string,
  rig: Figure,
  motion: Played,
  baked: Baked,
  bones: readonly string[],
  flesh: readonly Flesh[],
): ClipPack {
  const { metres, degrees } = apart(baked.frames[0], baked.frames.at(-1)!)
  const comesRound = metres <= ROUND.metres && degrees <= ROUND.degrees
  const space = sweptSpace(bulkOf(rig, flesh), baked.frames)
  return {
    version: 1,
    id,
    fps: baked.fps,
    loop: motion.loop ?? false,
    bones: [...bones],
    frames: baked.frames.map((posture) => localMatrices(rig, posture, bones)),
    bounds: [corner(space.min), corner(space.max)],
    retargeting: {
      // Blending its end towards its start would only make it falter. Any other motion is led back when it is repeated.
      ...(comesRound ? { loopBlendSeconds: 0 } : {}),
      ...(motion.speed ? { forwardSpeed: motion.speed } : {}),
      ...(motion.wristReference ? { wristReference: motion.wristReference } : {}),
    },
  }
}

function localMatrices(rig: Figure, posture: Posture, bones: readonly string[]): number[] {
  const worlds = rig.puppet.joints.map((joint, i) => {
    const turn = posture.turn[i].clone()
    if (joint.turn) turn.multiply(new Quaternion(...joint.turn))
    const swell = posture.swell[i]
    return new Matrix4().compose(posture.at[i], turn, new Vector3(swell, swell, 1))
  })
  return bones.flatMap((name) => {
    const i = rig.find(name)
    const parent = rig.parent[i]
    const local = parent < 0 ? worlds[i] : worlds[parent].clone().invert().multiply(worlds[i])
    const e = local.elements
    return [0, 1, 2].flatMap((row) => [
      rounded(e[row], TURN),
      rounded(e[row + 4], TURN),
      rounded(e[row + 8], TURN),
      rounded(e[row + 12], PLACE),
    ])
  })
}

function corner({ x, y, z }: Vector3): Corner {
  return [rounded(x, PLACE), rounded(y, PLACE), rounded(z, PLACE)]
}

/** Without negative zeros, which would only be longer to write. */
function rounded(value: number, digits: number): number {
  return Math.round(value * digits) / digits + 0
}
