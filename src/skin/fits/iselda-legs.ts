import { deepFreeze } from '../../options/artist-gate'
import type { Side } from '../../skeleton/sides'
import type { LegSpec } from '../cloth/clearance-config'

/** Above the one a skirt moves with her skin, below it hangs free; metres. The thighs push just what hangs. */
export const SKIRT = [0.82, 0.88] as const

const bones = (side: Side): string[] =>
  ['c_thigh_twist', 'c_thigh_stretch', 'c_leg_stretch', 'c_leg_twist'].map((name) => `${name}.${side}`)

/** Iselda's legs under her skirts. */
export const ISELDA_LEGS: LegSpec = deepFreeze({
  body: 'Body',
  pelvis: 'root.x',
  hip: { l: 'c_thigh_twist.l', r: 'c_thigh_twist.r' },
  knee: { l: 'c_leg_stretch.l', r: 'c_leg_stretch.r' },
  bones: { l: bones('l'), r: bones('r') },
  range: [-0.15, 1],
  rows: 32,
  columns: 48,
  margin: [0.004, 0.008],
  blend: SKIRT,
} satisfies LegSpec)
