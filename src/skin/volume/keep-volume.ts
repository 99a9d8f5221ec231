import type { SweepCache } from '../sweep-vertices'
import { OPPOSITE, writeDual } from './dual-quaternions'

/** Numbers a bone: its rotation, and the half of its dual quaternion that shifts. */
const SIZE = 8

/**
 * Puts the vertices whose limbs keep their volume where the volume-preserving skin has them, as `blendMotions` does
 * for a single one: in plain numbers, because there are thousands in every sweep.
 * @param atRest Three numbers a vertex, as `out` holds where plain skinning puts it.
 * @param shares How much of it each vertex takes, 0 to 1.
 */
export function keepVolume(
  atRest: Float32Array,
  shares: ArrayLike<number>,
  { indices, weights, bones }: Pick<Required<SweepCache>, 'indices' | 'weights' | 'bones'>,
  out: Float32Array,
): void {
  const motions = readMotions(bones)
  for (let vertex = 0, at = 0; at < atRest.length; vertex++, at += 3) {
    const share = shares[vertex]
    if (!(share > 0)) continue
    const first = vertex * 4
    let heaviest = first
    let isRigid = true
    for (let slot = first; slot < first + 4; slot++) {
      if (weights[slot] > weights[heaviest]) heaviest = slot
      if (weights[slot] > 0 && Number.isNaN(motions[indices[slot] * SIZE])) isRigid = false
    }
    if (!isRigid) continue
    const h = indices[heaviest] * SIZE
    let x = 0
    let y = 0
    let z = 0
    let w = 0
    let dx = 0
    let dy = 0
    let dz = 0
    let dw = 0
    for (let slot = first; slot < first + 4; slot++) {
      if (weights[slot] === 0) continue
      const m = indices[slot] * SIZE
      const along =
        motions[m] * motions[h] +
        motions[m + 1] * motions[h + 1] +
        motions[m + 2] * motions[h + 2] +
        motions[m + 3] * motions[h + 3]
      const weight = along < OPPOSITE ? -weights[slot] : weights[slot]
      x += weight * motions[m]
      y += weight * motions[m + 1]
      z += weight * motions[m + 2]
      w += weight * motions[m + 3]
      dx += weight * motions[m + 4]
      dy += weight * motions[m + 5]
      dz += weight * motions[m + 6]
      dw += weight * motions[m + 7]
    }
    const scale = 1 / Math.max(Math.sqrt(x * x + y * y + z * z + w * w), 1e-6)
    x *= scale
    y *= scale
    z *= scale
    w *= scale
    dx *= scale
    dy *= scale
    dz *= scale
    dw *= scale
    const px = atRest[at]
    const py = atRest[at + 1]
    const pz = atRest[at + 2]
    // Twice the cross product of the rotation's axis with the place turns it about that axis.
    const tx = 2 * (y * pz - z * py)
    const ty = 2 * (z * px - x * pz)
    const tz = 2 * (x * py - y * px)
    const toX = px + w * tx + y * tz - z * ty + 2 * (w * dx - dw * x + y * dz - z * dy)
    const toY = py + w * ty + z * tx - x * tz + 2 * (w * dy - dw * y + z * dx - x * dz)
    const toZ = pz + w * tz + x * ty - y * tx + 2 * (w * dz - dw * z + x * dy - y * dx)
    out[at] += share * (toX - out[at])
    out[at + 1] += share * (toY - out[at + 1])
    out[at + 2] += share * (toZ - out[at + 2])
  }
}

/** Each bone's dual quaternion; a bone that stretches has none, and NaN in its place. */
function readMotions(bones: Float64Array): Float64Array {
  const motions = new Float64Array((bones.length / 16) * SIZE)
  for (let bone = 0, at = 0; at < motions.length; bone++, at += SIZE) {
    if (!writeDual(bones, bone * 16, motions, at)) motions.fill(Number.NaN, at, at + SIZE)
  }
  return motions
}
