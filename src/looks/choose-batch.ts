import { type JudgedLook, lacksGarments } from './judge-looks'

export interface BatchOptions {
  /** The signature of what she wears. */
  readonly worn: string
  /** Signatures and visual keys of looks shown lately. */
  readonly recent: readonly string[]
  readonly count: number
  /** Most looks of one combination of garments; 0 leaves it to how many combinations there are. */
  readonly perSet: number
}

const MANY = 6 // combinations

/**
 * The best looks, each combination of garments in turn, without those seen lately as far as there are others. Who names
 * a garment gets no look without it while there are some with it.
 */
export function chooseBatch(
  looks: readonly JudgedLook[],
  { worn, recent, count, perSet }: BatchOptions,
): readonly JudgedLook[] {
  const combinations = new Map<string, JudgedLook[]>()
  const seen = new Set<string>()
  const [best, ...others] = unseen(looks, worn, recent).toSorted(bestFirst)
  for (const look of best ? [best, ...others] : []) {
    if (seen.has(look.visual) || lacksGarments(look) > lacksGarments(best!)) continue
    seen.add(look.visual)
    combinations.set(look.combination, [...(combinations.get(look.combination) ?? []), look])
  }
  const chosen: JudgedLook[] = []
  for (let pass = 0; pass < (perSet || (combinations.size > MANY ? 2 : 5)); pass++) {
    const next = [...combinations.values()].flatMap((group) => group[pass] ?? [])
    chosen.push(...next.toSorted(bestFirst).slice(0, count - chosen.length))
  }
  return chosen.toSorted(bestFirst)
}

/** Looks of the best tier come back when all of them were seen: they answer the request. */
function unseen(
  looks: readonly JudgedLook[],
  worn: string,
  recent: readonly string[],
): readonly JudgedLook[] {
  const seen = new Set([worn, ...recent])
  const fresh = looks.filter(({ signature, visual }) => !seen.has(signature) && !seen.has(visual))
  if (fresh.length === 0) return looks
  const best = Math.min(...looks.map(({ tier }) => tier))
  if (fresh.some(({ tier }) => tier === best)) return fresh
  return [...fresh, ...looks.filter(({ tier, signature }) => tier === best && signature !== worn)]
}

const bestFirst = (a: JudgedLook, b: JudgedLook) => a.tier - b.tier || b.score - a.score
