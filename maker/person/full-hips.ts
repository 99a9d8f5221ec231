import { Matrix4, Quaternion, Vector3 } from 'three'
import type { HipSurface } from '../../src/skin/volume/hip-surface'
import { mix, smoothstep } from '../forms/curve'
import type { Figure, Posture } from '../motion/puppet'
import type { BodyField } from './body-field'

/** Metres. */
const SPACING = 0.025
/** The resting flesh around the hips, from the middle to her left: metres. */
const REGION = { x: 0.2, y: [0.76, 1.04], z: [-0.22, 0.1] } as const
/** Clothes follow too, the less the farther they hang from the skin (metres). */
const DEPTH = 0.012
const CLOTHES = { close: 0.02, loose: 0.07 }
/** The most that flesh is put back, metres: more would swell through what she sits on. */
const MOST = 0.02

/**
 * What her seat loses where the thighs fold far: skin that hip and thigh share is drawn towards the joint between
 * them. This puts it back as far from the joint as at rest, in the given posture. The groin is left to fold.
 */
export function fullHips(figure: Figure, { trunk, leg }: BodyField, posture: Posture) {
  const root = figure.find('root.x')
  const thighs = ['c_thigh_twist.l', 'c_thigh_twist.r'].map((name) => figure.find(name))
  const carried = (joint: number, point: Vector3) =>
    point.clone().sub(figure.rest[joint]!).applyQuaternion(posture.turn[joint]!).add(posture.at[joint]!)
  const worldTurn = (joint: number) => {
    const { turn } = figure.puppet.joints[joint]!
    return posture.turn[joint]!.clone().multiply(turn ? new Quaternion(...turn) : new Quaternion())
  }

  const samples: number[][] = []
  for (let x = SPACING / 2 - REGION.x; x < REGION.x; x += SPACING)
    for (let y: number = REGION.y[0]; y < REGION.y[1]; y += SPACING)
      for (let z: number = REGION.z[0]; z < REGION.z[1]; z += SPACING) {
        const outside = Math.min(trunk(x, y, z), leg(x, y, z))
        if (outside < -DEPTH || outside > CLOTHES.loose) continue
        const thigh = thighs[x > 0 ? 0 : 1]!
        const point = new Vector3(x, y, z)
        const away = carried(root, point)
          .lerp(carried(thigh, point), thighShare(y, z))
          .sub(posture.at[thigh]!)
        const lost = Math.max(0, point.distanceTo(figure.rest[thigh]!) - away.length())
        const push =
          MOST *
          Math.tanh(lost / MOST) *
          smoothstep(0.04, -0.04, z) *
          smoothstep(CLOTHES.loose, CLOTHES.close, outside)
        samples.push([x, y, z, ...away.setLength(push).toArray(), 0, 0, 0, 1].map(rounded))
      }

  const toRoot = worldTurn(root).invert()
  const surface: HipSurface = {
    root: new Matrix4().compose(posture.at[root]!, worldTurn(root), new Vector3(1, 1, 1)).toArray(),
    hips: [
      toRoot.clone().multiply(worldTurn(thighs[0]!)).toArray(),
      toRoot.clone().multiply(worldTurn(thighs[1]!)).toArray(),
    ],
    samples,
  }
  return { version: 1, kind: 'hip-surface-v1', radius: 0.035, ...surface }
}

/** How much of the skin at a height the thigh carries: behind, the hips reach farther down. */
function thighShare(y: number, z: number): number {
  const middle = mix(0.93, 0.865, smoothstep(0, -0.08, z))
  return smoothstep(middle + 0.1, middle - 0.1, y)
}

/** To a tenth of a millimetre. */
const rounded = (value: number) => Math.round(value * 1e4) / 1e4 + 0
