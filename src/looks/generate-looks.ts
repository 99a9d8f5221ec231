import type { LookSelection } from '../options/look-selection'
import { chooseBatch } from './choose-batch'
import { type Composing, composeSet } from './compose-looks'
import { garmentKey, garmentSets } from './garment-sets'
import { isBeachwear, type JudgedLook, judgeLooks } from './judge-looks'
import type { LookCatalogue } from './look-catalogue'
import { signatureOf } from './look-keys'
import { lookNotes, NO_RULES } from './look-notes'
import type { LookBatch, LookRecord } from './look-record'
import { names, readRequest } from './look-request'
import { rulesFor } from './look-rules'
import { seeded } from './seeded'

export interface GenerateOptions {
  /** The user's words; empty for a surprise. */
  readonly prompt?: string
  /** What she wears now. */
  readonly current?: LookSelection
  /** Signatures and visual keys of looks shown lately, which are left out while there are others. */
  readonly recent?: readonly string[]
  /** One seed gives one batch. The time in milliseconds when left out. */
  readonly seed?: number
  readonly count?: number
  /** Garment keys to compose from; all that she can wear when left out. */
  readonly only?: readonly string[]
  /** Most looks of one set of garments; 0 leaves it to how many sets answer. */
  readonly perSet?: number
  /**
   * The garments whose colour may change, by id. All else that she wears, or has worn before, is worn as it was, and so
   * are her jewellery and her makeup. Left out, all of her may change.
   */
  readonly recolour?: readonly string[]
  /** What she wore before, the newest first. */
  readonly earlier?: readonly LookSelection[]
}

/** Composes looks for a request out of a character's own garments and colours. */
export function generateLooks(catalogue: LookCatalogue, options: GenerateOptions = {}): LookBatch {
  const {
    prompt = '',
    current = {},
    recent = [],
    seed = Date.now(),
    count = 24,
    only,
    perSet = 0,
    recolour = null,
    earlier = [],
  } = options
  const rules = rulesFor(catalogue.characterId)
  if (!rules) return { looks: [], notes: [NO_RULES] }
  const request = readRequest(rules, prompt)
  const isWet = names(request, 'beach') || request.wish.wanted.some(({ kind }) => kind === 'swimwear')
  const all = garmentSets(rules)
  const dry = all.filter((garments) => !isBeachwear({ garments }))
  // Nobody thinks of water who asks for something grey, or for the heat.
  const sets = only ? all.filter((set) => only.includes(garmentKey(set))) : isWet || !dry.length ? all : dry
  const composing: Composing = {
    catalogue,
    rules,
    request,
    current,
    random: seeded(seed),
    earlier,
    recolour,
  }
  const composed = sets.flatMap((garments) => composeSet(composing, garments))
  const looks = judgeLooks(rules, composing.request, composed, composing.random)
  const chosen = chooseBatch(looks, {
    worn: signatureOf(current, rules),
    recent,
    count,
    perSet,
  })
  return { looks: chosen.map(recordOf), notes: lookNotes(composing, looks) }
}

function recordOf(look: JudgedLook, place: number): LookRecord {
  const { title, selection, tags, palette, harmony, tier, signature, visual, wishMet, description } = look
  return {
    id: `look-${place}`,
    title,
    selection,
    tags,
    palette,
    harmony,
    score: Math.round(look.score * 1000) / 1000,
    tier,
    garments: look.garments.map(({ id }) => id),
    signature,
    visual,
    wishMet,
    description,
  }
}
