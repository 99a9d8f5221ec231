import type { Occasion } from './occasion-colours'
import { SARAH } from './sarah-wardrobe'
import { WARDROBES } from './wardrobes'

/** What a garment is worn as, from the skin outwards. */
export type Part = 'under' | 'onepiece' | 'top' | 'bottom' | 'legwear' | 'outer' | 'neck' | 'feet'

export const PARTS: readonly Part[] = Object.freeze([
  'under',
  'onepiece',
  'top',
  'bottom',
  'legwear',
  'outer',
  'neck',
  'feet',
])

/** The place of a part in layer order. */
export const LAYER_ORDER: ReadonlyMap<Part, number> = new Map(PARTS.map((part, i) => [part, i]))

/** Skin that an authored outfit leaves out, borrowed from it by a garment. */
export type BorrowedMask = readonly [outfit: string, material: string, boxes: readonly number[] | 'all']

/** A garment id, or a part that any of its garments answers. */
export type GarmentRef = string

/** One garment as its character's rules write it; what is left out has a default. */
export interface WrittenGarment {
  readonly id: string
  readonly part: Part
  /** English, in sentence case. What kind of garment it is, is read from this alone. */
  readonly label: string
  /** Names of the mesh nodes that it shows. */
  readonly nodes?: readonly string[]
  /** Its texture slots: its own colour first. Without any it is never recoloured. */
  readonly colors?: readonly string[]
  /** 0 for swimwear up to 3 for a coat. A look adds up its garments. */
  readonly warmth?: number
  /** 0 at the beach, 1 casual, 2 smart, 3 dressy. */
  readonly formality?: number
  /** Occasions that it suits. */
  readonly tags?: readonly string[]
  readonly material?: string
  /** Worn only with at least one of these. */
  readonly needs?: readonly GarmentRef[]
  /** Never worn with any of these. */
  readonly excludes?: readonly GarmentRef[]
  /** Parts it stands in for: a coat cut with a shirt under it. They dress her and meet needs, but take no place. */
  readonly covers?: readonly Part[]
  /** A base layer is never described and never counted. Without needs it belongs to every look. */
  readonly base?: boolean
  readonly masks?: readonly BorrowedMask[]
  /** How a description says each colour slot; null for the garment's own colour. */
  readonly roles?: readonly (string | null)[]
  /** The authored outfit that a set with this garment behaves as. */
  readonly anchor?: string
  /** Its fixed colour, "#rrggbb", where no measured one is worn. */
  readonly original?: string
}

type Defaulted = 'nodes' | 'colors' | 'warmth' | 'formality' | 'tags'
export type Garment = WrittenGarment & Required<Pick<WrittenGarment, Defaulted>>

/** What she says on a look that she loves, finds fine, or wouldn't have picked. */
export interface OpinionLines {
  readonly love: readonly string[]
  readonly fine: readonly string[]
  readonly other: readonly string[]
}

export interface Persona {
  /** One line for the decision service. */
  readonly taste: string
  /** Occasions she likes. */
  readonly tags: readonly string[]
  /** Colour families she likes. */
  readonly colours: readonly string[]
  readonly pastel?: boolean
  readonly lines: OpinionLines
  readonly zh: OpinionLines
}

/** One character's wardrobe as it is written. */
export interface Wardrobe {
  readonly name: string
  /** Absent for she and her. */
  readonly pronouns?: 'he'
  /** "#rrggbb", where her skin variant has no measured colour. */
  readonly skin: string
  readonly persona?: Persona
  /** Texture slots of her person, which every look leaves alone. */
  readonly identity: readonly string[]
  /** Her hair slots; a look may change the first. */
  readonly hair: readonly string[]
  /** Slots that follow a new hair colour, by their variants for light and for dark hair. */
  readonly hairLinks?: Readonly<Record<string, { readonly light: string; readonly dark: string }>>
  /** Earlier garments come first in every set. */
  readonly garments: readonly WrittenGarment[]
  /** Which accessory suits which occasions, the first that fits being worn. */
  readonly accessories?: readonly (readonly [id: string, tags: readonly string[]])[]
  /** Texture slots that are recoloured with an accessory. */
  readonly accessoryColors?: Readonly<Record<string, readonly string[]>>
  /** Striking cloths, worn only when a print is asked for, or one of them, or for the occasion they are made for. */
  readonly statement?: readonly string[]
  /** What she puts on for an occasion: clothes in these very colours, and an accessory. The first that a request names counts. */
  readonly dressed?: readonly (readonly [Occasion, ...ids: string[]])[]
  /** Pairs of garments cut from one print. */
  readonly sets?: readonly (readonly [string, string])[]
  /** Slots painted as one design, the first leading. */
  readonly schemes?: readonly (readonly string[])[]
}

/** What goes together in one character's wardrobe. */
export interface LookRules extends Wardrobe {
  readonly id: string
  readonly garments: readonly Garment[]
}

/** The wardrobe rules of every known character, by character id. */
export const LOOK_RULES: ReadonlyMap<string, LookRules> = new Map(
  Object.entries({ sarah: SARAH, ...WARDROBES }).map(([id, wardrobe]) => [
    id,
    { ...wardrobe, id, garments: wardrobe.garments.map(complete) },
  ]),
)

/** Null for a character without rules. */
export const rulesFor = (characterId: string): LookRules | null => LOOK_RULES.get(characterId) ?? null

function complete(garment: WrittenGarment): Garment {
  return { nodes: [], colors: [], warmth: 1, formality: 1, tags: [], ...garment }
}
