import { type Candidate, type Change, hasAsked } from './compare-looks'
import { DIRECTIONS } from './directions'
import { weightOf } from './harmony'
import type { LookCatalogue } from './look-catalogue'
import { comesInTheSameClothes, type ScoredLook } from './score-change'
import { comesIn } from './worn-garments'

/** What the look generator says of a request of its own. */
const ITS_OWN = /ways to combine|closest looks|really made for/
const NEAREST_COLOURS = /come in .*so these are the nearest colours/

/** Whether a note of the look generator says nothing true of the change. */
export const dropped = (note: string, first: ScoredLook | undefined): boolean =>
  ITS_OWN.test(note) || (first?.asked === true && NEAREST_COLOURS.test(note))

/** What the user should know of the colours that they named. */
export function changeNotes(
  catalogue: LookCatalogue,
  change: Change,
  candidates: readonly Candidate[],
): readonly string[] {
  const { rules, request, direction, base } = change
  const { wish, wished } = request
  if (wished.length === 0 || wish.wanted.length > 0) return []
  const colours = wished.join(' or ')
  if (!candidates.some(({ asked }) => asked)) return [`${rules.name} has nothing ${colours} to wear.`]
  const already = base.key !== '' && hasAsked(change, base)
  if (direction !== 'another_colour' || already || comesInTheSameClothes(change, candidates)) return []
  const labels = [...base.garments]
    .flatMap((worn) => rules.garments.find(({ id }) => id === worn) ?? [])
    .filter((garment) => weightOf(garment.part) >= 2 && !comesIn(catalogue, garment, wished))
    .map(({ label }) => label.toLowerCase())
  if (labels.length === 0) return []
  // "Jeans don't", and neither do boots, but a dress doesn't.
  const verb = labels.length > 1 || /[^s]s$/.test(labels[0]!) ? "don't" : "doesn't"
  return [`${rules.name}'s ${labels.join(' and ')} ${verb} come in ${colours}.`]
}

/** Says that a change only came near, or that there is none. */
export function outcomeNote(change: Change, [first]: readonly ScoredLook[]): readonly string[] {
  const { rules, direction, request, base } = change
  if (first && !first.closest) return []
  if (direction === 'another_colour' && request.wished.length > 0 && hasAsked(change, base)) {
    return [`That's ${request.wished.join(' and ')} already.`]
  }
  if (direction === 'another_colour') {
    return [`These clothes of ${rules.name}'s come in no other colours that go together.`]
  }
  const nothing = `${rules.name}'s wardrobe has nothing ${DIRECTIONS[direction].say} than this`
  return [first ? `${nothing}, so this is the closest.` : `${nothing} that still goes together.`]
}
