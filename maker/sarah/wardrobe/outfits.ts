import type { Accessory, MaskBox, Outfit, Prop } from '../../../src/options/character-library'
import { FEET_NAME, SKIN_NAME } from '../skin-names'
import { SHORTS } from './dress'
import { IN_BOOTS, UNDER_BOOTS, UNDER_PUMPS } from './heels'
import { UNDER_SNEAKERS } from './shoes'
import { GUSSET, LEG_LINE } from './swimwear'

/** The skin under trousers, which the page leaves out. No higher: bending, she would be seen to be hollow. */
const UNDER_TROUSERS: MaskBox = { min: [-0.24, 0.26, -0.3], max: [0.24, 1.03, 0.3] }

/** Her shoulders under the shirt, as far as its sleeves hide them: they came out of its creases where an arm goes up. */
const UNDER_SHIRT: readonly MaskBox[] = [
  { min: [0.1, 1.29, -0.3], max: [0.25, 1.45, 0.3] },
  { min: [-0.25, 1.29, -0.3], max: [-0.1, 1.45, 0.3] },
]

/** What lies under the coat's sleeves and sides, all that the shirt covers among it. Her neck and the open front stay, and her forearms: one looks up a sleeve. */
const UNDER_COAT: readonly MaskBox[] = [
  { min: [0.085, 1.1, -0.3], max: [0.6, 1.45, 0.3] },
  { min: [-0.6, 1.1, -0.3], max: [-0.085, 1.45, 0.3] },
]

/** The dress under the coat. The coat's hem and its open front may swing back and show the rest. */
const DRESS_UNDER_COAT: readonly MaskBox[] = [
  { min: [0.1, 0.9, -0.3], max: [0.6, 1.5, 0.3] },
  { min: [-0.6, 0.9, -0.3], max: [-0.1, 1.5, 0.3] },
  { min: [-0.1, 0.72, -0.3], max: [0.1, 1.36, 0] },
]

/** The dress's belt under the coat: its buckle and the coat's chain lay on top of each other. */
const BELT_UNDER_COAT: MaskBox = { min: [-0.3, 0.9, -0.3], max: [0.3, 1.2, 0.3] }

/**
 * What the dress and the shorts in it cover in any pose: her trunk, and her shoulders right up to the neckline, which came
 * through as she reached ahead or leaned on her knees.
 */
const UNDER_DRESS: readonly MaskBox[] = [
  { min: [-0.21, SHORTS.hem + 0.03, -0.3], max: [0.21, 1.265, 0.3] },
  { min: [0.082, 1.293, -0.3], max: [0.205, 1.45, 0.3] },
  { min: [-0.205, 1.293, -0.3], max: [-0.082, 1.45, 0.3] },
]

/** What the swimwear's bottoms cover, a little within their edges: between legs wide apart her skin came through them. */
const UNDER_BRIEF: readonly MaskBox[] = [0.014, 0.026, 0.036, 0.046, 0.058, 0.072, 0.082, 0.11].map(
  (out) => ({
    min: [-out, Math.max(GUSSET + 0.005, LEG_LINE(out) + 0.007), -0.3],
    max: [out, 0.952, 0.3],
  }),
)

const TROUSERS = ['Fem-A_Bot_Ac_ChnPnts_1', 'Fem-A_Bot_Ac_ChnPnts_2']

/** Other looks are put together from the same garments: the coat's boxes, second and third, go with it. */
export const OUTFITS: readonly Outfit[] = [
  {
    id: 'casual',
    label: 'Casual',
    nodes: ['Fem-A_Top_Ac_Tshtt', ...TROUSERS, 'Fem-A_Fot_Ac_Sndlhl'],
    bodyMasks: { [SKIN_NAME]: [UNDER_TROUSERS, ...UNDER_SHIRT], [FEET_NAME]: [UNDER_SNEAKERS] },
  },
  {
    id: 'tactical',
    label: 'Coat',
    nodes: ['Fem-A_Top_Ac_Tshtt', 'Fem-A_Top_Ac_ChnCt', ...TROUSERS, 'Fem-A_Fot_Ac_Chnhl'],
    bodyMasks: {
      [SKIN_NAME]: [UNDER_TROUSERS, ...UNDER_COAT],
      [FEET_NAME]: [UNDER_BOOTS],
      Bot_Ac_ChnPnts: [IN_BOOTS],
      // Worn under the coat when she composes a look.
      Whl_Ac_VDress: DRESS_UNDER_COAT,
      Whl_Ac_Belt: [BELT_UNDER_COAT],
    },
  },
  {
    id: 'dress',
    label: 'Dress',
    nodes: ['Fem-A_Bot_Ac_BknBrzl_1', 'Fem-A_Whl_Ac_VDress', 'Fem-A_Fot_Ac_Strphl'],
    bodyMasks: { [SKIN_NAME]: UNDER_DRESS, [FEET_NAME]: UNDER_PUMPS, Bot_Ac_BknBrzl: UNDER_DRESS },
  },
  {
    id: 'swimwear',
    label: 'Swimwear',
    nodes: ['Fem-A_Bot_Ac_BknBrzl_1', 'Fem-A_Bot_Ac_BknBrzl_2'],
    bodyMasks: { [SKIN_NAME]: UNDER_BRIEF },
  },
]

export const ACCESSORIES: readonly Accessory[] = [
  { id: 'none', label: 'None', nodes: [] },
  { id: 'earrings', label: 'Earrings', nodes: ['Ac_Jewels'] },
  { id: 'scarf', label: 'Scarf', nodes: ['Ac_Scarf'] },
]

export const PROPS: readonly Prop[] = [
  { id: 'rifle', label: 'Rifle', nodes: ['Ac_Rifle'], pose: 'Ps020.rifle', hands: 'Hndgrp.rifle' },
  { id: 'bag', label: 'Bag', nodes: ['Ac_Dodid_Bag'] },
]
