import type { LookSelection } from '../options/look-selection'
import { hairKeys, wantedHair } from './compose-looks'
import { garmentWishes } from './garment-wishes'
import { type LookCatalogue, variantIn } from './look-catalogue'
import { lookPart, signatureOf } from './look-keys'
import { describeSelection, measure } from './look-measure'
import { hairNotes } from './look-notes'
import { BY_HAND, type LookBatch } from './look-record'
import { readRequest } from './look-request'
import { type LookRules, rulesFor } from './look-rules'
import { lookSwatches } from './worn-garments'

/** With one of these, her clothes are meant too. */
const CLOTHES = /\b(?:looks?|outfits?|clothes|make-?(?:up|over)|something|everything)\b|[衣穿装妆]|造型/i

const OFF = /\b(?:off|remove|without|no)\b|[摘脱]/i

/**
 * What she wears with other hair or an accessory, for a text that names nothing else: her clothes stay on.
 * Null for any other text.
 */
export function changeDetail(
  catalogue: LookCatalogue,
  current: LookSelection,
  text: string,
): LookBatch | null {
  const rules = rulesFor(catalogue.characterId)
  if (!rules || CLOTHES.test(text) || garmentWishes(text).length > 0) return null
  const request = readRequest(rules, text)
  if (request.tags.size > 0) return null
  const accessory = catalogue.accessories.find(
    ({ id, label }) => id !== 'none' && text.toLowerCase().includes(label.toLowerCase()),
  )
  if (accessory && OFF.test(text)) {
    return wornWith(catalogue, rules, current, `No ${accessory.label.toLowerCase()}`, { accessory: 'none' })
  }
  if (accessory) return wornWith(catalogue, rules, current, accessory.label, { accessory: accessory.id })
  if (!request.hair) return null
  const composing = { catalogue, rules, request }
  const wanted = wantedHair(composing)
  const hair = wanted.find(({ id }) => id !== variantIn(current, rules.hair[0]!)) ?? wanted[0]
  if (!hair) return { looks: [], notes: hairNotes(composing) }
  return wornWith(catalogue, rules, current, `${hair.label} hair`, hairKeys(composing, hair))
}

function wornWith(
  catalogue: LookCatalogue,
  rules: LookRules,
  current: LookSelection,
  title: string,
  detail: LookSelection,
): LookBatch {
  const selection = { ...lookPart(current, rules, { generated: true }), ...detail }
  const { tags, garments } = measure(catalogue, selection)
  const look = {
    ...BY_HAND,
    title,
    selection,
    tags: [...tags],
    palette: lookSwatches(catalogue, selection),
    garments: [...garments],
    signature: signatureOf(selection, rules),
    description: `${describeSelection(catalogue, selection)} With ${title.toLowerCase()}.`,
  }
  return { looks: [look], notes: [] }
}
