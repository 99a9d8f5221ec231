const LASTS = 1200 // ms
const DEPTH = 0.2 // radians

/** How far down her head is so many ms after a nod began, radians: twice, the second time less. */
export function nodAt(ms: number): number {
  const done = ms / LASTS
  if (!(done > 0 && done < 1)) return 0
  return DEPTH * (1 - 0.6 * done) * Math.sin(2 * Math.PI * done) ** 2
}

export const isNodding = (ms: number): boolean => ms < LASTS
