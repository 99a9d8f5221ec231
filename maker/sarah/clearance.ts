import type { ClearanceConfig } from '../../src/skin/clearance-config'

/** Skirts go with her skin above the second height and hang free below the first. Metres. */
export const SKIRT_TOP = [0.86, 0.935] as const

const legBones = (side: string) =>
  ['thigh_twist', 'thigh_twist_2', 'thigh_stretch', 'leg_stretch', 'leg_twist_2', 'leg_twist'].map(
    (name) => `c_${name}.${side}`,
  )

/** What keeps her skirt and her coat over her thighs, and her hands off them. Metres. */
export const CLEARANCE: ClearanceConfig = {
  garments: ['Fem-A_Whl_Ac_VDress', 'Fem-A_Top_Ac_ChnCt'],
  capsules: [],
  soles: [
    { bone: 'foot.l', heel: [0.066, 0, -0.05], toe: [0.08, 0, 0.17] },
    { bone: 'foot.r', heel: [-0.066, 0, -0.05], toe: [-0.08, 0, 0.17] },
  ],
  // As wide as the coat: a hand at her side rests just outside it.
  handEnvelope: {
    bone: 'root.x',
    bottom: 0.66,
    top: 0.98,
    radiusBottom: [0.217, 0.19],
    radiusTop: [0.178, 0.15],
    centerXZ: [0, -0.02],
  },
  legs: {
    body: 'Base_Body',
    pelvis: 'root.x',
    hip: { l: 'c_thigh_twist.l', r: 'c_thigh_twist.r' },
    knee: { l: 'c_leg_stretch.l', r: 'c_leg_stretch.r' },
    bones: { l: legBones('l'), r: legBones('r') },
    // From just below the hip joint on: what a folded thigh has behind it would push the cloth over her seat down into slits.
    range: [0.05, 1.3],
    rows: 32,
    columns: 48,
    margin: [0.018, 0.028],
    layer: 0.03,
    hangs: [0.78, 0.92],
    // Over the height where they come to hang free: her thighs push some of what goes with her skin too.
    blend: [0.88, 0.96],
  },
}
