/*
 * Checks how a key of garments becomes an outfit, using the corrected wardrobe of one character.
 * The cases cover the chosen anchor, the meshes shown, the borrowed body masks and the keys that
 * give null.
 */
import { expect, test } from 'vitest'
import { OUTFITS } from '../../maker/sarah/wardrobe/outfits'
import { correctedOutfits } from '../options/wardrobe-corrections'
import { garmentOutfit } from './garment-outfit'

const outfits = correctedOutfits({ version: 1, characterId: 'sarah', rest: {}, poses: [], outfits: OUTFITS })
const SKIN = 'Top_Sara01A_M.001'
const FEET = 'Top_Sara01A_M.002'

test('a set shows its own meshes and borrows the skin it covers from the outfits that know it', () => {
  const outfit = garmentOutfit('sarah', 'coat+strap-heels+tie-top+chain-pants', outfits)!
  expect(outfit).toMatchObject({
    id: 'tactical',
    composed: 'tie-top+chain-pants+coat+strap-heels',
    label: 'Tie-front top, Chain-belt jeans, Chain-trim coat, Strap heels',
  })
  expect(outfit.nodes).toContain('Fem-A_Fot_Ac_Strphl')
  expect(outfit.nodes).not.toContain('Fem-A_Fot_Ac_Chnhl')
  // Relies on the order of the wardrobe: the first three outfits must be these.
  const [casual, tactical, dress] = outfits.map(({ bodyMasks }) => bodyMasks!)
  expect(outfit.bodyMasks).toEqual({
    [SKIN]: [casual![SKIN]![0], ...tactical![SKIN]!.slice(1)],
    Top_Ac_Tshtt: tactical!.Top_Ac_Tshtt,
    Whl_Ac_Belt: tactical!.Whl_Ac_Belt,
    Whl_Ac_VDress: tactical!.Whl_Ac_VDress,
    [FEET]: dress![FEET],
  })
})

test('the earlier of two equal outfits anchors a set, a retired one none, and unwearable sets have none', () => {
  const [casual] = outfits
  const twins = [
    { ...casual!, id: 'old', retired: true },
    { ...casual!, id: 'one' },
    { ...casual!, id: 'two' },
  ]
  // Both live twins score the same, and only a strictly higher score replaces the best so far, so
  // the earlier stays.
  expect(garmentOutfit('sarah', 'tie-top+chain-pants+chain-heels', twins)?.id).toBe('one')
  expect(garmentOutfit('sarah', 'tie-top+chain-pants+chain-heels', twins.slice(0, 1))).toBeNull()
  expect(garmentOutfit('sarah', 'tie-top+sandals', outfits)).toBeNull()
  // The pieces make a full set for sarah, so here the character alone leads to null.
  expect(garmentOutfit('puppy', 'tie-top+chain-pants+sandals', outfits)).toBeNull()
})
