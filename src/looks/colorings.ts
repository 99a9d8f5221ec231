import { colorMatch, gapTo, hasColour, isHue } from './colour-names'
import { type ColourPiece, type HarmonyVerdict, harmony, isMain, isPrinted, MIN_HARMONY } from './harmony'
import { type CatalogueAsset, type LookCatalogue, swatch, textureOptions } from './look-catalogue'
import type { Garment, LookRules } from './look-rules'
import type { Swatch } from './look-swatches'
import { shareIn } from './occasion-colours'
import type { PairedColours } from './paired-colours'
import { pick, type Random } from './seeded'
import { colourPieces } from './worn-garments'

/** The variant worn in each texture slot. */
export type ChosenVariants = ReadonlyMap<string, CatalogueAsset>

/** One way to colour a set of garments. */
export interface Colouring {
  readonly chosen: ChosenVariants
  readonly pieces: readonly ColourPiece[]
  readonly harmony: HarmonyVerdict
  /** 0 to 1. */
  readonly colorMatch: number
}

export interface ColouringWish {
  readonly random: Random
  readonly skin?: string
  readonly hair?: string
  /** Families, "dark", "pastel" and "bright". */
  readonly wanted?: readonly string[]
  /** Families that suit the occasion. */
  readonly fitting?: readonly string[]
  /** Nearly all of her is to have them. */
  readonly all?: boolean
  /** Striking prints are welcome. */
  readonly prints?: boolean
  /** Colours asked for on single garments. */
  readonly paired?: PairedColours
  /** Variants made for the occasion: there is no other choice where there is one of them. */
  readonly made?: readonly string[]
  /** Slots that stay as they are, with the variants on them; a slot without one stays in its authored colour. */
  readonly kept?: ReadonlyMap<string, string | undefined>
}

const TRIES = 160
const MATCHING_SET = 0.08 // harmony

type Options = ReadonlyMap<string, readonly CatalogueAsset[]>

/** Colours that go together on a set of garments, the best first. */
export function colorings(
  catalogue: LookCatalogue,
  rules: LookRules,
  garments: readonly Garment[],
  {
    random,
    skin,
    hair,
    wanted = [],
    fitting = [],
    all = false,
    prints = false,
    paired = new Map(),
    made = [],
    kept,
  }: ColouringWish,
): readonly Colouring[] {
  // Sequins or flowers of no one garment: on whichever she has them.
  const cloths = paired.size > 0 ? [] : wanted.filter((word) => !isHue(word))
  const hasCloth = (piece: ColourPiece) => cloths.some((cloth) => hasColour(piece, cloth))
  const options = colourOptions(catalogue, rules, garments, { prints, kept, paired, fitting, made, cloths })
  const schemes = (rules.schemes ?? [])
    .map((scheme) => scheme.filter((slot) => options.has(slot)))
    .filter((scheme) => scheme.length > 1)
  const pairs = printPairs(rules, garments)
  const seen = new Set<string>()
  const found: Colouring[] = []
  for (let i = 0; i < TRIES; i++) {
    const chosen = choose(options, schemes, pairs, random)
    const key = [...options.keys()].map((slot) => chosen.get(slot)!.id).join()
    if (seen.has(key) || !schemes.every((scheme) => sameLabel(chosen, scheme))) continue
    seen.add(key)
    const pieces = colourPieces(catalogue, rules, garments, (slot) => chosen.get(slot)?.id)
    const verdict = harmony(pieces, { skin, hair })
    // What stays on her may clash already: that is no reason to change it.
    if (!kept && (verdict.fail.length > 0 || verdict.score < MIN_HARMONY)) continue
    found.push({
      chosen,
      pieces,
      harmony: withSets(verdict, pairs.filter((pair) => sameLabel(chosen, pair)).length),
      colorMatch: colorMatch(
        pieces.filter(isMain).map(({ hex }) => hex),
        wanted,
        all,
      ),
    })
  }
  const rank = ({ harmony: { score }, colorMatch: match, pieces }: Colouring) =>
    score +
    0.5 * match +
    0.5 * shareIn(pieces, fitting) +
    (prints ? printBonus(pieces) : 0) +
    Number(pieces.some(hasCloth))
  return found.toSorted((a, b) => rank(b) - rank(a))
}

/** Who asks for a print is to get one where it goes as well with the rest. */
export const printBonus = (pieces: readonly ColourPiece[]): number => (pieces.some(isPrinted) ? 0.2 : 0)

/** The measured variants of each slot that the garments show. */
function colourOptions(
  catalogue: LookCatalogue,
  { statement = [] }: LookRules,
  garments: readonly Garment[],
  {
    prints,
    kept = new Map(),
    paired,
    fitting = [],
    made = [],
    cloths,
  }: Pick<ColouringWish, 'prints' | 'kept' | 'paired' | 'fitting' | 'made'> & {
    readonly cloths: readonly string[]
  },
): Options {
  const options = new Map<string, readonly CatalogueAsset[]>()
  const offered = (slot: string, asked: readonly string[]) => {
    const all = textureOptions(catalogue, slot).filter(({ id }) => swatch(catalogue, id))
    const fit = all.filter(({ id }) => made.includes(id))
    if (fit.length > 0 && !kept.has(slot)) return fit
    const usual = all.filter(({ id }) => prints || !statement.includes(id) || id === kept.get(slot))
    const isAsked = ({ id }: CatalogueAsset) =>
      asked.some((family) => hasColour(swatch(catalogue, id)!, family))
    // Who names what only one of them has is to get it: a sparkly dress, a navy coat.
    return usual.some(isAsked)
      ? usual
      : [...usual, ...all.filter((one) => !usual.includes(one) && isAsked(one))]
  }
  for (const { id: garment, colors, original = '' } of garments) {
    const [own] = colors
    const asked = paired?.get(garment) ?? []
    const families = asked.length > 0 ? asked : fitting.slice(0, 1)
    const comesIn = (cloth: Swatch) => families.some((family) => hasColour(cloth, family))
    const variants = own ? offered(own, []) : []
    const isMade = variants.some(({ id }) => made.includes(id))
    // Her jeans are blue in no variant, and at the weekend they are to be.
    if (!isMade && comesIn({ hex: original }) && !variants.some(({ id }) => comesIn(swatch(catalogue, id)!)))
      continue
    for (const slot of colors) {
      const measured = offered(slot, slot === own ? [...asked, ...cloths] : [])
      const worn = measured.filter(({ id }) => id === kept.get(slot))
      if (measured.length === 0 || options.has(slot) || (kept.has(slot) && !kept.get(slot))) continue
      const named = slot === own ? nearestTo(catalogue, measured, asked) : measured
      options.set(slot, worn.length > 0 ? worn : named)
    }
  }
  return options
}

/** The variants in a colour asked for, else those that come nearest to one. */
function nearestTo(
  catalogue: LookCatalogue,
  variants: readonly CatalogueAsset[],
  families: readonly string[],
): readonly CatalogueAsset[] {
  const gaps = variants.map(({ id }) => {
    const cloth = swatch(catalogue, id)!
    return Math.min(...families.map((family) => (hasColour(cloth, family) ? 0 : gapTo(cloth.hex, family))))
  })
  const least = Math.min(...gaps)
  return variants.filter((_, i) => gaps[i] === least)
}

/** The own slots of two garments that are cut from one print. */
function printPairs({ sets = [] }: LookRules, garments: readonly Garment[]): readonly [string, string][] {
  const slotOf = (id: string) => garments.find((garment) => garment.id === id)?.colors[0]
  return sets.flatMap(([one, other]): [string, string][] => {
    const [first, second] = [slotOf(one), slotOf(other)]
    return first && second ? [[first, second]] : []
  })
}

function choose(
  options: Options,
  schemes: readonly (readonly string[])[],
  pairs: readonly [string, string][],
  random: Random,
): ChosenVariants {
  const chosen = new Map<string, CatalogueAsset>()
  const follow = (slot: string, label: string) => {
    const same = options.get(slot)?.find((variant) => variant.label === label)
    if (same) chosen.set(slot, same)
  }
  for (const [slot, variants] of options) {
    if (chosen.has(slot)) continue
    const variant = pick(variants, random)
    chosen.set(slot, variant)
    for (const other of schemes.find((scheme) => scheme.includes(slot)) ?? []) {
      if (other !== slot) follow(other, variant.label)
    }
  }
  for (const [first, second] of pairs) {
    const leader = chosen.get(first)
    if (leader && random() < 0.5) follow(second, leader.label)
  }
  return chosen
}

const sameLabel = (chosen: ChosenVariants, slots: readonly string[]) =>
  chosen.has(slots[0]!) && new Set(slots.map((slot) => chosen.get(slot)?.label)).size === 1

function withSets(verdict: HarmonyVerdict, sets: number): HarmonyVerdict {
  if (sets === 0) return verdict
  return {
    ...verdict,
    score: Math.min(1, verdict.score + MATCHING_SET * sets),
    reasons: [...verdict.reasons, ...Array.from({ length: sets }, () => 'matching set')],
  }
}
