/*
 * Checks a look against the catalogue and her rules, and returns the problems found as texts. The
 * selection and its garments are worked out once and handed to helpers that each return their own
 * list, so a caller gets the problems together and not just the first. Only missing rules end the
 * check early. A look that isn't marked as built in counts as generated and is held to more: it
 * leaves her face alone, fills the colour slots that have swatches and passes harmony. No state is
 * kept between calls.
 */
import type { LookSelection } from '../options/look-selection'
import { garmentProblems } from './garment-sets'
import { harmony, MIN_HARMONY } from './harmony'
import { type LookCatalogue, swatch, textureOptions, variantIn } from './look-catalogue'
import { FACE_KEYS, isLookKey, type LookLike, makeupGroup, selectionOf } from './look-keys'
import { type Garment, type LookRules, rulesFor } from './look-rules'
import { colourPieces, garmentsOf } from './worn-garments'

const LIGHTING = ['soft', 'studio', 'classic']
const TEXTURE = 'texture:'

/** Everything that makes a look unwearable or wrong; empty when she can be sent out in it. */
export function validateLook(
  catalogue: LookCatalogue,
  look: LookLike,
  { current = {} }: { readonly current?: LookSelection } = {},
): readonly string[] {
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return ['no rules']
  const selection = selectionOf(look)
  // A missing flag counts as generated, so a look has to say `builtin: true` to get the milder
  // checks.
  const generated = (look as { readonly builtin?: unknown }).builtin !== true
  const garments = garmentsOf(catalogue, selection)
  // Garments that can't be resolved are null: outfitProblems reports that, harmony is skipped, and
  // colourProblems gets an empty list, so the look's garment colours may be reported as hidden
  // too. The test for face fields is left out when selectionOf hands back the very object it was
  // given, because a selection may have an expression of its own.
  return [
    ...Object.keys(selection).flatMap((key) => keyProblem(key, selection, current, rules, generated)),
    ...(generated && look !== selection && ['face', 'gesture', 'expression'].some((field) => field in look)
      ? ['a generated look must not carry a face or gesture']
      : []),
    ...(rules.garments.length > 0 ? outfitProblems(catalogue, rules, selection, garments) : []),
    ...colourProblems(catalogue, rules, selection, garments ?? []),
    ...(generated ? uncoloured(catalogue, selection, garments ?? []) : []),
    ...unknownChoices(catalogue, selection),
    ...(generated && garments ? clashes(catalogue, rules, selection, garments, current) : []),
  ]
}

function keyProblem(
  key: string,
  selection: LookSelection,
  current: LookSelection,
  rules: LookRules,
  generated: boolean,
): string[] {
  if (generated && FACE_KEYS.includes(key)) return [`a generated look must not change her face: ${key}`]
  // For a generated look this branch decides alone about skin; isLookKey isn't asked. The makeup
  // has to belong to a group, and to the one that holds the skin she wears now. With no current
  // skin, any group will do.
  if (generated && key === 'texture:skin') {
    const group = makeupGroup(rules, selection['texture:skin'])
    const worn = current['texture:skin']
    const hers = group && (!worn || group.some(({ id }) => id === worn))
    return hers ? [] : ['makeup outside her skin tone']
  }
  return isLookKey(key, rules) ? [] : [`not a look key: ${key}`]
}

function outfitProblems(
  { outfits }: LookCatalogue,
  rules: LookRules,
  selection: LookSelection,
  garments: readonly Garment[] | null,
): readonly string[] {
  const problems = garments ? garmentProblems(rules, garments) : ['garments cannot be resolved']
  // This looks for the outfit that the selection names, whereas garmentsOf falls back on the
  // default one. A selection without garments and outfit can therefore resolve and still be an
  // unknown outfit here.
  const outfit = outfits.find(({ id }) => id === selection.outfit)
  // Beside a garment list the outfit is only an anchor and may be retired; worn by itself it may
  // not.
  if (selection.garments) return outfit ? problems : [...problems, 'no anchor outfit']
  return outfit && !outfit.retired ? problems : [...problems, 'unknown outfit']
}

function colourProblems(
  catalogue: LookCatalogue,
  rules: LookRules,
  selection: LookSelection,
  garments: readonly Garment[],
): string[] {
  // Slots of all her accessories count as shown, whichever she wears. Of the identity slots only
  // skin is let in, so a colour for the eyes is a problem unless another list names that slot.
  const shown = new Set([
    ...garments.flatMap(({ colors }) => colors),
    ...rules.hair,
    ...Object.values(rules.accessoryColors ?? {}).flat(),
    'skin',
  ])
  return Object.entries(selection)
    .filter(([key]) => key.startsWith(TEXTURE))
    .flatMap(([key, value]) => {
      // `texture:dress` gives the slot `dress`. One entry can bring both problems, an unknown
      // colour and a hidden slot.
      const slot = key.slice(TEXTURE.length)
      const known = textureOptions(catalogue, slot).some(({ id }) => id === value)
      return [
        ...(known ? [] : [`unknown colour ${value}`]),
        ...(shown.has(slot) ? [] : [`colour for a hidden slot ${slot}`]),
      ]
    })
}

/**
 * A slot without a single swatch among its options is passed over, since no colour could be asked
 * of it. The set reports a slot that two garments share only once.
 */
const uncoloured = (catalogue: LookCatalogue, selection: LookSelection, garments: readonly Garment[]) =>
  [...new Set(garments.flatMap(({ colors }) => colors))]
    .filter((slot) => !variantIn(selection, slot))
    .filter((slot) => textureOptions(catalogue, slot).some(({ id }) => swatch(catalogue, id)))
    .map((slot) => `uncoloured slot ${slot}`)

function unknownChoices(
  { accessories, expressions }: LookCatalogue,
  { accessory, expression, lighting }: LookSelection,
): string[] {
  return [
    ...(accessory && !accessories.some(({ id }) => id === accessory) ? ['unknown accessory'] : []),
    ...(expression && !expressions.includes(expression) ? ['unknown expression'] : []),
    ...(lighting && !LIGHTING.includes(lighting) ? ['unknown lighting'] : []),
  ]
}

function clashes(
  catalogue: LookCatalogue,
  rules: LookRules,
  selection: LookSelection,
  garments: readonly Garment[],
  current: LookSelection,
): readonly string[] {
  const pieces = colourPieces(catalogue, rules, garments, (slot) => variantIn(selection, slot))
  // Colours are judged against the skin she has now, not the one in the look; without a swatch for
  // it the rules' own skin colour steps in.
  const skin = swatch(catalogue, variantIn(current, 'skin'))?.hex ?? rules.skin
  const { score, reasons, fail } = harmony(pieces, { skin })
  // What is in `fail` is reported even when the score is high enough.
  return score < MIN_HARMONY ? [...fail, `colours do not go together (${reasons.join(', ')})`] : fail
}
