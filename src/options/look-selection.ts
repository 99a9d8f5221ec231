import type { PoseGroup } from './character-library'

export type LightingStyle = 'studio' | 'soft' | 'classic'
export type PerformanceProfile = 'minimal' | 'eco' | 'balanced' | 'quality'
export type WalkStyle = 'walking-woman' | 'walk' | 'casual-walk' | 'stage-walk'

/**
 * What she wears and how she stands. Every value is text, because looks are kept and sent as they are.
 * An absent key means her own default. Only `select` of the options library makes one that is worn.
 */
export interface LookSelection {
  readonly body?: string
  readonly hands?: string
  readonly leftHand?: string
  readonly rightHand?: string
  readonly outfit?: string
  /** The canonical key of a garment combination; `outfit` then names the outfit it behaves as. */
  readonly garments?: string
  readonly prop?: string
  readonly accessory?: string
  readonly playTransitions?: 'false'
  readonly followCursor?: 'true' | 'false'
  readonly walkStyle?: WalkStyle
  readonly performance?: PerformanceProfile
  readonly lighting?: LightingStyle
  readonly expression?: string
  /** 0 to 1, as text. */
  readonly expressionStrength?: string
  readonly hair?: string
  readonly clothes?: string
  readonly [texture: `texture:${string}`]: string | undefined
}

/** The keys that say how she stands. */
export type PoseKey = 'body' | 'hands' | 'leftHand' | 'rightHand'

/** One thing that may be chosen. */
export interface Choice {
  readonly id: string
  /** At most 80 characters. */
  readonly label: string
}

export interface PackChoice extends Choice {
  readonly bytes: number
}

export interface AssetChoice extends Choice {
  readonly kind: string
  readonly slot?: string
}

/** Everything that may be chosen for her. Blocked poses and retired items are left out. */
export interface OptionsCatalogue {
  readonly poses: readonly (Choice & { readonly group: PoseGroup })[]
  readonly outfits: readonly Choice[]
  /** `pose` only for a held prop. */
  readonly props: readonly (Choice & { readonly pose?: string })[]
  readonly accessories: readonly Choice[]
  readonly walkingStyles: readonly Choice[]
  readonly expressions: readonly Choice[]
  readonly lighting: readonly Choice[]
  readonly packs: readonly PackChoice[]
  readonly assets: readonly AssetChoice[]
}
