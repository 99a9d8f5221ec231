/*
 * Bundles five look functions in one frozen object, so that a caller can take them as a single
 * value whose members can't be replaced.
 */
import { lookCatalogue } from './look-catalogue'
import { lookPart } from './look-keys'
import { rulesFor } from './look-rules'
import { lookSwatches, wornSlots } from './worn-garments'

export type { LookCatalogue } from './look-catalogue'
export type { LookRules } from './look-rules'

/** What the page itself asks of the looks. */
export const LOOK_PARTS = Object.freeze({ lookCatalogue, lookSwatches, wornSlots, lookPart, rulesFor })

export type LookParts = typeof LOOK_PARTS
