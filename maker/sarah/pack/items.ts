import { FEET_NAME, SKIN_NAME } from '../skin-names'
import type { PrintName } from '../wardrobe/prints'

/*
 * What the pack offers besides what she comes with. The numbers run on through the whole pack: other tables name
 * colours by them, so a new one goes at the end of its slot only together with those tables.
 */

/** A colour slot: the material that it paints and the number of its first colour. */
export interface Slot {
  readonly slot: string
  readonly material: string
  readonly first: number
}

export interface PlainSlot extends Slot {
  readonly colours: readonly (readonly [label: string, hex: string])[]
}

/** Colours of one tone. A black so dark that its folds don't show looks like a hole in the picture. */
export const PLAIN: readonly PlainSlot[] = [
  {
    slot: 'dress',
    material: 'Whl_Ac_VDress',
    first: 22,
    colours: [
      ['Black', '#222227'],
      ['Red', '#b13434'],
      ['Navy', '#202b45'],
      ['Cream', '#ece2d0'],
      ['Green', '#2a6f4c'],
    ],
  },
  {
    slot: 'coat',
    material: 'Top_Ac_ChnCt',
    first: 27,
    colours: [
      ['Dark brown', '#4a3a2b'],
      ['Old rose', '#be6f77'],
      ['Black', '#232428'],
      ['Checked rust', '#7b6b42'],
      ['White', '#edeef1'],
      ['Jet', '#1c1c1f'],
    ],
  },
  {
    slot: 'pants',
    material: 'Bot_Ac_ChnPnts',
    first: 33,
    colours: [
      ['Jet', '#232429'],
      ['Dark brown', '#4a392b'],
      ['Old rose', '#be6f77'],
      ['Black', '#2c2d32'],
      ['Checked rust', '#a85a2a'],
      ['White', '#edeef1'],
    ],
  },
  {
    slot: 'top',
    material: 'Top_Ac_Tshtt',
    first: 39,
    colours: [
      ['White', '#f2f1ee'],
      ['Black', '#252528'],
      ['Soft blue', '#8fb2d4'],
    ],
  },
  {
    slot: 'bottoms',
    material: 'Bot_Ac_BknBrzl',
    first: 42,
    colours: [
      ['Black', '#18181b'],
      ['White', '#f0efec'],
      ['Coral', '#e07a63'],
      ['Navy', '#1b2742'],
    ],
  },
  {
    slot: 'sandals',
    material: 'Fot_Ac_Sndlhl',
    first: 46,
    colours: [
      ['White', '#f3f0ea'],
      ['Black', '#1c1b1c'],
      ['Tan', '#b98a5a'],
    ],
  },
  {
    slot: 'boots',
    material: 'Fot_Ac_Chnhl',
    first: 49,
    colours: [
      ['Black', '#18181a'],
      ['Brown', '#5a3c2a'],
      ['White', '#ecebe8'],
      ['Burgundy', '#5e1f2a'],
      ['Grey', '#6f7176'],
      ['Tan', '#a87c50'],
      ['Navy', '#232f4a'],
      ['Old rose', '#b76f74'],
    ],
  },
  {
    slot: 'strap-heels',
    material: 'Fot_Ac_Strphl',
    first: 57,
    colours: [
      ['Black', '#17171a'],
      ['Nude', '#b9866c'],
      ['White', '#f0eeea'],
      ['Red', '#a8262e'],
      ['Gold', '#d4ae4e'],
      ['Silver', '#b9bcc2'],
      ['Navy', '#222f52'],
      ['Brown', '#6a4530'],
    ],
  },
  {
    slot: 'bag',
    material: 'Ac_Dodid_Bag',
    first: 65,
    colours: [
      ['Black', '#17171a'],
      ['White', '#efeeeb'],
      ['Tan', '#b58252'],
      ['Red', '#a3282f'],
      ['Navy', '#222f4f'],
      ['Olive', '#6d6a3c'],
      ['Old rose', '#bd7178'],
      ['Grey', '#7b7e84'],
      ['Cream', '#e6d9c2'],
    ],
  },
  // Made for an occasion each, and told from all others by them from afar.
  {
    slot: 'dress',
    material: 'Whl_Ac_VDress',
    first: 74,
    colours: [
      ['Gold sequins', '#d8b04c'],
      ['Flowers', '#f4ecdb'],
      ['Gingham', '#f3f2ef'],
      ['Midnight sparks', '#1c2547'],
    ],
  },
  { slot: 'coat', material: 'Top_Ac_ChnCt', first: 78, colours: [['Navy', '#1c2642']] },
  {
    slot: 'pants',
    material: 'Bot_Ac_ChnPnts',
    first: 79,
    colours: [
      ['Navy', '#232f4c'],
      ['Side stripes', '#26272c'],
      ['Grey', '#a3a5aa'],
    ],
  },
  {
    slot: 'top',
    material: 'Top_Ac_Tshtt',
    first: 82,
    colours: [
      ['Lightning', '#242427'],
      ['Coral', '#e2604f'],
    ],
  },
  // What people ask for by its colour alone.
  {
    slot: 'dress',
    material: 'Whl_Ac_VDress',
    first: 84,
    colours: [
      ['Yellow', '#ecc341'],
      ['Pink', '#e58fb6'],
      ['Blue', '#3f76c6'],
      ['Purple', '#70498f'],
    ],
  },
  {
    slot: 'coat',
    material: 'Top_Ac_ChnCt',
    first: 88,
    colours: [
      ['Red', '#ac2f33'],
      ['Camel', '#bd9463'],
    ],
  },
  {
    slot: 'top',
    material: 'Top_Ac_Tshtt',
    first: 90,
    colours: [
      ['Red', '#b73438'],
      ['Yellow', '#ecc341'],
      ['Pink', '#e58fb6'],
      ['Blue', '#3f76c6'],
      ['Purple', '#70498f'],
    ],
  },
]

/** A colour of those above that isn't plain. */
export interface PrintedColour {
  readonly second: string
  readonly print: PrintName
  /** What is under it, where that is darker than the whole is called: gold is brown but for where it shines. */
  readonly ground?: string
}

export const PRINTS: Readonly<Record<string, PrintedColour>> = {
  'coat-030': { second: '#9d5529', print: 'tartan' },
  'pants-037': { second: '#706a44', print: 'tartan' },
  'dress-074': { second: '#ffedbd', print: 'sequins', ground: '#9c7030' },
  'dress-075': { second: '#dd5a4c', print: 'flowers' },
  'dress-076': { second: '#3f6fb5', print: 'gingham' },
  'dress-077': { second: '#dfe6fb', print: 'sparks', ground: '#141b36' },
  'pants-080': { second: '#f2f1ee', print: 'side stripes' },
  'top-082': { second: '#f3cf3f', print: 'lightning' },
}

/**
 * Garments so large that a flat colour would look like paper: theirs are painted with the shade in their folds. The
 * shades are soft, so a small picture will do.
 */
export type ShadedSlot = 'dress' | 'coat' | 'pants' | 'top'
export const isShaded = (slot: string): slot is ShadedSlot => ['dress', 'coat', 'pants', 'top'].includes(slot)

/** A slot whose colours are painted pictures, known by what they look like. */
export interface PaintedSlot extends Slot {
  readonly labels: readonly string[]
  /** Another material in the same colour, which lies on a plain spot of the picture. */
  readonly plain?: string
}

export const SKIN: PaintedSlot = {
  slot: 'skin',
  material: SKIN_NAME,
  plain: FEET_NAME,
  first: 0,
  labels: ['Fair, bold', 'Fair, bare', 'Fair, soft', 'Deep, bold', 'Deep, bare', 'Deep, soft'],
}
export const EYES: PaintedSlot = {
  slot: 'eyes',
  material: 'Hed_Eye_M',
  first: 6,
  labels: [
    'Amber',
    'Brown',
    'Dark brown',
    'Soft blue',
    'Deep blue',
    'Sea green',
    'Green',
    'Sage',
    'Grey',
    'Honey',
    'Violet',
  ],
}
export const HAIR: PaintedSlot = {
  slot: 'hair',
  material: 'Hed_Hair_M',
  first: 17,
  labels: ['Chestnut', 'Dark brown', 'Blonde', 'Red', 'Ash'],
}

/** "coat" and 30 as "coat-030". */
export const itemId = (slot: string, number: number) => `${slot}-${String(number).padStart(3, '0')}`

/** The picture of the material that goes with a painted one. */
export const plainId = (slot: string, number: number) => `${itemId(slot, number)}-plain`

/** The belt and its buckle in black, for dresses on which brown leather and gold would be all that is seen. */
export const BLACK_BELT = {
  material: 'Whl_Ac_Belt',
  colour: '#26262a',
  file: 'black-belt.jpg',
  on: ['dress-022', 'dress-023', 'dress-074', 'dress-077'],
} as const

/** Whether a print comes in every size. Those that are made for an occasion are worn so seldom that one will do. */
export const isSized = (id: string): boolean => PRINTS[id]?.print === 'tartan'
