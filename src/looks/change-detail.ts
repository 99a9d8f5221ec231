import { textureKey } from '../options/appearance-packs'
import type { LookSelection } from '../options/look-selection'
import { hairKeys, makeups, wantedHair } from './compose-looks'
import { garmentsOfKind, garmentWishes } from './garment-wishes'
import { type LookCatalogue, variantIn } from './look-catalogue'
import { lookPart, signatureOf } from './look-keys'
import { describeSelection, measureLook } from './look-measure'
import { hairNotes } from './look-notes'
import { BY_HAND, type LookBatch } from './look-record'
import { readRequest } from './look-request'
import { type LookRules, rulesFor } from './look-rules'
import { asksForHairstyle, familiesOf, MADE_UP, promptTags, ZH_MADE_UP } from './prompt-tags'
import { lookSwatches } from './worn-garments'

export const NOT_ON_HER = 'There’s nothing like that on me.'
export const WORN_ALREADY = 'I’m wearing that already.'
export const NOT_SURE = 'I’m not sure what I should change for that.'
/** Of makeup that she wears already. */
const WORN = {
  none: 'I’m wearing no makeup.',
  soft: 'My makeup is soft already.',
  bold: 'My makeup is as bold as it gets.',
}
/** What there is to say only when nothing else was changed. */
export const NOTHING_TO_DO: readonly string[] = [NOT_ON_HER, WORN_ALREADY, NOT_SURE, ...Object.values(WORN)]
const NAILS = /\bnails?\b|指甲/i

const HAIR_SAME = 'My hair is that colour already.'
const HAIR_STAYS = 'My hair always stays like this, but I can change its colour.'
/** Then any other colour will do. */
const OTHER_HAIR = /\b(?:another|other|different\w*|new|change|dye|colou?r)\b|[换染色]/i

/** What she has to say of a text that would change her hair or her nails in a way that she can't. */
const whatStays = (text: string): readonly string[] => [
  ...(asksForHairstyle(text) ? [HAIR_STAYS] : []),
  ...(NAILS.test(text) ? ['My nails always stay like this.'] : []),
]

/** With one of these, all of her clothes are meant. */
export const ALL_CLOTHES =
  /\b(?:looks?(?! (?:like|with))|outfits?|clothes|makeover|something|everything)\b|[衣装]|造型/i
/** "A bit of lipstick, something dark" is all about her face. */
const OF_THAT = /(?<!\b(?:wear|on|in|into) )\bsomething\b/i
/** Nobody says it of jewellery. */
const PUT_ON = /穿/

/** "No earrings" goes without them; "no, I mean red lips" only corrects what was said before. */
const WITHOUT = [
  `off|remove|hide|without|(?:get )?rid of|lose|ditch|no (?:more )?(?:earrings?|jewelle?ry|${MADE_UP})`,
  '|tak(?:e|ing) (?:[\\w-]+ ){0,3}?out',
].join('')
const OFF = new RegExp(`\\b(?:${WITHOUT})\\b|[摘脱卸]|素颜|(?:别|不要)戴`, 'i')

export const MAKEUP = new RegExp(`\\b(?:${MADE_UP})\\b|${ZH_MADE_UP}`, 'i')
const OF_EYES = /(?:black|brown) (?:eye ?liner|mascara|lashes)|黑色?的?(?:眼线|睫毛)/gi
const PINK = /pink|粉/i
const SOFT = /\b(?:light|natural|soft|subtle|(?:tiny|little) bit of|(?:touch|hint) of)\b|[淡素]/i
/** By a degree. */
const LESS =
  /\b(?:less|lighter|softer|(?:more|a (?:bit|little)) (?:subtle|natural)|too (?:much|strong|heavy|bold))\b|[淡少]一?点|太[浓重红深]/i
const MORE = /\b(?:more|bolder|stronger|heavier|darker)\b|[浓重]一?点/i
const OTHER = /\b(?:another|other|different|new|change)\b|换/i

/** The kinds of clothing that a text names of which she has an accessory, and no garment. */
export const accessoriesIn = ({ accessories, characterId }: LookCatalogue, text: string) =>
  garmentWishes(text).filter(
    ({ kind, label }) =>
      accessories.some((one) => label.test(one.label)) &&
      garmentsOfKind(rulesFor(characterId), kind).length === 0,
  )

/**
 * What she wears with other hair, makeup or an accessory, for a text that names nothing else: her clothes stay on.
 * Null for any other text.
 */
export function changeDetail(
  catalogue: LookCatalogue,
  current: LookSelection,
  text: string,
): LookBatch | null {
  const rules = rulesFor(catalogue.characterId)
  const isMakeup = MAKEUP.test(text)
  const isWhole = ALL_CLOTHES.test(isMakeup ? text.replace(MAKEUP, '').replace(OF_THAT, '') : text)
  const isOfClothes = accessoriesIn(catalogue, text).length < garmentWishes(text).length
  if (!rules || isWhole || PUT_ON.test(text) || isOfClothes) return null
  const stays = whatStays(text)
  // Her lips are red or pink, and her eyes dark.
  const painted = isMakeup ? familiesOf(promptTags(text.replace(OF_EYES, '')).colors) : []
  if (painted.some((family) => family !== 'red' && family !== 'pink'))
    return { looks: [], notes: ['I have no makeup in that colour.'] }
  if (isMakeup) {
    const made = madeUp(catalogue, rules, current, text)
    return made && { ...made, notes: [...stays, ...made.notes] }
  }
  const request = readRequest(rules, text)
  if (request.tags.size > 0 && stays.length === 0) return null
  const named = text.toLowerCase().replace('耳环', 'earrings')
  const accessory = catalogue.accessories.find(
    ({ id, label }) => id !== 'none' && named.includes(label.toLowerCase()),
  )
  if (accessory && OFF.test(text) && (current.accessory || catalogue.defaultAccessory) !== accessory.id) {
    return { looks: [], notes: [NOT_ON_HER] }
  }
  if (accessory && OFF.test(text)) {
    return wornWith(catalogue, rules, current, `No ${accessory.label.toLowerCase()}`, { accessory: 'none' })
  }
  if (accessory && (current.accessory || catalogue.defaultAccessory) === accessory.id)
    return { looks: [], notes: [WORN_ALREADY] }
  if (accessory) return wornWith(catalogue, rules, current, accessory.label, { accessory: accessory.id })
  if (stays.length > 0) return { looks: [], notes: stays }
  if (!request.hair) return null
  if (!request.hairColor && request.colors.length === 0 && !OTHER_HAIR.test(text))
    return { looks: [], notes: [HAIR_STAYS] }
  const composing = { catalogue, rules, request }
  const wanted = wantedHair(composing)
  const hair = wanted.find(({ id }) => id !== variantIn(current, rules.hair[0]!))
  if (!hair) return { looks: [], notes: wanted.length > 0 ? [HAIR_SAME] : hairNotes(composing) }
  return wornWith(catalogue, rules, current, `${hair.label} hair`, hairKeys(composing, hair))
}

/** Null for who has only one makeup. Without a word on how strong it is to be, she wears her boldest. */
function madeUp(
  catalogue: LookCatalogue,
  rules: LookRules,
  current: LookSelection,
  text: string,
): LookBatch | null {
  const worn = variantIn(current, 'skin')
  const all = makeups(catalogue, rules, worn)
  if (all.length < 2) return null
  const [at, boldest] = [all.findIndex(({ id }) => id === worn), all.length - 1]
  const level = () => {
    if (PINK.test(text)) return boldest >> 1
    if (OFF.test(text)) return 0
    if (LESS.test(text)) return Math.max(0, at - 1)
    if (MORE.test(text)) return Math.min(boldest, at + 1)
    if (SOFT.test(text)) return boldest >> 1
    const isAny = OTHER.test(text) && readRequest(rules, text).colors.length === 0
    return isAny && at === boldest ? at - 1 : boldest
  }
  const next = level()
  if (next === at)
    return { looks: [], notes: [WORN[next === 0 ? 'none' : next === boldest ? 'bold' : 'soft']] }
  const title = OFF.test(text) ? 'No makeup' : 'New makeup'
  return wornWith(catalogue, rules, current, title, { [textureKey({ slot: 'skin' })]: all[next]!.id })
}

function wornWith(
  catalogue: LookCatalogue,
  rules: LookRules,
  current: LookSelection,
  title: string,
  detail: LookSelection,
): LookBatch {
  const selection = { ...lookPart(current, rules, { generated: true }), ...detail }
  const { tags, garments } = measureLook(catalogue, selection)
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
