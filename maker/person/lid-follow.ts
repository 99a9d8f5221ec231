import { clamp, mix, smoothstep } from '../forms/curve'
import type { Mesh } from '../mesh/mesh'
import type { SkinWeights } from '../rig/weights'
import type { EyeShape } from './head-field'

/**
 * How much of its ball's turn a lid makes in its middle: with much less, a doll's white shows over her irises when she
 * looks far down.
 */
const LIDS = { upper: 0.85, lower: 0.3 }
/** How far from a lid's margin the skin still comes along, millimetres. */
const REACH = 11
/** Shares go in so many steps, or they would weigh more than they show. */
const STEPS = 64
/** What lies farther back than this isn't round an eye, head millimetres. */
const FRONT = 40

/** The bones of what follows the eyes: the skull, her left lids and her right ones. */
export interface EyeBones {
  readonly skull: number
  readonly left: number
  readonly right: number
}

/** Lets skin that the skull alone carries go along with the eye under it. `mesh` is in head millimetres. */
export function withEyes(
  weights: SkinWeights,
  { positions }: Mesh,
  eye: EyeShape,
  bones: EyeBones,
): SkinWeights {
  const [joints, shares] = [weights.joints.slice(), weights.shares.slice()]
  for (let v = 0; v < positions.length / 3; v++) {
    const [x, y, z] = [positions[v * 3]!, positions[v * 3 + 1]!, positions[v * 3 + 2]!]
    if (z < FRONT || shares[v * 4] !== 1) continue
    const share = lidShare(eye, Math.abs(x) - eye.centre[0], y - eye.centre[1])
    if (!share) continue
    joints.set([bones.skull, x > 0 ? bones.left : bones.right], v * 4)
    shares.set([1 - share, share], v * 4)
  }
  return { joints, shares }
}

/** A place's share in the eye's turn, seen from the eye's centre. The corners stay. */
function lidShare({ corners: [inner, outer], upper, lower }: EyeShape, u: number, v: number): number {
  const along = clamp((u - inner[0]) / (outer[0] - inner[0]))
  const arch = 4 * along * (1 - along)
  const above = v - mix(inner[1], outer[1], along)
  const beyond = Math.abs(above) - arch * (above > 0 ? upper.height : lower.height)
  const share = arch * mix(LIDS.lower, LIDS.upper, smoothstep(-4, 4, above)) * smoothstep(REACH, 0, beyond)
  return Math.round(share * STEPS) / STEPS
}
