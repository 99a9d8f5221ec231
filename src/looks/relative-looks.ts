import type { LookSelection } from '../options/look-selection'
import { type Change, compare, readChange } from './compare-looks'
import { DIRECTIONS, type DirectionId, directionNamed, isOfColour } from './directions'
import { type GenerateOptions, generateLooks } from './generate-looks'
import type { LookCatalogue } from './look-catalogue'
import { describeSelection, measureLook } from './look-measure'
import type { LookRecord } from './look-record'
import { rulesFor } from './look-rules'
import { changeNotes, dropped, outcomeNote } from './relative-notes'
import { nearestAnswers, rounded, type ScoredLook, scoreAnswers } from './score-change'

export interface RelativeOptions {
  /** What the change starts from. */
  readonly base: LookSelection
  /** A key of `DIRECTIONS`; any other word asks for a piece to be changed. */
  readonly direction: string
  /** The user's words, with any colour or garment that they name. */
  readonly prompt?: string
  /** Signatures and visual keys of looks shown lately. */
  readonly recent?: readonly string[]
  /** What she wore before, the newest first. */
  readonly earlier?: readonly LookSelection[]
  readonly seed?: number
  readonly count?: number
}

export interface RelativeBatch {
  /** Best first. */
  readonly looks: readonly LookRecord[]
  /** For the user. */
  readonly notes: readonly string[]
  /** The look that the change starts from, in words; absent where she has nothing to change. */
  readonly base?: string
}

const PROMPT_LENGTH = 140 // characters

/** The looks that change another by degrees, or in one piece or colour, and keep the rest of it. */
export function relativeLooks(catalogue: LookCatalogue, options: RelativeOptions): RelativeBatch {
  const { base, prompt = '', count = 12 } = options
  const rules = rulesFor(catalogue.characterId)
  if (!rules?.garments.length) return { looks: [], notes: [] }
  const direction = directionNamed(options.direction)
  const change = readChange(rules, measureLook(catalogue, base), direction, prompt)
  const pool = composePool(catalogue, options, direction, change)
  const candidates = pool.looks.map((look) => compare(change, look, measureLook(catalogue, look.selection)))
  const answers = scoreAnswers(change, candidates)
  const scored = answers.length > 0 ? answers : nearestAnswers(change, candidates)
  const best = scored.toSorted((a, b) => a.tier - b.tier || b.score - a.score).slice(0, count)
  const notes = [...pool.notes, ...changeNotes(catalogue, change, candidates), ...outcomeNote(change, best)]
  return {
    looks: best.map((one, place) => recordOf(direction, one, place)),
    notes: notes.filter((note) => !dropped(note, best[0])),
    base: describeSelection(catalogue, base),
  }
}

/** They change which garments she wears, and no colours of what stays on. */
const OF_GARMENTS: readonly DirectionId[] = ['more_formal', 'less_formal', 'warmer', 'lighter']

/** Looks that may answer the change: first those that leave most of her as she is. */
function composePool(
  catalogue: LookCatalogue,
  { base, prompt = '', recent = [], earlier, seed = 1 }: RelativeOptions,
  direction: DirectionId,
  { rules, request, base: { key, garments } }: Change,
): { readonly looks: readonly LookRecord[]; readonly notes: readonly string[] } {
  const ask = [DIRECTIONS[direction].prompt, prompt].filter(Boolean).join(' ').slice(0, PROMPT_LENGTH)
  const all = { current: base, earlier, recent, prompt: ask, seed, count: 60, perSet: 4 }
  const same = { ...all, only: [key], seed: seed + 1, count: 16, perSet: 16 }
  const named = request.wish.wanted.flatMap(({ ids }) => ids)
  const batches = (): readonly GenerateOptions[] => {
    // "Make the coat white" is about the coat alone.
    if (isOfColour(direction) && named.length > 0 && key) return [{ ...same, recolour: named }]
    if (direction === 'swap_piece' || (direction === 'another_colour' && named.length > 0)) {
      return [
        { ...same, recolour: named },
        { ...all, recolour: named },
      ]
    }
    const kept = { ...all, recolour: [] }
    if (OF_GARMENTS.includes(direction)) return [kept]
    const any = rules.garments.map(({ id }) => id)
    const single = [...garments].map((id) => ({ ...same, recolour: [id] }))
    const recoloured = [...single, { ...same, recolour: any }]
    return isOfColour(direction) && key ? recoloured : [...recoloured, kept, { ...all, recolour: any }]
  }
  const made = batches().map((options) => generateLooks(catalogue, options))
  const looks = new Map<string, LookRecord>()
  for (const look of made.flatMap((batch) => batch.looks)) {
    if (!looks.has(look.visual)) looks.set(look.visual, look)
  }
  return { looks: [...looks.values()], notes: [...new Set(made.flatMap(({ notes }) => notes))] }
}

function recordOf(direction: DirectionId, scored: ScoredLook, place: number): LookRecord {
  const { look, tier, gain, closeness, score, closest } = scored
  const relative = { direction, gain: rounded(gain), closeness: rounded(closeness), score, closest }
  // Where nobody ranks them, looks are tried by their score: it has to be that of the change.
  return { ...look, id: `look-${place}`, tier, score, relative }
}
