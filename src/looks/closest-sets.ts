import { garmentSets } from './garment-sets'
import type { NamedKind } from './garment-wishes'
import type { Garment, LookRules, Part } from './look-rules'

/** What is to change of the garments on her. */
export interface PieceChange {
  /** One garment of each is to be on her. */
  readonly kinds: readonly NamedKind[]
  /** What is to come off. */
  readonly off: readonly Garment[]
  /** All garments, by id, that she isn't to wear for that: her boots are shoes too. */
  readonly without: ReadonlySet<string>
}

export interface ClosestSets {
  /** As `garmentSets` gives them; none where she can't wear it so. */
  readonly sets: readonly (readonly Garment[])[]
  /** What has to go though nobody asked for that, and takes no place of the new. */
  readonly lost: readonly Garment[]
  /** What has to come on besides, and she hasn't worn before. */
  readonly strange: readonly Garment[]
}

/** They dress her together: a dress takes the place of a top and trousers. */
export const BODY: ReadonlySet<Part> = new Set(['onepiece', 'top', 'bottom'])

/**
 * The sets of garments that make a change with the least of other changes.
 * @param worn what she has on; what she had on `earlier`, by id, comes rather than what she never wore
 */
export function closestSets(
  rules: LookRules,
  worn: readonly Garment[],
  { kinds, off, without }: PieceChange,
  earlier: ReadonlySet<string>,
): ClosestSets {
  const wished = new Set(kinds.flatMap(({ ids }) => ids))
  // In a bikini she is barefoot.
  const places = new Set(
    rules.garments.filter(({ id }) => wished.has(id)).flatMap(({ part, covers = [] }) => [part, ...covers]),
  )
  const givesWay = ({ part }: Garment) =>
    places.has(part) || (BODY.has(part) && [...places].some((one) => BODY.has(one)))
  const bared = new Set(off.map(({ part }) => part))
  // Under the boots that she takes off she wears nothing, or the sneakers that she had on before.
  const fits = ({ id, part }: Garment) =>
    wished.has(id) || (!without.has(id) && (!bared.has(part) || earlier.has(id)))
  const sets = garmentSets(rules)
    .filter((set) => kinds.every(({ ids }) => set.some(({ id }) => ids.includes(id))))
    .filter((set) => set.every(fits))
    .map((set) => {
      const lost = worn.filter((one) => !set.includes(one) && !off.includes(one) && !givesWay(one))
      const added = set.filter((one) => !one.base && !worn.includes(one) && !wished.has(one.id))
      const strange = added.filter(({ id }) => !earlier.has(id))
      return { set, lost, strange, cost: 10 * lost.length + added.length + 2 * strange.length }
    })
  const least = Math.min(...sets.map(({ cost }) => cost))
  const closest = sets.filter(({ cost }) => cost === least)
  const { lost = [], strange = [] } = closest[0] ?? {}
  return { sets: closest.map(({ set }) => set), lost, strange }
}
