import type { HangingHair } from '../../src/motion/hanging'
import { sub } from '../forms/vec3'
import type { Chain, Sway } from '../motion/puppet'
import type { HairFall, HairStrand } from '../person/hair'
import type { Joint, Vec3 } from '../rig/skeleton'

/*
 * Her hair has joints of its own, so that it hangs down when she leans. Before her right ear it is long and lies on
 * her chest; before the left one a few short locks lie on her cheek. What lies on her shoulders falls past her neck.
 */

interface Lock extends Chain {
  readonly joints: readonly [string]
  readonly sway: Sway & Pick<HangingHair, 'off'>
}

/** Soft, and slow for its length: it swings a little late and comes to rest soon. */
const SWAY: Sway = { rate: 0.5, damping: 1.3, weight: 1, limit: 130 }

const LONG: Lock = {
  joints: ['strand.r'],
  tip: [-0.08, 1.36, 0.066],
  sway: { ...SWAY, off: [0, 0, 1], beside: [-1, 0, 0] },
}
const SHORT: Lock = {
  joints: ['strand.l'],
  tip: [0.079, 1.46, 0.048],
  // Hardly off her cheek: a few locks that hang free of it show as a thread from her other side.
  sway: { ...SWAY, rate: 1.4, weight: 0.15, off: [1, 0, 0] },
}

/** Behind her ears: from there what lies on her neck parts to both sides of it. */
const BEHIND = { beside: 0.078, height: 1.6, ahead: -0.06 }
const sideOf = (side: 1 | -1) => (side > 0 ? 'l' : 'r')

/** Its tip is farther back than its hair is, so that in a bow it comes to hang before her shoulder and not in it. */
const falling = (side: 1 | -1): Lock => ({
  joints: [`strand_01.${sideOf(side)}`],
  tip: [side * (BEHIND.beside - 0.012), BEHIND.height - 0.185, BEHIND.ahead - 0.09],
  // Stiff enough to lie behind her again as soon as she stands.
  sway: {
    rate: 1.4,
    damping: 1,
    weight: 16,
    limit: 130,
    off: [0, 0, 1],
    beside: [side, 0, 0],
    // Like a curtain: hanging straight down it would go through her neck.
    opens: side * 65,
    slips: { joint: 'head.x', from: 32, to: 36 },
  },
})

export const STRANDS = { long: LONG, short: SHORT, left: falling(1), right: falling(-1) }

/**
 * Where they turn. What lies on her chest or behind her goes half of the way with her head: held by her chest, it flew
 * out under her chin when she looked aside, and came off in tufts when she raised her head on all fours.
 */
export const STRAND_JOINTS: readonly Joint[] = [
  hairJoint(LONG, 'subneck_twist_1.x', [-0.088, 1.56, 0.048]),
  hairJoint(SHORT, 'head.x', [0.085, 1.558, 0.045]),
  ...([1, -1] as const).map((side) =>
    hairJoint(falling(side), 'subneck_twist_1.x', [side * BEHIND.beside, BEHIND.height, BEHIND.ahead]),
  ),
]

/** A joint that also tells the page how its hair hangs: in poses that are made there it falls as in her clips. */
function hairJoint({ joints, tip, sway }: Lock, parent: string, at: Vec3): Joint {
  const { damping: _, beside: __, ...hanging } = sway
  const avatarHair: HangingHair = { ...hanging, bone: sub(tip, at) }
  return { name: joints[0], parent, at, turn: [0, 0, 0, 1], extras: { avatarHair } }
}

/** What of her hair they carry. */
export const HAIR_STRANDS: readonly HairStrand[] = [
  { joint: 'strand.r', side: -1, heights: [1.57, 1.4], ahead: [-0.02, 0.021] },
  { joint: 'strand.l', side: 1, heights: [1.575, 1.51], ahead: [0.012, 0.028] },
]

export const HAIR_FALLS: readonly HairFall[] = ([1, -1] as const).map((side) => ({
  joint: `strand_01.${sideOf(side)}`,
  side,
  heights: [1.58, 1.4],
}))
