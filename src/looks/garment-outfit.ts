import type { MaskBox, Outfit } from '../options/character-library'
import { garmentKey, garmentProblems, parseGarments } from './garment-sets'
import { type Garment, rulesFor } from './look-rules'

/** The page cuts no more boxes out of one material. */
const MOST_BOXES = 3
/** How much each mesh of an outfit that a set doesn't show speaks against it as the set's anchor. */
const UNSHOWN = 0.01

type Shown = Pick<Outfit, 'id' | 'nodes' | 'retired'>

/** The live outfit that a set of garments behaves as, or null when none comes near it. */
export function anchorOutfit<T extends Shown>(garments: readonly Garment[], outfits: readonly T[]): T | null {
  const live = outfits.filter(({ retired }) => !retired)
  const named = garments.find(({ anchor }) => anchor)?.anchor
  const forced = live.find(({ id }) => id === named)
  if (forced) return forced
  const shown = nodesOf(garments)
  let best: T | null = null
  let highest = -1
  for (const outfit of live) {
    const hits = outfit.nodes.filter((node) => shown.has(node)).length
    const score = hits - UNSHOWN * (outfit.nodes.length - hits)
    if (score > highest) [best, highest] = [outfit, score]
  }
  return best
}

/** The live outfit that shows the very same meshes, or null. */
export function authoredMatch<T extends Shown>(
  garments: readonly Garment[],
  outfits: readonly T[],
): T | null {
  const shown = nodesOf(garments)
  const same = ({ nodes }: T) => new Set(nodes).size === shown.size && nodes.every((node) => shown.has(node))
  return outfits.find((outfit) => !outfit.retired && same(outfit)) ?? null
}

/** The outfit that a key of garments makes for a character, or null when it makes none. */
export function garmentOutfit(
  characterId: string | null,
  value: string,
  outfits: readonly Outfit[],
): Outfit | null {
  const rules = rulesFor(characterId ?? '')
  const garments = parseGarments(rules, value)
  if (!rules || !garments || garmentProblems(rules, garments).length > 0) return null
  // A garment whose meshes nobody has named would leave her bare.
  if (garments.some(({ nodes }) => nodes.length === 0)) return null
  const anchor = anchorOutfit(garments, outfits)
  if (!anchor) return null
  return {
    ...anchor,
    composed: garmentKey(garments),
    label: garments.map(({ label }) => label).join(', '),
    nodes: [...nodesOf(garments)],
    bodyMasks: borrowedMasks(garments, outfits),
    retired: false,
  }
}

const nodesOf = (garments: readonly Garment[]) => new Set(garments.flatMap(({ nodes }) => nodes))

function borrowedMasks(
  garments: readonly Garment[],
  outfits: readonly Outfit[],
): Readonly<Record<string, readonly MaskBox[]>> {
  const masks = new Map<string, MaskBox[]>()
  for (const [id, material, which] of garments.flatMap((garment) => garment.masks ?? [])) {
    const lent = outfits.find((outfit) => outfit.id === id)?.bodyMasks ?? {}
    const boxes = Object.hasOwn(lent, material) ? lent[material] : []
    let taken = masks.get(material) ?? []
    for (const box of which === 'all' ? boxes : which.flatMap((i) => boxes[i] ?? [])) {
      if (taken.some((known) => isWithin(box, known))) continue
      // What a coat covers takes the place of what the shirt under it does.
      taken = taken.filter((known) => !isWithin(known, box))
      if (taken.length < MOST_BOXES) taken.push(box)
    }
    masks.set(material, taken)
  }
  return Object.fromEntries(masks)
}

const isWithin = (inner: MaskBox, outer: MaskBox): boolean =>
  inner.min.every((low, k) => low >= outer.min[k]) && inner.max.every((high, k) => high <= outer.max[k])
