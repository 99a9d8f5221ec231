import type { CharacterLibrary } from '../../src/options/character-library'
import type { ToldTraits } from '../../src/options/traits'
import { CLEARANCE } from './clearance'
import { EXPRESSIONS } from './feelings'
import { POSED_BONES } from './posed-joints'
import { poses } from './poses'
import { ACCESSORIES, OUTFITS, PROPS } from './wardrobe/outfits'
import { SETTLED } from './wardrobe/settling'

/** What keeps its volume: her skin, and whatever lies over an elbow or a knee, which would come through it. */
const VOLUME = [
  'Base_Body',
  'Base_Feet',
  'Base_Nails',
  'Fem-A_Top_Ac_Tshtt',
  'Fem-A_Whl_Ac_VDress',
  'Fem-A_Top_Ac_ChnCt',
  'Fem-A_Bot_Ac_ChnPnts_1',
]
/** Those that carry her knees. Not all of her legs: hips and ankles fold as what she wears there does. */
const KNEES = ['c_thigh_stretch', 'c_leg_stretch', 'c_leg_twist_2'].flatMap((bone) => [
  `${bone}.l`,
  `${bone}.r`,
])

/** How she stands while nobody asks anything of her: in the one left out she would turn away from the user. */
const IDLES = ['Ps007.stand', 'Ps010.stand', 'Ps012.stand', 'Ps013.stand', 'Ps015.stand']

/**
 * What the page does for her beyond everybody else. It knows her wardrobe and her portrait as Sarah's: who wears
 * the same garments, under the same names, says so here whatever she is called.
 */
const TRAITS: ToldTraits = {
  clothes: 'sarah',
  portrait: 'sarah',
  longHair: true,
  ownRestingFingers: true,
  hipCorrected: true,
}

/**
 * What the page knows of her beyond her model: poses, outfits and what she holds.
 * @param hanging How her skirt and her coat hang.
 */
export const library = (hanging = CLEARANCE.hanging): CharacterLibrary => ({
  version: 1,
  characterId: 'sarah',
  name: 'Sarah',
  traits: TRAITS,
  rest: Object.fromEntries(POSED_BONES.map((name) => [name, true])),
  poses: poses(),
  naturalPose: 'natural',
  playback: IDLES,
  outfits: OUTFITS,
  props: PROPS,
  accessories: ACCESSORIES,
  expressions: EXPRESSIONS,
  preserveVolumeNodes: VOLUME,
  preserveVolumeArmsOnly: true,
  preserveVolumeBones: KNEES,
  // Whole at elbow and wrist. Where arm and chest share the skin it would swell under a raised arm: from 0.5 on it still did.
  preserveVolumeArmBlend: [0.85, 1],
  clothClearance: { ...CLEARANCE, hanging, settled: SETTLED },
  defaultOutfit: 'casual',
  defaultAccessory: 'none',
})
