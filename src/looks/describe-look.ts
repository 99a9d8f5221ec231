/*
 * Puts a look into English, as a short title and as a longer description for ranking. Both work
 * from the garments and a map of colour slots to chosen variants, and both get a garment's colour
 * word from ownColour. For a look already worn there is no such map, so wornName rebuilds one from
 * the selection before it calls lookName. Nothing here keeps state.
 */
import type { LookSelection } from '../options/look-selection'
import type { ChosenVariants } from './colorings'
import { clothName, colorName } from './colour-names'
import type { ComposedLook } from './compose-looks'
import { WEIGHT } from './harmony'
import { type LookCatalogue, swatch, textureOptions, variantIn } from './look-catalogue'
import type { Garment } from './look-rules'
import { garmentsOf } from './worn-garments'

const TITLE_LENGTH = 60 // characters
const DESCRIPTION_LENGTH = 480 // characters
/** What a garment must weigh for its print to be said. */
const PRINTED = 1.2
const TAGS = 6

/** A look's name: its most telling garment and the next one, each in its colour. */
export function lookName(
  catalogue: LookCatalogue,
  garments: readonly Garment[],
  chosen: ChosenVariants,
): string {
  const worn = (part: string) => garments.find((garment) => garment.part === part)
  const hero = worn('outer') ?? worn('onepiece') ?? worn('top')
  // The first of these that isn't the hero comes second. A coat over a dress names coat and dress,
  // a top with a skirt names top and skirt, and shoes are named only when nothing before them is
  // left.
  const others = [worn('onepiece'), worn('bottom'), worn('top'), worn('feet')]
  const pair = [hero, others.find((garment) => garment && garment !== hero)].flatMap(
    (garment) => garment ?? [],
  )
  const named = (label: (garment: Garment) => string) =>
    capital(
      pair
        .map((garment) => `${ownColour(catalogue, garment, chosen)} ${label(garment).toLowerCase()}`.trim())
        .join(' & ')
        .replace(/\s+/g, ' '),
    )
  const full = named(({ label }) => label)
  // With no garment in any of these parts the joined text is empty, hence the fallback.
  if (full.length <= TITLE_LENGTH) return full || 'New look'
  const short = named(shortLabel)
  // The cut at 60 characters can fall inside a word, so the last word goes with it, even if it
  // happened to be whole.
  return short.length <= TITLE_LENGTH ? short : short.slice(0, TITLE_LENGTH).replace(/\s+\S*$/, '')
}

/** The name of a look that she wears; empty where her garments can't be told. */
export function wornName(catalogue: LookCatalogue, selection: LookSelection): string {
  const garments = garmentsOf(catalogue, selection)
  if (!garments) return ''
  // A slot whose worn id is not among its texture options gets no entry, so that garment falls
  // back to its original colour or goes without a colour word.
  const variants = garments
    .flatMap(({ colors }) => colors)
    .flatMap((slot) => {
      const worn = variantIn(selection, slot)
      const variant = textureOptions(catalogue, slot).find(({ id }) => id === worn)
      return variant ? [[slot, variant] as const] : []
    })
  return lookName(catalogue, garments, new Map(variants))
}

/** A label without what comes with the garment. */
export const shortLabel = ({ label }: Pick<Garment, 'label'>): string => label.split(/ with /i)[0]!

/** A look in plain English, for whoever ranks it. */
export function describe(catalogue: LookCatalogue, look: Omit<ComposedLook, 'description'>): string {
  return [
    wearing(catalogue, look),
    extras(catalogue, look),
    colours(look),
    `${capital(warmthWord(look.warmth))}, ${formalityWord(look.formality)}. Suits: ${
      look.tags.slice(0, TAGS).join(', ') || 'everyday'
    }.`,
  ]
    .filter(Boolean)
    .join(' ')
    .slice(0, DESCRIPTION_LENGTH)
}

type Told = Omit<ComposedLook, 'description'>

function wearing(catalogue: LookCatalogue, { garments, chosen }: Told): string {
  // Base layers are left out, so a look of base layers alone yields an empty string, which
  // describe filters away.
  const said = garments
    .filter(({ base }) => !base)
    .map((garment) => {
      const { label, material = '', roles = [], colors } = garment
      // A material already in the label isn't said twice. An empty material counts as included, so
      // it adds no stray space.
      const cloth = label.toLowerCase().includes(material.toLowerCase()) ? '' : `${material} `
      // Roles and colour slots pair up by index: the second role takes the colour of the second
      // slot. An empty role keeps its place in the list but is not said.
      const over = roles.map((role, i) => {
        const colour = swatch(catalogue, chosen.get(colors[i] ?? '')?.id)
        return role && colour ? ` over a ${colorName(colour.hex)} ${role}` : ''
      })
      const colour = clothColour(catalogue, garment, chosen)
      return `${colour} ${cloth}${label.toLowerCase()}${over.join('')}`
    })
  return said.length > 0 ? `Wearing ${said.join(', ')}.` : ''
}

function clothColour(catalogue: LookCatalogue, garment: Garment, chosen: ChosenVariants): string {
  const cloth = swatch(catalogue, chosen.get(garment.colors[0] ?? '')?.id)
  const name = ownColour(catalogue, garment, chosen) || 'original-colour'
  // A second colour is told only for garments of enough weight; a part without a weight counts as
  // 0.
  if (!cloth?.alt || (WEIGHT[garment.part] ?? 0) < PRINTED) return name
  const second = colorName(cloth.alt)
  // Two different hex values can share a name, and "red and red patterned" would say nothing.
  return second === name ? name : `${name} and ${second} patterned`
}

function ownColour(catalogue: LookCatalogue, { colors, original }: Garment, chosen: ChosenVariants): string {
  // The chosen swatch of the first slot wins over the garment's original colour. With neither the
  // result is empty, which lookName trims and clothColour replaces.
  const cloth = swatch(catalogue, chosen.get(colors[0] ?? '')?.id) ?? (original ? { hex: original } : null)
  return cloth ? clothName(cloth) : ''
}

function extras({ accessories }: LookCatalogue, { accessory, hairName, makeup }: Told): string {
  const worn = accessory === 'none' ? undefined : accessories.find(({ id }) => id === accessory)
  const said = [worn?.label, hairName && `${hairName} hair`, makeup && `${makeup} makeup`].filter(Boolean)
  return said.length > 0 ? `With ${said.join(', ').toLowerCase()}.` : ''
}

function colours({ palette, harmony: { reasons } }: Told): string {
  // Colours are merged by name, so two shades that read alike are said once, in palette order.
  const colourNames = new Set(palette.map(colorName))
  return `Palette: ${[...colourNames].join(', ')} (${reasons[0] ?? 'coordinated'}).`
}

function warmthWord(warmth: number): string {
  // Bounds are inclusive and tested from the top down: 5 is warm, 4.9 is mild weather.
  if (warmth >= 7) return 'very warm'
  if (warmth >= 5) return 'warm'
  return warmth >= 3 ? 'mild weather' : 'light, for hot weather'
}

function formalityWord(formality: number): string {
  if (formality >= 2.4) return 'dressy'
  if (formality >= 1.6) return 'smart'
  return formality >= 1 ? 'casual' : 'beachwear'
}

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
