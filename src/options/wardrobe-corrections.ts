import type { Accessory, CharacterLibrary, MaskBox, Outfit, Prop } from './character-library'
import { traitsOf } from './traits'

/**
 * What known wardrobes need put right as they are read. Retired entries stay on
 * their lists, because a list is what keeps their meshes hidden.
 */

/** Sarah's shirt under her coat: sleeves and back hidden, the open front kept. */
const SHIRT_UNDER_COAT: readonly MaskBox[] = [
  { min: [0.095, 1.21, -1], max: [1, 2, 1] },
  { min: [-1, 1.21, -1], max: [-0.095, 2, 1] },
  { min: [-1, 1.21, -1], max: [1, 2, -0.015] },
]

/** No mask of Sarah's casual outfit may cut through her ankles (metres). */
const ANKLE = 0.26

/** What Seraphim wears under any armour. */
const PILOT_SUIT = ['spaceJumpSuit', 'SpaceLegs', 'SpaceBoots']

/** By whose clothes they are, and which of them. */
const RETIRED_OUTFITS: readonly string[] = ['seraphim robot-armor', 'seraphim heavy-armor']
const RETIRED_PROPS: readonly string[] = ['sarah bag']

export function correctedOutfits({ characterId, traits, outfits }: CharacterLibrary): Outfit[] {
  const { clothes } = traitsOf(characterId, traits)
  return wearables(outfits).map((authored) => {
    const outfit = correct(`${clothes} ${authored.id}`, authored)
    return RETIRED_OUTFITS.includes(`${clothes} ${outfit.id}`) ? { ...outfit, retired: true } : outfit
  })
}

export function correctedProps({ characterId, traits, props }: CharacterLibrary): Prop[] {
  const { clothes } = traitsOf(characterId, traits)
  return wearables(props).map((prop) =>
    RETIRED_PROPS.includes(`${clothes} ${prop.id}`) ? { ...prop, retired: true } : prop,
  )
}

/** The entries of a list from a file that name their nodes. */
export function wearables<T extends Accessory>(list: readonly T[] | undefined): readonly T[] {
  return Array.isArray(list) ? list.filter((entry) => entry && Array.isArray(entry.nodes)) : []
}

function correct(key: string, outfit: Outfit): Outfit {
  switch (key) {
    case 'sarah tactical':
      return { ...outfit, bodyMasks: { ...outfit.bodyMasks, Top_Ac_Tshtt: SHIRT_UNDER_COAT } }
    case 'sarah casual':
      return { ...outfit, bodyMasks: clearOfAnkles(outfit.bodyMasks ?? {}) }
    case 'seraphim light-armor':
    case 'seraphim heavy-armor':
      return {
        ...outfit,
        bodyMasks: {},
        nodes: [...new Set([...outfit.nodes, ...PILOT_SUIT])],
        headClearance: 'helmet',
      }
    case 'seraphim robot-armor':
      return { ...outfit, headClearance: 'helmet' }
    default:
      return outfit
  }
}

function clearOfAnkles(masks: Readonly<Record<string, readonly MaskBox[]>>): Record<string, MaskBox[]> {
  return Object.fromEntries(
    Object.entries(masks).map(([material, boxes]) => [
      material,
      boxes.map((box) => {
        const [x, y, z] = box.min
        const spans = y < ANKLE && box.max[1] > ANKLE
        return spans ? { ...box, min: [x, ANKLE, z] } : box
      }),
    ]),
  )
}
