import sarah from './sarah-swatches.json' with { type: 'json' }

/** What a colour variant looks like on the cloth, whatever its pack calls it. */
export interface Swatch {
  /** The colour that covers most of it. */
  readonly hex: string
  /** The other colour of a two-toned cloth. */
  readonly alt?: string
  /** What it is called besides its colour, where that is only strewn over it: "floral". */
  readonly cloth?: string
}

/**
 * Measured colours by character and asset id. A variant without one is never chosen for a look.
 * Sarah's are written by `maker/sarah/pack/swatches.ts`; other characters bring theirs with their packs.
 */
const SWATCHES: ReadonlyMap<string, ReadonlyMap<string, Swatch>> = new Map([
  ['sarah', new Map<string, Swatch>(Object.entries(sarah))],
  ['father', new Map<string, Swatch>([['builtin/sweater-navy', { hex: '#0a1426' }]])],
])

export const swatchOf = (characterId: string, asset: string | undefined): Swatch | null =>
  (asset && SWATCHES.get(characterId)?.get(asset)) || null

/** A skin variant, and how strongly its face is made up: 0 for the lightest of its group, 1 for the boldest. */
export interface MadeUpSkin {
  readonly id: string
  readonly depth: number
}

/** Skin variants of one skin tone. A look moves her within her group and never out of it. */
export type MakeupGroup = readonly MadeUpSkin[]

const group = (pack: string, depths: Readonly<Record<string, number>>): MakeupGroup =>
  Object.entries(depths).map(([number, depth]) => ({ id: `${pack}/skin-${number}`, depth }))

export const MAKEUP: ReadonlyMap<string, readonly MakeupGroup[]> = new Map([
  [
    'sarah',
    [
      group('sarah-original', { '000': 1, '001': 0, '002': 0.81 }),
      group('sarah-original', { '003': 1, '004': 0, '005': 0.29 }),
    ],
  ],
  [
    'zov',
    [
      group('zov-original', { '000': 1, '001': 0 }),
      group('zov-original', { '003': 0, '004': 0.39, '005': 0.86, '008': 1 }),
      group('zov-original', { '006': 1, '007': 0 }),
    ],
  ],
  ['iselda', [group('original', { '000': 0, '001': 1, '003': 0.92 })]],
  ['ming-mei', [group('original', { '000': 0.29, '001': 1, '002': 0, '003': 0.38, '004': 0.66 })]],
  [
    'seraphim',
    [
      group('original', { '008': 1, '015': 0 }),
      group('original', { '009': 1, '010': 0.39, '011': 0, '016': 0.03 }),
      group('original', { '013': 0, '014': 1 }),
    ],
  ],
])
