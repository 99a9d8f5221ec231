import { textureKey } from '../options/appearance-packs'
import type { LookSelection } from '../options/look-selection'
import type { Avatar3D } from '../renderer/avatar3d'
import { type Swatch, swatchOf } from './look-swatches'

export interface CatalogueOutfit {
  readonly id: string
  readonly label: string
  /** Names of the mesh nodes that it shows. */
  readonly nodes: readonly string[]
  readonly retired: boolean
}

/** A hair, clothes or texture item. A texture is a colour variant of its slot. */
export interface CatalogueAsset {
  readonly id: string
  readonly label: string
  readonly kind: string
  readonly slot?: string
}

/** What the character on screen can wear: a snapshot that later changes don't reach. */
export interface LookCatalogue {
  /** Her wardrobe rules and measured colours are looked up by it. */
  readonly characterId: string
  /** Retired ones included. */
  readonly outfits: readonly CatalogueOutfit[]
  readonly accessories: readonly { readonly id: string; readonly label: string }[]
  readonly assets: readonly CatalogueAsset[]
  readonly expressions: readonly string[]
  /** Empty without one, as is the accessory. */
  readonly defaultOutfit: string
  readonly defaultAccessory: string
}

/** What the looks read of a character. */
export type Dressed = Pick<Avatar3D, 'characterId' | 'options' | 'appearance'>

/** @param slug Names a character whose model carries no id. */
export function lookCatalogue(avatar: Dressed | null, slug = ''): LookCatalogue {
  const { options, appearance } = avatar ?? {}
  return {
    characterId: avatar?.characterId || slug,
    outfits: (options?.outfits ?? []).map(({ id, label, nodes, retired }) => ({
      id,
      label: label ?? '',
      nodes: [...nodes],
      retired: retired === true,
    })),
    accessories: (options?.accessories ?? []).map(({ id, label }) => ({ id, label: label ?? '' })),
    assets: (appearance?.items ?? [])
      .filter(({ kind }) => kind !== 'expression')
      .map(({ id, label, kind, slot }) => ({ id, label, kind, slot })),
    expressions: appearance?.choices().map(({ id }) => id) ?? [],
    defaultOutfit: options?.data.defaultOutfit ?? '',
    defaultAccessory: options?.data.defaultAccessory ?? '',
  }
}

/** The colour variants of a texture slot. */
export const textureOptions = ({ assets }: LookCatalogue, slot: string): readonly CatalogueAsset[] =>
  assets.filter((asset) => asset.kind === 'texture' && (asset.slot ?? 'color') === slot)

/** A variant's measured colour, or null. */
export const swatch = ({ characterId }: LookCatalogue, asset: string | undefined): Swatch | null =>
  swatchOf(characterId, asset)

/** The variant that a selection wears in a texture slot. */
export const variantIn = (selection: LookSelection, slot: string): string | undefined =>
  selection[textureKey({ slot })]
