import type { Chain, Sway } from '../motion/puppet'
import type { HairStrand } from '../person/hair'
import type { Joint } from '../rig/skeleton'

/*
 * The hair before her ears has joints of its own, so that it hangs down when she leans. On her right it is long and
 * lies on her chest; on her left a few short locks lie on her cheek.
 */

/** Soft, and slow for its length: it swings a little late and comes to rest soon. */
const SWAY: Omit<Sway, 'off'> = { rate: 0.5, damping: 1.3, weight: 1, limit: 130 }

const LONG: Chain = {
  joints: ['strand.r'],
  tip: [-0.08, 1.36, 0.066],
  sway: { ...SWAY, off: [0, 0, 1] },
}
const SHORT: Chain = {
  joints: ['strand.l'],
  tip: [0.079, 1.46, 0.048],
  sway: { ...SWAY, off: [1, 0, 0] },
}

export const STRANDS = { long: LONG, short: SHORT }

/** Where they turn. Her head may turn by itself above the long one, which stays on her chest. */
export const STRAND_JOINTS: readonly Joint[] = [
  { name: 'strand.r', parent: 'spine_05.x', at: [-0.088, 1.53, 0.048], turn: [0, 0, 0, 1] },
  { name: 'strand.l', parent: 'head.x', at: [0.085, 1.558, 0.045], turn: [0, 0, 0, 1] },
]

/** What of her hair they carry. */
export const HAIR_STRANDS: readonly HairStrand[] = [
  { joint: 'strand.r', side: -1, heights: [1.515, 1.42], ahead: [-0.02, 0.021] },
  { joint: 'strand.l', side: 1, heights: [1.575, 1.51], ahead: [0.012, 0.028] },
]
