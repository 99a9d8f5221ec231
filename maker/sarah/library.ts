import type { CharacterLibrary } from '../../src/options/character-library'
import { CLEARANCE } from './clearance'
import { EXPRESSIONS } from './feelings'
import { POSED_BONES } from './posed-joints'
import { poses } from './poses'
import { ACCESSORIES, OUTFITS, PROPS } from './wardrobe/outfits'

/** What keeps its volume. Not the coat: its wide sleeves fold well by themselves and would swell at a bent elbow. */
const VOLUME = ['Base_Body', 'Base_Nails', 'Fem-A_Top_Ac_Tshtt', 'Fem-A_Whl_Ac_VDress']

/** How she stands while nobody asks anything of her: in the one left out she would turn away from the user. */
const IDLES = ['Ps007.stand', 'Ps010.stand', 'Ps012.stand', 'Ps013.stand', 'Ps015.stand']

/** What the page knows of her beyond her model: poses, outfits and what she holds. */
export const library = (): CharacterLibrary => ({
  version: 1,
  characterId: 'sarah',
  name: 'Sarah',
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
  // Whole at elbow and wrist. Where arm and chest share the skin it would swell under a raised arm: from 0.5 on it still did.
  preserveVolumeArmBlend: [0.85, 1],
  clothClearance: CLEARANCE,
  defaultOutfit: 'casual',
  defaultAccessory: 'none',
})
