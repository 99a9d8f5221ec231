import type { CharacterLibrary } from '../../src/options/character-library'
import { EXPRESSIONS } from './feelings'
import { poses } from './poses'
import { POSED_BONES } from './skeleton'
import { ACCESSORIES, OUTFITS, PROPS } from './wardrobe/outfits'

/** What the page knows of her beyond her model: poses, outfits and what she holds. */
export const library = (): CharacterLibrary => ({
  version: 1,
  characterId: 'sarah',
  name: 'Sarah',
  rest: Object.fromEntries(POSED_BONES.map((name) => [name, true])),
  poses: poses(),
  naturalPose: 'natural',
  outfits: OUTFITS,
  props: PROPS,
  accessories: ACCESSORIES,
  expressions: EXPRESSIONS,
  defaultOutfit: 'casual',
  defaultAccessory: 'none',
})
