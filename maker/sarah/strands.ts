import type { HairJoint, HairRest } from '../../src/skin/hair/hair-strands'
import { mix3, sub, type Vec3 } from '../forms/vec3'
import type { HairChain } from '../person/hair'
import type { Joint } from '../rig/skeleton'

/**
 * Where her hair turns, from where it leaves her head down to its ends: over her right temple, from where it falls past her
 * face as she bows; behind her left ear; and at the back of her head, where it would stand off her neck like a hood as she
 * sleeps. Metres over the floor.
 */
const HEIGHTS = {
  temple: [1.62, 1.57, 1.52, 1.475, 1.43, 1.38],
  ear: [1.59, 1.545, 1.5, 1.46, 1.42, 1.38],
  back: [1.6, 1.555, 1.51, 1.47, 1.43, 1.385],
} as const

/** Joints down a guide of her hair (model space), the first of them in the back of her head. */
export function chainAlong(
  side: 'r' | 'l',
  number: number,
  guide: readonly Vec3[],
  part: keyof typeof HEIGHTS,
): HairChain {
  const points = HEIGHTS[part].map((height) => placeAt(guide, height))
  const joints = points.slice(1).map((_, i) => `strand_${number}_${i + 1}.${side}`)
  return { joints, points }
}

/** Where a way that ends by leading down passes a height; beyond its end it goes straight on down. */
function placeAt(guide: readonly Vec3[], height: number): Vec3 {
  const last = guide.findLastIndex(([, y]) => y > height)
  const [above, below] = [guide[last]!, guide[last + 1]]
  if (!below) return [above[0], height, above[2]]
  return mix3(above, below, (above[1] - height) / (above[1] - below[1]))
}

/** The joints that hair hangs from. The page moves them: neither poses nor clips know of them. */
export const strandJoints = (chains: readonly HairChain[]): Joint[] =>
  chains.flatMap(({ joints, points }) =>
    joints.map((name, i) => {
      const [x, y, z] = sub(points[i + 1]!, points[i]!).map((value) => Math.round(value * 1e4) / 1e4)
      const avatarHair: HairJoint = { bone: [x!, y!, z!] }
      const parent = joints[i - 1] ?? 'head.x'
      return { name, parent, at: points[i]!, turn: [0, 0, 0, 1], extras: { avatarHair } }
    }),
  )

/** Where her earrings go through the lobes, and how far down from there they reach. Metres. */
const HOOK = { at: [0.0728, 1.5345, 0.0025], reach: 0.022 } as const

/** The joints that her earrings swing from. */
export const EARRING_JOINTS: readonly Joint[] = (['l', 'r'] as const).map((side) => {
  const [x, y, z] = HOOK.at
  const avatarHair: HairJoint = { bone: [0, -HOOK.reach, 0], hooked: true }
  return {
    // Their own name would make them fingers.
    name: `strand_jewel.${side}`,
    parent: 'head.x',
    at: [side === 'l' ? x : -x, y, z],
    turn: [0, 0, 0, 1],
    extras: { avatarHair },
  }
})

const onBothSides = (rest: HairRest): readonly HairRest[] => {
  const mirrored = ([x, y, z, radius]: HairRest['from']) => [-x, y, z, radius] as const
  return [rest, { ...rest, from: mirrored(rest.from), to: mirrored(rest.to) }]
}

/** An arm, down to the hand that she rests her head on. */
function armRests(side: 'l' | 'r'): Readonly<Record<string, readonly HairRest[]>> {
  const [elbow, wrist, fingers] = [
    [0.353, 1.162, -0.024],
    [0.516, 0.937, 0.02],
    [0.587, 0.828, 0.055],
  ] as const
  const ball = ([x, y, z]: Vec3, radius: number) => [side === 'l' ? x : -x, y, z, radius] as const
  return {
    [`c_arm_twist.${side}`]: [{ from: ball([0.175, 1.37, -0.018], 0.05), to: ball(elbow, 0.04) }],
    [`c_forearm_stretch.${side}`]: [{ from: ball(elbow, 0.04), to: ball(wrist, 0.027) }],
    [`hand.${side}`]: [{ from: ball(wrist, 0.027), to: ball(fingers, 0.02) }],
  }
}

/** So much flatter than it hangs does hair lie, metres. Else its tips stood off her back as she bowed. */
const PRESSED = 0.018

/** What her hair lies on, by the joint that carries it: dressed, for it lies on her clothes. */
export const HAIR_RESTS: Readonly<Record<string, readonly HairRest[]>> = {
  'head.x': [
    { from: [0, 1.625, -0.022, 0.079], to: [0, 1.625, 0.03, 0.079] },
    { from: [0, 1.565, 0.034, 0.072], to: [0, 1.515, 0.05, 0.052] },
  ],
  // As thick as the hair that lies on it: without that her locks are pressed in below her ears when she moves fast. Under
  // her locks as she lies on her side it is no thicker than her neck, or they stand level between head and shoulder.
  'subneck_twist_1.x': [{ from: [0, 1.54, -0.012, 0.07], to: [0, 1.45, -0.016, 0.068], soft: 0.045 }],
  'spine_05.x': [
    { from: [-0.06, 1.316, -0.022, 0.098], to: [0.06, 1.316, -0.022, 0.098], soft: PRESSED },
    { from: [-0.03, 1.236, 0.007, 0.122], to: [0.03, 1.236, 0.007, 0.122], soft: PRESSED },
    // From her neck to her shoulder, along her back and her collarbone.
    ...onBothSides({ from: [0.07, 1.4, -0.035, 0.055], to: [0.15, 1.372, -0.005, 0.055], soft: PRESSED }),
    ...onBothSides({ from: [0.03, 1.39, 0.015, 0.05], to: [0.13, 1.367, 0.005, 0.049], soft: PRESSED }),
  ],
  ...armRests('l'),
  ...armRests('r'),
}
