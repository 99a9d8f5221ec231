import type { LookRecord } from './look-record'

const UNRANKED = 1000

/**
 * Looks in the order in which to try them: within a tier those that the ranking names first, then by score.
 * @param ranking Look ids, the best first; it may be empty or name only some.
 */
export function rankLooks(looks: readonly LookRecord[], ranking: readonly string[]): readonly LookRecord[] {
  const places = new Map(ranking.map((id, place) => [id, place]))
  const place = ({ id }: LookRecord) => places.get(id) ?? UNRANKED
  return looks.toSorted((a, b) => a.tier - b.tier || place(a) - place(b) || b.score - a.score)
}
