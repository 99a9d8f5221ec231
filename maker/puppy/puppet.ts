import { scale, type Vec3 } from '../forms/vec3'
import type { Flesh } from '../motion/flesh'
import type { Eyes } from '../motion/hidden-eyes'
import type { Picture } from '../motion/picture'
import type { Chain, Limb, Puppet, Sway } from '../motion/puppet'
import { EYE, EYE_AHEAD, GROWTH } from './forms'
import { OUTLINE } from './outline'
import { SKELETON } from './skeleton'

/** Ears are heavy leather: late, and once past the mark. They are broad, and lie on their fold. */
const EAR: Sway = { rate: 2.8, damping: 0.42, weight: 0.5, limit: 26, flies: 12, lies: 0.033 }
const TAIL: Sway = { rate: 5, damping: 0.45, weight: 0, limit: 40, flies: 40, lies: 0.018 }
const MEDAL: Sway = {
  rate: 3.4,
  damping: 0.4,
  weight: 0.6,
  limit: 45,
  flies: 45,
  lies: 0.033,
  // Her chest, which comes to lie below it as she rears up.
  against: { joint: 'spine_02.x', at: [0, 0.134, 0.016], radius: 0.066 },
}

const foreleg = (side: 'l' | 'r'): Limb => ({
  joints: [`fore_01.${side}`, `fore_02.${side}`, `fore_paw.${side}`, `fore_tip.${side}`],
  bend: [0, 0, -1],
})

const hindLeg = (side: 'l' | 'r'): Limb => ({
  joints: [`hind_01.${side}`, `hind_02.${side}`, `hind_paw.${side}`, `hind_tip.${side}`],
  bend: [0, 0, 1],
})

const ear = (side: 'l' | 'r', tip: Vec3): Chain => ({
  joints: [`ear_01.${side}`, `ear_02.${side}`],
  tip,
  sway: {
    ...EAR,
    against: { joint: 'head.x', at: [side === 'l' ? 0.04 : -0.04, 0.3, 0.085], radius: 0.108 },
  },
  pair: { name: 'ears', side: side === 'l' ? 1 : -1 },
})

/** How she stands to the viewer, degrees to her left: from straight ahead her head hides all the rest of her. */
export const STANCE = -28

/** What key poses can speak of. `ears` bends both ears alike: a positive `tilt` lifts them. */
export type Part =
  | 'place'
  | 'body'
  | 'spine'
  | 'neck'
  | 'head'
  | 'foreL'
  | 'foreR'
  | 'hindL'
  | 'hindR'
  | 'tail'
  | 'ears'
  | 'earL'
  | 'earR'
  | 'medal'
  | 'jaw'

/** The puppy's body as her clips move it. */
export const PUPPET: Puppet = {
  joints: SKELETON,
  root: 'root.x',
  spine: ['spine_01.x', 'spine_02.x'],
  neck: 'neck.x',
  head: 'head.x',
  slides: { 'collar.x': 23 },
  limbs: { foreL: foreleg('l'), foreR: foreleg('r'), hindL: hindLeg('l'), hindR: hindLeg('r') },
  chains: {
    tail: { joints: ['c_tail_01.x', 'c_tail_02.x', 'c_tail_03.x'], tip: [0.071, 0.289, -0.187], sway: TAIL },
    earL: ear('l', [0.154, 0.266, 0.096]),
    earR: ear('r', [-0.154, 0.266, 0.096]),
    medal: { joints: ['medal.x'], tip: [0, 0.14, 0.104], sway: MEDAL },
    jaw: { joints: ['jaw.x'], tip: [0, 0.235, 0.186] },
  },
}

const onBothSides = (joint: string, [x, y, z]: Vec3, radius: number): Flesh[] => [
  { joint: `${joint}.l`, at: [x, y, z], radius },
  { joint: `${joint}.r`, at: [-x, y, z], radius },
]

/** Her bulk, for knowing when she would sink into the floor. */
export const FLESH: readonly Flesh[] = [
  { joint: 'root.x', at: [0, 0.141, -0.102], radius: 0.068 },
  { joint: 'spine_01.x', at: [0, 0.129, -0.058], radius: 0.08 },
  { joint: 'spine_02.x', at: [0, 0.154, 0.012], radius: 0.072 },
  ...onBothSides('head.x', [0.022, 0.337, 0.0645], 0.105).map((ball) => ({ ...ball, joint: 'head.x' })),
  ...onBothSides('head.x', [0.07, 0.2935, 0.0863], 0.051).map((ball) => ({ ...ball, joint: 'head.x' })),
  { joint: 'head.x', at: [0, 0.268, 0.18], radius: 0.035 },
  { joint: 'head.x', at: [0, 0.235, 0.176], radius: 0.018 },
  // Where her ears fold: she can lie on them, not through them.
  ...onBothSides('head.x', [0.13, 0.345, 0.066], 0.03).map((ball) => ({ ...ball, joint: 'head.x' })),
  ...onBothSides('ear_02', [0.154, 0.272, 0.094], 0.012),
  ...onBothSides('fore_02', [0.055, 0.075, 0.021], 0.029),
  ...onBothSides('fore_paw', [0.057, 0.024, 0.037], 0.022),
  ...onBothSides('fore_tip', [0.043, 0.014, 0.074], 0.013),
  ...onBothSides('fore_tip', [0.077, 0.014, 0.066], 0.013),
  ...onBothSides('hind_01', [0.051, 0.104, -0.102], 0.04),
  ...onBothSides('hind_paw', [0.061, 0.026, -0.12], 0.024),
  ...onBothSides('hind_tip', [0.046, 0.0135, -0.068], 0.013),
  ...onBothSides('hind_tip', [0.08, 0.0135, -0.077], 0.013),
  { joint: 'c_tail_03.x', at: [0.071, 0.289, -0.187], radius: 0.011 },
]

/**
 * A phone's stage as the page frames her in it: the shortest phones come closest. Her nose is farther from her spot than
 * her tail, and all of her is in the middle.
 */
export const PICTURE: Picture = {
  from: -STANCE,
  edges: [-0.272, 0.217],
  distance: 2.03,
  outline: [...FLESH, ...OUTLINE],
}

/** A foreleg as thick as it is drawn, fur and all, from her shoulder to her toes. */
const furryLeg = (side: 'l' | 'r'): readonly Flesh[] =>
  (
    [
      ['fore_01', [0.048, 0.14, 0.023], 0.042],
      ['fore_02', [0.054, 0.083, 0.021], 0.036],
      ['fore_paw', [0.056, 0.036, 0.025], 0.0345],
      ['fore_paw', [0.057, 0.021, 0.045], 0.034],
      ['fore_tip', [0.0575, 0.014, 0.063], 0.032],
    ] as const
  ).map(([joint, at, radius]) => ({
    joint: `${joint}.${side}`,
    at: side === 'l' ? at : mirrored(at),
    radius,
  }))

const mirrored = ([x, y, z]: Vec3): Vec3 => [-x, y, z]

const LEFT_EYE = scale(EYE.centre, GROWTH)

/** Whoever watches wants to see both her eyes. */
export const SIGHT: Eyes = {
  joint: 'head.x',
  middles: [LEFT_EYE, mirrored(LEFT_EYE)],
  ahead: [EYE_AHEAD, mirrored(EYE_AHEAD)],
  radius: EYE.radius * GROWTH,
  iris: 0.027,
  limbs: [furryLeg('l'), furryLeg('r')],
}
