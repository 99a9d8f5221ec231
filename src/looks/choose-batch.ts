import type { JudgedLook } from './judge-looks'

export interface BatchOptions {
  /** The signature of what she wears. */
  readonly worn: string
  /** Signatures and visual keys of looks shown lately. */
  readonly recent: readonly string[]
  readonly count: number
  /** Most looks of one combination of garments. */
  readonly perSet: number
}

/** The best looks, each combination of garments in turn, without those seen lately as far as there are others. */
export function chooseBatch(
  looks: readonly JudgedLook[],
  { worn, recent, count, perSet }: BatchOptions,
): readonly JudgedLook[] {
  const combinations = new Map<string, JudgedLook[]>()
  const seen = new Set<string>()
  for (const look of unseen(looks, worn, recent).toSorted(bestFirst)) {
    if (seen.has(look.visual)) continue
    seen.add(look.visual)
    combinations.set(look.combination, [...(combinations.get(look.combination) ?? []), look])
  }
  const chosen: JudgedLook[] = []
  for (let pass = 0; pass < perSet; pass++) {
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
