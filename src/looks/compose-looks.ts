import { textureKey } from '../options/appearance-packs'
import type { LookSelection } from '../options/look-selection'
import { type ChosenVariants, type Colouring, colorings } from './colorings'
import { colorName, inFamily, isNeutral } from './colour-names'
import { describe, lookName } from './describe-look'
import { anchorOutfit, authoredMatch } from './garment-outfit'
import { garmentKey } from './garment-sets'
import { type ColourPiece, isMain, WEIGHT } from './harmony'
import { lab } from './lab'
import { type CatalogueAsset, type LookCatalogue, swatch, textureOptions, variantIn } from './look-catalogue'
import { makeupGroup, signatureOf } from './look-keys'
import { type LookRequest, names } from './look-request'
import type { Garment, LookRules } from './look-rules'
import type { MadeUpSkin } from './look-swatches'
import { familiesOf, type HairColour, MOURNING, promptTags } from './prompt-tags'
import { pick, type Random } from './seeded'
import { garmentsOf } from './worn-garments'

const COLOURINGS = 6 // of one set of garments

/** A whole look before it is judged against a request. */
export interface ComposedLook extends Colouring {
  readonly garments: readonly Garment[]
  readonly selection: LookSelection
  /** The garments' sum, base layers included. */
  readonly warmth: number
  /** The garments' mean, base layers left out. */
  readonly formality: number
  readonly accessory: string
  /** The name of a hair colour that was asked for, else empty. */
  readonly hairName: string
  readonly makeup: Makeup | ''
  readonly palette: readonly string[]
  readonly tags: readonly string[]
  readonly title: string
  readonly signature: string
  readonly visual: string
  /** Names the garments worn: their key, else the outfit. */
  readonly combination: string
  readonly description: string
}

export type Makeup = 'bold' | 'soft' | 'natural'

/** What a character's looks are made from for one request. */
export interface Composing {
  readonly catalogue: LookCatalogue
  readonly rules: LookRules
  readonly request: LookRequest
  /** What she wears now. */
  readonly current: LookSelection
  readonly random: Random
  /** What she wore before, the newest first: a garment comes back in the colour that it had. */
  readonly earlier: readonly LookSelection[]
  /** The garments whose colour may change; null where all of her may, with her jewellery and her makeup. */
  readonly recolour: readonly string[] | null
}

/** What a hair colour is chosen from. */
export type HairComposing = Pick<Composing, 'catalogue' | 'rules' | 'request'>

const HAIR_TESTS: Readonly<Record<HairColour, (colour: { L: number; C: number; h: number }) => boolean>> = {
  blonde: ({ L, C, h }) => L > 55 && h > 40 && h < 100 && C < 50,
  pink: ({ L, C, h }) => L > 45 && (h > 330 || h < 40) && C > 20,
  red: ({ L, C, h }) => C > 40 && h >= 30 && h < 70 && L < 70,
  dark: ({ L }) => L < 25,
  brown: ({ L }) => L >= 22 && L < 50,
}
const FAIR = 55 // lightness above which hair is light

/** The looks that one set of garments gives. */
export function composeSet(composing: Composing, garments: readonly Garment[]): readonly ComposedLook[] {
  const { catalogue, rules, request, current, random } = composing
  const wanted = wantedHair(composing)
  const hair = wanted.length > 0 ? pick(wanted, random) : currentHair(composing)
  const kept = composing.recolour && keptColours(composing, garments, composing.recolour)
  const colour = (made: readonly string[]) =>
    colorings(catalogue, rules, garments, {
      random,
      skin: swatch(catalogue, variantIn(current, 'skin'))?.hex ?? rules.skin,
      hair: swatch(catalogue, hair?.id)?.hex,
      wanted: request.wanted,
      fitting: request.fitting,
      all: request.all,
      prints: request.prints,
      paired: request.paired,
      made,
      ...(kept?.size && { kept }),
    })
  // What she has for the occasion comes first, but who has seen that is to see other colours.
  const colours = request.made.length > 0 ? [...colour(request.made).slice(0, 1), ...colour([])] : colour([])
  return variedFirst(colours)
    .slice(0, COLOURINGS)
    .map((colouring) => compose(composing, garments, colouring, hair))
}

/** The best of each colour of her clothes, and then what differs only in her shoes: six green dresses are one. */
function variedFirst(colours: readonly Colouring[]): readonly Colouring[] {
  const seen = new Set<string>()
  const isNew = ({ pieces }: Colouring) => seen.size < seen.add(mainColours(pieces)).size
  const fresh = colours.filter(isNew)
  return [...fresh, ...colours.filter((colouring) => !fresh.includes(colouring))]
}

/** The colours of what she has on or has had on before; what she never wore comes as it was made. */
function keptColours(
  { catalogue, current, earlier }: Composing,
  garments: readonly Garment[],
  recolour: readonly string[],
) {
  const looks = [current, ...earlier]
  return new Map(
    garments
      .filter(({ id }) => !recolour.includes(id))
      .flatMap((garment) => {
        const worn = looks.find((look) => garmentsOf(catalogue, look)?.includes(garment)) ?? {}
        return garment.colors.map((slot) => [slot, variantIn(worn, slot)] as const)
      }),
  )
}

/** The hair variants that answer a request about her hair. */
export function wantedHair(composing: HairComposing): readonly CatalogueAsset[] {
  const { catalogue, request } = composing
  const { hair, hairColor, wish } = request
  if (!hair) return []
  // White, grey or blue with no garment named is the hair's colour too.
  const isOfHair = wish.wanted.length + wish.missing.length === 0
  const families = isOfHair ? familiesOf(promptTags(request.words).colors) : []
  return hairOptions(composing).filter(({ id }) => {
    const { hex } = swatch(catalogue, id)!
    return hairColor ? HAIR_TESTS[hairColor](lab(hex)!) : families.every((family) => inFamily(hex, family))
  })
}

function hairOptions({ catalogue, rules }: HairComposing): readonly CatalogueAsset[] {
  const [slot] = rules.hair
  return slot ? textureOptions(catalogue, slot).filter(({ id }) => swatch(catalogue, id)) : []
}

function currentHair(composing: Composing): CatalogueAsset | undefined {
  const { rules, current } = composing
  return hairOptions(composing).find(({ id }) => id === variantIn(current, rules.hair[0]!))
}

function compose(
  composing: Composing,
  garments: readonly Garment[],
  colouring: Colouring,
  hair: CatalogueAsset | undefined,
): ComposedLook {
  const { catalogue, rules, request } = composing
  const { chosen, pieces } = colouring
  const accessory = chooseAccessory(composing, garments)
  const clothes = { ...outfitOf(catalogue, garments), ...colourKeys(chosen), ...hairKeys(composing, hair) }
  const accessories = accessoryKeys(composing, accessory)
  const skin = chooseMakeup(composing)
  const selection: LookSelection = {
    ...clothes,
    ...accessories,
    ...(skin && { [textureKey({ slot: 'skin' })]: skin.id }),
  }
  const worn = garments.filter(({ base }) => !base)
  const palette = paletteOf(pieces)
  const combination = selection.garments ?? selection.outfit ?? ''
  const look = {
    ...colouring,
    garments,
    selection,
    warmth: garments.reduce((sum, { warmth }) => sum + warmth, 0),
    formality: worn.reduce((sum, { formality }) => sum + formality, 0) / (worn.length || 1),
    accessory,
    hairName: request.hair && hair ? colorName(swatch(catalogue, hair.id)!.hex) : '',
    makeup: skin ? makeupWord(skin) : ('' as const),
    palette,
    tags: [...new Set([...garments.flatMap(({ tags }) => tags), ...paletteTags(palette)])],
    title: lookName(catalogue, garments, chosen),
    signature: signatureOf(selection, rules),
    visual: visualKey(combination, pieces),
    combination,
  }
  return { ...look, description: describe(catalogue, look) }
}

/** A set that is one of her authored outfits is worn as that. */
function outfitOf({ outfits, defaultOutfit }: LookCatalogue, garments: readonly Garment[]): LookSelection {
  const authored = authoredMatch(garments, outfits)
  if (authored) return { outfit: authored.id }
  return {
    outfit: anchorOutfit(garments, outfits)?.id ?? defaultOutfit,
    garments: garmentKey(garments),
  }
}

const colourKeys = (chosen: ChosenVariants): LookSelection =>
  Object.fromEntries([...chosen].map(([slot, { id }]) => [textureKey({ slot }), id]))

/** Her hair in a colour, with what follows it. */
export function hairKeys(
  { catalogue, rules }: HairComposing,
  hair: CatalogueAsset | undefined,
): LookSelection {
  if (!hair) return {}
  const shade = lab(swatch(catalogue, hair.id)!.hex)!.L > FAIR ? 'light' : 'dark'
  const linked = Object.entries(rules.hairLinks ?? {})
    .map(([slot, variants]) => [slot, variants[shade]] as const)
    .filter(([slot, id]) => textureOptions(catalogue, slot).some((variant) => variant.id === id))
  return Object.fromEntries(
    [[rules.hair[0]!, hair.id] as const, ...linked].map(([slot, id]) => [textureKey({ slot }), id]),
  )
}

function chooseAccessory(
  { catalogue, rules, request, current, random, recolour }: Composing,
  garments: readonly Garment[],
): string {
  const has = (accessory: string) => catalogue.accessories.some(({ id }) => id === accessory)
  if (recolour) return current.accessory || catalogue.defaultAccessory
  const made = request.made.find(has)
  if (made) return made
  const suited = garments.flatMap(({ tags }) => tags)
  const fits = (tags: readonly string[]) =>
    request.tags.size > 0
      ? names(request, ...tags)
      : tags.some((tag) => suited.includes(tag) && random() < 0.5)
  const fitting = rules.accessories?.find(([id, tags]) => has(id) && fits(tags))
  if (fitting) return fitting[0]
  const worn = current.accessory
  return worn && has(worn) && !isSeasonal(rules, worn) ? worn : catalogue.defaultAccessory
}

/** Whether an accessory is only for an occasion: a scarf comes off when the snow is forgotten. */
const isSeasonal = ({ accessories = [], dressed = [] }: LookRules, accessory: string) =>
  dressed.some((ids) => ids.includes(accessory)) && !accessories.some(([id]) => id === accessory)

function accessoryKeys({ catalogue, rules, random }: Composing, accessory: string): LookSelection {
  if (!accessory) return {}
  const colours = (rules.accessoryColors?.[accessory] ?? []).flatMap((slot) => {
    const variants = textureOptions(catalogue, slot)
    return variants.length > 0 ? [[textureKey({ slot }), pick(variants, random).id]] : []
  })
  return { accessory, ...Object.fromEntries(colours) }
}

/** Her skin tone made up for the occasion; null where there is nothing to choose. */
function chooseMakeup({
  catalogue,
  rules,
  request,
  current,
  random,
  recolour,
}: Composing): MadeUpSkin | null {
  const worn = variantIn(current, 'skin')
  const group = makeups(catalogue, rules, worn)
  if (group.length < 2) return null
  if (recolour) return group.find(({ id }) => id === worn)!
  const bold = names(request, 'evening', 'party', 'date') || request.colors.includes('dark')
  if (bold) return group.at(-1)!
  return MOURNING.test(request.words) || names(request, 'sport', 'work', 'beach', 'casual')
    ? group[0]!
    : pick(group, random)
}

/** Her skin tone in every makeup that she has, the lightest first; none where there is nothing to choose. */
export const makeups = (
  catalogue: LookCatalogue,
  rules: LookRules,
  skin: string | undefined,
): readonly MadeUpSkin[] => {
  const installed = new Set(textureOptions(catalogue, 'skin').map(({ id }) => id))
  const group = makeupGroup(rules, skin) ?? []
  return group.filter(({ id }) => installed.has(id)).toSorted((a, b) => a.depth - b.depth)
}

function makeupWord({ depth }: MadeUpSkin): Makeup {
  if (depth >= 0.7) return 'bold'
  return depth <= 0.3 ? 'soft' : 'natural'
}

function paletteOf(pieces: readonly ColourPiece[]): readonly string[] {
  const weight = ({ part }: ColourPiece) => WEIGHT[part] ?? 0
  const seen = pieces.filter((piece) => weight(piece) >= 1).toSorted((a, b) => weight(b) - weight(a))
  return [...new Set(seen.map(({ hex }) => hex))]
}

function paletteTags(palette: readonly string[]): readonly string[] {
  const values = palette.map((colour) => lab(colour)!)
  const dark = values.filter(({ L }) => L < 30).length
  return [
    ...(dark > 0 && dark >= palette.length / 2 ? ['evening'] : []),
    ...(values.some(({ C }) => C > 45) ? ['party', 'summer'] : []),
    ...(palette.every(isNeutral) ? ['work', 'elegant'] : []),
  ]
}

/** Never equal to a signature: both kinds of key lie in one list. */
const visualKey = (combination: string, pieces: readonly ColourPiece[]) =>
  `visual:${JSON.stringify([combination, mainColours(pieces)])}`

const mainColours = (pieces: readonly ColourPiece[]): string =>
  pieces
    .filter(isMain)
    .map(({ hex }) => colorName(hex))
    .join()
