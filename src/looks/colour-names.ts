import { deltaE, FARTHEST, lab } from './lab'
import type { Swatch } from './look-swatches'

/** Plain words for colours, each with the colour that it means. On equal distance the earlier one wins. */
const NAMES = [
  ['black', '#111111'],
  ['charcoal', '#3a3a3c'],
  ['grey', '#8a8a8e'],
  ['silver', '#c9c9cc'],
  ['white', '#f4f4f2'],
  ['ivory', '#efe6d8'],
  ['cream', '#f1dfc4'],
  ['beige', '#c9b49a'],
  ['camel', '#a68367'],
  ['tan', '#b99663'],
  ['brown', '#6b4a2e'],
  ['chocolate', '#3f2a1b'],
  ['burgundy', '#6e1b2c'],
  ['dark red', '#7e1010'],
  ['red', '#d23a3a'],
  ['light red', '#dc6b6b'],
  ['coral', '#ee8a80'],
  ['peach', '#f3a58f'],
  ['blush', '#f0b8c0'],
  ['pink', '#e889b8'],
  ['rose', '#bf6f7a'],
  ['magenta', '#c2308f'],
  ['lilac', '#c7a6e0'],
  ['purple', '#6b3f8f'],
  ['navy', '#1b2536'],
  ['denim', '#415271'],
  ['blue', '#3f86dc'],
  ['sky blue', '#9cc7ef'],
  ['teal', '#2f8f8f'],
  ['green', '#4c9968'],
  ['sage', '#8f9c77'],
  ['olive', '#5a664b'],
  ['mustard', '#c8a03a'],
  ['gold', '#d9b24a'],
  ['orange', '#dd7a2c'],
  ['rust', '#a14d37'],
] as const

export type ColourName = (typeof NAMES)[number][0]
export type ColourFamily =
  'black' | 'white' | 'grey' | 'brown' | 'red' | 'pink' | 'orange' | 'blue' | 'green' | 'purple' | 'yellow'

/** The names that answer a colour word. A colour belongs to the first family with its name. */
const FAMILIES: ReadonlyMap<string, readonly ColourName[]> = new Map<ColourFamily, readonly ColourName[]>([
  ['black', ['black', 'charcoal']],
  ['white', ['white', 'ivory', 'cream', 'silver']],
  ['grey', ['grey', 'silver', 'charcoal']],
  ['brown', ['brown', 'chocolate', 'camel', 'tan', 'beige']],
  ['red', ['red', 'dark red', 'light red', 'burgundy']],
  ['pink', ['pink', 'blush', 'rose', 'magenta', 'coral', 'peach']],
  ['orange', ['orange', 'rust', 'mustard', 'gold', 'coral']],
  ['blue', ['navy', 'denim', 'blue', 'sky blue', 'teal']],
  ['green', ['green', 'sage', 'olive', 'teal']],
  ['purple', ['purple', 'lilac', 'magenta']],
  // To ask for: what has these colours counts as orange.
  ['yellow', ['mustard', 'gold']],
])

/** The colour that a family means when nothing she has answers it. */
const REFERENCE: Readonly<Record<ColourFamily, string>> = {
  black: '#111111',
  white: '#f4f4f2',
  grey: '#8a8a8e',
  brown: '#6b4a2e',
  red: '#d23a3a',
  pink: '#e889b8',
  orange: '#dd7a2c',
  blue: '#3f86dc',
  green: '#4c9968',
  purple: '#6b3f8f',
  yellow: '#f2cf3b',
}

const NEUTRAL_FAMILIES: readonly string[] = ['white', 'black', 'grey']

/** Lightness between a colour and its light or dark tone, and the least that is seen as one. */
const TONED = 25
const SEEN = 5

/** Whether a colour goes with anything: greys, near-blacks, and muted browns and tans. */
export function isNeutral(colour: string): boolean {
  const value = lab(colour)
  if (!value) return true
  const { L, C, h } = value
  return C < 14 || L < 18 || (C < 30 && h > 35 && h < 95 && L < 75)
}

export function colorName(colour: string): ColourName {
  const value = lab(colour)
  if (value && value.L < 20 && value.C < 10) return 'black'
  if (value && value.C < 6) return greyName(value.L)
  let nearest: ColourName = 'black'
  let least = Number.POSITIVE_INFINITY
  for (const [name, reference] of NAMES) {
    const away = deltaE(colour, reference)
    if (away < least) [nearest, least] = [name, away]
  }
  return nearest
}

function greyName(L: number): ColourName {
  if (L < 45) return 'charcoal'
  if (L < 72) return 'grey'
  return L < 90 ? 'silver' : 'white'
}

/** A cloth in a word or two: "rust tartan". */
export const clothName = ({ hex, alt, cloth = alt ? 'tartan' : '' }: Swatch): string =>
  `${colorName(hex)} ${cloth}`.trimEnd()

export function colorFamily(colour: string): ColourFamily {
  const name = colorName(colour)
  for (const [family, names] of FAMILIES) if (names.includes(name)) return family as ColourFamily
  return 'grey'
}

/** What a word for a colour means: a family, or one of the names. */
const MEANT: ReadonlyMap<string, string> = new Map([...NAMES, ...Object.entries(REFERENCE)])

/** A family by its name, and how light it is to be: 1 for "light blue", -1 for "dark blue". */
function tonedFamily(word: string): readonly [family: string, tone: number] {
  const [tone, family] = word.split(' ')
  return family ? [family, tone === 'light' ? 1 : -1] : [word, 0]
}

/** Whether a word is for a colour, and for no print or cloth. */
export const isHue = (word: string): boolean => word !== 'denim' && MEANT.has(tonedFamily(word)[0])

/** How far off a colour is from one that was asked for. */
export function gapTo(colour: string, word: string): number {
  const [family, tone] = tonedFamily(word)
  const [value, meant] = [lab(colour), lab(MEANT.get(family) ?? '')]
  if (!value || !meant) return FARTHEST
  return Math.hypot(value.L - meant.L - tone * TONED, value.a - meant.a, value.b - meant.b)
}

/** Whether somebody who asked for this family would take the colour for it. */
export function inFamily(colour: string, word: string): boolean {
  const value = lab(colour)
  if (!value) return false
  const [family, tone] = tonedFamily(word)
  const meant = lab(MEANT.get(family) ?? '')
  if (meant && tone * (value.L - meant.L) < Math.abs(tone) * SEEN) return false
  const names = FAMILIES.get(family)
  if (!names) return colorName(colour) === family
  if (family === 'white') return value.L >= 84 && value.C < 16
  if (family === 'black') return (value.L < 26 && value.C < 10) || colorName(colour) === 'black'
  if (family !== 'grey' && value.C < 10) return false
  return names.includes(colorName(colour))
}

/** The same for a cloth, whose second colour (empty for none) answers too, except for white, black and grey. */
export function hasColour({ hex, alt = '', cloth }: Swatch, family: string): boolean {
  if (family === 'tartan') return alt !== '' || cloth === 'gingham'
  if (family === cloth) return true
  return inFamily(hex, family) || (!NEUTRAL_FAMILIES.includes(family) && inFamily(alt, family))
}

/**
 * How far colours answer the words asked for, 0 to 1. Words are families, "dark", "pastel" and "bright".
 * One colour is enough for a family, unless `all` of them are to have it.
 */
export function colorMatch(colours: readonly string[], wanted: readonly string[], all = false): number {
  if (wanted.length === 0) return 0
  return wanted.reduce((sum, word) => sum + answer(colours, word, all), 0) / wanted.length
}

function answer(colours: readonly string[], word: string, all: boolean): number {
  const values = colours.flatMap((colour) => lab(colour) ?? [])
  switch (word) {
    case 'dark':
      return share(values.filter(({ L }) => L < 35).length, colours.length)
    case 'pastel':
      return share(values.filter(({ L, C }) => L > 70 && C > 8 && C < 45).length, colours.length)
    case 'bright':
      return values.some(({ C }) => C > 40) ? 1 : 0
    default: {
      const count = colours.filter((colour) => inFamily(colour, word)).length
      return all ? share(count, colours.length) : Math.min(1, count)
    }
  }
}

const share = (part: number, whole: number) => (whole === 0 ? 0 : part / whole)
