import { isRecord } from '../skeleton/record'
import {
  isFlag,
  isId,
  isList,
  isNames,
  isText,
  isWeights,
  soundFields,
  type Test,
} from '../skeleton/sound-fields'
import type { CharacterLibrary } from './character-library'
import type { ToldTraits } from './traits'

/** Fields that a library may lack. Those that it must have are the options library's to check. */
const FIELDS: Readonly<Record<string, Test>> = Object.freeze({
  characterId: isText,
  traits: isRecord,
  name: isText,
  playback: isNames,
  defaultOutfit: isText,
  defaultAccessory: isText,
  naturalPose: isText,
  defaultWalkingClip: isText,
  preserveVolumeBones: isNames,
  channelAliases: isRecord,
  clothClearance: isRecord,
  outfits: isList,
  props: isList,
  accessories: isList,
  expressions: isList,
})

const TRAITS: Readonly<Record<keyof ToldTraits, Test>> = Object.freeze({
  clothes: isText,
  portrait: isText,
  longHair: isFlag,
  ownRestingFingers: isFlag,
  hipCorrected: isFlag,
})

/** Lists of the library: what an entry is nothing without, and what it may lack. */
const LISTS: Readonly<Record<string, { needs: Record<string, Test>; may: Record<string, Test> }>> =
  Object.freeze({
    poses: { needs: {}, may: { label: isText } },
    outfits: {
      needs: { id: isId, nodes: isNames },
      may: { label: isText, propRig: isText, headClearance: isText, bodyMasks: isRecord },
    },
    props: { needs: { id: isId, nodes: isNames }, may: { label: isText, pose: isText, hands: isText } },
    accessories: { needs: { id: isId, nodes: isNames }, may: { label: isText } },
    expressions: { needs: { id: isId }, may: { label: isText, weights: isWeights, region: isText } },
  })

/**
 * The library that came with a model, without what of its optional parts can't be used. `warn` hears of
 * each: one wrong label must not cost the whole character.
 */
export function readLibrary(value: unknown, warn: (what: string) => void): CharacterLibrary | null {
  if (value === undefined || value === null) return null
  if (!isRecord(value)) {
    warn('the library is no record')
    return null
  }
  const library = soundFields(value, FIELDS, '', warn)
  if (isRecord(library.traits)) library.traits = soundFields(library.traits, TRAITS, 'traits.', warn)
  for (const [list, { needs, may }] of Object.entries(LISTS)) {
    const entries = library[list]
    if (!Array.isArray(entries)) continue
    library[list] = entries.flatMap((entry: unknown, index) => {
      const place = `${list}[${index}]`
      const fields = isRecord(entry) ? entry : {}
      if (Object.entries(needs).every(([field, test]) => test(fields[field]))) {
        return [isRecord(entry) ? soundFields(entry, may, `${place}.`, warn) : entry]
      }
      warn(place)
      return []
    })
  }
  return library as unknown as CharacterLibrary
}
