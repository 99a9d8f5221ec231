import type { ClearanceCapsule, ClearanceConfig } from '../../src/skin/cloth/clearance-config'

/** Skirts go with her skin above the second height and hang free below the first. Metres. */
export const SKIRT_TOP = [0.86, 0.935] as const

/** An end of a rounded cone: its bone without the side, its place on her left, its radius. */
type End = readonly [bone: string, x: number, y: number, z: number, radius: number]

/** Her limbs as cloth meets them. Her thighs are 5 mm stouter than they are: between two threads her skin cut through on her lap. */
const LIMBS: readonly (readonly [End, End])[] = [
  // In her shoes: their heels and soles have edges.
  [
    ['foot', 0.066, 0.055, -0.031, 0.06],
    ['foot', 0.067, 0.007, 0.159, 0.041],
  ],
  [
    ['c_leg_twist_2', 0.074, 0.35, -0.008, 0.053],
    ['foot', 0.066, 0.1, -0.015, 0.042],
  ],
  [
    ['c_leg_stretch', 0.076, 0.5, 0.009, 0.053],
    ['c_leg_twist_2', 0.074, 0.35, -0.008, 0.053],
  ],
  // A bent knee stands out where thigh and shin meet. A stretched one doesn't: it turned up the corners of her coat.
  [
    ['c_thigh_stretch', 0.077, 0.48, 0.01, 0.063],
    ['c_leg_stretch', 0.077, 0.532, 0.01, 0.063],
  ],
  [
    ['c_thigh_stretch', 0.084, 0.66, 0.008, 0.078],
    ['c_thigh_stretch', 0.077, 0.51, 0.01, 0.06],
  ],
  [
    ['c_thigh_twist', 0.09, 0.82, 0.003, 0.09],
    ['c_thigh_stretch', 0.084, 0.66, 0.008, 0.078],
  ],
  [
    ['c_thigh_twist', 0.088, 0.93, 0.002, 0.089],
    ['c_thigh_twist', 0.09, 0.82, 0.003, 0.09],
  ],
  // Her seat goes with her thighs when she folds them.
  [
    ['c_thigh_twist', 0.088, 0.875, -0.032, 0.089],
    ['c_thigh_twist', 0.088, 0.83, -0.008, 0.088],
  ],
]

/** The shafts of her boots, from their tops down: her shins are slimmer, and the leather cut her hem open. */
const BOOTS: typeof LIMBS = [
  [
    ['c_leg_twist_2', 0.07, 0.268, 0.001, 0.068],
    ['c_leg_twist', 0.069, 0.175, 0, 0.054],
  ],
]

/** Her forearms and hands as they press cloth onto her legs. A hand is flat: its palm lies on the cone's inner side. */
const ARMS: typeof LIMBS = [
  [
    ['c_forearm_stretch', 0.353, 1.162, -0.024, 0.037],
    ['hand', 0.516, 0.937, 0.02, 0.026],
  ],
  [
    ['hand', 0.526, 0.944, 0.021, 0.026],
    ['hand', 0.598, 0.836, 0.056, 0.024],
  ],
  // Her fingers side by side, on the flat of a wide cone that bends with them: a hem lay over the outer ones.
  [
    ['middle1', 0.614, 0.85, 0.046, 0.046],
    ['middle3', 0.616, 0.8, 0.05, 0.046],
  ],
]

const SIDES = [
  ['l', 1],
  ['r', -1],
] as const

const pairs = (ends: typeof LIMBS) =>
  ends.flatMap(([[boneA, ax, ay, az, radiusA], [boneB, bx, by, bz, radiusB]]) =>
    SIDES.map(
      ([side, sign]): ClearanceCapsule => ({
        boneA: `${boneA}.${side}`,
        boneB: `${boneB}.${side}`,
        a: [sign * ax, ay, az],
        b: [sign * bx, by, bz],
        radiusA,
        radiusB,
      }),
    ),
  )

/** From one side of her hips to the other. */
const across = (x: number, y: number, z: number, radius: number): ClearanceCapsule => ({
  boneA: 'root.x',
  boneB: 'root.x',
  a: [-x, y, z],
  b: [x, y, z],
  radiusA: radius,
  radiusB: radius,
})

/** What keeps her skirt and her coat over her thighs, and her hands off them. Metres. */
export const CLEARANCE: ClearanceConfig = {
  garments: [],
  capsules: [],
  // Narrower than her skirts, which give way: a hand at her side lies on them.
  handEnvelope: {
    bone: 'root.x',
    bottom: 0.66,
    top: 0.98,
    radiusBottom: [0.187, 0.17],
    radiusTop: [0.166, 0.14],
    centerXZ: [0, -0.02],
  },
  hanging: {
    sheets: [
      {
        garment: 'Fem-A_Whl_Ac_VDress',
        top: 0.95,
        hem: 0.27,
        // Lower down it would stand out behind her in a hump as she lunges.
        fitted: [0.87, 0.93],
        open: 0,
        held: 2.5,
      },
      {
        garment: 'Fem-A_Top_Ac_ChnCt',
        top: 0.95,
        hem: 0.6,
        fitted: [0.87, 0.93],
        open: 0.28,
        // Not held on her thighs, its fronts crumple as they slide off them.
        held: 1,
      },
    ],
    pelvis: 'root.x',
    legs: {
      l: ['c_thigh_twist.l', 'c_leg_stretch.l', 'foot.l'],
      r: ['c_thigh_twist.r', 'c_leg_stretch.r', 'foot.r'],
    },
    // Her seat and her belly, and then her limbs.
    body: [
      across(0.072, 0.905, -0.038, 0.084),
      across(0.06, 0.97, -0.005, 0.088),
      ...pairs(LIMBS),
      ...pairs(BOOTS).map((boot) => ({ ...boot, worn: 'Fem-A_Fot_Ac_Chnhl' })),
    ],
    arms: pairs(ARMS),
  },
}
