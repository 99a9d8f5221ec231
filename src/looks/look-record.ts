import type { LookSelection } from '../options/look-selection'
import type { HarmonyVerdict } from './harmony'

/** Whether what a request named is on a look; null where it named none. */
export interface WishMet {
  readonly garment: boolean | null
  /** The colours named, on the garments named. */
  readonly colour: boolean | null
}

/** How a look came out of a change relative to another. */
export interface RelativeMark {
  readonly direction: string
  /** How far it moves the asked way. */
  readonly gain: number
  /** How close it stays, 0 to 1. */
  readonly closeness: number
  readonly score: number
  /** Nothing moves the asked way: this is the nearest. */
  readonly closest: boolean
}

/** One composed look. */
export interface LookRecord {
  /** "look-" and its place in its batch. */
  readonly id: string
  /** At most 60 characters. */
  readonly title: string
  /** Only what the look sets. */
  readonly selection: LookSelection
  /** Occasions and styles. */
  readonly tags: readonly string[]
  /** Its colours, "#rrggbb", the heaviest part first. */
  readonly palette: readonly string[]
  readonly harmony: HarmonyVerdict
  readonly score: number
  /** Lower answers more of what was named. */
  readonly tier: number
  /** Garment ids in canonical order. */
  readonly garments: readonly string[]
  /** Equal for two looks that are worn alike. */
  readonly signature: string
  /** Equal for two looks that would be said alike. */
  readonly visual: string
  readonly wishMet: WishMet
  /** English, for the decision service. */
  readonly description: string
  readonly relative?: RelativeMark
}

export interface LookBatch {
  /** Best first. */
  readonly looks: readonly LookRecord[]
  /** For the user. */
  readonly notes: readonly string[]
}

/** What a look starts from that nobody composed. */
export const BY_HAND: LookRecord = {
  id: 'custom',
  title: '',
  selection: {},
  tags: [],
  palette: [],
  harmony: { score: 0, reasons: [], fail: [] },
  score: 0,
  tier: 0,
  garments: [],
  signature: '',
  visual: '',
  wishMet: { garment: null, colour: null },
  description: '',
}
